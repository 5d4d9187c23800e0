// How the ledger will stand after an undo: where each thing belongs then, which runs end, and which folders
// there shall be. Asks nobody but the ledger.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "history/ledger/file_lines.h"
#include "history/way_back/decide.h"

namespace quorva {

class AfterUndo {
 public:
  // `steps` are the rows that are undone. The lines must outlive this one.
  AfterUndo(const FileLines& lines, const std::vector<int>& steps);

  const std::map<Item, int>& first_steps() const { return first_steps_; }  // Of all that goes back.
  // A thing goes past all that has moved it since. What has only given it another name stands on its own.
  bool is_undone(int step) const;
  bool will_stand(int step) const { return stands(step) && !is_undone(step); }
  bool is_held(Item item) const;  // By a run that has moved it and will stand.
  std::vector<int> steps_undone(Item item) const;

  // Where a thing belongs: its history once more, without the rows that are undone. A file that lies at `now`
  // keeps the name that a person or another run has given it since; without `now` it gets its own again.
  Place home(Item item, const std::optional<Place>& now = {}) const;
  void take_back_later_names(Item file);  // It can't keep them.
  // Of what came back while another folder stood in for its own. It belongs to its own all the same.
  std::optional<Place> home_of_guest(Item item) const;
  // Of what an undo had put back as "report (restored).pdf". It gets its own name once that is free.
  std::optional<std::string> name_before_restored(Item item, const std::string& name) const;

  // Folders that runs have made or removed.
  Thing::WhenEmpty when_empty(Item folder) const;
  std::optional<uint32_t> rights(Item folder) const;       // Those that it had when a run removed it.
  std::optional<uint32_t> rights_ever(Item folder) const;  // Also if that run still stands.
  bool ends_a_run_of(Item folder) const;
  bool leads_through(Item folder) const { return led_through_.contains(folder); }
  void add_way_of(int step);  // Its folders are of no more use, though it stands.
  bool add_way(Item folder) { return led_through_.insert(folder).second; }  // False if it was known.
  bool takes_folder_from(const Place& place) const { return left_by_folders_.contains(place); }

 private:
  bool stands(int step) const;  // Before the undo.
  void leave_later_names(const std::vector<int>& steps);
  void find_way_of_names();
  void note(int step);
  Place taken_home_before(int step) const;
  Place place_after_undo(int undo, const std::vector<Place>& homes) const;
  const std::vector<FileLines::Fate>& fates(Item folder) const;
  const FileLines::Fate* last_fate(Item folder) const;
  std::optional<uint32_t> rights_since(const FileLines::Fate* last, Item folder) const;

  const FileLines& lines_;
  std::map<Item, int> first_steps_;
  std::unordered_set<int> later_names_;   // Steps of runs that aren't undone.
  std::set<std::string_view> open_;       // Runs of which something will stand,
  std::set<std::string_view> ended_;      // and those that end with this undo.
  std::unordered_set<Item> led_through_;  // Folders on the way of what goes back.
  // That was noted last: out of one folder, and into another as that was called then.
  std::optional<std::tuple<Item, Item, std::string_view>> last_way_;
  std::unordered_set<Place, HashPlace> left_by_folders_;
};

}  // namespace quorva
