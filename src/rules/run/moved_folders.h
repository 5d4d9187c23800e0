// What rules say of a folder follows it when it was moved or renamed: where they apply, where they put files,
// and what they ask of paths. Else the next file would make the old folder anew.
#pragma once

#include <string>

#include "db/engine/database.h"

namespace quorva::rules {

void follow_moved_folder(Database& db, const std::string& from, const std::string& to);  // Never fails.

}  // namespace quorva::rules
