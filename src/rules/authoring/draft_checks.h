// What is wrong with rules that a model wrote, before a person sees them. The problems are worded for the
// model, which gets one try to mend them. No file and no database is looked at.
#pragma once

#include <vector>

#include "base/phrase.h"
#include "rules/authoring/generated_rule.h"

namespace quorva::rules {

// The rules of a reply in canonical form. One that sends each of its ANY conditions to a destination of its
// own becomes one rule for each. Throws Error for several destinations that cannot be taken apart so.
std::vector<GeneratedRule> check_generated_rule(const AIRuleGenerationResult& reply);

std::vector<Sentence> rename_rule_problems(const std::vector<GeneratedRule>& rules);  // Not only of renames.

}  // namespace quorva::rules
