/*
 * Turns UTF-16 and Windows code pages into UTF-8, with U+FFFD for what is no character. UTF-16
 * bytes first become units, then whole characters, which append_character writes one by one. Code
 * pages go through from_charset instead, and control characters that it leaves are replaced
 * afterwards.
 */
#include "documents/text/encodings.h"

#include <unicode/utf8.h>

#include <algorithm>
#include <cstdint>

#include "base/binary.h"
#include "base/text.h"

namespace quorva {
namespace {

// Windows code pages have no control characters from U+0080 to U+009F: these stand for unassigned bytes.
std::string with_unassigned_replaced(std::string_view text) {
  std::string replaced;
  replaced.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    // In UTF-8 these are C2 80 to C2 9F, while C2 A0 is the no-break space and stays.
    if (text[i] == '\xC2' && byte_at(text, i + 1) < 0xA0) {
      replaced += "\uFFFD";
      ++i;
    } else {
      replaced += text[i];
    }
  }
  return replaced;
}

}  // namespace

void append_character(std::string& text, char32_t character) {
  if (character < 0x80) return text.push_back(static_cast<char>(character));
  // The macro below checks nothing, so this must come before it.
  if (U_IS_SURROGATE(character) || character > 0x10FFFF) character = 0xFFFD;
  char bytes[U8_MAX_LENGTH];
  size_t length = 0;
  U8_APPEND_UNSAFE(bytes, length, character);
  text.append(bytes, length);
}

std::string from_utf16(std::u16string_view units) {
  std::string text;
  text.reserve(units.size());
  for (size_t i = 0; i < units.size(); ++i) {
    const bool is_pair =
        is_high_surrogate(units[i]) && i + 1 < units.size() && is_low_surrogate(units[i + 1]);
    // D83D DE00 gives U+1F600; a half without its partner goes on alone and ends as U+FFFD.
    append_character(text, is_pair ? from_surrogates(units[i], units[i + 1]) : units[i]);
    i += is_pair;
  }
  return text;
}

std::string decode_utf16le_text(std::string_view bytes) {
  // An odd last byte is dropped: five bytes give two units.
  std::u16string units(bytes.size() / 2, 0);
  for (size_t i = 0; i < units.size(); ++i) units[i] = little_endian<char16_t>(bytes, 2 * i);
  return from_utf16(units);
}

std::string from_code_page(std::string_view bytes, int code_page) {
  if (std::ranges::all_of(bytes, [](char byte) { return static_cast<uint8_t>(byte) < 0x80; })) {
    return std::string(bytes);
  }
  return with_unassigned_replaced(from_charset(bytes, "windows-" + std::to_string(code_page)));
}

}  // namespace quorva
