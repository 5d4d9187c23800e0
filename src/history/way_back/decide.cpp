#include "history/way_back/decide.h"

#include <algorithm>
#include <deque>
#include <map>
#include <string>
#include <tuple>
#include <utility>

#include "base/error.h"
#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"

namespace quorva {
namespace {

using WhenEmpty = Thing::WhenEmpty;
using IfTaken = Thing::IfTaken;
using Reason = Decision::Reason;

class Deciding {
 public:
  explicit Deciding(const Things& things) : things_(things) {
    for (const auto& [item, thing] : things) {
      if (thing.home) going_to_.emplace(*thing.home, item);
      if (thing.belongs_to) companions_[*thing.belongs_to].push_back(item);
    }
  }

  // Each round begins with what the last ones have found out: who stays, goes beside another, or is replaced.
  // Whoever stays in one round stays in all that follow, so there is a last one.
  Decision run() {
    do {
      has_changed_ = false;
      find_what_there_will_be();
      break_circles();
      if (!has_changed_) give_places();  // Which needs folders that don't lie in each other.
    } while (has_changed_);
    for (const auto& [item, thing] : things_) {
      if (!thing.is_gone && !decision_.replaced.contains(item)) decision_.now.emplace(item, thing.place);
    }
    // Of an empty folder that had to stay nothing may be left.
    std::erase_if(decision_.stays, [&](const auto& each) {
      return decision_.now.contains(each.first) && !decision_.wanted.contains(each.first);
    });
    for (const auto& [item, place] : decision_.now) {
      const bool has_place = things_.at(item).is_folder || decision_.wanted.contains(item);
      if (!has_place) throw ProgramError("A file has no place: " + place.name);
    }
    return std::move(decision_);
  }

 private:
  // --- Where each would go (rule 1) ---

  bool goes_home(Item item) const {
    const Thing& thing = things_.at(item);
    return thing.home && *thing.home != thing.place && !decision_.stays.contains(item);
  }

  // Without regard to whoever else wants that place.
  Place goal(Item item) const {
    const Thing& thing = things_.at(item);
    if (!goes_home(item)) return thing.place;
    const auto beside = beside_.find(item);
    if (beside == beside_.end()) return *thing.home;
    const std::string& owner = things_.at(thing.belongs_to.value_or(item)).home->name;
    return {thing.home->folder,
            name_beside(thing.home->name, owner, restored_name(owner, beside->second).native())};
  }

  // With all that belongs to it, and all that had counted on its place.
  void stay(Item item, Reason reason) {
    std::vector<std::pair<Item, Reason>> next = {{item, reason}};
    while (!next.empty()) {  // One may wait for the place of another, and so on.
      const auto [each, why] = next.back();
      next.pop_back();
      if (!decision_.stays.emplace(each, why).second) continue;
      has_changed_ = true;
      beside_.clear();  // The place that another one had to leave to it is free.
      replace_nothing(each);
      for (const Item other : together_with(each)) {
        if (decision_.stays.contains(other)) continue;
        decision_.stays_with.emplace(other, each);
        next.emplace_back(other, Reason::kBelongsTo);
      }
      if (things_.at(each).is_folder) continue;  // Once it is empty, it may make room for them.
      const auto [first, end] = going_to_.equal_range(things_.at(each).place);
      for (auto other = first; other != end; ++other) {
        if (!has_answer(other->second)) next.emplace_back(other->second, Reason::kTaken);
      }
    }
  }

  // --- Which folders there shall be (rules 2 and 3) ---

  // A folder is wanted for itself, or for what will lie in it.
  void find_what_there_will_be() {
    contents_.clear();
    std::unordered_set<Item> needed;
    for (const auto& [item, thing] : things_) {
      if (!is_wanted_for_itself(item, thing)) continue;
      for (Item each = item; each != kTopItem && needed.insert(each).second; each = goal(each).folder)
        contents_[goal(each).folder].push_back(each);
    }
    of_no_use_.clear();
    for (const auto& [item, thing] : things_) {
      if (thing.is_folder && !thing.is_gone && !needed.contains(item)) of_no_use_.emplace(goal(item), item);
    }
  }

  bool is_wanted_for_itself(Item item, const Thing& thing) const {
    if (decision_.replaced.contains(item)) return false;
    if (!thing.is_folder) return true;
    return thing.when_empty != WhenEmpty::kGoes && (!thing.is_gone || thing.comes_back);
  }

  // --- Who gets which place (rule 4) ---

  // From the top down, as what a folder will hold depends on what its place will be.
  void give_places() {
    decision_.wanted.clear();
    std::deque<Item> folders = {kTopItem};
    for (; !folders.empty(); folders.pop_front()) {
      const Item folder = folders.front();
      std::map<std::string, std::vector<Item>> by_name;
      for (const Item item : contents_[folder]) by_name[goal(item).name].push_back(item);
      for (auto& [name, rivals] : by_name) {
        const auto goes_elsewhere = [&](Item item) {  // It, or what it belongs to, may just have given way.
          const bool stays_there = decision_.stays.contains(item) && things_.at(item).place.folder != folder;
          return stays_there || goal(item).name != name;
        };
        if (has_changed_) std::erase_if(rivals, goes_elsewhere);
        if (rivals.empty()) continue;
        Item first = first_of(rivals);
        const auto there = of_no_use_.find({folder, name});
        if (there != of_no_use_.end() && is_only_around_others(first)) {  // Why make another one?
          stand_in(there->second, first);
          first = there->second;
        }
        decision_.wanted[first] = {folder, name};
        for (const Item item : rivals) {
          if (item != first) give_way(item, first);
        }
        if (things_.at(first).is_folder) folders.push_back(first);
      }
    }
    if (!has_changed_) part_strangers();
  }

  void part_strangers() {
    for (const auto& [item, thing] : things_) {
      for (const Item other : thing.strangers) {
        const Place one = goal(item), two = goal(other);
        const bool are_there = decision_.wanted.contains(item) && decision_.wanted.contains(other);
        if (!goes_home(item) && !goes_home(other)) continue;               // They lie so already.
        if (std::ranges::count(together_with(item), other) > 0) continue;  // They always get one name.
        if (!are_there || one.folder != two.folder || name_stem(one.name) != name_stem(two.name)) continue;
        const Item first = first_of({item, other});
        give_way(first == item ? other : item, first);
      }
    }
  }

  // Who has the place: what is there before what has yet to be made, what stays before what comes, whose own
  // it is, then what had left it last, or is made for others. Folders that are of no more use come after all.
  Item first_of(const std::vector<Item>& rivals) const {
    return rivals.size() == 1 ? rivals.front() : *std::ranges::max_element(rivals, {}, [&](Item item) {
      const Thing& thing = things_.at(item);
      return std::tuple(!makes_room(item), !thing.is_gone, !goes_home(item), !beside_.contains(item),
                        thing.left_home, contents_.contains(item), item);
    });
  }

  bool is_only_around_others(Item item) const {
    const Thing& thing = things_.at(item);
    return thing.is_folder && thing.is_gone && !thing.comes_back;
  }

  // An empty folder of a run, perhaps with others in it.
  bool makes_room(Item item) const {
    if (things_.at(item).when_empty == WhenEmpty::kStays) return false;
    const auto inner = contents_.find(item);
    return inner == contents_.end() ||
           std::ranges::all_of(inner->second, [&](Item each) { return makes_room(each); });
  }

  // What becomes of `item`, as `to` has the place that both want: it lies there already, or comes there, too.
  void give_way(Item item, Item to) {
    if (makes_room(item)) return;  // It won't be there any more.
    if (things_.at(item).is_gone) return things_.at(to).is_folder ? stand_in(to, item) : keep_out_of(item);
    const bool comes_home_too = goes_home(to) && decision_.wanted.at(to) != things_.at(to).place;
    if (!has_answer(item) && !comes_home_too) return stay(item, Reason::kTaken);
    if (things_.at(item).if_taken == IfTaken::kReplaces && lies_at_home_of(to, item) && !comes_home_too &&
        !things_.at(to).is_folder) {
      decision_.replaced.insert(to);
      replaces_[item] = to;
    } else {  // It goes beside the other, under the next number. If that is taken, the next round counts on.
      const int number = ++beside_[item];
      for (const Item other : together_with(item)) {
        beside_[other] = number;
        replace_nothing(other);
      }
    }
    has_changed_ = true;
  }

  // The person was asked about that one alone, perhaps in a new folder where the old one had been.
  bool lies_at_home_of(Item other, Item item) const {
    Place there = things_.at(other).place, home = things_.at(item).home.value();
    while (there != home) {
      if (there.name != home.name || there.folder == kTopItem || home.folder == kTopItem) return false;
      there = things_.at(there.folder).place;
      home = things_.at(home.folder).place;
    }
    return true;
  }

  // That for a photo holds for its edits, too. But it replaces only what the person was asked about.
  bool has_answer(Item item) const {
    const auto is_answered = [&](Item each) { return things_.at(each).if_taken != IfTaken::kStays; };
    return is_answered(item) || std::ranges::any_of(together_with(item), is_answered);
  }

  // What belongs to it goes elsewhere, or nowhere.
  void replace_nothing(Item item) {
    if (const auto other = replaces_.find(item); other != replaces_.end())
      decision_.replaced.erase(other->second);
  }

  // What would lie in the folder that is gone lies in this one.
  void stand_in(Item folder, Item for_folder) {
    const std::vector<Item> guests = std::exchange(contents_[for_folder], {});
    std::ranges::copy(guests, std::back_inserter(contents_[folder]));
  }

  // A file has the place of that folder, so it can't be made.
  void keep_out_of(Item folder) {
    for (const Item item : contents_[folder]) {
      if (things_.at(item).is_gone) {
        keep_out_of(item);
      } else {
        stay(things_.at(item).belongs_to.value_or(item), Reason::kNoFolder);
      }
    }
  }

  // --- What belongs together (rule 6) ---

  std::vector<Item> together_with(Item item) const {
    const Item first = things_.at(item).belongs_to.value_or(item);
    const auto companions = companions_.find(first);
    if (companions == companions_.end()) return {};
    std::vector<Item> all = companions->second;
    all.push_back(first);
    std::erase(all, item);
    return all;
  }

  // --- Folders in themselves (rule 5) ---

  void break_circles() {
    std::unordered_map<Item, Item> met_from;  // On the way up from which folder.
    for (const auto& [folder, thing] : things_) {
      if (!thing.is_folder) continue;
      Item each = folder;
      while (each != kTopItem && met_from.emplace(each, folder).second) each = goal(each).folder;
      if (each != kTopItem && met_from.at(each) == folder) break_circle(each);
    }
  }

  void break_circle(Item folder) {
    std::vector<Item> circle;
    for (Item each = folder; circle.empty() || each != folder; each = goal(each).folder)
      circle.push_back(each);
    std::erase_if(circle, [&](Item each) { return !goes_home(each); });
    if (circle.empty()) throw ProgramError("Folders lie in each other");
    stay(*std::ranges::max_element(circle, {}, [&](Item each) { return things_.at(each).left_home; }),
         Reason::kWithinItself);
  }

  const Things& things_;
  std::unordered_multimap<Place, Item, HashPlace> going_to_;  // By their homes.
  std::unordered_map<Item, std::vector<Item>> companions_;    // By the files to which they belong.
  Decision decision_;
  std::unordered_map<Item, Item> replaces_;  // What each comes instead of.
  std::unordered_map<Item, int> beside_;     // Which number they have in their restored names.
  // Of this round:
  bool has_changed_ = false;
  std::unordered_map<Item, std::vector<Item>> contents_;  // By the folder in which each will be.
  std::unordered_map<Place, Item, HashPlace> of_no_use_;  // Folders that are there.
};

}  // namespace

Decision decide(const Things& things) {
  return Deciding(things).run();
}

}  // namespace quorva
