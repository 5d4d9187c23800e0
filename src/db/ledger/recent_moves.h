// What the watcher of a folder asks the ledger, to tell the program's own moves from a person's. A question
// that fails counts as "no".
#pragma once

#include <string_view>

#include "base/clock.h"
#include "db/engine/database.h"

namespace quorva {

bool recently_moved_by_app(const Connection& db, std::string_view target_path, WallTime since);

bool is_path_in_ledger(const Connection& db, std::string_view path);  // As a source or as a target.

}  // namespace quorva
