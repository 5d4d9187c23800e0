// What a rule would do to some files, in sentences. Nothing is changed, and no guard is needed. What a run
// would record or refuse becomes a note or a skipped action; these throw Error only for a protected folder, a
// slow pattern and a rule that can't be had.
#pragma once

#include <string>
#include <vector>

#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::rules {

FileActionPreview describe_file(const RulePlan& plan, const PlannedFile& file);  // A row for each action.

RuleDryRunResult dry_run_rule_by_id(Database& db, const std::string& rule_id, RuleInput input,
                                    const Run& run);

// Of rules that are still being edited, in the order in which they would run, each on what the earlier ones
// leave. They are checked as they would be when saved.
std::vector<RuleDryRunResult> dry_run_drafts(Database& db, std::vector<Rule> drafts, RuleInput input,
                                             const Run& run);

}  // namespace quorva::rules
