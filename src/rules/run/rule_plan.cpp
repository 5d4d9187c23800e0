#include "rules/run/rule_plan.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "rules/language/checks.h"
#include "rules/language/folders.h"
#include "rules/run/entity_values.h"
#include "rules/run/own_output.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/special_folders.h"
#include "rules/run/stored_rules.h"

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

// Finds the place that each file gets, in the order in which they move.
class Placing {
 public:
  Placing(const Rule& rule, const RuleInput& input, bool root_is_guessed, RulePlan& plan)
      : is_unattended_(input.is_unattended), root_is_guessed_(root_is_guessed), plan_(plan) {
    run_.entry = std::make_shared<const StandingMove::Entry>(rule.id ? history_prompt(rule) : "",
                                                             stamp_of({{rule}, {}}));
  }

  void place(PlannedFile& file, const ChosenFile& chosen, const OwnOutput* own) {
    file.wanted = file.target = file.path;
    if (file.actions.failure) return;
    if (own) keep_own_output(file, chosen, *own);
    if (file.is_own_output) return;
    leave_out_impossible_moves(file);
    file.wanted = last_place(file);
    if (file.wanted != file.path) file.target = free_place(file);
    remember(file);
  }

 private:
  bool has(ActionKind kind) const { return std::ranges::count(plan_.actions, kind, &ReadyAction::kind) > 0; }

  std::vector<PlannedStep> steps(const PlannedFile& file) const {
    return steps_of(plan_.actions, file, file.path,
                    [&](size_t action) { return file.impossible.contains(action); });
  }

  std::string last_place(const PlannedFile& file) const {
    const std::vector<PlannedStep> way = steps(file);
    return way.empty() ? file.path : way.back().to;
  }

  // What the rule has made stays as it is, unless the rule does something else by now, or the file was
  // edited.
  void keep_own_output(PlannedFile& file, const ChosenFile& chosen, const OwnOutput& own) const {
    const auto keep = [&](ActionKind kind) {
      for (size_t i = 0; i < plan_.actions.size(); ++i) {
        PreparedAction& prepared = file.actions.prepared[i];
        if (plan_.actions[i].kind != kind) continue;
        if (kind == ActionKind::kMove) prepared.folder = folder_of(file.path);
        if (kind == ActionKind::kRename) prepared = {std::string(name_of(file.path))};
      }
    };
    if (own.name_is_unclear) keep(ActionKind::kRename);
    if (own.is_of_edited_rule && !is_unattended_) return;
    if (own.folder.is_settled || (own.folder.is_own && (root_is_guessed_ || is_unattended_)))
      keep(ActionKind::kMove);
    if (name_of(last_place(file)) != name_of(file.path) &&
        (own.name.is_settled ||
         (own.name.is_own && (is_unattended_ || is_unchanged_since(own.moves, chosen.on_disk, chosen.size)))))
      keep(ActionKind::kRename);
    file.is_own_output = last_place(file) == file.path && (is_unattended_ || !has(ActionKind::kTag));
  }

  // A file lies where their folder would be. That counts for the last MOVE, which has chosen the folder.
  void leave_out_impossible_moves(PlannedFile& file) const {
    while (const auto obstacle = file_in_the_way(folder_of(last_place(file)), plan_.disk)) {
      const std::vector<PlannedStep> way = steps(file);
      const auto move = std::find_if(way.rbegin(), way.rend(), [&](const PlannedStep& step) {
        return plan_.actions[step.action].kind == ActionKind::kMove && step.from != step.to;
      });
      if (move == way.rend()) return;
      if (plan_.actions[move->action].action.continue_on_error) {
        file.impossible.emplace(move->action, *obstacle);
      } else {
        for (size_t i = way.front().action; i < plan_.actions.size(); ++i)
          file.impossible.emplace(i, *obstacle);
      }
    }
  }

  std::string free_place(PlannedFile& file) {
    if (!plan_.disk.kind_at(file.wanted)) return file.wanted;
    if (is_numbered_name(name_of(file.path), name_of(file.wanted)) &&
        folder_of(file.path) == folder_of(file.wanted)) {
      file.name_is_taken = {kFileInTheWay, {{"name", name_of(file.wanted)}}};
      return file.path;
    }
    return plan_.disk.free_name(file.path, file.wanted);
  }

  // For the files and the rules that come after it.
  void remember(const PlannedFile& file) {
    if (file.target == file.path && !has(ActionKind::kTag)) return;
    PlannedDisk::File moved = plan_.disk.take(file.path);
    if (file.target != file.path) {
      run_.from = file.path;
      run_.to = file.target;
      run_.before_rule = file.before_rule;
      moved.moves.insert(moved.moves.begin(), run_);
    }
    for (size_t i = 0; i < plan_.actions.size(); ++i) {
      if (plan_.actions[i].kind == ActionKind::kTag && !file.impossible.contains(i))
        moved.tags.push_back(plan_.actions[i].tags);
    }
    plan_.disk.put(std::move(moved), file.target);
  }

  const bool is_unattended_;
  const bool root_is_guessed_;
  RulePlan& plan_;
  StandingMove run_;  // As History will have it.
};

}  // namespace

void RuleInput::guess_missing_root() {
  if (root) return;
  root = common_parent_dir(paths);
  root_is_guessed = true;
}

std::vector<PlannedStep> steps_of(const std::vector<ReadyAction>& actions, const PlannedFile& file,
                                  const std::string& from, const std::function<bool(size_t)>& is_left_out,
                                  const std::optional<std::string>& place) {
  std::vector<PlannedStep> steps;
  for (size_t i = 0; i < actions.size(); ++i) {
    if (is_left_out(i) || (actions[i].kind != ActionKind::kMove && actions[i].kind != ActionKind::kRename))
      continue;
    const std::string before = steps.empty() ? from : steps.back().to;
    steps.push_back({i, before, path_after_action(actions[i], file.actions.prepared[i], before)});
  }
  for (auto step = steps.rbegin(); place && step != steps.rend(); ++step) {
    const bool changes = step->from != step->to;
    step->to = *place;
    if (changes) break;
    step->from = *place;
  }
  return steps;
}

json::Value::Object step_details(const ReadyAction& action, const PlannedStep& step) {
  if (action.kind == ActionKind::kMove) return {{"from", step.from}, {"to", step.to}};
  return {{"from", name_of(step.from)}, {"to", name_of(step.to)}};
}

RulePlan plan_rule(Database& db, const Rule& rule, const RuleInput& input, const Run& run,
                   const ConditionListener& listener, const PlannedDisk& disk) {
  PatternBudget budget;
  const OwnOutputs own = own_outputs(db, rule, input.paths, disk);
  RulePlan plan{.actions = {rule.actions.begin(), rule.actions.end()},
                .choice = choose_files(rule, input.paths, budget, run, listener, own, disk),
                .files = {},
                .disk = disk};
  const std::vector<ChosenFile> matched = std::exchange(plan.choice.matched, {});

  const Root root = root_of(rule, input);
  const Places places{root.folder, special_folders()};
  FileEntityValues entities;
  if (uses_entity_variables(rule.actions)) {
    std::vector<std::string> paths;
    for (const ChosenFile& file : matched) paths.push_back(file.on_disk);
    entities = entity_values_for_files(db, paths);
    plan.without_entities = std::ssize(matched) - std::ssize(entities);
  }

  SafeDestinations destinations;
  const auto check_folder = [&](const std::string& folder) {
    destinations.validate_move_destination(folder);
  };
  const EntityValues none;
  Placing placing(rule, input, root.is_guessed, plan);
  for (const ChosenFile& file : matched) {
    if (run.stopped()) throw Stopped();
    const auto mentioned = entities.find(file.on_disk);
    const TemplateValues values{
        .file = file, .entities = mentioned == entities.end() ? none : mentioned->second, .places = places};
    PlannedFile& planned = plan.files.emplace_back(PlannedFile{file.given, file.path});
    planned.actions = plan_rule_actions(plan.actions, values, budget, check_folder);
    const auto output = own.find(file.given);
    placing.place(planned, file, output == own.end() ? nullptr : &output->second);
  }
  return plan;
}

std::optional<Sentence> find_rename_collision(const RulePlan& plan) {
  struct Group {
    std::string_view old_name;  // Of the first file.
    int files = 0;
    bool loses_names = false;
  };
  std::unordered_map<std::string_view, Group> groups;  // By the name that they would all get.
  const Group* largest = nullptr;
  std::string_view name;
  for (const PlannedFile& file : plan.files) {
    if (file.target == file.path || name_of(file.wanted) == name_of(file.path))
      continue;  // It keeps its name.
    Group& group = groups[file.wanted];
    const std::string_view old_name = name_of(file.before_rule);
    if (++group.files == 1) group.old_name = old_name;
    group.loses_names |= old_name != group.old_name;
    if (group.loses_names && (!largest || group.files > largest->files))
      std::tie(largest, name) = std::pair(&group, name_of(file.wanted));
  }
  if (!largest) return std::nullopt;
  const bool replaces = std::ranges::any_of(
      plan.actions, [](const ReadyAction& action) { return action.find_replace.has_value(); });
  return Sentence(replaces ? kReplacedNamesCollide : kNamesCollide,
                  {{"files", largest->files}, {"name", name}});
}

RefusedPlan::RefusedPlan(Sentence why, const RulePlan& plan) : Error(std::move(why)) {
  for (const PlannedFile& file : plan.files) matched_paths.push_back(file.path);
}

}  // namespace quorva::rules
