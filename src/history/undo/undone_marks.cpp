#include "history/undo/undone_marks.h"

#include <utility>

#include "base/log.h"
#include "base/thread.h"
#include "db/ledger/file_operations.h"
#include "history/ledger/ledger_run.h"

namespace quorva {
namespace {

// Each time waits for the disk, and holds up the ledger. So it begins when that has just written the rows of
// its next moves. What a kill leaves unmarked is marked by ledger/recovery.
constexpr size_t kAtOnce = LedgerRun::kMovesAtOnce + 1;

}  // namespace

UndoneMarks::~UndoneMarks() {
  if (thread_.joinable()) thread_.join();
}

void UndoneMarks::add(std::string row) {
  waiting_.push_back(std::move(row));
  if (waiting_.size() < kAtOnce) return;
  wait();
  next_ = std::exchange(waiting_, {});
  try {
    thread_ = start_thread("undone", [this] { store_next(); });
  } catch (const Error&) {  // No thread can be had.
    store_next();
  }
}

void UndoneMarks::store() {
  wait();
  next_ = std::exchange(waiting_, {});
  store_next();
  wait();
}

// Rows that could not be stored wait again.
void UndoneMarks::wait() {
  if (thread_.joinable()) thread_.join();
  waiting_.insert(waiting_.end(), next_.begin(), next_.end());
  next_.clear();
}

void UndoneMarks::store_next() {
  if (next_.empty()) return;
  try {
    settle_file_operations(db_, next_);
    next_.clear();
  } catch (const DatabaseError& error) {
    log_warn("{} operations can't be marked undone yet: {}", next_.size(), error.what());
  }
}

}  // namespace quorva
