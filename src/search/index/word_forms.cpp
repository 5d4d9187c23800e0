#include "search/index/word_forms.h"

#include <fmt/format.h>
#include <libstemmer.h>
#include <unicode/dtfmtsym.h>

#include <algorithm>
#include <array>
#include <map>
#include <memory>

#include "base/characters.h"
#include "base/text.h"
#include "db/engine/word_cut.h"

namespace quorva::search {
namespace {

constexpr size_t kLeastLetters = 3;
constexpr int kMostCompared = 400;  // Words that begin alike.
constexpr size_t kMostForms = 20;
constexpr const char* kLanguages[] = {"en", "de", "fr", "es"};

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

std::vector<std::string> months_of(const char* language, icu::DateFormatSymbols::DtWidthType width) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::DateFormatSymbols symbols(icu::Locale(language), error);
  int32_t count = 0;
  const icu::UnicodeString* names = symbols.getMonths(count, icu::DateFormatSymbols::FORMAT, width);
  std::vector<std::string> months;
  for (int32_t month = 0; U_SUCCESS(error) && month < count; ++month) {
    std::string name;
    cut_text(names[month].toUTF8String(name), [&](std::string_view word, bool beside) {
      if (!beside) months.emplace_back(word);
    });
  }
  return months;
}

// How names of files shorten a month: "jan" for "january".
std::vector<std::string> short_months(const std::string& word) {
  static const auto kShort = [] {
    std::multimap<std::string, std::string> known;
    for (const char* language : kLanguages) {
      const auto whole = months_of(language, icu::DateFormatSymbols::WIDE);
      const auto cut = months_of(language, icu::DateFormatSymbols::ABBREVIATED);
      for (size_t month = 0; month < std::min(whole.size(), cut.size()); ++month) {
        known.emplace(whole[month], cut[month]);
        known.emplace(whole[month], first_characters(whole[month], 3));
      }
    }
    return known;
  }();
  std::vector<std::string> months;
  const auto [begin, end] = kShort.equal_range(word);
  for (auto month = begin; month != end; ++month) {
    if (month->second != word && std::ranges::find(months, month->second) == months.end())
      months.push_back(month->second);
  }
  return months;
}

std::string shortest(const Stemmers::Stems& stems) {
  return *std::ranges::min_element(stems, {}, &std::string::size);
}

}  // namespace

std::vector<std::string> forms_of(const Connection& db, WordsOf where, const std::string& word) {
  if (!is_word(word)) return {};
  const Stemmers::Stems stems = stemmers().stems(word);
  const size_t stem = shortest(stems).size();
  const std::string beginning(
      first_characters(word, std::max(kLeastLetters, stem - std::min<size_t>(stem, 1))));  // "city", "cities"
  std::vector<std::string> forms = short_months(word);
  db.each(
      fmt::format("SELECT term FROM {} WHERE term >= ? AND term < ? LIMIT ?",
                  where == WordsOf::kNames ? "file_name_words" : "file_text_words"),
      [&](const Row& row) {
        const std::string term = row.text(0);
        if (term.starts_with(word) || forms.size() == kMostForms) return;
        const Stemmers::Stems others = stemmers().stems(term);
        for (size_t language = 0; language < stems.size(); ++language) {
          if (stems[language] == others[language]) return forms.push_back(term);
        }
      },
      beginning, beginning + "\xf4\x8f\xbf\xbf", kMostCompared);
  return forms;
}

std::string stem_of(const std::string& word) {
  return is_word(word) ? shortest(stemmers().stems(word)) : word;
}

}  // namespace quorva::search
