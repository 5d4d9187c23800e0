// Files that nobody can read get no backup, and so they stay where they are. The others move.
#pragma once

#include <vector>

#include "base/phrase.h"
#include "files/backup/presort_backup.h"
#include "history/ledger/ledger_run.h"

namespace quorva {

// Takes their moves out. Answers why each of them stays.
std::vector<Sentence> leave_without_backup(std::vector<LedgerMove>& moves, const UnreadableFiles& unreadable);

}  // namespace quorva
