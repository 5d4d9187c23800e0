// Carries out a plan: the one place where a rule changes files. Every move goes through History, and the
// files that will move are first copied into a zip. A run that moves nothing leaves neither.
#pragma once

#include "history/ledger/ledger_run.h"
#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::rules {

// Adds what happened to each file to `result`. A stop ends it between two files. Throws Error, before
// anything is changed, when History can't be opened.
void execute_plan(Database& db, const RulePlan& plan, const LedgerRun::Entry& entry, const Run& run,
                  RuleRunResult& result);

}  // namespace quorva::rules
