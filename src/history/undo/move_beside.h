// Moves many files on a thread of their own, while the caller takes in what has become of those before.
#pragma once

#include <vector>

#include "base/task.h"
#include "history/ledger/ledger_run.h"

namespace quorva {

// The same as `LedgerRun::move_all`, but `after_each` is called a moment later, when the next ones may have
// moved already. Nobody else may use the ledger meanwhile, except `after_each` when there are few moves.
void move_beside(LedgerRun& ledger, const std::vector<LedgerMove>& moves, const Run& run,
                 const LedgerRun::AfterEach& after_each);

}  // namespace quorva
