/*
 * Holds the hashes whose turn is on in a set; a caller sleeps until its own is free or the run is
 * stopped.
 */
#include "clio/upload/content_turns.h"

namespace quorva::clio {

std::shared_ptr<void> ContentTurns::wait_for(const std::string& hash, const Run& run) {
  const auto wake = run.on_stop([this] {
    // Without the lock, a stop between a waiter's test and its sleep would go unheard.
    const std::lock_guard lock(mutex_);
    changed_.notify_all();
  });
  {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return run.stopped() || !taken_.contains(hash); });
    if (run.stopped()) throw Stopped();
    taken_.insert(hash);
  }
  // The pointer owns nothing: its deleter frees the hash when the last copy goes, so this object
  // must outlive it.
  return {this, [this, hash](void*) {
            const std::lock_guard lock(mutex_);
            taken_.erase(hash);
            changed_.notify_all();
          }};
}

}  // namespace quorva::clio
