#include "base/workers.h"

#include <condition_variable>
#include <deque>
#include <mutex>

#include "base/error.h"
#include "base/panic.h"
#include "base/thread.h"

namespace quorva {

namespace {
constexpr std::chrono::seconds kIdleTime{10};
}

struct Workers::Queue {
  Queue(std::string thread_name, size_t most_threads)
      : thread_name(std::move(thread_name)), most_threads(most_threads) {}

  const std::string thread_name;
  const size_t most_threads;

  std::mutex mutex;
  std::condition_variable work_or_end;
  std::condition_variable thread_gone;
  std::deque<std::function<void()>> work;
  size_t threads = 0;
  size_t idle = 0;  // A thread that was woken counts as idle until it has taken its work off the queue.
  bool ending = false;

  void run_thread() {
    std::unique_lock lock(mutex);
    while (wait_for_work(lock)) {
      auto next = std::move(work.front());
      work.pop_front();
      lock.unlock();
      try {
        next();
        next = nullptr;  // What it held goes before the thread counts as idle.
      } catch (...) {
        write_panic_log();
      }
      lock.lock();
    }
    --threads;
    thread_gone.notify_all();
  }

  bool wait_for_work(std::unique_lock<std::mutex>& lock) {
    ++idle;
    work_or_end.wait_for(lock, kIdleTime, [&] { return ending || !work.empty(); });
    --idle;
    return !work.empty();
  }
};

Workers::Workers(std::string thread_name, size_t most_threads)
    : queue_(std::make_shared<Queue>(std::move(thread_name), most_threads)) {}

Workers::~Workers() {
  std::unique_lock lock(queue_->mutex);
  queue_->ending = true;
  queue_->work_or_end.notify_all();
  queue_->thread_gone.wait(lock, [&] { return queue_->threads == 0; });
}

void Workers::add(std::function<void()> work) {
  {
    std::lock_guard lock(queue_->mutex);
    queue_->work.push_back(std::move(work));
    if (queue_->work.size() > queue_->idle && queue_->threads < queue_->most_threads) start_another();
  }
  queue_->work_or_end.notify_one();  // Without the lock, which the woken thread takes first.
}

void Workers::start_another() {
  try {
    start_thread(queue_->thread_name, [queue = queue_] { queue->run_thread(); }).detach();
    ++queue_->threads;
  } catch (const Error&) {
    if (queue_->threads > 0) return;  // Those that there are will come to it.
    queue_->work.pop_back();
    throw;
  }
}

}  // namespace quorva
