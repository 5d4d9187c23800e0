// What an undo finds: where each thing lies that goes back, and what is in its way. Here the disk is asked.
//
//   Finding finding(lines, steps, {}, {.search = search});
//   const Plan plan = finding.plan();   // See decide.h and order.h.
//   finding.path(item);                 // Where it lies now.
//
// A file or folder is known by its identity (ledger/identity.h), whatever it is called and holds by now. For
// files that aren't where the ledger has them, or of which it knows none, `search` looks further. Not
// thread-safe.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/phrase.h"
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
  struct Help {
    std::function<std::optional<std::filesystem::path>(Item file)> search;
    // Why a thing can't move from one folder to another, whatever lies there.
    std::function<std::optional<Sentence>(const Finding&, Item, const std::filesystem::path& to)> obstacle =
        [](const auto&, auto, const auto&) { return std::nullopt; };
    // Whether what lies there holds what the ledger had noted of that file or folder.
    std::function<bool(Item item, const std::filesystem::path&)> is_recorded = [](auto, const auto&) {
      return true;
    };
    std::vector<int> left_standing = {};         // By the person, who would have them undone else.
    std::set<std::string> gone_folders = {};     // The identities of those that are nowhere any more.
    std::optional<std::string> guests_in = {};   // What lies or belongs elsewhere stays, unless it is undone.
    std::optional<std::string> run_folder = {};  // Of the only run: what lies far from its way stays, too.
  };
  using Answers = std::unordered_map<std::string, Thing::IfTaken>;  // By the rows of the ledger.

  // `steps` are the rows to undo. What is unclear keeps its place. Throws when what the ledger and the disk
  // tell can't be true together, and so does `plan`.
  Finding(const FileLines& lines, const std::vector<int>& steps, const Answers& answers, const Help& help,
          const std::unordered_set<Item>& unclear = {});

  // Decides and orders, and looks at each place to which something would go: until nothing new is there.
  Plan plan();

  const Things& things() const { return things_; }
  // By their identities: of those that the lines take for lost. Once they know better, all looks different.
  const std::map<std::string, std::string>& found_folders() const { return found_folders_; }
  // The identities of those that have the place of others, by those of these: see FoundFolders.
  const std::map<std::string, std::string>& copies() const { return copies_; }
  const AfterUndo& after() const { return after_; }
  const std::string* last_identity(Item folder) const {  // Null if it isn't known.
    return lines_.last_identity(folder);
  }
  // That a folder of the person had, if a run or this undo has made it anew.
  std::optional<uint32_t> rights_of_own(Item folder) const;
  const Sentence* obstacle(Item item) const;  // Null when its way home is free.
  // That a person or another run has given it, and that it can't keep at home. Null for none.
  const std::string* lost_name(Item item) const;
  std::filesystem::path path(Item item) const;
  std::filesystem::path path(const Place& place) const;
  const FileFacts& facts(Item item) const { return facts_.at(item); }  // Of what is there.
  bool is_still_at(Item item, const std::filesystem::path& path) const {
    return seen_at(item, path).has_value();
  }
  // What it looks like now. Nothing when something else lies there.
  std::optional<FileFacts> seen_at(Item item, const std::filesystem::path& path) const;

 private:
  void look(const Answers& answers, const std::unordered_set<Item>& unclear);
  void find_what_goes_back(const Answers& answers);
  bool may_be_copy(Item file) const;
  bool find_file(Item file);
  bool keep_names();  // Answers whether there are any.
  void give_own_names();
  std::unordered_set<Place, HashPlace> homes_of_others() const;  // Which other undos may bring back.
  void find_obstacles();
  void find_guests(const std::unordered_set<Item>& unclear);
  bool is_copy_of(Item file, const Place& place);
  void find_folders(const std::unordered_set<Item>& unclear);
  void find_companions();
  void find_other_shots();
  bool lay_beside(Item item, Item other) const;
  void belongs_to(Item item, const Place& own);
  bool is_near(const Place& place) const;
  void add_folder(Item folder);
  bool comes_back(Item folder);

  void let_step_out_of_own_way(std::vector<Change>& changes);

  std::optional<Place> place_at(const std::filesystem::path& path);
  std::optional<Item> at(const Place& place);
  Place place_by_ledger(Item item) const;
  std::optional<Item> known_at(const Place& place, const std::filesystem::path& path, bool is_folder,
                               const FileDetails& details);
  bool may_be_copy_of(Item folder, const std::string& identity, const std::filesystem::path& path) const;
  void recognise_lost(const std::filesystem::path& path, const FileDetails& details);
  bool was_touched(Item item) const;  // By a run.
  bool was_of_undone_runs(Item folder) const;
  void recognise(const std::filesystem::path& path, Item item);
  bool is_seen_in_other_letters(const Place& place, const FileFacts& facts) const;
  void look_into(Item folder);

  const FileLines& lines_;
  const Help help_;
  AfterUndo after_;
  std::set<Item> renamed_;                                         // Folders, by a person.
  std::unordered_map<Place, std::vector<Item>, HashPlace> known_;  // By the ledger, what may lie there.
  std::unordered_map<std::string, Item> recognised_;               // Elsewhere, by their paths.
  std::map<std::string, std::string> found_folders_;
  std::map<std::string, std::string> copies_;
  bool has_recognised_ = false;                                     // Something, since this look began.
  std::unordered_map<Place, std::optional<Item>, HashPlace> seen_;  // By the disk, what lies there.
  std::unordered_map<uint64_t, Item> by_number_;                    // The same, by the file's number.
  // Names that were looked for in folders that were gone by then.
  std::unordered_map<Item, std::vector<std::string>> unseen_;
  Things things_;
  std::unordered_map<Item, FileFacts> facts_;
  std::unordered_map<Item, Sentence> obstacles_;
  std::unordered_map<Item, std::string> lost_names_;
  Item next_stranger_ = 0;  // The ledger doesn't know them.
};

}  // namespace quorva
