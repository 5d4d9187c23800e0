// What is wrong with rules that a model wrote, before a person sees them. The problems are worded for the
// model, which gets one try to mend them. No file and no database is looked at.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "rules/authoring/generated_rule.h"

namespace quorva::rules {

// The rules of a reply in canonical form. One that sends each of its ANY conditions to a destination of its
// own becomes one rule for each. Throws Error for several destinations that cannot be taken apart so.
std::vector<GeneratedRule> check_generated_rule(const AIRuleGenerationResult& reply);

std::vector<std::string> rename_rule_problems(
    const std::vector<GeneratedRule>& rules);  // Not only of renames.

// For the person, when one of the renames changes no name.
std::optional<std::string> rename_noop_message(const std::vector<GeneratedRule>& rules);

}  // namespace quorva::rules
