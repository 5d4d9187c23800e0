#include "db/engine/word_cut.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>
#include <unicode/unistr.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <mutex>
#include <utility>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/characters.h"
#include "base/composed.h"

namespace quorva {
namespace {

constexpr size_t kLongestWord = 64;  // In bytes. What follows in a longer one is not looked at.
constexpr size_t kMostParts = 6;     // More of them has only what no person writes, such as Base64.
constexpr size_t kMostJoined = 8;    // Runs.
constexpr size_t kLongestGapless = 500;
constexpr size_t kLongestWithParts = 32;
constexpr size_t kLeastPart = 3;  // Letters by which a part of a word is found.
// Before the words that only a name has. Both come before all letters and digits.
constexpr char kWholeName = '!';
constexpr char kPartOfName = '+';
constexpr UChar32 kUmlaut = 0x308;  // The two points as a mark of their own.

enum class Kind : uint8_t { kGap, kLower, kUpper, kDigit, kMark, kGapless };

// What a character counts as. It fits 8 bytes, because there is one for each of 65,536.
struct Folded {
  Kind kind = Kind::kGap;
  bool has_umlaut = false;  // So that "ü" is also found as "ue".
  uint8_t length = 0;
  std::array<char, 5> bytes{};
};

bool is_gapless(UScriptCode script) {
  constexpr UScriptCode kGapless[] = {USCRIPT_HAN,  USCRIPT_HIRAGANA, USCRIPT_KATAKANA, USCRIPT_HANGUL,
                                      USCRIPT_THAI, USCRIPT_LAO,      USCRIPT_KHMER,    USCRIPT_MYANMAR};
  return std::ranges::count(kGapless, script) > 0;
}

// Marks that a word is also written without. Those of Indian scripts are vowels.
bool is_accent(UChar32 character) {
  if (!(U_GET_GC_MASK(character) & U_GC_M_MASK)) return false;
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(character, &error);
  return script == USCRIPT_INHERITED || script == USCRIPT_HEBREW;
}

// The letters that have no accent to take off, but are written without their stroke.
std::string_view without_stroke(UChar32 letter) {
  switch (letter) {
    case 0xE6:
      return "ae";
    case 0xF0:
    case 0x111:
      return "d";
    case 0xF8:
      return "o";
    case 0xFE:
      return "th";
    case 0x127:
      return "h";
    case 0x131:
      return "i";
    case 0x142:
      return "l";
    case 0x153:
      return "oe";
    default:
      return "";
  }
}

Folded fold(UChar32 character) {
  Folded folded;
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(character, &error);
  const uint32_t category = U_GET_GC_MASK(character);
  const bool is_prolonged = character == 0x30FC || character == 0xFF70;  // "ー" belongs to several scripts.
  if (is_gapless(script) || is_prolonged) {
    folded.kind = (category & U_GC_P_MASK) ? Kind::kGap : Kind::kGapless;
  } else if (is_accent(character)) {
    folded.kind = Kind::kMark;
    folded.has_umlaut = character == kUmlaut;
    return folded;
  } else if (!is_letter_or_digit(character) && !(category & U_GC_M_MASK)) {
    return folded;
  } else {
    folded.kind = u_isUUppercase(character) ? Kind::kUpper : Kind::kLower;
  }
  if (const int32_t digit = u_charDigitValue(character); digit >= 0 && digit <= 9) {
    return {Kind::kDigit, false, 1, {static_cast<char>('0' + digit)}};
  }

  const icu::Normalizer2* plain = icu::Normalizer2::getNFKCCasefoldInstance(error);
  const icu::Normalizer2* apart = icu::Normalizer2::getNFDInstance(error);
  if (U_FAILURE(error)) return {};
  icu::UnicodeString letters = plain->normalize(icu::UnicodeString(character), error);
  if (folded.kind == Kind::kGapless) {
    if (letters.countChar32() != 1) letters = icu::UnicodeString(character);
  } else {
    letters = apart->normalize(letters, error);
  }
  UChar32 before = 0;
  for (int32_t i = 0; i < letters.length(); i = letters.moveIndex32(i, 1)) {
    const UChar32 letter = letters.char32At(i);
    if (letter == kUmlaut) folded.has_umlaut = before == 'a' || before == 'o' || before == 'u';
    before = letter;
    if (folded.kind != Kind::kGapless && is_accent(letter)) continue;
    std::string bytes(without_stroke(letter));
    if (bytes.empty()) icu::UnicodeString(letter).toUTF8String(bytes);
    folded.has_umlaut |= letter == 0xF8;                            // "ø"
    if (folded.length + bytes.size() > folded.bytes.size()) break;  // A sign that stands for a whole phrase.
    std::memcpy(folded.bytes.data() + folded.length, bytes.data(), bytes.size());
    folded.length += static_cast<uint8_t>(bytes.size());
  }
  return U_FAILURE(error) || folded.length == 0 ? Folded() : folded;
}

// fold() takes about a microsecond, which is long for each letter of a text.
const Folded& folded(UChar32 character) {
  constexpr int kPage = 256;
  struct Page {
    std::once_flag is_made;
    std::array<Folded, kPage> characters;
  };
  static std::array<Page, 0x10000 / kPage> pages;
  if (character < 0) {
    static constexpr Folded kNoCharacter;
    return kNoCharacter;
  }
  if (character >= 0x10000) {
    thread_local Folded rare;
    return rare = fold(character);
  }
  Page& page = pages[character / kPage];
  std::call_once(page.is_made, [&] {
    for (int i = 0; i < kPage; ++i) page.characters[i] = fold(character / kPage * kPage + i);
  });
  return page.characters[character % kPage];
}

// A longest run of letters and digits, or of letters of a script without gaps.
struct LetterRun {
  std::string letters;        // Folded.
  std::string expanded;       // With "ue" for "ü"; empty when that changes nothing.
  std::vector<size_t> parts;  // Where each begins, also the first. Of a script without gaps: each letter.
  Kind kind = Kind::kGap;     // kLower for a word, kDigit for a number, kGapless.
  UChar32 gap = 0;            // The one character between it and the run before; 0 when there are more.
  size_t begin = 0;           // In the text.
  size_t end = 0;

  bool is_gapless() const { return kind == Kind::kGapless; }
  std::string_view part(size_t number, size_t count = 1) const {
    const size_t last = number + count;
    const size_t end = last < parts.size() ? parts[last] : letters.size();
    return std::string_view(letters).substr(parts[number], end - parts[number]);
  }
};

// Macs write the syllables of Korean names, and the marks of some Japanese letters, as letters of their own.
bool is_in_pieces(std::string_view text) {
  for (size_t i = 0; i + 2 < text.size(); ++i) {
    const auto byte = [&](size_t at) { return static_cast<unsigned char>(text[i + at]); };
    if (byte(0) == 0xE1 && byte(1) >= 0x84 && byte(1) <= 0x87) return true;
    if (byte(0) == 0xE3 && byte(1) == 0x82 && (byte(2) == 0x99 || byte(2) == 0x9A)) return true;
  }
  return false;
}

class RunReader {
 public:
  explicit RunReader(std::string_view text)
      : whole_(is_in_pieces(text) ? composed(text) : ""),
        text_(whole_.empty() ? text : whole_),
        rest_(text_) {}
  RunReader(const RunReader&) = delete;

  std::string_view text() const { return text_; }

  // False at the end of the text.
  bool next(LetterRun& run) {
    size_t gaps = 0;
    for (run.gap = 0; !rest_.empty(); ++gaps) {
      std::string_view after = rest_;
      const UChar32 character = take_character(after);
      const Kind kind = folded(character).kind;
      if (kind != Kind::kGap && kind != Kind::kMark) break;
      run.gap = character;
      rest_ = after;
    }
    if (gaps != 1) run.gap = 0;
    run.letters.clear();
    run.expanded.clear();
    run.parts.clear();
    run.begin = text_.size() - rest_.size();
    last_ = before_last_ = Kind::kGap;
    while (!rest_.empty()) {
      std::string_view after = rest_;
      const Folded& letter = folded(take_character(after));
      if (letter.kind == Kind::kGap || !add(run, letter)) break;
      rest_ = after;
    }
    run.end = text_.size() - rest_.size();
    return !run.letters.empty();
  }

 private:
  bool add(LetterRun& run, const Folded& letter) {
    if (letter.kind == Kind::kMark) {
      const char before = run.letters.back();
      if (letter.has_umlaut && (before == 'a' || before == 'o' || before == 'u')) {
        if (run.expanded.empty()) run.expanded = run.letters;
        run.expanded += 'e';
      }
      return true;
    }
    const bool is_gapless = letter.kind == Kind::kGapless;
    if (run.letters.empty()) {
      run.kind = is_gapless || letter.kind == Kind::kDigit ? letter.kind : Kind::kLower;
      run.parts.push_back(0);
    } else if (is_gapless != run.is_gapless()) {
      return false;
    } else if (is_gapless) {
      if (run.parts.size() == kLongestGapless) return false;
      run.parts.push_back(run.letters.size());
    } else {
      if (run.letters.size() + letter.length > kLongestWord) return true;
      if (letter.kind != Kind::kDigit) run.kind = Kind::kLower;
      note_part(run, letter.kind);
    }
    before_last_ = std::exchange(last_, letter.kind);
    last_begins_ = run.letters.size();

    const std::string_view bytes(letter.bytes.data(), letter.length);
    if (letter.has_umlaut && run.expanded.empty()) run.expanded = run.letters;
    if (letter.has_umlaut || !run.expanded.empty()) run.expanded += bytes;
    if (letter.has_umlaut) run.expanded += 'e';
    run.letters += bytes;
    return true;
  }

  // "BankStatement", "Jan2024", "PDFFile"
  void note_part(LetterRun& run, Kind next) {
    if ((last_ == Kind::kDigit) != (next == Kind::kDigit) ||
        (last_ == Kind::kLower && next == Kind::kUpper)) {
      run.parts.push_back(run.letters.size());
    } else if (last_ == Kind::kUpper && next == Kind::kLower && before_last_ == Kind::kUpper) {
      run.parts.push_back(last_begins_);
    }
  }

  const std::string whole_;
  const std::string_view text_;
  std::string_view rest_;
  Kind last_ = Kind::kGap, before_last_ = Kind::kGap;
  size_t last_begins_ = 0;
};

// Runs that only a sign holds apart: "O'Brien", "W-2", "1,450.00", "2024-03-05".
class Chain {
 public:
  void begin(const LetterRun& run) {
    joined_ = run.letters;
    count_ = 0;
    are_numbers_ = run.kind == Kind::kDigit;
    can_grow_ = !run.is_gapless();
    note(run);
  }

  bool take(const LetterRun& run) {
    if (!can_grow_ || run.gap == 0 || run.is_gapless()) return false;
    const bool are_numbers = are_numbers_ && run.kind == Kind::kDigit;
    constexpr std::u32string_view kInWords = U"'-\u2019\u02BC\u2010\u2011";
    constexpr std::u32string_view kInNumbers = U",./\u00A0\u202F\u2009";
    const auto gap = static_cast<char32_t>(run.gap);
    const bool holds =
        kInWords.find(gap) != kInWords.npos ||
        (are_numbers && (kInNumbers.find(gap) != kInNumbers.npos || (gap == ' ' && is_group(run))));
    if (!holds) return false;
    are_numbers_ = are_numbers;
    joined_ += run.letters;
    note(run);
    return true;
  }

  size_t size() const { return count_; }
  bool are_numbers() const { return are_numbers_; }

  // Without its signs, and an amount without what stands after its point. Empty when no sign is left out.
  std::string_view joined() const {
    if (count_ < 2 || count_ > kMostJoined || joined_.size() > kLongestWord) return {};
    const size_t whole = runs_of_amount();
    return whole == 1 ? std::string_view() : std::string_view(joined_).substr(0, ends_[whole - 1]);
  }
  // What stands after the point of an amount.
  std::string_view decimals() const {
    const bool has_some = count_ > 1 && count_ <= kMostJoined && runs_of_amount() < count_;
    return has_some ? std::string_view(joined_).substr(ends_[count_ - 2]) : std::string_view();
  }

 private:
  void note(const LetterRun& run) {
    if (count_ < kMostJoined) {
      ends_[count_] = joined_.size();
      gaps_[count_] = run.gap;
    }
    ++count_;
  }
  size_t length(size_t number) const { return ends_[number] - (number == 0 ? 0 : ends_[number - 1]); }

  // "1 450" is one number, "12 450 3" are three.
  bool is_group(const LetterRun& run) const {
    return run.letters.size() == 3 && count_ < kMostJoined &&
           (count_ > 1 ? gaps_[count_ - 1] == ' ' : ends_[0] <= 3);
  }

  // All but the last when that is what stands after the point: "1,450.00", "14.5".
  size_t runs_of_amount() const {
    const UChar32 point = gaps_[count_ - 1];
    if (!are_numbers_ || (point != '.' && point != ',') || length(count_ - 1) > 2) return count_;
    for (size_t number = 1; number + 1 < count_; ++number) {
      if (length(number) != 3 || gaps_[number] == point) return count_;
    }
    return count_ - 1;
  }

  std::string joined_;
  size_t count_ = 0;
  std::array<size_t, kMostJoined> ends_{};
  std::array<UChar32, kMostJoined> gaps_{};
  bool are_numbers_ = false;
  bool can_grow_ = false;
};

void give_run(const LetterRun& run, const TakeIndexedWord& take) {
  if (run.is_gapless()) {
    // The last letter also stands alone, or one letter would not find the word that ends with it.
    for (size_t letter = 0; letter < run.parts.size(); ++letter) take(run.part(letter, 2), false);
    return;
  }
  take(run.letters, false);
  if (!run.expanded.empty()) take(run.expanded, true);
  if (run.parts.size() < 2 || run.parts.size() > kMostParts) return;
  for (size_t part = 0; part < run.parts.size(); ++part) take(run.part(part), true);
}

template <class Extra>
void cut(RunReader& text, const TakeIndexedWord& take, Extra extra) {
  LetterRun run;
  Chain chain;
  const auto end_chain = [&] {
    if (const std::string_view joined = chain.joined(); !joined.empty()) take(joined, true);
  };
  while (text.next(run)) {
    const bool goes_on = chain.take(run);
    if (!goes_on) end_chain();
    give_run(run, take);
    extra(run);
    if (!goes_on) chain.begin(run);
  }
  end_chain();
}

// Each end of the word, so that its beginning finds any part.
void give_parts(const std::string& word, const TakeIndexedWord& take) {
  if (word.size() > kLongestWithParts) return;
  std::string part;
  for (std::string_view rest = word; !rest.empty();) {
    take_character(rest);
    if (count_characters(rest, [](UChar32) { return true; }) < kLeastPart) return;
    part = kPartOfName;
    take(part += rest, true);
  }
}

std::string joined_pairs(const LetterRun& run) {
  std::string phrase;
  for (size_t letter = 0; letter + 1 < run.parts.size(); ++letter) {
    if (letter > 0) phrase += ' ';
    phrase += run.part(letter, 2);
  }
  return phrase;
}

QueryWord word_of(const LetterRun& run) {
  QueryWord word;
  word.plain = run.letters;
  if (run.is_gapless()) {
    word.has_gaps = false;
    word.is_single_letter = run.parts.size() == 1;
    word.spellings = {{word.is_single_letter ? run.letters : joined_pairs(run)}};
    return word;
  }
  word.spellings = {{run.letters}};
  if (!run.expanded.empty()) word.spellings.push_back({run.expanded});
  if (run.parts.size() < 2 || run.parts.size() > kMostParts) return word;
  std::vector<std::string>& parts = word.spellings.emplace_back();
  for (size_t part = 0; part < run.parts.size(); ++part) parts.emplace_back(run.part(part));
  return word;
}

QueryWord word_of(const Chain& chain, const std::vector<LetterRun>& runs) {
  if (runs.size() == 1) return word_of(runs[0]);
  QueryWord word;
  const std::string_view decimals = chain.decimals();
  word.plain = chain.joined().empty() ? runs[0].letters : chain.joined();
  if (!decimals.empty()) {
    word.spellings = {{word.plain}};
    if (decimals.find_first_not_of('0') == decimals.npos) return word;
    // A small amount is always written as these two. A greater one may have groups: "1,450.50".
    const auto with = [&](const std::string& cents) -> std::vector<std::string> {
      if (word.plain.size() <= 3) return {word.plain + ' ' + cents};
      return {word.plain, cents};
    };
    word.spellings = {with(std::string(decimals))};
    if (decimals.size() == 1) word.spellings.push_back(with(std::string(decimals) + '0'));
    // Spreadsheets write no groups and no last zero. But "24.10" may be a day, and "24.1" is another.
    if (decimals.ends_with('0') && word.plain.size() > 2)
      word.spellings.push_back({word.plain + ' ' + decimals[0]});
    return word;
  }
  std::vector<std::string> all;
  for (const LetterRun& run : runs) all.push_back(run.letters);
  if (chain.are_numbers()) all = {fmt::to_string(fmt::join(all, " "))};  // A date's numbers belong together.
  word.spellings = {std::move(all)};
  if (!chain.joined().empty()) word.spellings.push_back({word.plain});
  return word;
}

}  // namespace

void cut_text(std::string_view text, const TakeIndexedWord& take) {
  RunReader runs(text);
  cut(runs, take, [](const LetterRun&) {});
}

void cut_name(std::string_view name, const TakeIndexedWord& take) {
  RunReader runs(name);
  const size_t ending = runs.text().rfind('.');
  std::string whole(1, kWholeName);
  std::string without_ending;
  cut(runs, take, [&](const LetterRun& run) {
    if (run.begin > ending && without_ending.empty()) without_ending = whole;
    whole += run.letters;
    if (run.is_gapless()) return;
    give_parts(run.letters, take);
    if (!run.expanded.empty()) give_parts(run.expanded, take);
  });
  if (whole.size() > 1) take(whole, true);
  if (without_ending.size() > 1) take(without_ending, true);
}

std::vector<QueryWord> cut_query(std::string_view query) {
  std::vector<QueryWord> words;
  RunReader text(query);
  LetterRun run;
  Chain chain;
  std::vector<LetterRun> runs;
  const auto end_word = [&] {
    if (runs.empty()) return;
    words.push_back(word_of(chain, runs));
    words.back().typed = text.text().substr(runs[0].begin, runs.back().end - runs[0].begin);
    runs.clear();
  };
  while (text.next(run)) {
    if (!chain.take(run)) {
      end_word();
      chain.begin(run);
    }
    runs.push_back(run);
  }
  end_word();
  return words;
}

std::string whole_name_word(std::string_view typed) {
  RunReader text(typed);
  std::string whole(1, kWholeName);
  for (LetterRun run; text.next(run);) whole += run.letters;
  return whole.size() > 1 ? whole : "";
}

std::string name_part_word(std::string_view plain) {
  return count_characters(plain, [](UChar32) { return true; }) < kLeastPart
             ? ""
             : kPartOfName + std::string(plain);
}

}  // namespace quorva
