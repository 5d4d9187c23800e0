#include "rules/run/rule_plan.h"

#include <algorithm>
#include <unordered_map>

#include "base/text.h"
#include "rules/language/checks.h"
#include "rules/language/folders.h"
#include "rules/run/entity_values.h"
#include "rules/run/own_output.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/special_folders.h"

namespace quorva::rules {
namespace {

struct Root {
  std::optional<std::string> folder;
  bool is_guessed;
};

Root root_of(const Rule& rule, const RuleInput& input) {
  if (input.root && input.root->starts_with('/')) return {normal_path(*input.root), input.root_is_guessed};
  const std::string scope(trim(rule.scope_folder_path.value_or("")));
  if (scope.starts_with('/')) return {normal_path(scope), false};
  return {common_parent_dir(input.paths), true};
}

}  // namespace

void RuleInput::guess_missing_root() {
  if (root) return;
  root = common_parent_dir(paths);
  root_is_guessed = true;
}

std::string RulePlan::target_of(const PlannedFile& file) const {
  std::string path = file.path;
  for (size_t i = 0; i < file.actions.prepared.size(); ++i) {
    path = path_after_action(actions[i], file.actions.prepared[i], path);
  }
  return path;
}

RulePlan plan_rule(Database& db, const Rule& rule, const RuleInput& input, const Run& run,
                   const ConditionListener& listener) {
  PatternBudget budget;
  RulePlan plan{.actions = {rule.actions.begin(), rule.actions.end()},
                .choice = choose_files(rule, input.paths, budget, run, listener),
                .files = {}};
  std::vector<FileMetadata> matched = std::exchange(plan.choice.matched, {});

  const Root root = root_of(rule, input);
  const Places places{root.folder, special_folders()};
  const bool may_meet_own_output =
      rule.id && (may_reprocess_own_output(rule) || (root.is_guessed && moves_below_applied_folder(rule)));
  FileEntityValues entities;
  if (uses_entity_variables(rule.actions)) {
    entities = entity_values_for_files(db, matched);
    plan.without_entities = std::ssize(matched) - std::ssize(entities);
  }

  // In a watched folder each save of a note would else give it a longer name, under the editor's hands.
  PlacedBy past(db);
  const auto is_own_output = [&](const FileMetadata& file) {
    return already_processed_by_rule(past, *rule.id, file) ||
           (input.is_unattended && is_place_of_own_output(past, *rule.id, file.path));
  };
  const bool renames = std::ranges::count(plan.actions, ActionKind::kRename, &ReadyAction::kind) > 0;
  SafeDestinations destinations;
  const auto check_folder = [&](const std::string& folder) {
    destinations.validate_move_destination(folder);
  };
  const EntityValues none;
  for (FileMetadata& file : matched) {
    if (run.stopped()) throw Stopped();
    PlannedFile& planned = plan.files.emplace_back(PlannedFile{file.path});
    planned.is_own_output = may_meet_own_output && is_own_output(file);
    if (planned.is_own_output) continue;
    NameBeforeRule before{file.name};
    if (rule.id && renames) before = name_before_rule(past, *rule.id, file.path);
    file.name = std::move(before.name);
    const auto own = entities.find(file.path);
    const TemplateValues values{.file = file,
                                .entities = own == entities.end() ? none : own->second,
                                .places = places,
                                .keeps_name = before.is_settled};
    planned.actions = plan_rule_actions(plan.actions, values, budget, check_folder);
  }
  return plan;
}

std::optional<Sentence> find_rename_collision(const RulePlan& plan) {
  if (std::ranges::count(plan.actions, ActionKind::kRename, &ReadyAction::kind) == 0) return std::nullopt;
  std::unordered_map<std::string, int> files_by_target;
  std::string fullest;
  int most = 1;
  for (const PlannedFile& file : plan.files) {
    if (!file.is_acted_on()) continue;
    const std::string target = plan.target_of(file);
    if (name_of(target) == name_of(file.path)) continue;  // It would get a number.
    if (const int files = ++files_by_target[target]; files > most)
      std::tie(fullest, most) = std::pair(target, files);
  }
  if (most == 1) return std::nullopt;
  return Sentence(kNamesCollide, {{"files", most}, {"name", name_of(fullest)}});
}

}  // namespace quorva::rules
