// The renames of a generated rule, tried on the model's own examples. Models often describe the right rename
// and write another.
#pragma once

#include <vector>

#include "base/phrase.h"
#include "rules/authoring/generated_rule.h"

namespace quorva::rules {

std::vector<Sentence> rename_problems(const GeneratedRule& rule);
bool has_idle_rename(const GeneratedRule& rule);  // One that changes no name.

}  // namespace quorva::rules
