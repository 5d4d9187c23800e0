/*
 * Lets a second thread do the moves and hand over its results in a list behind a mutex. The
 * calling thread empties that list about every two milliseconds and calls `after_each` itself,
 * numbering the results as they arrive. With fewer than 200 moves, or when no thread can be
 * started, all of it happens on the calling thread.
 */
#include "history/undo/move_beside.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <mutex>
#include <thread>
#include <utility>

#include "base/error.h"
#include "base/thread.h"

namespace quorva {
namespace {

constexpr size_t kManyMoves = 200;  // Are worth a thread of their own.
constexpr std::chrono::milliseconds kPause{2};

// Waits for the thread on every way out.
struct Joined {
  std::thread thread;
  std::atomic<bool> is_left = false;

  ~Joined() {
    is_left = true;
    if (thread.joinable()) thread.join();
  }
};

}  // namespace

void move_beside(LedgerRun& ledger, const std::vector<LedgerMove>& moves, const Run& run,
                 const LedgerRun::AfterEach& after_each) {
  if (moves.size() < kManyMoves) return ledger.move_all(moves, run, after_each);
  std::mutex mutex;
  std::vector<LedgerMoveResult> results;
  Joined mover;
  std::packaged_task<void()> task([&] {
    ledger.move_all(moves, run, [&](size_t, const LedgerMoveResult& result) {
      if (mover.is_left) throw Stopped();
      const std::lock_guard lock(mutex);
      results.push_back(result);
    });
  });
  std::future<void> end = task.get_future();
  try {
    mover.thread = start_thread("moves", std::ref(task));
  } catch (const Error&) {  // No thread can be had.
    return ledger.move_all(moves, run, after_each);
  }
  size_t next = 0;
  for (bool has_ended = false; !has_ended;) {
    // Asked before the results are taken: the other way round, those added in between would be
    // lost in the last round.
    has_ended = end.wait_for(kPause) == std::future_status::ready;
    std::unique_lock lock(mutex);
    const std::vector<LedgerMoveResult> moved = std::exchange(results, {});
    // `after_each` may be slow, and the moves needn't wait for it.
    lock.unlock();
    for (const LedgerMoveResult& result : moved) after_each(next++, result);
  }
  end.get();  // Throws what the thread has thrown.
}

}  // namespace quorva
