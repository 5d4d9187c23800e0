// Numbers and ranges in the bytes of a binary format. Files may lie about places and lengths, so nothing here
// reads beyond the end: a number that isn't there whole is 0, and a range is cut.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace quorva {

inline std::string_view slice(std::string_view bytes, uint64_t place, uint64_t count = UINT64_MAX) {
  return place > bytes.size() ? std::string_view() : bytes.substr(place, count);
}

inline bool holds(std::string_view bytes, uint64_t place, uint64_t count) {
  return place <= bytes.size() && count <= bytes.size() - place;
}

inline uint8_t byte_at(std::string_view bytes, uint64_t place) {
  return place < bytes.size() ? static_cast<uint8_t>(bytes[place]) : 0;
}

template <class Number>
Number little_endian(std::string_view bytes, uint64_t place) {
  if (!holds(bytes, place, sizeof(Number))) return 0;
  uint64_t number = 0;
  for (size_t i = sizeof(Number); i-- > 0;) number = number << 8 | static_cast<uint8_t>(bytes[place + i]);
  return static_cast<Number>(number);
}

template <class Number>
Number big_endian(std::string_view bytes, uint64_t place) {
  if (!holds(bytes, place, sizeof(Number))) return 0;
  uint64_t number = 0;
  for (size_t i = 0; i < sizeof(Number); ++i) number = number << 8 | static_cast<uint8_t>(bytes[place + i]);
  return static_cast<Number>(number);
}

}  // namespace quorva
