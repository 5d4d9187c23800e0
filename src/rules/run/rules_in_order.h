// Several rules over the same files, lowest priority first. Each gets a file where the one before has left
// it, unless that one matched it and stops on a match, even if it failed.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::rules {

// What a person has begun is one entry of History, so that one undo takes it back.
//
// The caller holds a guard of automation_guard.h. Never asks about a broad run and never fails: a rule that
// can't be loaded or run leaves its reason in `error_message`. A stop ends it between two files.
RulesRunResult run_rules_in_order(Database& db, const std::vector<std::string>& rule_ids, RuleInput input,
                                  const Run& run);

// Plans the same without changing anything, each rule on what the earlier ones leave. `take` gets the plans;
// a run wouldn't carry out a refused one, and `errors` tells why. Answers the disk as all of them leave it.
// Throws Stopped.
using TakePlan = std::function<void(const Rule& rule, const RulePlan& plan, bool is_refused)>;
PlannedDisk plan_rules_in_order(Database& db, const std::vector<Rule>& rules, RuleInput input, const Run& run,
                                std::vector<Sentence>& errors, const TakePlan& take);

// What the next rule gets, once this one has done what is planned, or was refused.
void follow_plan(const Rule& rule, RulePlan plan, RuleInput& input, PlannedDisk& disk);

// Where each of the given files lies after these rules; nothing for one that was missing.
using LeftoverPaths = std::unordered_map<std::string, std::optional<std::string>>;
LeftoverPaths leftover_paths(const std::vector<std::string>& paths, const RulesRunResult& ran);

}  // namespace quorva::rules
