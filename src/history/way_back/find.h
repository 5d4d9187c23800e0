// What an undo finds: where each thing lies that goes back, and what is in its way. Here the disk is asked.
//
//   Finding finding(lines, steps, {}, search);
//   const Plan plan = finding.plan();   // See decide.h and order.h.
//   finding.path(item);                 // Where it lies now.
//
// A file or folder is known by its identity (ledger/identity.h), whatever it is called and holds by now. For
// files that aren't where the ledger has them, `search` looks further. Not thread-safe.
//
// Undos and the checks before them are to ask this (docs/architecture.md, "The way back"). So far, only what
// "Put everything back" promises comes from here.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "history/way_back/after_undo.h"
#include "history/way_back/decide.h"
#include "history/way_back/order.h"
#include "os/file_facts.h"

namespace quorva {

struct Plan {
  Decision decision;
  std::vector<Change> changes;
};

class Finding {
 public:
  using Search = std::function<std::optional<std::filesystem::path>(int step)>;
  using Answers = std::unordered_map<std::string, Thing::IfTaken>;  // By the rows of the ledger.

  // `steps` are the rows to undo.
  Finding(const FileLines& lines, const std::vector<int>& steps, const Answers& answers,
          const Search& search);

  // Decides and orders, and looks at each place to which something would go: until nothing new is there.
  Plan plan();

  const Things& things() const { return things_; }
  const AfterUndo& after() const { return after_; }
  std::filesystem::path path(Item item) const;
  bool is_still_at(Item item, const std::filesystem::path& path) const;

 private:
  void find_what_goes_back(const Answers& answers, const Search& search);
  void find_guests();
  void find_folders();
  void find_removed_folder(Item folder);
  void belongs_to(Item item, const Place& own);
  void add_folder(Item folder);

  std::filesystem::path path(const Place& place) const;
  std::optional<Place> place_at(const std::filesystem::path& path);
  std::optional<Item> at(const Place& place);
  bool is_another_by_now(Item folder) const;
  Place place_by_ledger(Item item) const;
  Item item_at(const Place& place, bool is_folder) const;
  void found_at(Item item, const Place& place);
  void look_into(Item folder);
  bool is_link_to_known_folder(const Place& place) const;
  bool is_older_than_its_runs(Item folder) const;

  const FileLines& lines_;
  AfterUndo after_;
  std::unordered_map<Place, std::vector<Item>, HashPlace> known_;   // By the ledger, what may lie there.
  std::unordered_map<Place, std::optional<Item>, HashPlace> seen_;  // By the disk, what does.
  Things things_;
  std::unordered_map<Item, FileFacts> facts_;
  Item next_stranger_;  // The ledger doesn't know them.
};

}  // namespace quorva
