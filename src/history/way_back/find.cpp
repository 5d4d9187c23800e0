#include "history/way_back/find.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstddef>
#include <ranges>
#include <utility>

#include "base/error.h"
#include "base/paths.h"
#include "base/text.h"
#include "documents/facts/image_facts.h"
#include "files/move/file_groups.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/paths/sidecars.h"
#include "history/ledger/identity.h"
#include "history/ledger/linked_folder.h"

namespace quorva {
namespace fs = std::filesystem;

using WhenEmpty = Thing::WhenEmpty;

namespace {

bool differs_only_in_letters(const Place& one, const Place& other) {
  return one.folder == other.folder && one.name != other.name && to_lower(one.name) == to_lower(other.name);
}

}  // namespace

Finding::Finding(const FileLines& lines, const std::vector<int>& steps, const Answers& answers,
                 const Help& help, const std::unordered_set<Item>& unclear)
    : lines_(lines), help_(help), after_(lines, steps), renamed_(lines.renamed_folders()) {
  for (Item item = 1; item < lines.count_items(); ++item) {
    if (lines.is_folder(item) || !lines.identity(item)) known_[place_by_ledger(item)].push_back(item);
  }
  for (const int step : help.left_standing) after_.add_way_of(step);
  do {  // Until nothing is taken for a stranger any more.
    has_recognised_ = false;
    look(answers, unclear);
  } while (has_recognised_);
}

void Finding::look(const Answers& answers, const std::unordered_set<Item>& unclear) {
  things_.clear();
  facts_.clear();
  seen_.clear();
  by_number_.clear();
  obstacles_.clear();
  lost_names_.clear();
  next_stranger_ = lines_.count_items();
  find_what_goes_back(answers);
  if (has_recognised_) return;
  find_guests(unclear);
  if (keep_names()) find_guests(unclear);  // Whose own names are free then.
  give_own_names();
  find_obstacles();
  find_companions();
  find_other_shots();
  find_folders(unclear);
}

Plan Finding::plan() {
  while (true) {
    Plan plan;
    plan.decision = decide(things_);
    plan.changes = order(plan.decision.now, plan.decision.wanted);
    const size_t known = things_.size();
    for (const Change& change : plan.changes) at(change.place);
    if (things_.size() != known) continue;
    let_step_out_of_own_way(plan.changes);
    return plan;
  }
}

// On a volume without letter case "Bill" has the place of "bill".
void Finding::let_step_out_of_own_way(std::vector<Change>& changes) {
  for (size_t i = 0; i < changes.size(); ++i) {
    const auto [kind, item, place] = changes[i];
    const bool is_in_own_way = kind == Change::Kind::kMove &&
                               differs_only_in_letters(things_.at(item).place, place) &&
                               is_still_at(item, path(place));
    if (!is_in_own_way) continue;
    Place aside = place;
    for (int number = 1; number == 1 || at(aside); ++number)
      aside.name = marked_name(place.name, number == 1 ? "moving" : fmt::format("moving {}", number));
    changes.insert(changes.begin() + static_cast<std::ptrdiff_t>(i++), {kind, item, aside});
  }
}

// --- What has a part in the undo ---

void Finding::find_what_goes_back(const Answers& answers) {
  for (const auto& [item, step] : after_.first_steps()) {  // A person may have let them change places.
    const Place& place = lines_.lies(item);
    add_folder(lines_.is_folder(item) ? item : place.folder);
    if (!lines_.is_folder(item)) at(place);
    if (!lines_.is_folder(item) || !things_.at(item).is_gone) continue;
    const auto by_path = place_at(lines_.path(item));  // Another folder may stand in for the one around it.
    if (by_path) at(*by_path);
  }
  for (const auto& [item, step] : after_.first_steps()) {
    if (!lines_.is_folder(item) && !find_file(item)) continue;
    // It may have made these folders useful, even if a person had put it there.
    for (Item folder = things_.at(item).place.folder; folder != kTopItem;
         folder = things_.at(folder).place.folder) {
      if (after_.add_way(folder)) look_into(folder);
    }
    Thing& thing = things_.at(item);
    thing.left_home = step + 1;
    for (const int undone : after_.steps_undone(item)) {
      if (const auto answer = answers.find(lines_.at(undone).id); answer != answers.end())
        thing.if_taken = answer->second;
    }
    const Place home = after_.home(item);
    add_folder(home.folder);  // Another one may have its name by now.
    things_.at(item).home = home;
  }
}

// False when it is gone, or has only been recognised.
bool Finding::find_file(Item file) {
  if (things_.contains(file) && lines_.identity(file) && !may_be_copy(file)) return true;
  const auto path = help_.search(file);
  auto place = path ? place_at(*path) : std::nullopt;
  if (path && !place) place = place_at(resolve_links(path->parent_path()) / path->filename());
  const auto there = place ? at(*place) : std::nullopt;
  if (there && there != file) recognise(this->path(*place), file);
  return there == file;
}

// An editor keeps an old one so, and has saved another. Whoever searches knows that.
bool Finding::may_be_copy(Item file) const {
  return lines_.last_before_copy(after_.first_steps().at(file), things_.at(file).place.name).has_value();
}

// Those that a person or a later run has given. If something else has one at home in the end, the file gets
// its own. That may be the new one of another.
bool Finding::keep_names() {
  std::map<Item, Place> renamed;  // Their homes, with the new names.
  for (const auto& [item, step] : after_.first_steps()) {
    const auto found = things_.find(item);
    if (found == things_.end() || !found->second.home) continue;
    const Place home = after_.home(item, found->second.place);
    if (home != found->second.home) renamed.emplace(item, home);
  }
  if (renamed.empty()) return false;
  std::unordered_map<Place, int, HashPlace> owners;
  for (const Place& home : homes_of_others()) ++owners[home];
  for (const auto& [item, thing] : things_) {
    if (!thing.home) continue;
    const auto own = renamed.find(item);
    ++owners[own == renamed.end() ? *thing.home : own->second];
  }
  const auto loses_name = [&](const auto& each) {
    const auto& [item, home] = each;
    const auto there = at(home);
    const bool is_taken = there && there != item && !things_.at(*there).home;
    if (owners[home] == 1 && !is_taken) return false;
    --owners[home];
    ++owners[*things_.at(item).home];
    after_.take_back_later_names(item);
    lost_names_.emplace(item, home.name);
    return true;
  };
  while (std::erase_if(renamed, loses_name) > 0) {
  }
  for (const auto& [item, home] : renamed) things_.at(item).home = home;
  return !renamed.empty();
}

// To what had come back as "report (restored).pdf" before a run took it away again, unless something else has
// that name by now. A photo and its edits get theirs together.
void Finding::give_own_names() {
  // By their folder, and what their names have in common.
  std::map<std::pair<Item, std::string>, std::map<Item, Place>> groups;
  for (const auto& [item, step] : after_.first_steps()) {
    const auto found = things_.find(item);
    if (found == things_.end() || !found->second.home) continue;
    const Place& home = *found->second.home;
    const auto name = after_.name_before_restored(item, home.name);
    if (!name) continue;
    const std::string marked = home.name.substr(0, home.name.find(')', home.name.find(" (restored")));
    groups[{home.folder, marked}].emplace(item, Place{home.folder, *name});
  }
  if (groups.empty()) return;
  const std::unordered_set<Place, HashPlace> held = homes_of_others();
  const auto is_free = [&](const auto& each) {
    const auto& [item, own] = each;
    const auto there = at(own);
    const bool stays = there && there != item && !things_.at(*there).home &&
                       things_.at(*there).when_empty == WhenEmpty::kStays;
    return !stays && !held.contains(own) && std::ranges::none_of(things_, [&](const auto& other) {
      return other.first != item && other.second.home == own;
    });
  };
  for (const auto& [_, group] : groups) {
    if (!std::ranges::all_of(group, is_free)) continue;
    for (const auto& [item, own] : group) {
      things_.at(item).home = own;
      things_.at(item).if_taken = Thing::IfTaken::kGoesBeside;
    }
  }
}

std::unordered_set<Place, HashPlace> Finding::homes_of_others() const {
  std::unordered_set<Place, HashPlace> homes;
  for (int step = 0; step < lines_.count(); ++step) {
    if (after_.will_stand(step)) homes.insert(lines_.home_place(step));
  }
  return homes;
}

void Finding::find_obstacles() {
  for (const auto& [item, step] : after_.first_steps()) {
    const auto found = things_.find(item);
    if (found == things_.end() || !found->second.home || found->second.home == found->second.place) continue;
    const auto obstacle = help_.obstacle(*this, item, path(found->second.home->folder));
    if (!obstacle) continue;
    obstacles_.emplace(item, *obstacle);
    found->second.home.reset();
  }
}

// A photo's edits and the like, which had lain beside it at home, and the other images of one shot.
void Finding::find_companions() {
  std::vector<Item> files;
  std::unordered_map<Place, Item, HashPlace> shots;  // The first image of each, without its extension.
  const auto shot_of = [](const Place& place) {
    return Place{place.folder, std::string(name_stem(place.name))};
  };
  bool has_companions = false;
  for (const auto& [item, thing] : things_) {
    if (thing.is_folder || !thing.home) continue;
    files.push_back(item);
    has_companions = has_companions || sidecar_of(thing.place.name);
    const auto order = order_in_shot(thing.place.name);
    if (!order) continue;
    Item& first = shots.emplace(shot_of(thing.place), item).first->second;
    if (order < order_in_shot(things_.at(first).place.name)) first = item;
  }
  const auto follow = [&](Item item, Item owner) {
    const Place &home = *things_.at(item).home, &other = *things_.at(owner).home;
    const bool is_of_shot = name_stem(home.name) == name_stem(other.name) && !sidecar_of(home.name);
    if (item != owner && home.folder == other.folder && (is_of_shot || bond(home.name, other.name)))
      things_.at(item).belongs_to = things_.at(owner).belongs_to.value_or(owner);
  };
  for (const Item item : files) {
    const Place& place = things_.at(item).place;
    if (order_in_shot(place.name)) follow(item, shots.at(shot_of(place)));
  }
  if (!has_companions) return;
  std::unordered_map<std::string, Item> by_path;
  std::unordered_map<std::string, std::vector<Item>> at_home;
  for (const Item item : files) {
    by_path.emplace(path(item), item);
    at_home[path(*things_.at(item).home)].push_back(item);
  }
  const auto paths = by_path | std::views::keys;
  const auto homes = at_home | std::views::keys;
  FileGroups groups({paths.begin(), paths.end()}), groups_at_home({homes.begin(), homes.end()});
  for (const auto& [file, item] : by_path) {
    if (!sidecar_of(things_.at(item).place.name)) continue;
    if (const auto owner = groups.owner_of(file)) {
      follow(item, by_path.at(*owner));
    } else if (const auto other = groups_at_home.owner_of(path(*things_.at(item).home))) {
      // Subtitles were sent elsewhere than their film.
      if (at_home.at(*other).size() == 1) follow(item, at_home.at(*other).front());
    }
  }
}

// "5.cr2" of one camera would seem to be the raw file of another one's "5.jpg". So would edits that leave
// their photo where it is.
void Finding::find_other_shots() {
  FileGroups now;
  std::vector<Item> coming;
  for (const auto& [item, thing] : things_) {
    if (thing.is_folder || !thing.home || thing.home == thing.place) continue;
    const bool leaves_photo =
        sidecar_of(thing.home->name) && !thing.belongs_to && now.owner_of(path(item)).has_value();
    if (leaves_photo || order_in_shot(thing.home->name)) coming.push_back(item);
  }
  std::unordered_map<Item, std::unordered_multimap<std::string, Place>> at_home;  // Or on their way, by stem.
  for (const Item item : coming) {
    const Place home = *things_.at(item).home;
    const auto [files, is_new] = at_home.try_emplace(home.folder);
    files->second.emplace(name_stem(home.name), things_.at(item).place);
    std::error_code error;  // What can't be read will refuse the file, too.
    if (!is_new) continue;
    for (const auto& entry : fs::directory_iterator(path(home.folder), error)) {
      const std::string name = entry.path().filename();
      files->second.emplace(name_stem(name), Place{home.folder, name});
    }
  }
  for (const Item item : coming) {
    const Place home = *things_.at(item).home;
    const auto [first, last] = at_home.at(home.folder).equal_range(std::string(name_stem(home.name)));
    for (auto other = first; other != last; ++other) {
      const Place& place = other->second;
      if (place == things_.at(item).place) continue;  // It is the same, and need not be read.
      const bool is_stranger = order_in_shot(home.name) && order_in_shot(place.name)
                                   ? are_of_one_shot(path(item), path(place)) == false
                                   : bond(home.name, place.name).has_value();
      const auto stranger = is_stranger ? at(place) : std::nullopt;
      if (stranger && !lay_beside(item, *stranger)) things_.at(item).strangers.push_back(*stranger);
    }
  }
}

// When the first of them was taken from there. Then they may do so again.
bool Finding::lay_beside(Item item, Item other) const {
  const auto left = [&](Item each) {
    const auto first = after_.first_steps().find(each);
    return first == after_.first_steps().end() ? lines_.count() : first->second;
  };
  if (left(other) < left(item)) std::swap(item, other);
  const auto there = left(item) == lines_.count() ? std::nullopt : identity_of(path(other));
  return there && was_born_before(*there, lines_.at(left(item)).created_at);
}

void Finding::find_guests(const std::unordered_set<Item>& unclear) {
  std::unordered_set<Place, HashPlace> taken;
  for (const auto& [_, thing] : things_) {
    if (thing.home) taken.insert(*thing.home);
  }
  std::optional<std::unordered_set<Place, HashPlace>> held;
  const auto is_held = [&](const Place& home) {
    if (!held) held = homes_of_others();
    return held->contains(home);
  };
  for (Item item = 1; item < lines_.count_items(); ++item) {
    const auto own = unclear.contains(item) ? std::nullopt : after_.home_of_guest(item);
    if (!own) continue;
    std::optional<Place> place = lines_.lies(item);
    add_folder(place->folder);
    add_folder(own->folder);
    const bool may_be_elsewhere = std::ranges::any_of(lines_.lost_folders(), [&](const auto& lost) {
      return !lost.second.may_be_gone && !help_.gone_folders.contains(lost.first) &&
             is_within(lines_.path(own->folder), lost.second.place);
    });
    if (may_be_elsewhere) continue;  // Nobody could look for it there.
    if (is_copy_of(item, *place)) recognise(path(*place), item);
    if (at(*place) != item) place = place_at(path(*own));  // An undo moves nothing that is there already.
    if (!place || at(*place) != item) continue;
    // Where only its place tells, another file may have that by now.
    const bool is_known = lines_.is_folder(item) || lines_.identity(item);
    if (!is_known && !help_.is_recorded(item, path(*place))) continue;
    const bool keeps_name =
        !lines_.is_folder(item) && !after_.name_before_restored(item, lines_.lies(item).name);
    const Place home = {own->folder, keeps_name ? place->name : own->name};
    const bool is_beside = place->folder == home.folder;
    if (is_beside && is_held(home)) continue;
    if (!is_near(home) && !is_near(*place)) continue;
    const bool is_taken = !taken.insert(home).second;
    if (!is_beside || !is_taken) belongs_to(item, home);
  }
}

// Of a file, as on a new disk: no other tells that the ledger knows it.
bool Finding::is_copy_of(Item file, const Place& place) {
  const auto there = lines_.is_folder(file) ? std::nullopt : at(place);
  return there >= lines_.count_items() && lines_.was_copied_since(lines_.last_step(file), place.folder) &&
         help_.is_recorded(file, path(place));
}

// In the sorted folder, or wherever this undo moves anything.
bool Finding::is_near(const Place& place) const {
  const std::string folder = path(place.folder);
  if (!help_.run_folder || is_within(folder, *help_.run_folder)) return true;
  // Also around folders that the ledger doesn't know.
  for (Item each = place.folder; each != kTopItem; each = things_.at(each).place.folder) {
    if (after_.first_steps().contains(each)) return true;
  }
  return after_.leads_through(place.folder) && !is_within(*help_.run_folder, folder);
}

void Finding::belongs_to(Item item, const Place& own) {
  if (things_.at(item).place == own) return;
  // One that no run has moved may belong to several places by name. It only goes along with others, and so
  // does one that the last undo has taken out of there, or that lies where the first run had found it.
  const std::vector<int>& steps = lines_.steps_of(item);
  const bool may_go_alone =
      !steps.empty() && things_.at(item).place != lines_.home_place(steps.front()) &&
      (lines_.at(steps.back()).by == FileLines::By::kRun || lines_.home_place(steps.back()) != own);
  if (after_.first_steps().empty() && !may_go_alone) return;
  add_folder(own.folder);
  const auto may_move = [&](const Place& place) {
    return !help_.guests_in || relative_path_under(path(place), *help_.guests_in).has_value();
  };
  if (!may_move(own) && !may_move(things_.at(item).place)) return;
  things_.at(item).home = own;
  things_.at(item).left_home = Thing::kNever;
}

// Those that may go, and those that shall be there again.
void Finding::find_folders(const std::unordered_set<Item>& unclear) {
  for (Item folder = 1; folder < lines_.count_items(); ++folder) {
    if (unclear.contains(folder)) continue;
    if (after_.rights(folder) || after_.leads_through(folder) || after_.ends_a_run_of(folder))
      add_folder(folder);
  }
  for (const Item folder : renamed_) {  // A person may only have moved it.
    const auto found = things_.find(folder);
    if (found == things_.end() || found->second.when_empty != WhenEmpty::kMakesRoom) continue;
    Thing& thing = found->second;
    const std::string& name = thing.home.value_or(thing.place).name;
    if (lines_.was_called(folder, name)) thing.when_empty = after_.when_empty(folder);
  }
}

// With those around it, also when they are gone.
void Finding::add_folder(Item folder) {
  if (folder == kTopItem || things_.contains(folder)) return;
  Place own = lines_.belongs(folder);
  const std::vector<int>& steps = lines_.steps_of(folder);  // It may have gone while it was "taxes (moving)".
  if (!steps.empty() && lines_.at(steps.back()).waits()) own.name = lines_.at(steps.back()).name;
  things_[folder] = {
      .is_folder = true, .is_gone = true, .place = own, .home = {}, .when_empty = after_.when_empty(folder)};
  add_folder(lines_.belongs(folder).folder);
  const Place place = place_by_ledger(folder);
  add_folder(place.folder);
  at(place);
  things_.at(folder).comes_back = comes_back(folder);
}

// One that a run had removed comes back together with the last file of that run, or once its place is free.
// If it is gone later, a person has deleted it.
bool Finding::comes_back(Item folder) {
  if (!after_.rights(folder)) return false;
  if (after_.ends_a_run_of(folder)) return true;
  for (Item each = folder; each != kTopItem && things_.at(each).is_gone; each = lines_.belongs(each).folder) {
    const auto other = at(lines_.belongs(each));
    const bool has_been_back = !lines_.is_another_by_now(each);
    if (!has_been_back && after_.takes_folder_from(lines_.belongs(each))) return true;  // Renamed since.
    if (other && (after_.first_steps().contains(*other) || after_.leads_through(*other))) return true;
  }
  return false;
}

// --- The disk ---

fs::path Finding::path(Item item) const {
  return item == kTopItem ? "/" : path(things_.at(item).place);
}

fs::path Finding::path(const Place& place) const {
  size_t looks = 0;
  return FileLines::path(place, [&](Item folder) -> const Place& {
    if (++looks > 2 * things_.size()) throw ProgramError("A folder lies in itself: " + place.name);
    return things_.at(folder).place;
  });
}

std::optional<Place> Finding::place_at(const fs::path& path) {
  Item folder = kTopItem;
  for (const fs::path& name : path.parent_path().relative_path()) {
    const auto next = at({folder, name});
    if (!next || !things_.at(*next).is_folder) return std::nullopt;
    folder = *next;
  }
  return Place{folder, path.filename()};
}

const Sentence* Finding::obstacle(Item item) const {
  const auto found = obstacles_.find(item);
  return found == obstacles_.end() ? nullptr : &found->second;
}

const std::string* Finding::lost_name(Item item) const {
  const auto found = lost_names_.find(item);
  return found == lost_names_.end() ? nullptr : &found->second;
}

std::optional<uint32_t> Finding::rights_of_own(Item folder) const {
  if (const auto rights = after_.rights(folder)) {
    const bool is_back = after_.ends_a_run_of(folder) || after_.first_steps().contains(folder);
    return is_back ? rights : std::nullopt;
  }
  const bool was_removed = folder < lines_.count_items() && things_.at(folder).is_gone;  // By the person.
  return was_removed ? lines_.own_rights(folder) : std::nullopt;
}

std::optional<FileFacts> Finding::seen_at(Item item, const fs::path& path) const {
  const auto found = facts_.find(item);
  const auto facts = file_facts(path);
  return facts && found != facts_.end() && facts->is_same_file(found->second) ? facts : std::nullopt;
}

std::optional<Item> Finding::at(const Place& place) {
  if (const auto seen = seen_.find(place); seen != seen_.end()) return seen->second;
  const bool has_folder = place.folder == kTopItem || !things_.at(place.folder).is_gone;
  if (!has_folder) unseen_[place.folder].push_back(place.name);
  const fs::path path = has_folder ? this->path(place) : fs::path();
  const auto facts = has_folder ? own_file_details(path) : std::nullopt;
  if (!facts || is_seen_in_other_letters(place, *facts)) return seen_[place] = std::nullopt;
  const bool is_folder = facts->kind == FileKind::kFolder ||
                         (facts->kind == FileKind::kLink && leads_to_own_folder(path, lines_));
  if (is_folder) recognise_lost(path, *facts);
  const auto known = known_at(place, path, is_folder, *facts);
  const Item item = known ? *known : next_stranger_++;
  if (const auto unseen = unseen_.extract(item)) {
    for (std::string& name : unseen.mapped()) seen_.erase({item, std::move(name)});
  }
  seen_[place] = item;
  by_number_[facts->number] = item;
  facts_[item] = *facts;
  Thing& thing = things_[item];
  thing.is_folder = is_folder;
  thing.is_gone = false;
  thing.place = place;
  if (is_folder) look_into(item);
  return item;
}

// On a volume without letter case: "Bill" is free for "bill".
bool Finding::is_seen_in_other_letters(const Place& place, const FileFacts& facts) const {
  const auto known = by_number_.find(facts.number);
  const bool has_one_name = facts.kind == FileKind::kFolder || facts.names == 1;
  return known != by_number_.end() && has_one_name && facts_.at(known->second).is_same_file(facts) &&
         differs_only_in_letters(things_.at(known->second).place, place);
}

// Nothing when the ledger doesn't know it.
std::optional<Item> Finding::known_at(const Place& place, const fs::path& path, bool is_folder,
                                      const FileDetails& details) {
  if (const auto found = recognised_.find(path); found != recognised_.end()) return found->second;
  const std::string identity = identity_of(path, details).value_or("");
  if (const auto same = is_folder ? lines_.folder_with(identity) : lines_.file_with(identity)) return same;
  const auto known = known_.find(place);
  if (known == known_.end()) return std::nullopt;
  const auto may_be_it = [&](Item item) {
    if (lines_.is_folder(item) != is_folder) return false;
    const std::string* last = is_folder ? lines_.last_identity(item) : nullptr;
    if (last && *last != identity) return may_be_copy_of(item, *last, path);  // Else it is the person's own.
    return !lines_.identity(item) || lines_.is_another_by_now(item);
  };
  std::optional<Item> found;
  for (const Item item : known->second) {  // Of two, the one that a run has touched.
    const bool is_hidden =
        !lines_.now(item) || was_of_undone_runs(item) || (!was_touched(item) && found && was_touched(*found));
    if (may_be_it(item) && (!found || !is_hidden)) found = item;
  }
  const std::string* last = found && is_folder ? lines_.last_identity(*found) : nullptr;
  if (last && !identity.empty() && *last != identity) copies_.emplace(*last, identity);
  return found;
}

// Of a folder that is found nowhere any more. As a whole a copy goes home only if it holds what that one did.
bool Finding::may_be_copy_of(Item folder, const std::string& identity, const fs::path& path) const {
  const auto lost = lines_.lost_folders().find(identity);
  const bool is_nowhere = lost != lines_.lost_folders().end() && !lost->second.may_be_gone &&
                          help_.gone_folders.contains(identity);
  return is_nowhere && (lines_.steps_of(folder).empty() || help_.is_recorded(folder, path));
}

// A person has dragged it there, and nobody has looked for it.
void Finding::recognise_lost(const fs::path& path, const FileDetails& details) {
  const auto lost = lines_.lost_folders().find(identity_of(path, details).value_or(""));
  if (lost == lines_.lost_folders().end()) return;
  const std::string& root = lost->second.root;
  if (root.empty() || is_within(path.native(), root)) found_folders_.emplace(lost->first, path);
}

// Others were at most named by the paths of rows, or made by an undo in the place of one that was gone.
bool Finding::was_touched(Item item) const {
  if (item >= lines_.count_items()) return false;
  const auto is_of_run = [&](const auto& fate) { return lines_.at(fate.step).by == FileLines::By::kRun; };
  return !lines_.steps_of(item).empty() || std::ranges::any_of(lines_.fates(item), is_of_run);
}

// Then it went with them, and what is there came back. But one that is known by its identity is there, and
// one that another run has moved on stays with that.
bool Finding::was_of_undone_runs(Item folder) const {
  const auto& fates = lines_.fates(folder);
  if (lines_.identity(folder) || lines_.has_standing_steps(folder)) return false;
  return !fates.empty() && !fates.front().removed &&
         std::ranges::none_of(fates, [&](const auto& fate) { return lines_.stands(fate.session); });
}

// What was taken for a stranger. The next look begins with that knowledge.
void Finding::recognise(const fs::path& path, Item item) {
  has_recognised_ = recognised_.emplace(path, item).second || has_recognised_;
}

Place Finding::place_by_ledger(Item item) const {
  return lines_.is_another_by_now(item) ? lines_.belongs(item) : lines_.lies(item);
}

// Whoever wants to know whether it will be empty must know all that is in it.
void Finding::look_into(Item folder) {
  Thing& thing = things_.at(folder);
  if (thing.is_gone) return;
  thing.when_empty = after_.when_empty(folder);
  if (thing.when_empty == WhenEmpty::kStays) return;
  if (renamed_.contains(folder)) thing.when_empty = WhenEmpty::kMakesRoom;
  std::error_code error;  // One that can't be read can't be removed, either.
  for (const auto& entry : fs::directory_iterator(path(folder), error)) at({folder, entry.path().filename()});
}

}  // namespace quorva
