// The ways in which old documents store characters, turned into UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

constexpr int kWesternCodePage = 1252;

void append_character(std::string& text, char32_t character);  // A surrogate becomes U+FFFD.
std::string from_utf16(std::u16string_view units);
std::string decode_utf16le_text(std::string_view bytes);
std::string from_code_page(std::string_view bytes, int code_page);  // By its number on Windows.

inline bool is_high_surrogate(char32_t unit) {
  return unit >= 0xD800 && unit <= 0xDBFF;
}
inline bool is_low_surrogate(char32_t unit) {
  return unit >= 0xDC00 && unit <= 0xDFFF;
}
inline char32_t from_surrogates(char32_t high, char32_t low) {
  return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
}

}  // namespace quorva
