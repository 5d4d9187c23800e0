// What the index lacks of what files tell about themselves: photos their place and camera, documents their
// pages and author. The search filters by it.
#pragma once

#include <string>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

// Below a folder; "" for all there are. Never fails: the next call goes on.
void read_missing_facts(Database& database, const std::string& folder, const Run& run);
// Of a file that is new, or was changed.
void read_facts_of(Database& database, const std::string& file);

}  // namespace quorva
