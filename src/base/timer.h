// Things to do later, all on one thread. For short calls only: the next one waits for them. Time is that of
// base/clock, so in tests it passes when they say so.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

namespace quorva {

// Calls `what` after that time, unless the returned handle has gone before. A call that has already begun is
// not waited for, so `what` keeps alive whatever it touches.
[[nodiscard]] std::shared_ptr<void> call_later(std::chrono::nanoseconds time, std::function<void()> what);

void look_at_clock();  // Somebody has moved it.

}  // namespace quorva
