#include "history/way_back/order.h"

#include <fmt/format.h>

#include <algorithm>
#include <deque>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/error.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

// A thing is settled once it lies in its folder and that one is settled, too. That begins at the top. If its
// place isn't free yet, it waits right beside it.
class Ordering {
 public:
  Ordering(const Tree& now, const Tree& wanted) : now_(now), wanted_(wanted) {
    for (const auto& [item, place] : now) {
      take(there_, place, item);
      ++count_in_[place.folder];
    }
    for (const Item item : in_order(wanted)) {
      const Place& place = wanted.at(item);
      take(wanted_there_, place, item);
      wanted_in_[place.folder].push_back(item);
    }
  }

  std::vector<Change> run() {
    for (const Item item : in_order(now_)) {
      if (!wanted_.contains(item)) next_.push_back(item);  // An empty folder may go at once.
    }
    settle(kTopItem);
    do_what_is_possible();
    while (make_room()) do_what_is_possible();
    if (now_ != wanted_) throw ProgramError("An undo leads elsewhere");
    return std::move(changes_);
  }

 private:
  using Places = std::unordered_map<Place, Item, HashPlace>;

  static void take(Places& places, const Place& place, Item item) {
    if (!places.emplace(place, item).second) throw ProgramError("Two things have one place: " + place.name);
  }

  static std::vector<Item> in_order(const Tree& tree) {
    std::vector<Item> items;
    for (const auto& [item, place] : tree) items.push_back(item);
    std::ranges::sort(items);
    return items;
  }

  // Each change may make others possible: those come next.
  void do_what_is_possible() {
    while (!next_.empty()) {
      const Item item = next_.front();
      next_.pop_front();
      if (wanted_.contains(item)) {
        bring_home(item);
      } else {
        remove_if_empty(item);
      }
    }
  }

  void bring_home(Item item) {
    if (!waits_only_for_its_place(item)) return;
    const Place& home = wanted_.at(item);
    const auto there = there_.find(home);
    if (there == there_.end()) {
      put(item, home);
    } else if (there->second != item) {
      return;
    }
    if (!settled_.contains(item)) settle(item);
  }

  void remove_if_empty(Item folder) {
    if (!now_.contains(folder) || count_in_[folder] > 0) return;
    changes_.push_back({Change::Kind::kRemoveFolder, folder, now_.at(folder)});
    leave(folder);
  }

  // New folders come first. Once all files are home, nobody comes back for empty ones.
  void settle(Item item) {
    settled_.insert(item);
    for (const Item inner : wanted_in_[item]) {
      now_.contains(inner) ? next_.push_back(inner) : next_.push_front(inner);
      reached_.push_back(inner);
    }
  }

  bool waits_only_for_its_place(Item item) const {
    const auto home = wanted_.find(item);
    return home != wanted_.end() && settled_.contains(home->second.folder);
  }

  // False when all is home. What has a place may wait for another one itself, and so on. The last in line
  // waits for something that can't go home yet, or for the first one again: then they lie in a circle. Many
  // circles open together, as the ledger is as fast as that. But no stop comes before they are closed.
  bool make_room() {
    constexpr size_t kMostAtOnce = 250;
    while (!reached_.empty() && settled_.contains(reached_.front())) reached_.pop_front();
    std::vector<Item> last_ones;
    std::unordered_set<Item> met;
    for (const Item first : reached_) {
      if (settled_.contains(first) || met.contains(first)) continue;
      Item last = first, other = there_.at(wanted_.at(first));
      for (; other != first && waits_only_for_its_place(other); other = there_.at(wanted_.at(last)))
        met.insert(last = other);
      const bool is_circle = other == first;
      if (is_circle || last_ones.empty()) last_ones.push_back(last);
      if (!is_circle || last_ones.size() == kMostAtOnce) break;
    }
    for (const Item item : last_ones) make_room_for(item);
    return !last_ones.empty();
  }

  // It waits right beside its place. If it has yet to be made, what has that place steps aside.
  void make_room_for(Item item) {
    const Place& home = wanted_.at(item);
    const bool is_there = now_.contains(item);
    const Item other = is_there ? item : there_.at(home);
    Place aside = home;
    for (int number = 1; there_.contains(aside) || wanted_there_.contains(aside); ++number)
      aside.name = marked_name(home.name, number == 1 ? "moving" : fmt::format("moving {}", number));
    put(other, aside);
    if (is_there) settle(item);
  }

  // Moves it there, or makes it if it isn't anywhere yet.
  void put(Item item, const Place& place) {
    const bool is_there = now_.contains(item);
    changes_.push_back({is_there ? Change::Kind::kMove : Change::Kind::kMakeFolder, item, place});
    if (is_there) leave(item);
    now_[item] = place;
    take(there_, place, item);
    ++count_in_[place.folder];
  }

  // Whoever waits for that place can come now, and its folder may be empty.
  void leave(Item item) {
    const Place place = now_.at(item);
    now_.erase(item);
    there_.erase(place);
    --count_in_[place.folder];
    if (const auto waiting = wanted_there_.find(place); waiting != wanted_there_.end())
      next_.push_back(waiting->second);
    if (!wanted_.contains(place.folder)) next_.push_back(place.folder);
  }

  Tree now_;  // After the changes so far.
  const Tree& wanted_;
  Places there_;         // What lies at each place by now,
  Places wanted_there_;  // and what belongs there.
  std::unordered_map<Item, int> count_in_;
  std::unordered_map<Item, std::vector<Item>> wanted_in_;
  std::unordered_set<Item> settled_;
  std::deque<Item> reached_;  // What is wanted in the settled folders, outer ones first.
  std::deque<Item> next_;     // For which something may have become possible.
  std::vector<Change> changes_;
};

}  // namespace

std::vector<Change> order(const Tree& now, const Tree& wanted) {
  return Ordering(now, wanted).run();
}

}  // namespace quorva
