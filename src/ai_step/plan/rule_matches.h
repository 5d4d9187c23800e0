// What a Space's rules would do with each of some files: a dry run of one rule after the other.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::ai_step {

struct RuleMatchSummary {
  std::vector<std::string> rule_names;  // In the order in which they run.
  std::vector<rules::ActionDescription> rule_actions;
  std::optional<std::string> rule_folder;  // Where the last MOVE puts it, as a whole path.
  std::string name;                        // That it has after them.
  bool claimed = false;                    // A rule that stops on a match has matched it.

  bool is_filed() const { return rule_folder || claimed; }
};

// By path; a file that no rule matches has no entry. A rule that can't be previewed adds a warning.
using RuleMatches = std::unordered_map<std::string, RuleMatchSummary>;
RuleMatches match_rules(Database& db, const std::vector<rules::Rule>& rules, rules::RuleInput input,
                        std::vector<Sentence>& warnings, const Run& run);

}  // namespace quorva::ai_step
