// What a RENAME makes of a name that is only an example, with no file behind it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "rules/language/rule.h"

namespace quorva::rules {

// Nothing when the new name depends on more than the old one, or can't be made.
std::optional<std::string> rename_preview_name(const Action& action, const std::string& sample_name);

// Without samples it tries two usual names, unless the action looks for a text.
bool rename_changes_nothing(std::vector<std::string> sample_names, const Action& action);

}  // namespace quorva::rules
