/*
 * Decides whether something that comes home has another name there than before, and makes the
 * sentence that tells it. The names are taken from the paths in the steps of the item. One part
 * tells of a new name that is kept, for one step or for the runs in a list of steps. The other
 * tells of a name that is lost because an old one comes back.
 */
#include "history/ledger/kept_names.h"

#include <algorithm>
#include <string>
#include <utility>

namespace quorva {

namespace {

// `undone` are steps that an undo takes back right now.
std::optional<Sentence> kept_name(const FileLines& lines, int first, std::string_view home,
                                  const std::vector<int>& undone) {
  const std::string_view name = FileLines::name_in(home), before = FileLines::name_in(lines.at(first).from);
  // Asked both ways round, since either name may be the restored form of the other.
  if (name == before || is_restored_name(name, before) || is_restored_name(before, name)) return std::nullopt;
  const std::vector<int> led =
      lines.led_to(first);  // Since the last undo: the person may give an older name.
  // Looks for the name among steps before `first` that are undone or being undone. The very same
  // name counts only in a step that also led to `first`.
  const bool had_it = std::ranges::any_of(lines.steps_of(lines.at(first).item), [&](int step) {
    const std::string_view old_name = FileLines::name_in(lines.at(step).from);
    const bool is_undone = step < first && (lines.at(step).undone || std::ranges::count(undone, step) > 0);
    return is_undone &&
           (is_restored_name(name, old_name) || (old_name == name && std::ranges::count(led, step) > 0));
  });
  if (had_it) return std::nullopt;
  return Sentence(kKeepsNewName, {{"file", before}, {"name", name}});
}

}  // namespace

std::optional<Sentence> kept_name(const FileLines& lines, int first, std::string_view home) {
  return kept_name(lines, first, home, {});
}

Reasons kept_names(const FileLines& lines, const std::vector<int>& steps, std::string_view home) {
  Reasons told;
  // For steps of the runs A, A, B, the first and the third can give a sentence. That of A goes to
  // the id of its second step.
  for (auto first = steps.begin(); first != steps.end(); ++first) {
    auto name = kept_name(lines, *first, home, steps);
    const auto is_of_run = [&](int step) { return lines.at(step).session == lines.at(*first).session; };
    if (!name || std::any_of(steps.begin(), first, is_of_run)) continue;
    const auto last = std::find_if(steps.rbegin(), steps.rend(), is_of_run);
    told.emplace_back(lines.at(*last).id, std::move(*name));
  }
  return told;
}

std::optional<Sentence> old_name(const FileLines& lines, FileLines::Item item, std::string_view lost,
                                 std::string_view home) {
  const std::string_view name = FileLines::name_in(home);
  bool had_it = false;
  for (const int step : lines.steps_of(item)) {
    const std::string_view before = FileLines::name_in(lines.at(step).from);
    if (is_restored_name(lost, before) || is_name_aside(lost, before)) return std::nullopt;
    had_it = had_it || before == name;
  }
  // Without a step that began under the name at home, that name isn't an old one of this item.
  if (!had_it || name == lost) return std::nullopt;
  return Sentence(kGetsOldName, {{"file", name}, {"name", lost}});
}

}  // namespace quorva
