/*
 * Refills without a timer: each ask first adds what the time since the last one has earned.
 */
#include "clio/upload/token_bucket.h"

#include <algorithm>

namespace quorva::clio {
namespace {

using namespace std::chrono_literals;
using Seconds = std::chrono::duration<double>;

constexpr double kTokensPerSecond = 0.75;

}  // namespace

void TokenBucket::acquire(const Run& run) {
  // Another thread may take the token during the wait, so it has to ask again.
  for (auto wait = try_acquire(); wait > 0ms; wait = try_acquire()) {
    if (!run.wait_for(wait)) throw Stopped();
  }
}

std::chrono::milliseconds TokenBucket::try_acquire() {
  const std::lock_guard lock(mutex_);
  const SteadyTime now = std::max(steady_now(), last_refill_);
  tokens_ = std::min(kCapacity, tokens_ + Seconds(now - last_refill_).count() * kTokensPerSecond);
  last_refill_ = now;
  // With 0.25 tokens, 0.75 are missing, which takes 1000 ms. Rounding down could give zero, which
  // means a token was taken.
  if (tokens_ < 1)
    return std::chrono::ceil<std::chrono::milliseconds>(Seconds((1 - tokens_) / kTokensPerSecond));
  tokens_ -= 1;
  return 0ms;
}

}  // namespace quorva::clio
