#include "rules/run/own_output.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>

#include "files/paths/file_names.h"
#include "rules/language/folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr std::string_view kPromptPrefix = "Rule: ";

std::string id_in_prompt(const std::string& rule_id) {
  return "(" + rule_id + ")";
}

// What was `before` and became `after` is `now`. Without that change, what would it be? Nothing when somebody
// has chosen what it is.
using WithoutChange = std::optional<std::string>(std::string_view now, std::string_view before,
                                                 std::string_view after);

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

bool is_between_words(std::string_view text, size_t place) {
  const auto is_letter = [](unsigned char sign) { return std::isalnum(sign) || sign >= 0x80; };
  return place == 0 || place == text.size() || !is_letter(text[place - 1]) || !is_letter(text[place]);
}

// How much the two have in common at their beginning, in whole words.
size_t common_begin(std::string_view one, std::string_view other) {
  size_t end = std::ranges::mismatch(one, other).in1 - one.begin();
  while (!is_between_words(one, end) || !is_between_words(other, end)) --end;
  return end;
}

// Only what the change had added is taken out: "scan" became "scan x", and that became "Ann scan x" by hand.
// Without the change it would be "Ann scan".
std::optional<std::string> name_without_change(std::string_view now, std::string_view before,
                                               std::string_view after) {
  if (now == after) return std::string(before);
  if (before == after) return std::string(now);
  const std::string_view stem = name_stem(now), old = name_stem(before), longer = name_stem(after);
  const size_t head = longer.find(old);
  if (old.empty() || head == longer.npos) return std::nullopt;
  if (const size_t begin = stem.find(longer);
      begin != stem.npos && is_between_words(stem, begin) && is_between_words(stem, begin + longer.size()))
    return std::string(now).replace(begin, longer.size(), old);

  // Others have changed what is in the middle, but not all of it.
  const size_t tail = longer.size() - head - old.size();
  const auto reversed = [](std::string_view text) { return std::string(text.rbegin(), text.rend()); };
  if ((head > 0 && common_begin(stem, longer) <= head) ||
      (tail > 0 && common_begin(reversed(stem), reversed(longer)) <= tail) || stem.size() <= head + tail)
    return std::nullopt;
  return std::string(now).erase(stem.size() - tail, tail).erase(0, head);
}

// `part_of` cuts the name or the folder out of a path. `moves` begin with the newest and end with the rule's
// own.
OwnOutput::Part part_before(const std::vector<StandingMove>& moves, std::string_view now, bool is_edited,
                            std::string_view (*part_of)(std::string_view), WithoutChange without_change) {
  const StandingMove& own = moves.back();
  const std::string_view at_first = part_of(own.before_rule ? *own.before_rule : own.from);
  const OwnOutput::Part as_now{std::string(part_of(now))};
  OwnOutput::Part part{std::string(at_first), at_first != part_of(own.to)};
  for (auto move = moves.rbegin(); move != moves.rend(); ++move) {
    const std::string_view from = part_of(move->from), to = part_of(move->to);
    if (&*move != &own && from != to) {  // Another rule has changed it.
      part.is_settled = true;
      if (is_edited) {
        const auto before = without_change(to, part.before, from);
        if (!before) return as_now;
        part.before = *before;
      }
    }
    // A person may have renamed or moved the file after each of the moves, not only after the last one.
    const auto next = std::next(move);
    const auto before = without_change(part_of(next == moves.rend() ? now : next->from), part.before, to);
    if (!before) return as_now;
    part.before = *before;
  }
  return part;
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
  const std::string id = id_in_prompt(*rule.id);
  std::vector<std::string> on_disk;
  for (const std::string& file : files) on_disk.push_back(disk.file_at(file).on_disk);
  PlacedBy past(db);
  past.look_up(on_disk);
  for (size_t i = 0; i < files.size(); ++i) {
    std::vector<StandingMove> moves = std::move(past.moves_of(on_disk[i]));
    const std::vector<StandingMove> planned = disk.file_at(files[i]).moves;
    moves.insert(moves.begin(), planned.begin(), planned.end());
    std::erase_if(moves,
                  [](const StandingMove& move) { return !move.entry->prompt.starts_with(kPromptPrefix); });
    const auto own = std::ranges::find_if(
        moves, [&](const StandingMove& move) { return move.entry->prompt.ends_with(id); });
    if (own == moves.end()) continue;
    moves.erase(std::next(own), moves.end());
    const bool is_edited = own->entry->rule_stamp && own->entry->rule_stamp != stamp;
    OwnOutput output{.name = part_before(moves, files[i], is_edited, name_of, name_without_change),
                     .folder = part_before(moves, files[i], is_edited, folder_of, folder_without_change),
                     .is_of_edited_rule = is_edited,
                     .moves = std::move(moves)};
    if (output.name.is_own || output.folder.is_own) outputs.emplace(files[i], std::move(output));
  }
  return outputs;
}

bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path) {
  const std::vector<StandingMove>& moves = past.moves_of(path);
  return !moves.empty() && moves.front().entry->prompt.starts_with(kPromptPrefix) &&
         folder_of(moves.front().from) == folder_of(path);
}

}  // namespace quorva::rules
