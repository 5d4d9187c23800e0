/*
 * Lets parses run side by side, except for those that ask to run alone. A turn is a handle whose
 * release changes the state under the mutex and wakes the waiters. Whoever has waited out its
 * patience goes on with a shared turn, so a hung parse delays others but doesn't hold them for
 * good.
 */
#include "documents/pdf/parse_gate.h"

#include "base/log.h"

namespace quorva {

std::shared_ptr<void> ParseGate::enter(const Run& run, std::chrono::seconds patience) {
  const Run wait = run.child(patience);
  const auto wake = wake_on_stop(wait);
  std::unique_lock lock(mutex_);
  // Newcomers also yield to a waiting solo parse, or a steady stream of them could keep it out.
  changed_.wait(lock, [&] { return (!solo_ && waiting_ == 0) || wait.stopped(); });
  // The wait ends on patience as well as on a stop; run itself tells which.
  if (run.stopped()) throw Stopped();
  if (solo_) {
    log_warn("[pdf] a solo parse is still running after {}s; no longer waiting for it", patience.count());
    solo_ = false;
    changed_.notify_all();
  }
  return shared_turn();
}

std::shared_ptr<void> ParseGate::enter_alone(const Run& run, std::chrono::seconds patience) {
  const Run wait = run.child(patience);
  const auto wake = wake_on_stop(wait);
  std::unique_lock lock(mutex_);
  const auto is_free = [&] { return !solo_ && running_ == 0; };
  ++waiting_;
  changed_.wait(lock, [&] { return is_free() || wait.stopped(); });
  --waiting_;
  changed_.notify_all();
  if (run.stopped()) throw Stopped();
  if (!is_free()) return shared_turn();
  solo_ = true;
  return std::shared_ptr<void>(this, [this](void*) {
    const std::lock_guard leaving(mutex_);
    solo_ = false;
    changed_.notify_all();
  });
}

std::shared_ptr<void> ParseGate::shared_turn() {
  ++running_;
  return std::shared_ptr<void>(this, [this](void*) {
    const std::lock_guard leaving(mutex_);
    --running_;
    changed_.notify_all();
  });
}

std::shared_ptr<void> ParseGate::wake_on_stop(const Run& run) {
  return run.on_stop([this] {
    // Without the lock, a notice between a waiter's check and its sleep would be lost.
    const std::lock_guard lock(mutex_);
    changed_.notify_all();
  });
}

}  // namespace quorva
