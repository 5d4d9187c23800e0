// The moves that an undo has thought out. Many of them begin on a thread of their own, while the caller still
// looks for the files that go next. Nobody else may use the ledger meanwhile.
//
//   PlannedMoves planned(&ledger, run);
//   planned.add(move);
//   if (planned.size() == PlannedMoves::kMany) planned.start();
//   ...
//   planned.finish(after_each);   // Waits, and tells of each in its turn. Then it is empty again.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <future>
#include <mutex>
#include <thread>
#include <vector>

#include "base/clock.h"
#include "base/task.h"
#include "history/ledger/ledger_run.h"

namespace quorva {

class PlannedMoves {
 public:
  static constexpr size_t kMany = 200;  // Are worth a thread of their own.

  // Without a ledger they are only kept: for a check.
  PlannedMoves(LedgerRun* ledger, const Run& run) : ledger_(ledger), run_(run) {}
  PlannedMoves(const PlannedMoves&) = delete;
  PlannedMoves& operator=(const PlannedMoves&) = delete;
  ~PlannedMoves();  // Lets the file that is under way arrive. The others stay.

  bool empty() const { return moves_.empty(); }
  size_t size() const { return moves_.size(); }
  const LedgerMove& operator[](size_t i) const { return moves_[i]; }

  void add(LedgerMove move);
  void start();
  bool have_started() const { return thread_.joinable(); }
  // Nobody has heard yet of those that have moved.
  bool have_waited_long() const;

  // As `LedgerRun::move_all` does, but a moment later when they have started: the next ones may have moved,
  // too.
  void finish(const LedgerRun::AfterEach& after_each);
  // For a caller who can't go on: the others stay, and it still hears of those that have moved.
  void give_up(const LedgerRun::AfterEach& after_each);
  void clear();

 private:
  const LedgerMove* wait_for(size_t index);
  void end_adding();
  void take_in(const LedgerRun::AfterEach& after_each);

  LedgerRun* const ledger_;
  const Run run_;
  std::mutex mutex_;  // Only the caller changes `moves_`, so it may read them without.
  std::condition_variable complete_;
  std::deque<LedgerMove> moves_;  // They never move in memory: the ledger points to them.
  bool are_complete_ = false;
  std::vector<LedgerMoveResult> results_;
  size_t told_ = 0;  // Of the results.
  std::atomic<bool> is_left_ = false;
  SteadyTime started_;
  std::future<void> end_;
  std::thread thread_;
};

}  // namespace quorva
