// Single characters (Unicode code points) of a UTF-8 text, for what base/text.h doesn't do to whole texts.
#pragma once

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <string_view>

namespace quorva {

// Takes one character off the front; a negative one stands for bytes that are not UTF-8.
inline UChar32 take_character(std::string_view& text) {
  UChar32 character;
  int32_t length = 0;
  // The library counts in 32 bits; no character is longer than this.
  const auto reach = static_cast<int32_t>(std::min<size_t>(text.size(), U8_MAX_LENGTH));
  U8_NEXT(text.data(), length, reach, character);
  text.remove_prefix(length);
  return character;
}

inline UChar32 take_last_character(std::string_view& text) {
  UChar32 character;
  const auto reach = static_cast<int32_t>(std::min<size_t>(text.size(), U8_MAX_LENGTH));
  int32_t length = reach;
  U8_PREV(text.data() + text.size() - reach, 0, length, character);
  text.remove_suffix(reach - length);
  return character;
}

inline bool is_white_space(UChar32 character) {
  return character >= 0 && u_isUWhiteSpace(character);
}

inline bool is_letter(UChar32 character) {
  return character >= 0 && u_isUAlphabetic(character);
}

inline bool is_letter_or_digit(UChar32 character) {
  return is_letter(character) || (character >= 0 && (U_GET_GC_MASK(character) & U_GC_N_MASK));
}

template <class Test>
size_t count_characters(std::string_view text, Test test) {
  size_t count = 0;
  while (!text.empty()) count += test(take_character(text)) ? 1 : 0;
  return count;
}

// Calls `take` with each longest run of characters that pass the test.
template <class Test, class Take>
void for_each_run(std::string_view text, Test test, Take take) {
  const char* begin = nullptr;
  while (!text.empty()) {
    const char* here = text.data();
    if (test(take_character(text))) {
      if (!begin) begin = here;
    } else if (begin) {
      take(std::string_view(begin, here));
      begin = nullptr;
    }
  }
  if (begin) take(std::string_view(begin, text.data()));
}

}  // namespace quorva
