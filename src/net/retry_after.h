// What a server wants that was asked too often (HTTP 429): to be left alone for a while.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

#include "base/number_text.h"

namespace quorva {

struct RetryAfter {
  uint32_t seconds = 60;  // Most limits count by the minute.
  bool is_told = false;   // By the server, not guessed.

  // Nobody shall wait so long without a word: the request fails at once, and says when to try again.
  bool is_too_long() const { return seconds > 90; }
  uint32_t minutes() const { return std::max(1u, seconds / 60 + (seconds % 60 > 0)); }
};

inline RetryAfter read_retry_after(const std::optional<std::string>& header) {
  const auto seconds = parse_number<uint32_t>(header.value_or(""));
  return seconds ? RetryAfter{*seconds, true} : RetryAfter{};
}

}  // namespace quorva
