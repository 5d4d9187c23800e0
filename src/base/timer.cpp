#include "base/timer.h"

#include <condition_variable>
#include <map>
#include <mutex>

#include "base/thread.h"

namespace quorva {
namespace {

using Time = std::chrono::steady_clock::time_point;
using Key = std::pair<Time, uint64_t>;  // The number keeps calls for the same moment apart, and in order.

class Timer {
 public:
  Timer() {
    start_thread("timer", [this] { run(); }).detach();
  }

  Key add(Time when, std::function<void()> what) {
    std::lock_guard hold(lock_);
    const Key key{when, next_number_++};
    calls_.emplace(key, std::move(what));
    if (calls_.begin()->first == key) earlier_.notify_one();
    return key;
  }

  void remove(const Key& key) {
    std::function<void()> removed;  // Goes after the lock: what it holds may come back here.
    std::lock_guard hold(lock_);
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
      } else if (const Time next = calls_.begin()->first.first; next > std::chrono::steady_clock::now()) {
        earlier_.wait_until(hold, next);
      } else {
        auto what = std::move(calls_.begin()->second);
        calls_.erase(calls_.begin());
        hold.unlock();
        what();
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
  const Key key = the_timer().add(std::chrono::steady_clock::now() + time, std::move(what));
  return std::shared_ptr<void>(nullptr, [key](void*) { the_timer().remove(key); });
}

}  // namespace quorva
