// Crash recovery, at the start and before anything moves files or closes entries of History. When the program
// was killed while files moved, their rows tell what was planned: here it is found out how far that came, and
// what is half done is cleared away. After this History tells the truth again, and every file that moved can
// be put back.
//
//   reconcile_interrupted_sessions(db, recover_interrupted_runs(db));
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

// Answers the runs that must be looked at again: their drive isn't there, or the disk fails.
std::vector<std::string> recover_interrupted_runs(Database& db);

}  // namespace quorva
