/*
 * Runs calls at their moment on one thread of its own, which sleeps until the earliest is due. A
 * handle from call_later removes its call when it goes. The lock guards the map but is free while
 * a call runs, so calls may add or remove others.
 */
#include "base/timer.h"

#include <condition_variable>
#include <map>
#include <mutex>

#include "base/clock.h"
#include "base/thread.h"

namespace quorva {
namespace {

using Key =
    std::pair<SteadyTime, uint64_t>;  // The number keeps calls for the same moment apart, and in order.

class Timer {
 public:
  Timer() {
    start_thread("timer", [this] { run(); }).detach();
  }

  Key add(SteadyTime when, std::function<void()> what) {
    std::lock_guard hold(lock_);
    const Key key{when, next_number_++};
    calls_.emplace(key, std::move(what));
    // Only a new earliest call shortens the sleep; for others the thread wakes in time anyway.
    if (calls_.begin()->first == key) earlier_.notify_one();
    return key;
  }

  void look_at_clock() {
    std::lock_guard hold(lock_);
    earlier_.notify_one();
  }

  void remove(const Key& key) {
    std::function<void()> removed;  // Goes after the lock: what it holds may come back here.
    std::lock_guard hold(lock_);
    // A call that has begun is no longer in the map, and this does not wait for it.
    if (auto call = calls_.find(key); call != calls_.end()) {
      removed = std::move(call->second);
      calls_.erase(call);
    }
  }

 private:
  void run() {
    std::unique_lock hold(lock_);
    while (true) {
      if (calls_.empty()) {
        earlier_.wait(hold);
      } else if (const auto left = calls_.begin()->first.first - steady_now(); left.count() > 0) {
        earlier_.wait_for(hold, left);
      } else {
        auto what = std::move(calls_.begin()->second);
        calls_.erase(calls_.begin());
        hold.unlock();
        what();
        // Let go before locking again, as it may own a timer handle, whose end takes the lock.
        what = nullptr;
        hold.lock();
      }
    }
  }

  std::mutex lock_;
  std::condition_variable earlier_;
  std::map<Key, std::function<void()>> calls_;
  uint64_t next_number_ = 0;
};

// Never destroyed: its thread runs until the process is gone.
Timer& the_timer() {
  static Timer& timer = *new Timer;
  return timer;
}

}  // namespace

std::shared_ptr<void> call_later(std::chrono::nanoseconds time, std::function<void()> what) {
  const Key key = the_timer().add(steady_now() + time, std::move(what));
  // The pointer is null, yet shared_ptr still runs the deleter: the handle matters by its
  // lifetime, not its value.
  return std::shared_ptr<void>(nullptr, [key](void*) { the_timer().remove(key); });
}

void look_at_clock() {
  the_timer().look_at_clock();
}

}  // namespace quorva
