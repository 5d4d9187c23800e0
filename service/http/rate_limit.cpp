/*
 * Keeps a sliding window of one minute: each question first drops the calls that have grown too
 * old, then compares what is left for that caller with the limit.
 */
#include "service/http/rate_limit.h"

#include <chrono>

namespace quorva::service {

bool RateLimit::allows(const std::string& caller) {
  std::lock_guard hold(mutex_);
  const SteadyTime now = steady_now();
  for (; !calls_.empty() && now - calls_.front().first >= std::chrono::minutes(1); calls_.pop_front()) {
    if (--counts_[calls_.front().second] == 0) counts_.erase(calls_.front().second);
  }
  size_t& count = counts_[caller];
  if (count == calls_a_minute_) return false;
  ++count;
  calls_.emplace_back(now, caller);
  return true;
}

}  // namespace quorva::service
