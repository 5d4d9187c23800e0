/*
 * Hands moves one by one to the ledger, which asks for the next through `wait_for` and is held
 * there until it is added or adding has ended. With a thread this begins while the caller still
 * adds; the results then queue up under the mutex, and `finish` or `give_up` tells them on the
 * caller's own thread. Without one, `finish` moves them all itself.
 */
#include "history/undo/planned_moves.h"

#include <chrono>
#include <utility>

#include "base/error.h"
#include "base/thread.h"

namespace quorva {
namespace {

// Far shorter than thousands of moves take, and far longer than to wake a thread.
constexpr std::chrono::milliseconds kPause{2};
constexpr std::chrono::milliseconds kLong{500};

}  // namespace

PlannedMoves::~PlannedMoves() {
  is_left_ = true;
  clear();
}

void PlannedMoves::add(LedgerMove move) {
  const std::lock_guard lock(mutex_);
  moves_.push_back(std::move(move));
}

void PlannedMoves::start() {
  const auto task = std::make_shared<std::packaged_task<void()>>([this] {
    const auto after_each = [this](size_t, const LedgerMoveResult& result) {
      {
        const std::lock_guard lock(mutex_);
        results_.push_back(result);
      }
      if (is_left_) throw Stopped();
    };
    ledger_->move_all([this](size_t i) { return wait_for(i); }, run_, after_each);
  });
  end_ = task->get_future();
  started_ = steady_now();
  try {
    thread_ = start_thread("moves", [task] { (*task)(); });
  } catch (const Error&) {  // No thread can be had. Then they move in `finish`.
  }
}

bool PlannedMoves::have_waited_long() const {
  return have_started() && steady_now() - started_ > kLong;
}

const LedgerMove* PlannedMoves::wait_for(size_t index) {
  // `add` wakes nobody, so the wait looks again every 2 ms by itself.
  std::unique_lock lock(mutex_);
  while (index >= moves_.size() && !are_complete_) complete_.wait_for(lock, kPause);
  return index < moves_.size() ? &moves_[index] : nullptr;
}

void PlannedMoves::end_adding() {
  {
    const std::lock_guard lock(mutex_);
    are_complete_ = true;
  }
  complete_.notify_all();
}

void PlannedMoves::finish(const LedgerRun::AfterEach& after_each) {
  end_adding();
  if (have_started()) {
    take_in(after_each);
  } else {
    ledger_->move_all([this](size_t i) { return wait_for(i); }, run_, after_each);
  }
}

void PlannedMoves::give_up(const LedgerRun::AfterEach& after_each) {
  is_left_ = true;
  end_adding();
  // After a whole `finish` the end has been taken already, and nothing is left to tell.
  if (!have_started() || !end_.valid()) return;
  try {
    take_in(after_each);
  } catch (const Stopped&) {  // So it ends then.
  }
}

void PlannedMoves::take_in(const LedgerRun::AfterEach& after_each) {
  for (bool has_ended = false; !has_ended;) {
    // Asked before the results are read: once the end is there no more can come, so that last
    // round tells them all.
    has_ended = end_.wait_for(kPause) == std::future_status::ready;
    std::unique_lock lock(mutex_);
    while (told_ < results_.size()) {
      // A copy, as the vector may grow and move in memory while the lock is open for `after_each`.
      const LedgerMoveResult result = results_[told_];
      lock.unlock();
      after_each(told_++, result);
      lock.lock();
    }
  }
  end_.get();  // Throws what the thread has thrown.
}

void PlannedMoves::clear() {
  // Without this the thread could wait for a next move forever, and `join` with it.
  end_adding();
  if (thread_.joinable()) thread_.join();
  moves_.clear();
  results_.clear();
  told_ = 0;
  are_complete_ = false;
}

}  // namespace quorva
