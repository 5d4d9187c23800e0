// For tests that put binary files together by hand.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

namespace quorva {

// The cast keeps the low eight bits of each shifted number, so le(0x1234, 2) gives 34 12 and
// whatever doesn't fit is dropped. More than 8 bytes would shift by 64, which is undefined.
inline std::string le(uint64_t number, int bytes) {  // Little-endian.
  std::string text;
  for (int i = 0; i < bytes; ++i) text += static_cast<char>(number >> (8 * i));
  return text;
}

inline std::string be(uint64_t number, int bytes) {  // Big-endian.
  std::string text = le(number, bytes);
  std::ranges::reverse(text);
  return text;
}

inline std::string zeros(size_t count) {
  return std::string(count, '\0');
}

inline std::string repeated(std::string_view text, size_t count) {
  std::string all;
  all.reserve(text.size() * count);
  while (count-- > 0) all += text;
  return all;
}

inline std::string utf16le(std::u16string_view text) {
  std::string bytes;
  for (const char16_t unit : text) bytes += le(unit, 2);
  return bytes;
}

// Of MP4 and HEIF files.
inline std::string box(std::string_view type, const std::string& payload) {
  // The size at the front counts itself and the type, 8 bytes together, which holds only for a
  // type of four characters.
  return be(8 + payload.size(), 4) + std::string(type) + payload;
}

}  // namespace quorva
