// Folders in Spaces that rules name. Of a rename a watch tells, and the rules follow it. If the person
// renames or moves one while nobody watches, it is known again by its identity once a watch begins. Any
// thread may call, and none of these fails.
#pragma once

#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "os/watch.h"
#include "rules/run/moved_folders.h"
#include "spaces/list/space_state.h"

namespace quorva::spaces {

// Of the rules that work in one Space: in another one the same folder may still be there.
rules::RuleRoots roots_of_rules(const SpaceState& spaces);

// Which ones there are, for the time when nobody watches. Asks the disks.
void remember_rule_folders(Database& db, const std::vector<Space>& watched, const SpaceState& spaces);

// What a watch would have told of them since. Looks through the Space if one is gone.
std::vector<TreeEvent> missed_moves_of_rule_folders(Database& db, const Space& space, const Run& run);

}  // namespace quorva::spaces
