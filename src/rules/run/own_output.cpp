/*
 * Works out from History where a file would lie if a rule had never touched it, so that the rule
 * can judge it by that path. Each move carries a mark made by mark_of: a stamp of what the rule
 * does, a space, and its id. own_outputs looks up the moves of the input files, picks the rule's
 * own last one by that mark, and takes its moves back one by one with without_move.
 */
#include "rules/run/own_output.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "rules/language/folders.h"
#include "rules/run/rule_plan.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr std::string_view kPromptPrefix = "Rule: ";

// The folder, or one around it, may have been moved or renamed since.
std::string folder_without_move(std::string_view now, std::string_view before, std::string_view after) {
  const std::string_view unchanged = now;
  // Drops the names at the end that both paths share, to find the part that was renamed. If a rule
  // moved from /Docs to /Docs/Bills and /Docs is now /Papers, then /Papers/Bills and /Docs/Bills
  // shrink to /Papers and /Docs, and the result is /Papers.
  while (!after.empty() && !now.empty() && name_of(now) == name_of(after)) {
    const auto cut = [](std::string_view path) { return path.substr(0, path.size() - name_of(path).size()); };
    now = cut(now), after = cut(after);
    if (now.ends_with('/') && after.ends_with('/')) now.remove_suffix(1), after.remove_suffix(1);
  }
  // The old folder must lie at or below what is left of `after`, at a whole name: /Docs2 is not
  // below /Docs. Otherwise the folder stays as it is now.
  if (!before.starts_with(after) ||
      !(after.empty() || before.size() == after.size() || before[after.size()] == '/'))
    return std::string(unchanged);
  return std::string(now).append(before.substr(after.size()));
}

// Where the file would lie now if it had not gone from there to there. What others have changed stays.
std::string without_move(const std::string& now, const std::string& from, const std::string& to) {
  return path_in(folder_without_move(folder_of(now), folder_of(from), folder_of(to)),
                 name_of(name_of(now) == name_of(to) ? from : now));
}

}  // namespace

std::string history_prompt(std::span<const Rule> rules) {
  constexpr size_t kMostNames = 3;
  std::string names, ids;
  // Only three names are shown, but all ids are listed: four rules give "Rule: A, B, C, … (1 2 3
  // 4)".
  for (size_t i = 0; i < rules.size(); ++i) {
    if (i < kMostNames) names.append(i > 0 ? ", " : "").append(rules[i].name);
    ids.append(i > 0 ? " " : "").append(rules[i].id.value_or(""));
  }
  return fmt::format("{}{}{} ({})", kPromptPrefix, names, rules.size() > kMostNames ? ", …" : "", ids);
}

std::string mark_of(Rule rule) {
  // The id is taken out before the stamp is made, so that two rules which do the same get the same
  // stamp.
  const std::string id = std::exchange(rule.id, std::nullopt).value_or("");
  return stamp_of(RulesInOrder{{std::move(rule)}, {}}) + ' ' + id;
}

bool was_made_by(const StandingMove& move, std::string_view rule_id) {
  return move.rule_mark && std::string_view(*move.rule_mark).substr(move.rule_mark->find(' ') + 1) == rule_id;
}

OwnOutputs own_outputs(Database& db, const Rule& rule, const RuleInput& input, const PlannedDisk& disk) {
  OwnOutputs outputs;
  if (!has_run_with_prompt(db, kPromptPrefix)) return outputs;
  // With its space at the end, the stamp can't match the beginning of a longer one.
  const std::string mark = mark_of(rule), stamp = mark.substr(0, mark.find(' ') + 1);
  const auto does_the_same = [&](const StandingMove& move) {
    return move.rule_mark && move.rule_mark->starts_with(stamp);
  };
  std::vector<std::string> on_disk;
  // History knows files by where they lie today, while the input may name places that are only
  // planned.
  for (const std::string& file : input.paths) on_disk.push_back(disk.file_at(file).on_disk);
  PlacedBy past(db);
  past.look_up(on_disk);
  for (size_t i = 0; i < on_disk.size(); ++i) {
    const std::string& file = input.paths[i];
    const bool comes_from_another = file != on_disk[i] || input.came_from.contains(file);
    std::vector<StandingMove>& moves = past.moves_of(on_disk[i]);
    // Moves without a rule's mark don't count from here on, so front() is the last move by any
    // rule.
    std::erase_if(moves, [](const StandingMove& move) { return !move.rule_mark; });
    const auto is_own = [&](const StandingMove& move) { return was_made_by(move, rule.id.value_or("")); };
    // If the last one did just the same, it was most likely deleted, and made again.
    const bool is_made_again = !moves.empty() && !comes_from_another && does_the_same(moves.front());
    const auto own = is_made_again ? moves.begin() : std::ranges::find_if(moves, is_own);
    if (own == moves.end()) continue;
    const bool is_done = does_the_same(*own) || input.is_unattended;
    // Where another rule has left it, one that is done has nothing to do.
    const std::string& left_at = is_done && !comes_from_another ? moves.front().to : own->to;
    const std::string_view folder = folder_of(left_at);
    const bool was_moved_on = folder != folder_of(own->to) && name_of(folder) == name_of(folder_of(file));
    std::string before = without_move(file, own->from, left_at);
    // Goes on to the rule's older moves. If it moved a file from /In to /In/Old, and once edited
    // to /In/New, the path goes back by way of /In/Old to /In.
    for (auto older = own + 1; older != moves.end(); ++older)
      if (is_own(*older)) before = without_move(before, older->from, older->to);
    outputs.emplace(file, OwnOutput{is_done, was_moved_on, std::move(before), std::move(*own)});
  }
  return outputs;
}

bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path) {
  const std::vector<StandingMove>& moves = past.moves_of(path);
  return !moves.empty() && moves.front().rule_mark && folder_of(moves.front().from) == folder_of(path);
}

}  // namespace quorva::rules
