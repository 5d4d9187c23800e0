// The canonical form of a rule, in which it is stored, checked and previewed: every word in its one spelling,
// every parameter under its one key. Nothing here fails; what isn't known stays, for checks.h to name.
#pragma once

#include "rules/language/rule.h"

namespace quorva::rules {

// A RENAME whose pattern has a folder in it becomes a MOVE and a RENAME.
void canonicalize_rule(Rule& rule);

void canonicalize_condition_group(ConditionGroup& group);  // Drops child groups that hold nothing.
void canonicalize_action(Action& action);

}  // namespace quorva::rules
