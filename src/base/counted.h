// A number with its noun, as English people read it: "1 file", "2,000 files".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/text.h"

namespace quorva {

inline std::string counted(uint64_t count, std::string_view one, std::string_view others) {
  return format_count(count).append(" ").append(plural(count, one, others));
}

}  // namespace quorva
