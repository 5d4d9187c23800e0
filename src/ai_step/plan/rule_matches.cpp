#include "ai_step/plan/rule_matches.h"

#include "rules/run/preview.h"

namespace quorva::ai_step {
namespace {

void add_match(RuleMatchSummary& match, const rules::Rule& rule, const rules::FileActionPreview& file) {
  match.rule_names.push_back(rule.name);
  match.claimed = rule.stop_on_match;
  for (const rules::ActionDescription& action : file.actions) {
    if (action.target_path && !action.skipped) match.rule_folder = action.target_path;
    match.rule_actions.push_back(action);
  }
}

}  // namespace

RuleMatches match_rules(Database& db, const std::vector<rules::Rule>& rules, rules::RuleInput input,
                        std::vector<Sentence>& warnings, const Run& run) {
  RuleMatches matches;
  for (const rules::Rule& rule : rules) {
    if (input.paths.empty()) break;
    try {
      const rules::RuleDryRunResult preview = preview_automation(db, rule, input, {}, run);
      for (const auto& file : preview.actions_preview) add_match(matches[file.file_path], rule, file);
    } catch (const Error& error) {
      warnings.push_back(error.sentence());
    }
    std::erase_if(input.paths, [&](const std::string& path) {
      const auto match = matches.find(path);
      return match != matches.end() && match->second.claimed;
    });
  }
  return matches;
}

}  // namespace quorva::ai_step
