// Any history of sorts, moved folders, merges and things that a person drags, undone in any order. All of it
// happens on trees alone, so thousands of histories pass in a second. SEED=7 RUNS=1 repeats one.
#include "history/way_back/decide.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <map>
#include <random>
#include <regex>
#include <set>
#include <sstream>

#include "tests/history/way_back/trees.h"
#include "tests/seeds.h"

namespace quorva {
namespace {

// Plays one random history on a tree in memory and then undoes it until nothing is left to undo.
// Runs and the person both change now_, but rows_ notes just what runs move, so an undo has to
// cope with things that lie elsewhere than their last row says. For an undo, find() turns the
// notes into what decide() asks for, the changes from order() are played one by one, and the notes
// are brought up to date for the next. All choices come from random_, so a seed repeats its
// history, and story tells it in words.
class History {
 public:
  explicit History(int seed) : random_(seed) {
    for (const char* path : {"a", "b", "X/a", "X/b", "Y/a", "Y/Z/c", "Y/Z/d", "Z/e"}) {
      const std::string text = path;
      const size_t slash = text.rfind('/');
      const Item folder = slash == std::string::npos ? kTopItem : *make(text.substr(0, slash));
      // Without a slash, slash + 1 wraps round to 0, so the whole text is the name.
      add({folder, text.substr(slash + 1)}, false);
    }
    make("V/W");  // Empty, and a person's own.
    // make() has noted run 0 as the maker of these folders. Without a note find() leaves their
    // when_empty alone, which makes them the person's own.
    made_by_.clear();
    first_ = paths();
  }

  void play() {
    for (int step = 3 + any(7); step > 0; --step) {
      const int kind = any(100);
      if (kind < 35) {
        sort();
      } else if (kind < 65) {
        move_folder();
      } else if (kind < 80) {
        merge();
      } else if (kind < 87) {
        drag();
      } else if (kind < 93) {
        take_a_place();
      } else if (!open_runs().empty()) {
        undo({one_of(open_runs())});
      }
      // The tree is wrong from here on, and more steps would bury the cause in the story.
      if (testing::Test::HasFailure()) return;
    }
    // Half of the histories first go back run by run in random order. A thing that stays put keeps
    // its run open for a later round.
    if (any(2) == 0) {
      for (int round = 0; round < 4; ++round) {
        std::vector<int> runs = open_runs();
        std::ranges::shuffle(runs, random_);
        for (const int run : runs) {
          // An undo also ends the later rows of what it brings home, so a run of this list may be
          // closed by now.
          if (std::ranges::count(open_runs(), run)) undo({run});
        }
      }
    }
    if (!open_runs().empty()) undo(open_runs());
    // A newcomer may hold the place that a file has to go home to, and it isn't in first_ either.
    remove_newcomers();
    if (!open_runs().empty()) undo(open_runs());
    EXPECT_THAT(open_runs(), testing::IsEmpty());
    // Two may have come home together where the person had made one of them.
    std::set<std::string> plain;
    // "X (restored 2)/" becomes "X/" and falls together with a plain "X/" in the set. Files keep
    // their number, so a lost one can't hide behind another of the same name.
    for (const std::string& path : paths())
      plain.insert(std::regex_replace(path, std::regex(" \\(restored( \\d+)?\\)"), ""));
    // Folders that had not been empty when all was undone.
    if (!newcomers_.empty())
      std::erase_if(plain,
                    [&](const std::string& path) { return path.ends_with('/') && !first_.contains(path); });
    EXPECT_EQ(plain, first_);
  }

  std::string story;

 private:
  // One move by a run. The index in rows_ is the order in time, which find() and undo() rely on.
  struct Row {
    int run;
    Item item;
    Place from, to;
    bool undone = false;
  };

  // --- Things ---

  int any(size_t count) {
    // The count must be at least 1, so one_of() may not get an empty list.
    return std::uniform_int_distribution<int>(0, static_cast<int>(count) - 1)(random_);
  }
  template <class List>
  typename List::value_type one_of(const List& list) {
    return *std::next(list.begin(), any(list.size()));
  }

  Item add(Place place, bool is_folder) {
    // Numbers start at 1 and aren't used twice, so rows and notes can still name a thing that is
    // gone.
    now_[++last_item_] = std::move(place);
    if (is_folder) folders_.insert(last_item_);
    return last_item_;
  }
  std::optional<Item> at(const Place& place) const {
    const auto found = std::ranges::find_if(now_, [&](const auto& each) { return each.second == place; });
    return found == now_.end() ? std::nullopt : std::optional(found->first);
  }
  std::string path(Item item) const {
    if (item == kTopItem) return "";
    return now_.contains(item) ? path_in(now_, now_.at(item)) : "a folder that is gone";
  }
  // Files by their number, as a folder may be another one after it had been gone.
  std::set<std::string> paths() const {
    std::set<std::string> paths;
    for (const auto& [item, place] : now_)
      paths.insert(path(item) + (folders_.contains(item) ? "/" : " " + std::to_string(item)));
    return paths;
  }
  std::vector<Item> there(bool are_folders) const {
    std::vector<Item> there;
    // By rising number, so that a seed chooses the same things whatever order the tree keeps them
    // in.
    for (Item item = 1; item <= last_item_; ++item) {
      if (now_.contains(item) && folders_.contains(item) == are_folders) there.push_back(item);
    }
    return there;
  }
  bool is_empty(Item folder) const {
    return std::ranges::none_of(now_, [&](const auto& each) { return each.second.folder == folder; });
  }

  // Nothing when a file is in the way.
  std::optional<Item> make(const std::string& path) {
    Item folder = kTopItem;
    std::istringstream names(path);
    for (std::string name; std::getline(names, name, '/');) {
      const auto known = at({folder, name});
      // This can't follow a folder made in the same call, as nothing lies in a new one. So a
      // failure leaves no half-made path behind.
      if (known && !folders_.contains(*known)) return std::nullopt;
      folder = known ? *known : add({folder, name}, true);
      // Noted for folders that are new here; one that was there keeps its maker, or none.
      if (!known) made_by_[folder] = run_;
    }
    return folder;
  }

  std::string any_place() {
    const std::vector<Item> folders = there(true);
    std::string place = !folders.empty() && any(5) < 3 ? path(one_of(folders)) : "";
    // Never empty: without a folder to start from, it is a single letter. "a" is among them
    // because files have that name too, so that make() sometimes fails.
    if (place.empty() || any(5) < 3) place += (place.empty() ? "" : "/") + std::string(1, "XYZWa"[any(5)]);
    return place;
  }

  // --- What happens ---

  void move(Item item, const Place& to) {
    story += "  " + path(item) + " -> " + path_in(now_, to) + "\n";
    const auto own = belongs_.find(item);
    rows_.push_back({run_, item, own == belongs_.end() ? now_.at(item) : own->second, to});
    belongs_.erase(item);
    now_[item] = to;
  }

  Place free_name(Item folder, std::string name) const {
    while (at({folder, name})) name += "'";
    return {folder, name};
  }

  void sort() {
    story += "run " + std::to_string(++run_) + " sorts\n";
    for (int count = 1 + any(2); count > 0; --count) {
      const Item file = one_of(there(false));
      const auto folder = make(any_place());
      if (folder && now_.at(file).folder != *folder) move(file, free_name(*folder, now_.at(file).name));
    }
    // A folder made above can be left empty when the same file is picked twice and moves on.
    remove_empty(there(true),
                 [&](Item folder) { return made_by_.contains(folder) && made_by_[folder] == run_; });
  }

  void move_folder() {
    const Item folder = one_of(there(true));
    story += "run " + std::to_string(++run_) + " moves a folder\n";
    const auto to = any(3) == 0 ? std::optional(kTopItem) : make(any_place());
    // A folder that lies in the target already finds its own name taken there, so it gets no row.
    if (to && !lies_in(now_, *to, folder) && !at({*to, now_.at(folder).name}))
      move(folder, {*to, now_.at(folder).name});
    remove_empty(there(true), [&](Item each) { return made_by_.contains(each) && made_by_[each] == run_; });
  }

  void merge() {
    const Item from = one_of(there(true)), to = one_of(there(true));
    // Also true when both are the same folder. No run is counted then.
    if (lies_in(now_, from, to) || lies_in(now_, to, from)) return;
    const std::string top = path(from), other = path(to);
    story += "run " + std::to_string(++run_) + " merges " + top + " into " + other + "\n";
    bool has_moved = false;
    for (const Item file : there(false)) {
      if (!lies_in(now_, file, from)) continue;
      // The path below the merged folder is kept: with Y into X, the file Y/Z/c has "Y/Z" as its
      // folder, of which "/Z" is left, so it goes to X/Z. Y/a goes to X itself, as a' if X has an
      // a.
      const auto folder = make(other + path(now_.at(file).folder).substr(top.size()));
      if (!folder) continue;
      move(file, free_name(*folder, now_.at(file).name));
      has_moved = true;
    }
    if (has_moved) remove_empty(there(true), [&](Item folder) { return lies_in(now_, folder, from); });
  }

  template <class Which>
  void remove_empty(std::vector<Item> folders, const Which& which) {
    // Asked of all folders before the first one goes, since lies_in() needs every folder above to
    // be still in the tree.
    std::erase_if(folders, [&](Item folder) { return !which(folder); });
    // An inner folder that goes may leave the outer one empty, so this repeats until a pass
    // removes nothing.
    for (bool any = true; any;) {
      any = std::erase_if(folders, [&](Item folder) {
        if (!is_empty(folder)) return false;
        const auto own = belongs_.find(folder);
        gone_[folder] = own == belongs_.end() ? now_.at(folder) : own->second;
        belongs_.erase(folder);
        removed_by_[folder] = run_;
        now_.erase(folder);
        return true;
      });
    }
  }

  // Only what a run has moved: nobody knows where anything else was.
  void drag() {
    std::vector<Item> moved;
    for (const auto& [item, place] : now_) {
      if (stands(item, std::ssize(rows_))) moved.push_back(item);
    }
    if (moved.empty()) return;
    // The tree's own order must not decide what a seed picks.
    std::ranges::sort(moved);
    const Item item = one_of(moved), other = one_of(moved);
    const Item folder = any(4) ? one_of(there(true)) : kTopItem;
    const Place to = {folder, now_.at(item).name + (any(3) ? "" : "h")};
    if (item != other && !folders_.contains(item) && !folders_.contains(other) && any(2)) {
      story += "by hand: " + path(item) + " <-> " + path(other) + "\n";
      // A place holds the name too, so each file takes on the other's name.
      std::swap(now_.at(item), now_.at(other));
      belongs_.erase(other);
    } else if (!lies_in(now_, folder, item) && !at(to)) {
      story += "by hand: " + path(item) + " -> " + path_in(now_, to) + "\n";
      now_[item] = to;
    } else {
      return;
    }
    // The person has chosen this place, so the one it belonged to before no longer counts.
    belongs_.erase(item);
  }

  // The person has a new file where another one was at home.
  void take_a_place() {
    if (rows_.empty()) return;
    // Rows that are undone count as well: their files may have been dragged or moved away again.
    const auto [run, item, place, to, undone] = one_of(rows_);
    const bool is_there = place.folder == kTopItem || now_.contains(place.folder);
    if (folders_.contains(item) || !is_there || at(place)) return;
    newcomers_.push_back(add(place, false));
    story += "by hand: a new " + path(last_item_) + "\n";
  }

  void remove_newcomers() {
    for (const Item item : newcomers_) {
      story += "by hand: no " + path(item) + " any more\n";
      now_.erase(item);
      // find() skips files that are gone, so such rows could never be undone and would keep their
      // runs open.
      std::erase_if(rows_, [&](const Row& row) { return row.item == item; });
    }
  }

  // --- The way back ---

  // Whether a run before this row still holds it.
  bool stands(Item item, int before) const {
    return std::any_of(rows_.begin(), rows_.begin() + before,
                       [&](const Row& row) { return row.item == item && !row.undone; });
  }
  std::vector<int> open_runs() const {
    std::set<int> open;
    for (const Row& row : rows_) {
      if (!row.undone) open.insert(row.run);
    }
    return {open.begin(), open.end()};
  }

  std::map<Item, int> oldest_rows(const std::set<int>& runs) const {
    std::map<Item, int> oldest;
    for (int row = 0; row < std::ssize(rows_); ++row) {
      // emplace keeps the first row it meets, which is the oldest one.
      if (!rows_[row].undone && runs.contains(rows_[row].run)) oldest.emplace(rows_[row].item, row);
    }
    return oldest;
  }

  Things find(const std::set<int>& runs) const {
    const std::map<Item, int> oldest = oldest_rows(runs);
    Things things;
    for (Item item = 1; item <= last_item_; ++item) {
      // A folder that is gone is still told of, as it may have to be made again for what goes home
      // into it.
      if (!folders_.contains(item) && !now_.contains(item)) continue;
      Thing thing{.is_folder = folders_.contains(item)};
      thing.is_gone = !now_.contains(item);
      thing.place = thing.is_gone ? gone_.at(item) : now_.at(item);
      if (const auto place = belongs_.find(item); place != belongs_.end()) {
        thing.home = place->second;
        thing.left_home = Thing::kNever;
      }
      if (const auto row = oldest.find(item); row != oldest.end()) {
        thing.home = rows_[row->second].from;
        // The first row gives 1, the second 2, and so on. A home from a row replaces the one from
        // belongs_ above.
        thing.left_home = row->second + 1;
      }
      things[item] = thing;
    }
    std::set<Item> led_through;
    const auto lead_through = [&](Item folder) {
      // Stops at a folder seen before, as those above it have been followed from there.
      while (folder != kTopItem && led_through.insert(folder).second) {
        folder = things.at(folder).place.folder;
      }
    };
    std::set<int> open;  // Afterwards.
    for (int i = 0; i < std::ssize(rows_); ++i) {
      const Row& row = rows_[i];
      const auto first = oldest.find(row.item);
      // From a thing's oldest chosen row on, all its rows end, whichever run they are of. If run 1
      // and then run 3 moved a file, undoing run 1 ends both, and run 3 stays open just for its
      // other things.
      if (first == oldest.end() || i < first->second) {
        if (!row.undone) open.insert(row.run);
        continue;
      }
      led_through.insert(row.item);
      lead_through(row.from.folder);
      lead_through(row.to.folder);
    }
    for (const auto& [folder, run] : removed_by_) things[folder].comes_back = !open.contains(run);
    for (const auto& [folder, run] : made_by_) {
      const auto own = oldest.find(folder);
      // An open row from before the undone ones still holds this folder, so it is treated like a
      // person's own.
      if (stands(folder, own == oldest.end() ? std::ssize(rows_) : own->second)) continue;
      const bool is_of_no_use = led_through.contains(folder) || !open.contains(run) || things[folder].is_gone;
      things[folder].when_empty = is_of_no_use ? Thing::WhenEmpty::kGoes : Thing::WhenEmpty::kMakesRoom;
    }
    return things;
  }

  // Nobody could tell where such a folder was.
  bool would_lie_in_itself(const Things& things, const Tree& tree, Item item, const Place& place) const {
    Item folder = place.folder;
    while (folder != item && folder != kTopItem) {
      const auto there = tree.find(folder);
      const auto gone = gone_.find(folder);
      // Where a folder will be after the undo counts first, then where it was last, then where it
      // was found.
      folder = there != tree.end()   ? there->second.folder
               : gone != gone_.end() ? gone->second.folder
                                     : things.at(folder).place.folder;
    }
    return folder == item;
  }

  void undo(const std::vector<int>& runs) {
    story += "undo";
    for (const int run : runs) story += " " + std::to_string(run);
    story += "\n";
    const Things things = find({runs.begin(), runs.end()});
    const Decision decision = decide(things);
    Tree tree = decision.now;
    // The member play() hides the one for trees, hence the namespace.
    for (const Change& change : order(tree, decision.wanted))
      story += "  " + quorva::play(tree, change) + "\n";
    EXPECT_EQ(tree, decision.wanted);
    for (const auto& [item, reason] : decision.stays)
      story += "  " + path(item) + " stays: " + std::to_string(int(reason)) + "\n";

    const std::map<Item, int> oldest = oldest_rows({runs.begin(), runs.end()});
    for (int i = 0; i < std::ssize(rows_); ++i) {
      const auto first = oldest.find(rows_[i].item);
      const bool is_back = first != oldest.end() && !decision.stays.contains(first->first);
      // Things that stay keep their rows open, so a later undo tries them again.
      if (is_back && i >= first->second) rows_[i].undone = true;
    }
    for (const auto& [item, thing] : things) {
      if (decision.stays.contains(item)) continue;
      const Place own = thing.home.value_or(thing.place);
      belongs_.erase(item);
      if (!tree.contains(item)) {
        // This undo takes the folder away, so an older removal by a run must not decide any more
        // whether it comes back.
        if (!thing.is_gone) removed_by_.erase(item);
        // Its own place may lie below itself by now. Then the place where it was found is kept, or
        // a walk upwards would go round for ever.
        gone_[item] = would_lie_in_itself(things, tree, item, own) ? thing.place : own;
      } else if (tree.at(item) != own) {
        belongs_[item] = own;
      }
    }
    now_ = tree;
  }

  std::mt19937 random_;
  Tree now_;
  // Numbers stay in here after a folder is gone, which is how find() still knows it as one.
  std::set<Item> folders_;
  Item last_item_ = 0;
  // The first run is 1; 0 stands for the time before it.
  int run_ = 0;
  std::vector<Row> rows_;
  std::map<Item, int> made_by_;
  std::map<Item, int> removed_by_;  // The last run that did.
  std::map<Item, Place> gone_;      // Where folders were last.
  std::map<Item, Place> belongs_;   // In a folder for which another one stands in.
  std::vector<Item> newcomers_;
  std::set<std::string> first_;
};

TEST(RandomHistories, BringEverythingHomeWhateverTheHistory) {
  for (const int seed : seeds(2000)) {
    History history(seed);
    // A throw is caught here, so that the story is still printed.
    EXPECT_NO_THROW(history.play());
    if (!testing::Test::HasFailure()) continue;
    ADD_FAILURE() << "SEED=" << seed << " RUNS=1\n" << history.story;
    // A failure sticks to the whole test, so every later seed would be blamed as well.
    break;
  }
}

}  // namespace
}  // namespace quorva
