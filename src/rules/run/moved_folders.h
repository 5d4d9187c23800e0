// What rules say of a folder follows it when it was moved or renamed: where they apply, where they put files,
// and what they ask of paths. Else the next file would make the old folder anew.
#pragma once

#include <map>
#include <string>

#include "db/engine/database.h"

namespace quorva::rules {

// Never fails. `roots`: the folders from which relative destinations count, by the ids of their rules.
void follow_moved_folder(Database& db, const std::string& from, const std::string& to,
                         const std::map<std::string, std::string>& roots = {});

}  // namespace quorva::rules
