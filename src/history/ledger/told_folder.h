// A folder that was moved or renamed while nobody watched, and of which the person has told where it is now.
#pragma once

#include <string>

#include "db/engine/database.h"

namespace quorva {

// All that runs have put there, or taken from there, lies in its new place, be that on another disk. Never
// fails. Asks the disk.
void follow_folder_in_history(Database& db, const std::string& from, const std::string& to);

}  // namespace quorva
