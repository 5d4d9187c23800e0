#include "rules/run/own_output.h"

#include <fmt/format.h>

#include <algorithm>

#include "db/rules.h"
#include "files/paths/file_names.h"
#include "rules/language/folders.h"
#include "rules/run/rule_plan.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr std::string_view kPromptPrefix = "Rule: ";

bool is_of_rule(const StandingMove& move) {
  return move.prompt->starts_with(kPromptPrefix);
}

// The folder may have been moved or renamed since, or one around it.
std::optional<std::string> folder_without_change(std::string_view now, std::string_view before,
                                                 std::string_view after) {
  while (!after.empty() && !now.empty() && name_of(now) == name_of(after)) {
    const auto cut = [](std::string_view path) { return path.substr(0, path.size() - name_of(path).size()); };
    now = cut(now), after = cut(after);
    if (now.ends_with('/') && after.ends_with('/')) now.remove_suffix(1), after.remove_suffix(1);
  }
  if (!before.starts_with(after) ||
      !(after.empty() || before.size() == after.size() || before[after.size()] == '/'))
    return std::nullopt;
  return std::string(now).append(before.substr(after.size()));
}

// What went from `before` to `after` lies here by now. Where would it be without that? A name that others
// have changed since stays theirs.
std::string without_change(const std::string& now, const std::string& before, const std::string& after) {
  const auto folder = folder_without_change(folder_of(now), folder_of(before), folder_of(after));
  return path_in(folder ? *folder : folder_of(now), name_of(name_of(now) == name_of(after) ? before : now));
}

// `moves` begin with the newest. A person may have moved or renamed the file since.
RuleSteps steps_of(const std::vector<StandingMove>& moves, const StandingMove& last, const std::string& now) {
  RuleSteps steps;
  for (const StandingMove& move : moves) {
    if (!is_of_rule(move)) continue;
    if (move.rule_steps) {
      const auto noted = json::from_json<RuleSteps>(*move.rule_steps);
      steps.insert(steps.begin(), noted.begin(), noted.end());
      break;
    }
    std::string_view id = *move.prompt;  // Older versions noted nothing else.
    id.remove_prefix(id.rfind('(') + 1);
    id.remove_suffix(1);
    steps.insert(steps.begin(), {std::string(id), std::nullopt, move.from});
  }
  for (RuleStep& step : steps) {
    if (last.to == now) break;
    step.before = without_change(now, step.before, last.to);
  }
  return steps;
}

RuleTurn turn_of(const Rule& rule, const std::string& stamp, RuleSteps steps, const std::string& now,
                 const RuleInput& input) {
  const auto path_at = [&](size_t step) { return step < steps.size() ? steps[step].before : now; };
  size_t later = steps.size();
  while (later > 0 && std::ranges::count(input.later_rules, steps[later - 1].rule) > 0) --later;
  // A rule that stops on its match takes the file from them.
  RuleTurn turn{.before = path_at(later), .after = rule.stop_on_match ? now : path_at(later)};
  auto own = std::ranges::find(steps.begin(), steps.begin() + later, rule.id, &RuleStep::rule);
  // The last one did just the same: most likely it was deleted, and made again.
  if (own == steps.begin() + later && later > 0 && steps[later - 1].stamp == stamp) --own;
  turn.was_content = own == steps.begin() + later;
  if (const size_t place = own - steps.begin(); place < later) {
    const auto& [id, its_stamp, before] = *own;
    const std::string after = path_at(place + 1);
    turn.is_done = !its_stamp || *its_stamp == stamp || (input.is_unattended && !its_stamp->empty());
    if (turn.is_done || place + 1 == later) {
      turn.before = before;
      turn.after = after;
    } else {  // Rules that are no part of this run have had the file since. What they made of it stays.
      turn.before = without_change(turn.after, before, after);
    }
    for (auto other = own + 1; other < steps.begin() + later; ++other)
      other->before = without_change(other->before, before, after);
    steps.erase(own);
    --later;
  }
  turn.others = std::move(steps);
  turn.later = later;
  return turn;
}

}  // namespace

const json::Record RuleStep::record{
    "RuleStep",
    json::field("rule", &RuleStep::rule),
    json::field("stamp", &RuleStep::stamp),
    json::field("before", &RuleStep::before),
};

std::string stamp_of(Rule rule) {
  rule.id.reset();
  return stamp_of(RulesInOrder{{std::move(rule)}, {}});
}

std::string history_prompt(std::span<const Rule> rules) {
  constexpr size_t kMostNames = 3;
  std::string names, ids;
  for (size_t i = 0; i < rules.size(); ++i) {
    if (i < kMostNames) names.append(i > 0 ? ", " : "").append(rules[i].name);
    ids.append(i > 0 ? " " : "").append(rules[i].id.value_or(""));
  }
  return fmt::format("{}{}{} ({})", kPromptPrefix, names, rules.size() > kMostNames ? ", …" : "", ids);
}

RuleTurns turns_of(Database& db, const Rule& rule, const RuleInput& input, const PlannedDisk& disk) {
  RuleTurns turns;
  const bool has_past = has_run_with_prompt(db, kPromptPrefix);
  if (!has_past && input.earlier_rules.empty()) return turns;
  const std::string stamp = stamp_of(rule);
  const auto first_run = first_rule_execution(db, rule.id.value_or(""));
  std::vector<std::string> unplanned;
  for (const std::string& file : input.paths) {
    const PlannedDisk::File planned = disk.file_at(file);
    if (planned.steps.empty())
      unplanned.push_back(planned.on_disk);
    else
      turns.emplace(file, turn_of(rule, stamp, planned.steps, file, input)).first->second.was_content &=
          first_run.has_value();
  }
  if (!has_past) return turns;
  PlacedBy past(db, MovesSince::kLastRule);
  past.look_up(unplanned);
  for (const std::string& file : unplanned) {  // Each lies there still.
    std::vector<StandingMove>& moves = past.moves_of(file);
    const auto last = std::ranges::find_if(moves, is_of_rule);
    if (last == moves.end()) continue;
    RuleTurn& turn = turns[file] = turn_of(rule, stamp, steps_of(moves, *last, file), file, input);
    turn.was_content &= first_run && *first_run < last->time;
    turn.last_move = std::move(*last);
  }
  return turns;
}

std::string RuleTurn::first_name() const {
  return std::string(name_of(later == 0 ? before : others.front().before));
}

RuleSteps RuleTurn::steps_to(RuleStep own, const std::string& from, const std::string& to) const {
  RuleSteps steps = others;
  for (size_t i = later; i < steps.size(); ++i) {  // These have the file again, at its new place.
    const bool has_new_folder = folder_of(to) != folder_of(from), has_new_name = name_of(to) != name_of(from);
    steps[i].before = path_in(folder_of(has_new_folder ? to : steps[i].before),
                              name_of(has_new_name ? to : steps[i].before));
    steps[i].stamp = "";
  }
  own.before = before;
  steps.insert(steps.begin() + later, std::move(own));
  return steps;
}

bool was_made_by(const StandingMove& move, const std::string& rule_id) {
  return move.rule_steps &&
         std::ranges::count(json::from_json<RuleSteps>(*move.rule_steps), rule_id, &RuleStep::rule) > 0;
}

bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path) {
  const std::vector<StandingMove>& moves = past.moves_of(path);
  return !moves.empty() && is_of_rule(moves.front()) && folder_of(moves.front().from) == folder_of(path);
}

}  // namespace quorva::rules
