/*
 * Changes, cuts and compares UTF-8 text, walking it by character with helpers from
 * base/characters.h and leaving case, accents and charsets to ICU. Text is made valid before ICU
 * changes its case or accents, and that valid text is the answer if ICU fails. Functions that
 * return views point into the caller's text, which must outlive them.
 */
#include "base/text.h"

#include <fmt/format.h>
#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <algorithm>

#include "base/characters.h"

namespace quorva {
namespace {

void append(std::string& text, UChar32 character) {
  char bytes[U8_MAX_LENGTH];
  int32_t length = 0;
  U8_APPEND_UNSAFE(bytes, length, character < 0 ? 0xFFFD : character);
  text.append(bytes, length);
}

bool is_ascii(std::string_view text) {
  return std::none_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) >= 0x80; });
}

char ascii_lower(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}

}  // namespace

std::string to_valid_utf8(std::string_view text) {
  if (is_ascii(text)) return std::string(text);
  std::string valid;
  valid.reserve(text.size());
  while (!text.empty()) append(valid, take_character(text));
  return valid;
}

std::string from_charset(std::string_view text, const std::string& charset) {
  if (charset.empty() || equal_but_ascii_case(charset, "UTF-8")) return to_valid_utf8(text);
  const icu::UnicodeString decoded(text.data(), static_cast<int32_t>(text.size()), charset.c_str());
  std::string utf8;
  return decoded.isBogus() ? to_valid_utf8(text) : decoded.toUTF8String(utf8);
}

std::string to_lower(std::string_view text) {
  std::string lower;
  if (is_ascii(text)) {  // Most names of files: worth a short way.
    lower.resize(text.size());
    std::transform(text.begin(), text.end(), lower.begin(), ascii_lower);
    return lower;
  }
  const std::string valid = to_valid_utf8(text);
  UErrorCode error = U_ZERO_ERROR;
  icu::StringByteSink<std::string> sink(&lower);
  // ICU gets the whole text, since a small letter may depend on its neighbours and differ in
  // length: a Greek sigma at the end of a word has its own form.
  icu::CaseMap::utf8ToLower("", 0, valid, sink, nullptr, error);
  return U_SUCCESS(error) ? lower : valid;
}

bool equal_but_ascii_case(std::string_view one, std::string_view other) {
  // Texts of different length are unequal, and letters beyond ASCII must match byte for byte: "É"
  // and "é" differ.
  return std::equal(one.begin(), one.end(), other.begin(), other.end(),
                    [](char a, char b) { return ascii_lower(a) == ascii_lower(b); });
}

std::string without_accents(std::string_view text) {
  if (is_ascii(text)) return std::string(text);
  UErrorCode error = U_ZERO_ERROR;
  std::string apart;
  icu::StringByteSink<std::string> sink(&apart);
  const icu::Normalizer2* form = icu::Normalizer2::getNFKDInstance(error);
  // NFKD splits "é" into "e" and a combining accent, so that the loop below can drop the mark
  // alone.
  if (U_SUCCESS(error)) form->normalizeUTF8(0, to_valid_utf8(text), sink, nullptr, error);
  if (U_FAILURE(error)) return to_valid_utf8(text);

  std::string plain;
  for (std::string_view rest = apart; !rest.empty();) {
    const UChar32 character = take_character(rest);
    if (!(U_GET_GC_MASK(character) & U_GC_M_MASK)) append(plain, character);
  }
  return plain;
}

std::string_view trim(std::string_view text) {
  // `rest` runs one character ahead and `text` follows only if that was white space, so the first
  // other character stays.
  for (std::string_view rest = text; !text.empty() && is_white_space(take_character(rest));) text = rest;
  for (std::string_view rest = text; !text.empty() && is_white_space(take_last_character(rest));) text = rest;
  return text;
}

std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  // For "a/b" the separator is at 1: "a" is kept, two bytes go, and "b" is added after the loop.
  // An empty text thus gives one empty part.
  for (size_t end; (end = text.find(separator)) != std::string_view::npos; text.remove_prefix(end + 1)) {
    parts.push_back(text.substr(0, end));
  }
  parts.push_back(text);
  return parts;
}

std::string replace_each(std::string_view text, char old, char by) {
  std::string changed(text);
  std::ranges::replace(changed, old, by);
  return changed;
}

std::string_view first_characters(std::string_view text, size_t count) {
  // For "Café", five bytes, and a count of 3, `rest` keeps the two bytes of "é" and the first
  // three are returned. A count beyond the end gives the whole text.
  std::string_view rest = text;
  while (count-- > 0 && !rest.empty()) take_character(rest);
  return text.substr(0, text.size() - rest.size());
}

std::string_view last_characters(std::string_view text, size_t count) {
  std::string_view rest = text;
  while (count-- > 0 && !rest.empty()) take_last_character(rest);
  return text.substr(rest.size());
}

std::vector<std::string_view> words(std::string_view text) {
  std::vector<std::string_view> found;
  for_each_run(text, is_letter_or_digit, [&](std::string_view word) { found.push_back(word); });
  return found;
}

std::vector<std::string> distinct_lowercase_words(std::string_view text) {
  const std::string lower = to_lower(text);
  const std::vector<std::string_view> all = words(lower);
  // Copied into strings, because the words point into `lower`, which ends with this function.
  std::vector<std::string> distinct(all.begin(), all.end());
  std::ranges::sort(distinct);
  distinct.erase(std::ranges::unique(distinct).begin(), distinct.end());
  return distinct;
}

std::string human_size(uint64_t bytes) {
  constexpr uint64_t kKilo = 1024;
  constexpr uint64_t kGiga = kKilo * kKilo * kKilo;
  if (bytes < kKilo) return fmt::format("{} bytes", bytes);
  // Whole units are cut, not rounded: 2,097,151 bytes give "1 MB". From 1 GB up one decimal is
  // kept: 1,610,612,736 bytes give "1.5 GB".
  if (bytes < kKilo * kKilo) return fmt::format("{} KB", bytes / kKilo);
  if (bytes < kGiga) return fmt::format("{} MB", bytes / (kKilo * kKilo));
  const double giga = static_cast<double>(bytes) / static_cast<double>(kGiga);
  return giga < kKilo ? fmt::format("{:.1f} GB", giga) : fmt::format("{:.1f} TB", giga / kKilo);
}

}  // namespace quorva
