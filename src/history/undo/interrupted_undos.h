// Undos that the program didn't live to finish. The person is asked whether to finish them, which is to undo
// the same run again, or to leave it at that.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "history/undo/undo_records.h"

namespace quorva {

// Of the last 30 days, newest first, with a restore of everything at the end. None while an undo runs, and
// none of which nothing is left to do, whoever has brought the files home. Asks the disk.
std::vector<InterruptedUndo> get_interrupted_undos(Database& db);
// Without a session: the restore of everything. Does nothing while an undo runs.
void dismiss_interrupted_undo(Database& db, const std::optional<std::string>& session_id);

}  // namespace quorva
