// Lets a suspect, a PDF that was being read at a crash, be read alone: a second crash can then be laid on it
// and on no other file. Waiting suspects hold other files back, and nobody waits longer than its patience.
#pragma once

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>

#include "base/task.h"

namespace quorva {

class ParseGate {
 public:
  // The turn lasts until the returned handle goes. Both throw Stopped.
  [[nodiscard]] std::shared_ptr<void> enter(const Run& run,
                                            std::chrono::seconds patience = std::chrono::seconds(20));
  [[nodiscard]] std::shared_ptr<void> enter_alone(const Run& run,
                                                  std::chrono::seconds patience = std::chrono::seconds(10));

 private:
  std::shared_ptr<void> wake_on_stop(const Run& run);
  std::shared_ptr<void> shared_turn();  // Under the lock.

  std::mutex mutex_;
  std::condition_variable changed_;
  int running_ = 0;
  int waiting_ = 0;
  bool solo_ = false;
};

}  // namespace quorva
