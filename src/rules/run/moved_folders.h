// What rules say of a folder follows it when it was moved or renamed: where they apply, where they put files,
// and what they ask of paths. Else the next file would make the old folder anew.
#pragma once

#include <map>
#include <set>
#include <string>

#include "db/engine/database.h"

namespace quorva::rules {

// The folders from which relative destinations count, by the ids of their rules.
using RuleRoots = std::map<std::string, std::string>;

// A person who renames "Bills" to "Bills 2025" may make a new "Bills", and mean that one from then on.
enum class Follow { kForGood, kWhileOldNameIsFree };

// Never fails.
void follow_moved_folder(Database& db, const std::string& from, const std::string& to, Follow follow,
                         const RuleRoots& roots = {});

// Where a folder lies under the old name again, rules say what they had said before. Asks the disks, and
// never fails.
void return_to_old_folders(Database& db);

// All below the outer one that follow_moved_folder() would know in a rule, whether they are there or not.
std::set<std::string> folders_in_rules(const Connection& db, const std::string& outer,
                                       const RuleRoots& roots);

}  // namespace quorva::rules
