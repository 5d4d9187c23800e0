// What can be said about a canonical rule without a file: problems, which keep it from being saved, and
// warnings about what works but may not be meant. All are sentences for the person.
#pragma once

#include <string>
#include <vector>

#include "base/phrase.h"
#include "rules/language/rule.h"

namespace quorva::rules {

struct RuleProblem {
  Sentence sentence;
  std::string place;  // In the rule: "actions/0/destination", "conditions/children/0/conditions/1".
};
std::vector<RuleProblem> rule_problems(const ConditionGroup& conditions, const std::vector<Action>& actions);

std::vector<Sentence> rule_warnings(const Rule& rule);  // Throws kRuleRefused with its problems, if any.

bool group_matches_every_file(const ConditionGroup& group);
bool group_matches_nearly_every_file(const ConditionGroup& group);  // Also: the name contains "e".
bool condition_matches_every_file(const Condition& condition);

// Such that only a model finds. A written date is found without one.
bool uses_entity_variables(const std::vector<Action>& actions);
bool uses_written_dates(const std::vector<Action>& actions);

}  // namespace quorva::rules
