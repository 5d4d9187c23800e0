// What several rules together would do to some files, in a few numbers.
#pragma once

#include <string>
#include <vector>

#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::rules {

// Throws Error only for a protected folder; what goes wrong with a rule becomes a warning.
RulesDryRunSummary dry_run_rules(Database& db, const std::vector<std::string>& rule_ids, RuleInput input,
                                 const Run& run);

}  // namespace quorva::rules
