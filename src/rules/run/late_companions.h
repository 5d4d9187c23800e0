// Whose a file is that belongs to another one, when that one has left already: edits, subtitles and the like
// that came later, or that a stop has left behind. Names don't tell, as cameras count anew. History knows
// which files have left from there under that name, and where they lie by now.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "db/ledger/file_tracing.h"
#include "files/move/file_groups.h"
#include "rules/run/planned_disk.h"

namespace quorva::rules {

struct LateCompanion {
  StandingMove left;        // The move by which its file has left from there.
  StandingMove last;        // The last one of that file, which lies at its end.
  bool is_unclear = false;  // It may as well belong to another one.
};
// Of these files, those that were left alone. Throws DatabaseError.
std::map<std::string, LateCompanion> late_companions(Database& db, const std::vector<std::string>& files,
                                                     PlannedDisk& disk);

FileGroups::Past past_in_history(Database& db);

}  // namespace quorva::rules
