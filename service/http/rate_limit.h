// A rate limit: so many calls of each caller within any minute. Any thread may ask.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "base/clock.h"

namespace quorva::service {

class RateLimit {
 public:
  explicit RateLimit(size_t calls_a_minute) : calls_a_minute_(calls_a_minute) {}

  // Counts the call. False when it is one too many; that one isn't counted.
  [[nodiscard]] bool allows(const std::string& caller);

 private:
  const size_t calls_a_minute_;
  std::mutex mutex_;
  std::deque<std::pair<SteadyTime, std::string>> calls_;  // Of the last minute, the oldest first.
  std::map<std::string, size_t> counts_;
};

}  // namespace quorva::service
