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

RuleDryRunResult preview_automation(Database& db, const Rule& rule, const RuleInput& input,
                                    std::vector<Sentence> first_notes, const Run& run);

RuleDryRunResult dry_run_rule_by_id(Database& db, const std::string& rule_id, const RuleInput& input,
                                    const Run& run);

// Of a rule that is still being edited. It is checked as it would be when saved.
RuleDryRunResult dry_run_draft(Database& db, Rule draft, const RuleInput& input, const Run& run);

}  // namespace quorva::rules
