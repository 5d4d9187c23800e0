#include "clio/upload/token_bucket.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/error.h"
#include "clio/api/failures.h"

namespace quorva::clio {
namespace {

using namespace std::chrono_literals;
using Seconds = std::chrono::duration<double>;

constexpr double kTokensPerSecond = 0.75;
constexpr auto kLongestWait = 120s;

}  // namespace

void TokenBucket::acquire(const Run& run) {
  const SteadyTime begin = steady_now();
  for (auto wait = try_acquire(); wait > 0ms; wait = try_acquire()) {
    const auto waited = steady_now() - begin;
    if (waited + wait > kLongestWait) {
      throw Error(
          meaning(kTooManyFirst, fmt::format("token bucket: waited {}s without acquiring", waited / 1s)));
    }
    if (!run.wait_for(wait)) throw Stopped();
  }
}

std::chrono::milliseconds TokenBucket::try_acquire() {
  const std::lock_guard lock(mutex_);
  const SteadyTime now = std::max(steady_now(), last_refill_);
  tokens_ = std::min(kCapacity, tokens_ + Seconds(now - last_refill_).count() * kTokensPerSecond);
  last_refill_ = now;
  if (tokens_ < 1)
    return std::chrono::ceil<std::chrono::milliseconds>(Seconds((1 - tokens_) / kTokensPerSecond));
  tokens_ -= 1;
  return 0ms;
}

}  // namespace quorva::clio
