// For the start of the program, before anything moves files or closes entries of History. When the program
// was killed while files moved, their rows tell what was planned: here it is found out how far that came, and
// what is half done is cleared away. After this History tells the truth again, and every file that moved can
// be put back.
#pragma once

#include "db/database.h"

namespace quorva {

void recover_interrupted_runs(Database& db);

}  // namespace quorva
