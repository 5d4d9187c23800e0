#include "history/ledger/kept_names.h"

#include <algorithm>
#include <string>

namespace quorva {

std::optional<Sentence> kept_name(const FileLines& lines, int first, std::string_view home) {
  const std::string_view name = FileLines::name_in(home);
  const bool had_it = std::ranges::any_of(lines.steps_of(lines.at(first).item), [&](int step) {
    const std::string_view old_name = FileLines::name_in(lines.at(step).from);
    const bool may_go_on = step == first || (step < first && lines.at(step).undone);
    return may_go_on && (old_name == name || is_restored_name(name, old_name));
  });
  if (had_it) return std::nullopt;
  return Sentence(kKeepsNewName, {{"file", FileLines::name_in(lines.at(first).from)}, {"name", name}});
}

Reasons kept_names(const FileLines& lines, const std::vector<int>& steps, std::string_view home) {
  Reasons told;
  if (steps.empty() || !kept_name(lines, steps.front(), home)) return told;  // Then it had it in all of them.
  for (auto last = steps.rbegin(); last != steps.rend(); ++last) {
    const auto is_of_run = [&](int step) { return lines.at(step).session == lines.at(*last).session; };
    if (std::any_of(steps.rbegin(), last, is_of_run)) continue;
    if (auto name = kept_name(lines, *std::ranges::find_if(steps, is_of_run), home))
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
  if (!had_it || name == lost) return std::nullopt;
  return Sentence(kGetsOldName, {{"file", name}, {"name", lost}});
}

}  // namespace quorva
