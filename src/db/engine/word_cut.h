// How names, texts and queries are cut into the words of the search index. Both sides are cut alike, so that
// a file is found however somebody writes what they remember of it:
//   - letter case, accents and ß don't count: "strasse" is "Straße", and "mueller" is "Müller", too;
//   - scripts without gaps between words (Chinese, Japanese, Korean, Thai and others) become overlapping
//     pairs of letters, and a typed word the phrase of its pairs;
//   - the parts of "BankStatement2024" are found as well as the whole, "1,450.00" as 1450, "O'Brien"
//     as obrien.
// We cut by ourselves because the tokenizers that come with SQLite's FTS5 know none of this.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

// A word that is `beside` stands at the same place as the one before it: a part of it, or another spelling.
using TakeIndexedWord = std::function<void(std::string_view word, bool beside)>;
void cut_text(std::string_view text, const TakeIndexedWord& take);
// Adds what finds the name as a whole, and by any part of a word in it.
void cut_name(std::string_view name, const TakeIndexedWord& take);

// One word as somebody typed it, or several that signs hold together: "W-2".
struct QueryWord {
  // Any of these finds it. Each is one or more phrases, all of which a file must have; a phrase is words of
  // the index with spaces between them.
  std::vector<std::vector<std::string>> spellings;
  std::string typed;              // As it stands in the query.
  std::string plain;              // The whole without signs, in folded letters: "w2".
  bool has_gaps = true;           // False for a script whose letters became pairs.
  bool is_single_letter = false;  // Of such a script. Pairs begin with it.
};
std::vector<QueryWord> cut_query(std::string_view query);

// What cut_name() gives for a file whose whole name this is, with or without its ending; empty without
// letters.
std::string whole_name_word(std::string_view typed);
// What begins the words that cut_name() gives for a name with this part of a word.
std::string name_part_word(std::string_view plain);

}  // namespace quorva
