// What stands between the groups of one long number: "4111 1111", "4111-1111".
#pragma once

#include <string_view>

#include "base/characters.h"

namespace quorva {

// How many bytes one such space or dash of any kind has at the text's beginning; 0 when none stands there. In
// a web page, spaces at which no line breaks are written as a name.
inline size_t number_gap_in_front(std::string_view text) {
  for (const std::string_view name : {"&nbsp;", "&#160;", "&#xa0;", "&#xA0;"}) {
    if (text.starts_with(name)) return name.size();
  }
  if (text.empty()) return 0;
  std::string_view rest = text;
  const UChar32 character = take_character(rest);
  const bool is_gap = character > 0 && (u_charType(character) == U_SPACE_SEPARATOR ||
                                        u_charType(character) == U_DASH_PUNCTUATION);
  return is_gap ? text.size() - rest.size() : 0;
}

}  // namespace quorva
