// Which of several equal files stays where it is: the one that people would miss at its place.
#pragma once

#include <string>
#include <vector>

#include "duplicates/records.h"

namespace quorva {

// Where files lie until somebody sorts them, as this desktop calls it: "downloads". In lower case.
std::vector<std::string> passing_folders();

// Sets the group's keeper, and the rule that found it.
void choose_keeper(DuplicateGroup& group, const std::vector<std::string>& passing_folders);

// Files that lie side by side, such as a photo and its description, may have copies side by side, too. What
// stays of them stays together. For groups that have their keepers, in the order of their list.
void keep_companions_together(std::vector<DuplicateGroup>& groups);

}  // namespace quorva
