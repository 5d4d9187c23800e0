// Mends the slips that models make in JSON: commas too many, line breaks and needless backslashes in texts,
// brackets that nobody closes. What else is wrong with it stays wrong.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace quorva {

struct MendedJson {
  std::string text;
  size_t length = 0;  // Of the part that was mended.
  bool is_cut_short = false;
};

// The object or list at the begin of the text, up to its end. Where the text ends first, what is whole is
// kept: a member that has its value, and an element of a list that is closed.
MendedJson mend_json(std::string_view text);

}  // namespace quorva
