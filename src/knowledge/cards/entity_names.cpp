/*
 * Brings names into the forms in which they are compared, hashed and shown. normalized_name() and
 * name_fingerprint() both start from the trimmed, lower-case text and then part ways.
 * normalize_name_case() picks a letter case only where the writing doesn't mix them: it cuts the
 * name at white space and passes the words in order through recase_name_word(), which also sees
 * the recased word before. The text is UTF-8, so letters are counted and cut as whole characters,
 * while places and sizes are in bytes.
 */
#include "knowledge/cards/entity_names.h"

#include <fmt/format.h>
#include <unicode/locid.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <vector>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/text.h"

namespace quorva {
namespace {

// In the languages of the pages, and some of their neighbours.
constexpr std::string_view kMinorWords[] = {
    "a",  "an",  "the", "of",  "in",  "for", "and", "or", "to",  "at",  "by",  "de",  "del", "dels", "y",
    "du", "des", "et",  "aux", "von", "vom", "van", "zu", "zum", "zur", "und", "für", "der", "den",  "dem"};
// Small only behind "de": "Banco de la Nación", but "City of La Jolla".
constexpr std::string_view kArticles[] = {"la", "las", "los", "les", "el"};
// Compared in exactly this case with what core_of() leaves of a word: "LLC," matches and stays,
// while "llc" doesn't and becomes "Llc".
constexpr std::string_view kWrittenCaseTokens[] = {"PC",  "LP",  "NA",  "PA",  "II",   "IV",  "VI",  "IX",
                                                   "XI",  "LLC", "INC", "LLP", "USA",  "IRS", "LTD", "APC",
                                                   "PLC", "III", "VII", "XII", "PLLC", "VIII"};

// One that nobody has written in both cases.
struct WholeName {
  bool is_all_capitals = false;  // Else all in lower case.
  bool has_several_words = false;
};

bool is_upper(UChar32 character) {
  return character >= 0 && u_isUUppercase(character);
}

bool is_lower(UChar32 character) {
  return character >= 0 && u_isULowercase(character);
}

// The one that a keyboard has for an apostrophe or a hyphen. None for other characters.
char plain_sign(UChar32 character) {
  switch (character) {
    case U'‘':
    case U'’':
    case U'ʼ':
    case U'´':
    case U'′':
      return '\'';
    case U'‐':
    case U'‑':
    case U'‒':
    case U'–':
      return '-';
    default:
      return 0;
  }
}

std::vector<std::string_view> split_at_white_space(std::string_view text) {
  std::vector<std::string_view> found;
  for_each_run(
      text, [](UChar32 character) { return !is_white_space(character); },
      [&](std::string_view word) { found.push_back(word); });
  return found;
}

// Without the brackets and commas around it, and without full stops at its end.
std::string_view core_of(std::string_view word) {
  const auto is_kept = [](UChar32 character) { return character == '.' || is_letter_or_digit(character); };
  // `rest` runs one character ahead, and `word` follows only while the character taken is
  // unwanted. "(U.S.A.)," is "U.S.A." after both loops and "U.S.A" after the last step.
  for (std::string_view rest = word; !word.empty() && !is_kept(take_character(rest));) word = rest;
  for (std::string_view rest = word; !word.empty() && !is_kept(take_last_character(rest));) word = rest;
  while (word.ends_with('.')) word.remove_suffix(1);
  return word;
}

bool is_dotted_initialism(std::string_view core) {
  // A lone initial such as "J." doesn't count: it has one letter, and core_of() has taken its full
  // stop.
  const size_t letters = count_characters(core, is_letter);
  return letters > 1 && count_characters(core, is_upper) == letters &&
         core.find('.') != std::string_view::npos;
}

bool keeps_written_case(std::string_view word, WholeName name) {
  if (word.empty()) return false;
  const std::string_view core = core_of(word);
  if (is_dotted_initialism(core) || std::ranges::count(kWrittenCaseTokens, core)) return true;
  const size_t letters = count_characters(word, is_letter);
  // A short name that stands alone in capitals passes for initials: "IBM" stays, but "GOOGLE" with
  // its six letters becomes "Google". "IBM CORP" has two words and gives "Ibm Corp".
  return name.is_all_capitals && !name.has_several_words && letters >= 2 && letters <= 5;
}

// "O'Brien" and "D'Angelo", but "McDonald's".
std::string with_capital_behind_apostrophe(std::string_view word) {
  for (const std::string_view apostrophe : {"'", "’"}) {
    const size_t place = word.find(apostrophe);
    // Both are in bytes, so this holds for a first character of several bytes too. "o'brien" goes
    // on from here; "d'or" has only two letters behind the apostrophe and ends as "D'or".
    if (place == word.npos || first_characters(word, 1).size() != place) continue;
    const std::string_view rest = word.substr(place + apostrophe.size());
    if (count_characters(rest, is_letter) < 3) continue;
    return with_capital(word.substr(0, place)).append(apostrophe).append(with_capital(rest));
  }
  return with_capital(word);
}

std::string with_capitals(std::string_view word) {
  std::vector<std::string> parts;
  for (const std::string_view part : split(word, '-')) {
    // The list is in lower case, so `word` must be as well. The first part is never minor:
    // "rio-de-janeiro" gives "Rio-de-Janeiro", but "de-luca" gives "De-Luca".
    const bool is_minor = !parts.empty() && std::ranges::count(kMinorWords, part) > 0;
    parts.push_back(is_minor ? std::string(part) : with_capital_behind_apostrophe(part));
  }
  return fmt::format("{}", fmt::join(parts, "-"));
}

std::string recase_name_piece(std::string_view piece, WholeName name) {
  return keeps_written_case(piece, name) ? std::string(piece) : with_capitals(to_lower(piece));
}

// `before` is the word before it, recased; none before the first.
std::string recase_name_word(std::string_view word, std::string_view before, WholeName name) {
  if (word.find('/') != std::string_view::npos) {
    std::vector<std::string> pieces;
    // Minor words aren't looked for between slashes: "and/or" gives "And/Or".
    for (const std::string_view piece : split(word, '/')) pieces.push_back(recase_name_piece(piece, name));
    return fmt::format("{}", fmt::join(pieces, "/"));
  }
  const std::string lower = to_lower(word);
  // The articles need a "de" that was itself made small. In "DE LA CRUZ" the first word became
  // "De", so the result is "De La Cruz".
  const bool is_minor = !before.empty() && (std::ranges::count(kMinorWords, lower) > 0 ||
                                            (before == "de" && std::ranges::count(kArticles, lower) > 0));
  return is_minor && !keeps_written_case(word, name) ? lower : recase_name_piece(word, name);
}

}  // namespace

std::string normalized_name(std::string_view name) {
  const std::string lower = to_lower(trim(name));
  std::string plain;
  for (std::string_view rest = lower; !rest.empty();) {
    const char* here = rest.data();
    const char sign = plain_sign(take_character(rest));
    // take_character() has shortened `rest`, so the bytes from `here` up to its new start are the
    // one character, copied whole when it has no plain sign.
    sign ? plain.append(1, sign) : plain.append(here, rest.data());
  }
  return plain;
}

std::string name_fingerprint(std::string_view name) {
  // Not built on normalized_name(), so a sign added to plain_sign() can't change stored
  // fingerprints. "O’Brien" and "O'Brien" therefore differ here, though they are one name there.
  return hex(sha256(to_lower(trim(name))));
}

std::string join_name_tokens(std::string_view text) {
  return fmt::format("{}", fmt::join(split_at_white_space(text), " "));
}

std::string normalize_name_case(std::string_view name) {
  const size_t in_lower_case = count_characters(name, is_lower);
  if (in_lower_case > 0 && count_characters(name, is_upper) > 0) return join_name_tokens(name);
  const std::vector<std::string_view> all = split_at_white_space(name);
  const WholeName whole{.is_all_capitals = count_characters(name, is_letter) > 0 && in_lower_case == 0,
                        .has_several_words = all.size() > 1};
  std::vector<std::string> recased;
  for (const std::string_view word : all) {
    recased.push_back(recase_name_word(word, recased.empty() ? "" : recased.back(), whole));
  }
  return fmt::format("{}", fmt::join(recased, " "));
}

std::string with_capital(std::string_view word) {
  const std::string_view first = first_characters(word, 1);
  std::string capital;
  // The root locale gives the same result whatever the language of the computer; Turkish rules
  // would make "İ" of "i". The capital can be longer than the letter, as "ß" gives "SS", so the
  // rest is cut by the size of the old one.
  icu::UnicodeString::fromUTF8(first).toUpper(icu::Locale::getRoot()).toUTF8String(capital);
  return capital.append(word.substr(first.size()));
}

}  // namespace quorva
