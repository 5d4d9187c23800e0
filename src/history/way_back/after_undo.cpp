#include "history/way_back/after_undo.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <string_view>

namespace quorva {

using WhenEmpty = Thing::WhenEmpty;

AfterUndo::AfterUndo(const FileLines& lines, const std::vector<int>& steps) : lines_(lines) {
  for (const int step : steps) {
    int& first = first_steps_.emplace(lines.at(step).item, step).first->second;
    first = std::min(first, step);
  }
  leave_later_names(steps);
  find_way_of_names();
  for (auto& [item, first] : first_steps_) {  // A person may have taken it home between two runs.
    const Place home = lines.home_place(first);
    for (const int step : lines.steps_of(item)) {
      if (step < first && stands(step) && lines.home_place(step) == home) first = step;
    }
  }
  for (int step = 0; step < lines.count(); ++step) note(step);
  std::erase_if(ended_, [&](const std::string& run) { return open_.contains(run); });
}

void AfterUndo::leave_later_names(const std::vector<int>& steps) {
  std::unordered_set<std::string_view> undone;
  for (const int step : steps) undone.insert(lines_.at(step).session);
  for (const auto& [item, first] : first_steps_) {
    std::unordered_set<std::string_view> movers = undone;
    for (const int step : lines_.steps_of(item)) {
      if (!lines_.only_renames(step)) movers.insert(lines_.at(step).session);
    }
    for (const int step : lines_.steps_of(item)) {
      if (step > first && stands(step) && !movers.contains(lines_.at(step).session))
        later_names_.insert(step);
    }
  }
}

// A run that gave a name may stand though an earlier one was undone since. Then home is where that one had
// found the file.
void AfterUndo::find_way_of_names() {
  for (auto& [item, first] : first_steps_) {
    if (!lines_.only_renames(first)) continue;
    const std::vector<int>& steps = lines_.steps_of(item);
    const auto own = std::ranges::lower_bound(steps, first);
    for (int each = own == steps.begin() ? FileLines::kNone : *std::prev(own); each != FileLines::kNone;) {
      const FileLines::Step& earlier = lines_.at(each);
      const bool is_run = earlier.by == FileLines::By::kRun;
      if (is_run && !earlier.undone) break;
      if (is_run) first = each;
      each = is_run ? earlier.before : earlier.after;
    }
  }
}

void AfterUndo::note(int step) {
  const FileLines::Step& row = lines_.at(step);
  if (row.by != FileLines::By::kRun) return;
  if (!is_undone(step)) {
    if (!row.undone) open_.insert(row.session);
    return;
  }
  ended_.insert(row.session);
  add_way_of(step);
}

void AfterUndo::add_way_of(int step) {
  const FileLines::Step& row = lines_.at(step);
  add_way(row.item);
  for (const Item inner : {row.from_folder, row.to_folder}) {
    for (const Item folder : lines_.folders_above(inner)) add_way(folder);
  }
}

bool AfterUndo::stands(int step) const {
  return lines_.at(step).by == FileLines::By::kRun && !lines_.at(step).undone;
}

bool AfterUndo::is_undone(int step) const {
  const auto first = first_steps_.find(lines_.at(step).item);
  return first != first_steps_.end() && step >= first->second && !later_names_.contains(step);
}

std::vector<std::string> AfterUndo::rows_undone(Item item) const {
  std::vector<std::string> rows;
  for (const int step : lines_.steps_of(item)) {
    if (stands(step) && is_undone(step)) rows.push_back(lines_.at(step).id);
  }
  return rows;
}

// An undo had brought it there. So it had come home, though another folder may have stood in for its own.
Place AfterUndo::home_of(int step) const {
  const FileLines::Step& own = lines_.at(step);
  const std::vector<int>& steps = lines_.steps_of(own.item);
  const auto next = std::ranges::lower_bound(steps, step);
  const FileLines::Step* last = next == steps.begin() ? nullptr : &lines_.at(*std::prev(next));
  if (!last || last->by == FileLines::By::kRun || last->to != own.from) return lines_.home_place(step);
  for (const int each : steps) {
    const FileLines::Step& other = lines_.at(each);
    const bool was_undone = other.by == FileLines::By::kRun && other.undone;
    if (each < step && was_undone && other.from == own.from) return lines_.home_place(each);
  }
  return lines_.home_place(step);
}

std::string AfterUndo::name_at_home(Item file, Place now) const {
  std::string name = now.name;
  for (const int step : lines_.steps_of(file) | std::views::reverse) {
    if (step < first_steps_.at(file)) break;
    const FileLines::Step& own = lines_.at(step);
    const bool was_given_here = FileLines::name_in(own.to) == name;
    // A person may have let it change places with another one.
    if (later_names_.contains(step) ? was_given_here : !was_given_here && !has_put_another(now, file)) break;
    if (later_names_.contains(step)) continue;
    name = FileLines::name_in(own.from);
    now = {own.from_folder, name};
  }
  return name;
}

void AfterUndo::take_back_later_names(Item file) {
  std::erase_if(later_names_, [&](int step) { return lines_.at(step).item == file; });
}

bool AfterUndo::has_put_another(const Place& place, Item file) const {
  for (int step = 0; step < lines_.count(); ++step) {
    const FileLines::Step& each = lines_.at(step);
    const bool is_it = each.item != file && each.by == FileLines::By::kRun && each.to_folder == place.folder;
    if (is_it && FileLines::name_in(each.to) == place.name) return true;
  }
  return false;
}

Place AfterUndo::own_place(Item item) const {
  if (lines_.belongs(item) != lines_.lies(item)) return lines_.belongs(item);  // So its marks say.
  const std::vector<int>& steps = lines_.steps_of(item);
  const bool was_put_back = !steps.empty() && lines_.at(steps.back()).by != FileLines::By::kRun &&
                            lines_.at(steps.back()).to_folder == lines_.lies(item).folder;  // Not by hand.
  const std::vector<int> undone = was_put_back ? lines_.settled_by(steps.back()) : std::vector<int>();
  if (undone.empty()) return lines_.belongs(item);
  const auto had_left = [&](int step) { return lines_.at(step).from == lines_.at(steps.back()).to; };
  const auto first =
      std::ranges::find_if(steps, [&](int step) {  // A person may have moved it between two runs.
        return lines_.at(step).by == FileLines::By::kRun && lines_.at(step).undone && had_left(step);
      });
  return home_of(had_left(undone.back()) || first == steps.end() ? undone.back() : *first);
}

const std::vector<FileLines::Fate>& AfterUndo::fates(Item folder) const {
  static const std::vector<FileLines::Fate> kNone;  // Of those that the ledger doesn't know.
  return folder < lines_.count_items() ? lines_.fates(folder) : kNone;
}

// That will still count.
const FileLines::Fate* AfterUndo::last_fate(Item folder) const {
  const auto& all = fates(folder);
  const auto last = std::ranges::find_if(all.rbegin(), all.rend(),
                                         [&](const auto& fate) { return open_.contains(fate.session); });
  return last == all.rend() ? nullptr : &*last;
}

WhenEmpty AfterUndo::when_empty(Item folder) const {
  if (fates(folder).empty()) return WhenEmpty::kStays;
  const auto will_stand = [&](int step) { return stands(step) && !is_undone(step); };
  if (std::ranges::any_of(lines_.steps_of(folder), will_stand)) return WhenEmpty::kStays;
  const FileLines::Fate* last = last_fate(folder);
  // What was removed before it was ever made is the person's own.
  if (!last) return fates(folder).front().removed ? WhenEmpty::kStays : WhenEmpty::kGoes;
  return last->removed || leads_through(folder) ? WhenEmpty::kGoes : WhenEmpty::kMakesRoom;
}

std::optional<uint32_t> AfterUndo::rights(Item folder) const {
  const FileLines::Fate* last = last_fate(folder);
  const auto has_moved_since = [&](const FileLines::Fate& fate) {  // So it had come back.
    return std::ranges::any_of(lines_.steps_of(folder), [&](int step) {
      return step >= fate.step && stands(step) && !is_undone(step);
    });
  };
  for (const FileLines::Fate& fate : fates(folder)) {
    if (fate.removed && (!last || fate.step > last->step) && !has_moved_since(fate)) return fate.removed;
  }
  return std::nullopt;
}

bool AfterUndo::ends_a_run_of(Item folder) const {
  return std::ranges::any_of(fates(folder), [&](const auto& fate) { return ended_.contains(fate.session); });
}

}  // namespace quorva
