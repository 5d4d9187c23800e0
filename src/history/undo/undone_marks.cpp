#include "history/undo/undone_marks.h"

#include <algorithm>
#include <iterator>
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

void UndoneMarks::add(OperationKey row, Sentence told) {
  if (!told.empty()) waiting_.told.emplace_back(row.id, std::move(told));
  waiting_.rows.push_back(std::move(row));
  if (waiting_.rows.size() < kAtOnce) return;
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
  std::ranges::move(next_.rows, std::back_inserter(waiting_.rows));
  std::ranges::move(next_.told, std::back_inserter(waiting_.told));
  next_ = {};
}

void UndoneMarks::store_next() {
  if (next_.rows.empty()) return;
  try {
    settle_file_operations(db_, next_.rows, next_.told);
    next_ = {};
  } catch (const DatabaseError& error) {
    log_warn("{} operations can't be marked undone yet: {}", next_.rows.size(), error.what());
  }
}

}  // namespace quorva
