#include "history/way_back/after_undo.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include "base/paths.h"
#include "history/way_back/folder_rights.h"

namespace quorva {
namespace fs = std::filesystem;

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
    const std::vector<int>& steps = lines.steps_of(item);
    bool was_taken = false;
    for (auto next = std::ranges::lower_bound(steps, first); next != steps.begin(); --next) {
      const int step = *std::prev(next);
      was_taken = was_taken || lines.target_place(step) != lines.home_place(*next);
      if (was_taken && stands(step) && lines.home_place(step) == home) first = step;
    }
  }
  for (int step = 0; step < lines.count(); ++step) note(step);
  std::erase_if(ended_, [&](std::string_view run) { return open_.contains(run); });
}

void AfterUndo::leave_later_names(const std::vector<int>& steps) {
  std::unordered_set<std::string_view> undone;
  for (const int step : steps) undone.insert(lines_.at(step).session);
  for (const auto& [item, first] : first_steps_) {
    std::unordered_set<std::string_view> movers = undone;
    for (const int step : lines_.steps_of(item)) {
      const FileLines::Step& own = lines_.at(step);
      if (!lines_.only_renames(step) || own.waits()) movers.insert(own.session);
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
  if (row.is_folder) left_by_folders_.insert(lines_.target_place(step));
  add_way(row.item);
  const std::string_view around = std::string_view(row.to).substr(0, row.to.rfind('/'));
  const std::tuple way(row.from_folder, row.to_folder, around);
  if (std::exchange(last_way_, way) == way) return;  // Most files of a run go the same.
  for (const Item inner : {row.from_folder, row.to_folder}) {
    for (const Item folder : lines_.folders_above(inner)) {
      add_way(folder);
      for (const FileLines::Fate& fate : lines_.fates(folder)) add_way(fate.around);  // It lay there then.
    }
  }
  if (lines_.path(row.to_folder) == around) return;
  for (const std::string_view folder : folder_ancestors(row.to)) {  // As they lay in each other then.
    if (const auto known = lines_.folder_known_at(std::string(folder))) add_way(*known);
  }
}

bool AfterUndo::stands(int step) const {
  return lines_.at(step).by == FileLines::By::kRun && !lines_.at(step).undone;
}

bool AfterUndo::is_undone(int step) const {
  const auto first = first_steps_.find(lines_.at(step).item);
  return first != first_steps_.end() && step >= first->second && !later_names_.contains(step);
}

bool AfterUndo::is_held(Item item) const {
  return item < lines_.count_items() &&
         std::ranges::any_of(lines_.steps_of(item), [&](int step) { return will_stand(step); });
}

std::vector<int> AfterUndo::steps_undone(Item item) const {
  std::vector<int> steps;
  std::ranges::copy_if(lines_.steps_of(item), std::back_inserter(steps),
                       [&](int step) { return stands(step) && is_undone(step); });
  return steps;
}

Place AfterUndo::home(Item item, const std::optional<Place>& now) const {
  const std::vector<int>& steps = lines_.steps_of(item);
  const auto is_of_run = [&](int step) { return lines_.at(step).by == FileLines::By::kRun; };
  if (std::ranges::none_of(steps, is_of_run)) return lines_.belongs(item);
  Place home = lines_.first_place(item), last = lines_.home_place(steps.front());
  const bool was_put_there = stands(steps.back()) && lines_.target_place(steps.back()) == now;
  std::vector<Place> homes;  // Before each step.
  bool was_undone = false, goes_back = false;
  int last_step = FileLines::kNone;
  const auto has_waited_as = [&](std::string_view name) {  // After a kill no row may tell that.
    return std::ranges::any_of(steps, [&](int step) {
      const FileLines::Step& own = lines_.at(step);
      return is_name_aside(name, FileLines::name_in(own.from)) ||
             is_name_aside(name, FileLines::name_in(own.to));
    });
  };
  // Where one of the last runs had found it. Their undos may have had nothing to move, or its person did
  // that.
  const auto is_back_at = [&](const Place& place, int before) {
    for (auto next = std::ranges::lower_bound(steps, before); next != steps.begin(); --next) {
      if (!is_of_run(*std::prev(next))) return false;
      if (lines_.home_place(*std::prev(next)) == place) return true;
    }
    return false;
  };
  const auto find_at = [&](const Place& place, int before) {  // A person may have moved or renamed it.
    if (place == last) return;
    if (!goes_back) {  // If it only has another name, its folder may still stand in for its own.
      home = {place.folder == last.folder ? home.folder : place.folder, place.name};
    } else if (now && place.name != last.name && !has_waited_as(place.name) && !is_back_at(place, before)) {
      home.name = place.name;
    }
  };
  for (const int number : steps) {
    const FileLines::Step& step = lines_.at(number);
    const bool is_run = step.by == FileLines::By::kRun;
    const Place from = lines_.home_place(number);
    // What was undone had led there. Or a person had taken it home by then, and put one there again.
    const bool is_on_way = was_undone && (step.before != FileLines::kNone || lines_.only_renames(number));
    if (goes_back || !was_undone) find_at(from, number);
    if (!goes_back && was_undone && !is_on_way) home = taken_home_before(number);
    homes.push_back(home);
    last = lines_.target_place(number);
    const int led_by = is_run ? number : step.by == FileLines::By::kRevert ? step.after : FileLines::kNone;
    was_undone = led_by != FileLines::kNone && lines_.at(led_by).undone;
    const bool is_first = was_undone && !goes_back && step.before == FileLines::kNone;
    if (is_first && now == from && !was_put_there) return home;  // It is back already.
    goes_back = goes_back || is_undone(number);
    // Else it goes on from one folder that stands in for its own to another one. Or a person had it put back
    // to where a run had led that still stands.
    const bool is_led = step.after != FileLines::kNone && will_stand(step.after);
    const bool comes_back = !is_run && (is_led || step.before != FileLines::kNone || number == steps.front());
    if (comes_back && !goes_back) home = place_after_undo(number, homes);
    const bool was_on_way = last_step != FileLines::kNone && lines_.at(last_step).session == step.session;
    if (!is_run && was_on_way && home.name == from.name) home.name = last.name;   // "taxes (moving)"
    const bool got_own_name = !is_run && is_restored_name(from.name, last.name);  // Once that was free.
    if (got_own_name && !goes_back) home.name = last.name;
    last_step = number;
    if (will_stand(number) && (now || !goes_back)) {
      if (!lines_.only_renames(number)) home.folder = last.folder;
      home.name = last.name;
    }
  }
  // Where the last one, undone, had taken it from. It may be gone, so that its undo had nothing to move.
  const bool is_back = was_undone && now == lines_.home_place(steps.back());
  if (now && !is_back && !lines_.is_guest_at(item, *now)) find_at(*now, lines_.count());
  return home;
}

std::optional<Place> AfterUndo::home_of_guest(Item item) const {
  const bool is_home = !first_steps_.contains(item) && !lines_.has_standing_steps(item);
  if (!is_home) return std::nullopt;
  const Place& place = lines_.lies(item);
  Place own = home(item, place);
  const std::vector<int>& steps = lines_.steps_of(item);
  const bool was_put_elsewhere = !steps.empty() && lines_.target_place(steps.back()).folder != place.folder;
  const auto name = was_put_elsewhere ? std::nullopt : name_before_restored(item, place.name);
  if (name) own.name = *name;
  const bool is_in_other = !steps.empty() && lines_.has_lost_place(own.folder);  // Which stands in.
  return place.folder == own.folder && !is_in_other && !name ? std::nullopt : std::optional(own);
}

std::optional<std::string> AfterUndo::name_before_restored(Item item, const std::string& name) const {
  if (name.find(" (restored") == name.npos) return std::nullopt;
  const std::vector<int>& steps = lines_.steps_of(item);
  const bool is_of_undo = std::ranges::any_of(steps, [&](int step) {
    return lines_.at(step).by != FileLines::By::kRun && FileLines::name_in(lines_.at(step).to) == name;
  });
  if (!is_of_undo) return std::nullopt;
  for (const int step : steps) {
    const std::string before = lines_.home_place(step).name;
    if (is_restored_name(name, before)) return before;
  }
  return std::nullopt;
}

// Where a person had put it, or an undo had found it at home. Another folder may have stood in for its own.
Place AfterUndo::taken_home_before(int step) const {
  const std::vector<int>& steps = lines_.steps_of(lines_.at(step).item);
  for (auto each = steps.begin(); *each < step; ++each) {
    const FileLines::Step& own = lines_.at(*each);
    // Its undo had nothing to move, as its folder stood in for its own. The person may have renamed that one.
    const bool has_stayed = each[1] == step && !lines_.only_renames(*each) &&
                            lines_.target_place(*each) == lines_.home_place(step) &&
                            std::ranges::any_of(lines_.steps_of(own.to_folder), [&](int move) {
                              return fs::path(lines_.at(move).to) == fs::path(own.from).parent_path() &&
                                     lines_.at(move).created_at < lines_.undone_at(own.session);
                            });
    if (own.undone && (has_stayed || own.from == lines_.at(step).from)) return lines_.home_place(*each);
  }
  return lines_.home_place(step);
}

// In the folder out of which the first of the steps had taken it that this undo had settled, or a later one
// that moved nothing. Another folder may have stood in for that one.
Place AfterUndo::place_after_undo(int undo, const std::vector<Place>& homes) const {
  const FileLines::Step& own = lines_.at(undo);
  const std::vector<int>& steps = lines_.steps_of(own.item);
  const bool is_led = own.after != FileLines::kNone && will_stand(own.after);
  const bool was_chosen =  // By the person, who has seen that place in History.
      own.by == FileLines::By::kRevert && is_led && std::ranges::any_of(steps, [&](int each) {
        const bool was_there =
            lines_.at(each).from_folder == own.to_folder || lines_.at(each).to_folder == own.to_folder;
        return each < undo && was_there;
      });
  if (was_chosen) return lines_.target_place(undo);
  int first = FileLines::kNone;
  for (int each = own.before; each != FileLines::kNone; each = lines_.at(each).before) {
    if (!lines_.at(each).undone) break;
    first = each;
  }
  if (first == FileLines::kNone) return lines_.target_place(undo);
  const auto number = std::ranges::lower_bound(steps, first) - steps.begin();
  return {homes[number].folder, std::string(FileLines::name_in(own.to))};
}

void AfterUndo::take_back_later_names(Item file) {
  std::erase_if(later_names_, [&](int step) { return lines_.at(step).item == file; });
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
  if (is_held(folder)) return WhenEmpty::kStays;
  const FileLines::Fate* last = last_fate(folder);
  // What was removed before it was ever made is the person's own.
  if (!last) return fates(folder).front().removed ? WhenEmpty::kStays : WhenEmpty::kGoes;
  const bool is_back = last->removed && lines_.identity(folder) && !lines_.is_another_by_now(folder);
  if (is_back) return WhenEmpty::kStays;  // An undo has made it again, and the person may have renamed it.
  return last->removed || leads_through(folder) ? WhenEmpty::kGoes : WhenEmpty::kMakesRoom;
}

std::optional<uint32_t> AfterUndo::rights(Item folder) const {
  return rights_since(last_fate(folder), folder);
}

std::optional<uint32_t> AfterUndo::rights_ever(Item folder) const {
  return rights_since(nullptr, folder);
}

// One that a run had made is made again only for what goes into it.
std::optional<uint32_t> AfterUndo::rights_since(const FileLines::Fate* last, Item folder) const {
  if (fates(folder).empty() || !fates(folder).front().removed) return std::nullopt;
  std::optional<uint32_t> rights;
  for (const FileLines::Fate& fate : fates(folder)) {
    const bool is_undone = fate.removed && (!last || fate.step > last->step);
    // A run may have made it anew before it was removed once more.
    if (is_undone && (!rights || !are_of_new_folder(*fate.removed))) rights = fate.removed;
  }
  return rights;
}

bool AfterUndo::ends_a_run_of(Item folder) const {
  return std::ranges::any_of(fates(folder), [&](const auto& fate) { return ended_.contains(fate.session); });
}

}  // namespace quorva
