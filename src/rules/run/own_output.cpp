#include "rules/run/own_output.h"

#include <fmt/format.h>

#include <algorithm>

#include "rules/language/folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr std::string_view kPromptPrefix = "Rule: ";

std::string id_in_prompt(const std::string& rule_id) {
  return "(" + rule_id + ")";
}

// What was `from` and became `to` is `now`. Without that change, where would it be? Nothing when a person has
// chosen what it is. They may have moved or renamed a folder around both.
std::optional<std::string> without_change(std::string_view now, std::string_view from, std::string_view to) {
  while (!to.empty() && !now.empty() && name_of(now) == name_of(to)) {
    const auto cut = [](std::string_view path) { return path.substr(0, path.size() - name_of(path).size()); };
    now = cut(now), to = cut(to);
    if (now.ends_with('/') && to.ends_with('/')) now.remove_suffix(1), to.remove_suffix(1);
  }
  if (!from.starts_with(to) || !(to.empty() || from.size() == to.size() || from[to.size()] == '/'))
    return std::nullopt;
  return std::string(now).append(from.substr(to.size()));
}

// `part_of` cuts the name or the folder out of a path. `moves` begin with the newest and end with the rule's
// own.
OwnOutput::Part part_before(const std::vector<StandingMove>& moves, std::string_view now,
                            std::string_view (*part_of)(std::string_view)) {
  const StandingMove& own = moves.back();
  const std::string_view at_first = part_of(own.before_rule ? *own.before_rule : own.from);
  OwnOutput::Part part{std::string(part_of(now))};
  bool is_settled = false;
  for (auto move = moves.begin(); &*move != &own; ++move) {
    if (part_of(move->from) == part_of(move->to)) continue;
    is_settled = true;
    // After an edit, that rule has begun at what was before it. Where that was before this one, too, what
    // this one had done doesn't count any more.
    const std::string_view begin = part_of(move->before_rule ? *move->before_rule : move->from);
    const auto leads_there = [&](const StandingMove& earlier) { return part_of(earlier.to) == begin; };
    if (begin != part_of(move->from) && std::none_of(std::next(move), moves.end(), leads_there)) return part;
  }
  // A person may have renamed or moved the file after each of the moves, not only after the last one.
  std::string before(at_first);
  for (auto move = moves.rbegin(); move != moves.rend(); ++move) {
    const auto next = std::next(move);
    const std::string_view found_at = part_of(next == moves.rend() ? now : next->from);
    const auto earlier = without_change(found_at, before, part_of(move->to));
    if (!earlier) return part;
    before = *earlier;
  }
  return {before, at_first != part_of(own.to), is_settled};
}

}  // namespace

std::string history_prompt(const Rule& rule) {
  return fmt::format("{}{} {}", kPromptPrefix, rule.name, id_in_prompt(rule.id.value_or("")));
}

OwnOutputs own_outputs(Database& db, const Rule& rule, const std::vector<std::string>& files,
                       const PlannedDisk& disk) {
  OwnOutputs outputs;
  if (!rule.id || !has_run_with_prompt(db, id_in_prompt(*rule.id))) return outputs;
  const std::string stamp = stamp_of({{rule}, {}});
  std::vector<std::string> on_disk;
  for (const std::string& file : files) on_disk.push_back(disk.file_at(file).on_disk);
  PlacedBy past(db);
  past.look_up(on_disk);
  for (size_t i = 0; i < files.size(); ++i) {
    std::vector<StandingMove> moves = disk.file_at(files[i]).moves;
    std::ranges::move(past.moves_of(on_disk[i]), std::back_inserter(moves));
    std::erase_if(moves, [](const StandingMove& move) { return !move.prompt.starts_with(kPromptPrefix); });
    const auto own = std::ranges::find_if(
        moves, [&](const StandingMove& move) { return move.prompt.ends_with(id_in_prompt(*rule.id)); });
    if (own == moves.end()) continue;
    moves.erase(std::next(own), moves.end());
    OwnOutput output{.name = part_before(moves, files[i], name_of),
                     .folder = part_before(moves, files[i], folder_of),
                     .is_of_edited_rule = own->rule_stamp && own->rule_stamp != stamp,
                     .moves = std::move(moves)};
    if (output.name.is_own || output.folder.is_own) outputs.emplace(files[i], std::move(output));
  }
  return outputs;
}

bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path) {
  const std::vector<StandingMove>& moves = past.moves_of(path);
  return !moves.empty() && moves.front().prompt.starts_with(kPromptPrefix) &&
         folder_of(moves.front().from) == folder_of(path);
}

}  // namespace quorva::rules
