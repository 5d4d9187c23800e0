// The words of a query, for all searches: of files, and of people and topics. Here alone is decided what of a
// typed text is looked for, and how else it may be meant.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/written_dates.h"
#include "db/engine/word_cut.h"

namespace quorva::search {

struct SearchWord : QueryWord {
  // A date is one word. It may be written otherwise, or mean either of two.
  std::vector<WrittenDate> dates{};
  double weight = 1;
  // What a model says for the same thing: each a word, or several of which a file must have all.
  std::vector<std::vector<SearchWord>> synonyms{};
  std::vector<std::vector<SearchWord>> translations{};  // From paper_words.h.
  bool is_told = false;                                 // A model names this thing, too.

  bool has_year() const;
  bool is_amount() const;  // "389,60". `plain` has lost its cents.
  // That, or "640", which the index also finds in "1.640,00": by its group of three digits.
  bool may_end_amount() const;
  bool tells_when() const { return !dates.empty() || has_year(); }
  bool tells_day() const {
    return std::ranges::any_of(dates, [](const WrittenDate& date) { return date.day != 0; });
  }
};

// As much of a query as is searched: a pasted book must not keep the database busy.
std::string_view searched_part(std::string_view query);

// All words as they were typed, each once.
std::vector<SearchWord> typed_words(std::string_view query);

// Without those that many queries have, such as "find" and "the", without the article in "l'ordonnance", and
// with letters of scripts without gaps cut into words where no file has them side by side. All words when
// none of them tells anything. `is_known` says whether a file has the word.
using IsKnown = std::function<bool(const SearchWord&)>;
std::vector<SearchWord> telling_words(const std::vector<SearchWord>& words, const IsKnown& is_known);

// Without "last", "year", "yesterday" and the like, which tell when it was and seldom stand in the file. All
// when there are no others.
std::vector<SearchWord> without_time_words(const std::vector<SearchWord>& words);

// With the parts of a word that no file has as a whole: "banana" and "bread" for "bananabread". `is_word`
// says whether a file has the part as a word.
std::vector<SearchWord> with_compounds_apart(const std::vector<SearchWord>& words, const IsKnown& is_known,
                                             const IsKnown& is_word);

// Whether a text has all of these words, however they are written, or words that begin so.
bool has_words(std::string_view text, const std::vector<SearchWord>& wanted, bool may_begin = false);

// Whether a text that the index finds by this word has only a greater amount of money that ends so:
// "1,412.60" for "412.60" and for "412".
bool has_only_greater_amount(std::string_view text, const SearchWord& word);

// A Korean noun without the particle at its end: "계약서" for "계약서를". Empty when it has none.
std::string_view without_particle(std::string_view word);

}  // namespace quorva::search
