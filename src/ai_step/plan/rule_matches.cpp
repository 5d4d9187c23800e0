/*
 * Gathers, for each matched file, what the rules would do to it. plan_rules_in_order() hands every
 * plan to a callback, which merges the plan's files into one summary per path, so several rules
 * can add to the same entry.
 */
#include "ai_step/plan/rule_matches.h"

#include "rules/language/folders.h"
#include "rules/run/preview.h"
#include "rules/run/rules_in_order.h"

namespace quorva::ai_step {
namespace {

void add_match(RuleMatchSummary& match, const rules::Rule& rule, rules::FileActionPreview file) {
  match.rule_names.push_back(rule.name);
  match.claimed = rule.stop_on_match;
  for (rules::ActionDescription& action : file.actions) {
    // A later move replaces an earlier one; actions without a target leave the folder alone.
    if (action.target_path) match.rule_folder = action.target_path;
    match.rule_actions.push_back(std::move(action));
  }
}

}  // namespace

RuleMatches match_rules(Database& db, const std::vector<rules::Rule>& rules, rules::RuleInput input,
                        std::vector<Sentence>& warnings, const Run& run) {
  RuleMatches matches;
  const auto take = [&](const rules::Rule& rule, const rules::RulePlan& plan, bool is_refused) {
    // A refused plan matters only if its rule stops on a match: it then claims the file, with no
    // actions and under its unchanged name.
    if (is_refused && !rule.stop_on_match) return;
    for (const rules::PlannedFile& file : plan.files) {
      // The key is the path on disk, not the planned one, so callers can look up the paths they
      // passed in.
      RuleMatchSummary& match = matches[plan.disk.file_at(file.target).on_disk];
      match.name = rules::name_of(is_refused ? file.path : file.target);
      add_match(match, rule, is_refused ? rules::FileActionPreview{} : describe_file(plan, file));
    }
  };
  plan_rules_in_order(db, rules, std::move(input), run, warnings, take);
  return matches;
}

}  // namespace quorva::ai_step
