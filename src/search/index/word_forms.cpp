/*
 * Writes a word or a date in the other ways a file may have it, as words or as FTS5 expressions to
 * search for. Words are compared with the terms that the index holds: a range query fetches those
 * with the same beginning, and a stemmer or a letter comparison picks among them. Dates need no
 * database, since their spellings are built from number patterns and month names. The stemmers are
 * shared by all calls of a thread.
 */
#include "search/index/word_forms.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <libstemmer.h>
#include <unicode/translit.h>

#include <algorithm>
#include <array>
#include <memory>

#include "base/characters.h"
#include "base/text.h"

namespace quorva::search {
namespace {

// Counted in letters, not digits, so "2023" is no word to is_word() and gets neither forms nor a
// stem.
constexpr size_t kLeastLetters = 3;
// This limits the terms read for one word, while kMostForms limits those that are kept.
constexpr int kMostCompared = 400;  // Words that begin alike.
constexpr size_t kMostForms = 20;
constexpr size_t kLeastMisspelt = 5;  // Letters. Shorter words are too much alike.
constexpr int kMostNear = 5000;
constexpr int kYearBeforeTaiwans = 1911;  // There 2023 is the year 112.

class Stemmers {
 public:
  Stemmers() {
    for (const char* language : {"english", "german", "french", "spanish"})
      stemmers_[count_++].reset(sb_stemmer_new(language, "UTF_8"));
  }
  using Stems = std::array<std::string, 4>;
  Stems stems(std::string_view word) const {
    Stems stems;
    for (size_t i = 0; i < count_; ++i) {
      if (!stemmers_[i]) continue;
      // The stem lies in the stemmer's own memory and the next call overwrites it, so it is copied
      // at once. Its length can be asked only after the stemming.
      const auto* stem = sb_stemmer_stem(stemmers_[i].get(), reinterpret_cast<const sb_symbol*>(word.data()),
                                         static_cast<int>(word.size()));
      if (stem) stems[i].assign(reinterpret_cast<const char*>(stem), sb_stemmer_length(stemmers_[i].get()));
    }
    return stems;
  }

 private:
  struct Delete {
    void operator()(sb_stemmer* stemmer) const { sb_stemmer_delete(stemmer); }
  };
  std::array<std::unique_ptr<sb_stemmer, Delete>, 4> stemmers_;
  size_t count_ = 0;
};

// A stemmer keeps its last answer, so each thread has its own.
const Stemmers& stemmers() {
  thread_local const Stemmers kept;
  return kept;
}

bool is_word(std::string_view word) {
  return count_characters(word, is_letter) >= kLeastLetters;
}

// "7" and "07".
std::vector<std::string> digits_of(int number) {
  std::vector<std::string> written{fmt::to_string(number)};
  if (number < 10) written.push_back(fmt::format("0{}", number));
  return written;
}

const char* table_of(WordsOf where) {
  return where == WordsOf::kNames ? "file_name_words" : "file_text_words";
}

// Whether they are the same but for one letter, or for two that changed places.
bool is_slip(std::string_view one, std::string_view other) {
  if (one.size() > other.size()) std::swap(one, other);
  // The sizes are bytes: one letter more may be two bytes in UTF-8, as "é" is. Equal words are no
  // slip, so nearly() never answers the word itself.
  if (one == other || other.size() - one.size() > 2) return false;
  // Only what follows the common beginning is compared. "invioce" and "invoice" leave "ioce" and
  // "oice": the first two are swapped and "ce" is the same.
  const size_t same = std::ranges::mismatch(one, other).in1 - one.begin();
  one.remove_prefix(same);
  other.remove_prefix(same);
  // One word may end here, as "invoice" does beside "invoices", so there must be two bytes left
  // before they are looked at.
  const size_t swapped = std::min<size_t>(one.size(), 2);
  if (swapped == 2 && one[0] == other[1] && one[1] == other[0] && one.substr(2) == other.substr(2))
    return true;
  const auto without_letter = [](std::string_view text) {
    return text.substr(first_characters(text, 1).size());
  };
  // The first case is a letter more: "invoce" and "invoice" leave "ce" and "ice". The second is
  // another letter: "invoise" and "invoice" leave "se" and "ce".
  return one == without_letter(other) || without_letter(one) == without_letter(other);
}

std::string shortest(const Stemmers::Stems& stems) {
  return *std::ranges::min_element(stems, {}, &std::string::size);
}

}  // namespace

std::vector<std::string> forms_of(const Connection& db, WordsOf where, const std::string& word) {
  if (!is_word(word)) return {};
  const Stemmers::Stems stems = stemmers().stems(word);
  const size_t stem = shortest(stems).size();
  // One letter less than the shortest stem, because a stem may end otherwise than the word: the
  // stem "citi" has four letters, so the search is for "cit", which "city" has as well. Never
  // fewer than three letters are asked for, or too many words would begin alike.
  const std::string beginning(
      first_characters(word, std::max(kLeastLetters, stem - std::min<size_t>(stem, 1))));  // "city", "cities"
  std::vector<std::string> forms;
  db.each(
      fmt::format("SELECT term FROM {} WHERE term >= ? AND term < ? LIMIT ?", table_of(where)),
      [&](const Row& row) {
        const std::string term = row.text(0);
        // The word itself is left out here too. Once there are enough forms, the remaining rows
        // are still read but ignored.
        if (term.starts_with(word) || forms.size() == kMostForms) return;
        const Stemmers::Stems others = stemmers().stems(term);
        for (size_t language = 0; language < stems.size(); ++language) {
          // One language in which both stems agree is enough, and returning there adds the term
          // only once.
          if (stems[language] == others[language]) return forms.push_back(term);
        }
      },
      beginning, beginning + "\xf4\x8f\xbf\xbf", kMostCompared);
  return forms;
}

std::vector<std::string> nearly(const Connection& db, WordsOf where, const std::string& word) {
  if (count_characters(word, is_letter) < kLeastMisspelt) return {};
  // The first two characters must be right, which keeps the range small enough to compare each
  // term in it.
  const std::string beginning(first_characters(word, 2));
  std::vector<std::string> found;
  db.each(
      fmt::format("SELECT term FROM {} WHERE term >= ? AND term < ? LIMIT ?", table_of(where)),
      [&](const Row& row) {
        if (std::string term = row.text(0); is_slip(term, word)) found.push_back(std::move(term));
      },
      beginning, beginning + "\xf4\x8f\xbf\xbf", kMostNear);
  return found;
}

std::vector<std::string> forms_of(const WrittenDate& date, bool also_unsure) {
  // A year or day of 0 is one that the date does not name.
  const auto [year, month, day] = date;
  using Forms = std::vector<const char*>;
  // Each is a phrase of words side by side, so one covers "15.07.2023" and "15/07/2023". Day and
  // month are tried in both orders, so 4 December also finds what may mean 12 April.
  const Forms numbers =
      !day    ? Forms{"{m} {y}", "{y} {m}", "{y} 年 {m}", "{y} 년 {m}", "{taiwan} 年 {m}"}
      : !year ? Forms{"{d} {m}", "{m} {d}", "{m} 月 {d}", "{m} 월 {d}"}
              : Forms{"{d} {m} {y}",     "{m} {d} {y}",       "{y} {m} {d}",       "{d} {m} {yy:02}",
                      "{m} {d} {yy:02}", "{y} 年 {m} 月 {d}", "{y} 년 {m} 월 {d}", "{taiwan} 年 {m} 月 {d}"};
  std::vector<std::string> forms;
  if (!year && !day) {  // Any year's.
    for (const std::string& name : names_of_month(month)) forms.push_back(fmt::format("\"{}\"", name));
    for (const std::string& written : digits_of(month)) {
      // NEAR with 0 lets no word stand between and takes either order: "07/2023" and "2023-07".
      // The star after a phrase belongs to its last word.
      for (const char* form : {R"(NEAR("{}" "20"*, 0))", R"("{} 月"*)", R"("{} 월"*)"})
        forms.push_back(fmt::format(fmt::runtime(form), written));
    }
    return forms;
  }
  for (const std::string& written_day : digits_of(day)) {
    for (const std::string& written_month : digits_of(month)) {
      for (const char* form : numbers) {
        // For 15 July 2023 the day gives "15" and the month "7" and "07", so there are 16 phrases
        // from eight patterns. Among them are "15 07 23" and "112 年 7 月 15".
        forms.push_back(fmt::format(
            "\"{}\"", fmt::format(fmt::runtime(form), fmt::arg("y", year), fmt::arg("yy", year % 100),
                                  fmt::arg("taiwan", year - kYearBeforeTaiwans), fmt::arg("m", written_month),
                                  fmt::arg("d", written_day))));
      }
    }
    for (const std::string& name : names_of_month(month)) {
      // The number is how many words may lie between the first and the last, in any order. "15 of
      // July of 2023" just fits into 3, as "of", "July" and "of" lie between.
      forms.push_back(!day    ? fmt::format(R"(NEAR("{}" "{}", 1))", name, year)
                      : !year ? fmt::format(R"(NEAR("{}" "{}", 1))", name, written_day)
                              : fmt::format(R"(NEAR("{}" "{}" "{}", 3))", name, written_day, year));
    }
    // Without a day the patterns ignore it, and the second round, for "00", would only repeat the
    // first.
    if (!day) break;
  }
  // Dates written as one number: "20230715", or for the whole month "202307*", which finds each of
  // its days.
  if (year)
    forms.push_back(day ? fmt::format("{}{:02}{:02}", year, month, day)
                        : fmt::format("{}{:02}*", year, month));
  if (!also_unsure || !year || day) return forms;
  std::vector<std::string> others;  // Of "2022-12-04" the last is surely the day.
  for (int other = 1; other <= 12; ++other)
    others.push_back(fmt::format(R"("{} {:02} {:02}")", year, other, month));
  // One word may stand between, so July 2023 finds "07/15/2023". It would also find "2023-12-07",
  // which the excluded phrases prevent. They include "2023 07 07", but the plain phrase "2023 07"
  // above finds that one.
  for (const std::string& written : digits_of(month))
    forms.push_back(
        fmt::format(R"((NEAR("{}" "{}", 1) NOT ({})))", written, year, fmt::join(others, " OR ")));
  return forms;
}

std::vector<std::string> in_other_chinese(const std::string& word) {
  std::vector<std::string> others;
  // Both directions are tried, as the word's kind is not known. A direction that changes nothing
  // adds nothing; "台灣" gives "台湾" and "臺灣".
  for (const std::string_view change : {"Traditional-Simplified", "Simplified-Traditional"}) {
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::Transliterator> letters(
        icu::Transliterator::createInstance(change.data(), UTRANS_FORWARD, error));
    if (U_FAILURE(error)) continue;
    auto text = icu::UnicodeString::fromUTF8(word);
    letters->transliterate(text);
    if (change.starts_with("Simplified")) text.findAndReplace(u"台", u"臺");  // Both are traditional.
    std::string other;
    if (text.toUTF8String(other) != word) others.push_back(std::move(other));
  }
  return others;
}

std::string stem_of(const std::string& word) {
  return is_word(word) ? shortest(stemmers().stems(word)) : word;
}

}  // namespace quorva::search
