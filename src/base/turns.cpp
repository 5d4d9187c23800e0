/*
 * One mutex and one condition variable serve every name, so each release wakes all waiters to look
 * again.
 */
#include "base/turns.h"

namespace quorva {

std::shared_ptr<void> Turns::take(const std::string& name, const Run& run) {
  const auto wake = run.on_stop([this] {
    // Without the mutex, a stop could fall between a waiter's check and its sleep, and wake
    // nobody.
    const std::lock_guard lock(mutex_);
    changed_.notify_all();
  });
  {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return run.stopped() || !taken_.contains(name); });
    if (run.stopped()) throw Stopped();
    taken_.insert(name);
  }
  return {this, [this, name](void*) {
            const std::lock_guard lock(mutex_);
            taken_.erase(name);
            changed_.notify_all();
          }};
}

}  // namespace quorva
