// What a model has to know of the disk to write a rule: what the files are called, and which folders there
// are.
#pragma once

#include <optional>
#include <string>

namespace quorva::rules {

// Of the folder that the rule is for, and of those of the person's own ("Documents") that the wish names.
// Empty when there is nothing to tell.
std::string surroundings(const std::string& wish, const std::optional<std::string>& folder);

}  // namespace quorva::rules
