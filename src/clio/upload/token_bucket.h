// The rate limit on uploads, a token bucket: 45 may start at once, and 45 a minute after that. One token pays
// for all requests of an upload. Any thread may ask.
#pragma once

#include <chrono>
#include <mutex>

#include "base/clock.h"
#include "base/task.h"

namespace quorva::clio {

class TokenBucket {
 public:
  // Waits for a token. Throws Stopped.
  void acquire(const Run& run);

  // Takes one and answers zero, or answers how long it is until there is one.
  std::chrono::milliseconds try_acquire();

 private:
  static constexpr double kCapacity = 45;

  std::mutex mutex_;
  double tokens_ = kCapacity;
  SteadyTime last_refill_ = steady_now();
};

}  // namespace quorva::clio
