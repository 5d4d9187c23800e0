// The last step of an undo: makes the changes of a plan, through the ledger as every run does.
//
//   Moving moving(finding, plan, ledger, run, {.after_each = [&](Item item, bool is_home) { ... }});
//   moving.make_changes();
//   if (moving.must_decide_anew()) ...
//
// A person goes on working meanwhile. So each thing is looked at once more right before it moves, as is the
// folder into which it goes, and nothing is replaced that the plan doesn't know. What can't move stays, and
// others may wait for its place: then all that is left is to be thought out anew. A stop comes between two
// things, but not between a photo and its edits. One that has stepped aside for another goes home first, or
// back. Not thread-safe.
#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/task.h"
#include "history/ledger/ledger_run.h"
#include "history/way_back/find.h"

namespace quorva {

class Moving {
 public:
  struct Failure {
    LedgerMove move;
    LedgerMoveResult result;
  };
  struct Caller {
    // What it knows of it that the ledger would have to find out.
    std::function<void(Item item, LedgerMove& move)> prepare = [](Item, LedgerMove&) {};
    std::function<void(Item item, bool is_home)> after_each = [](Item, bool) {};
  };

  // All of these must outlive this one.
  Moving(const Finding& finding, const Plan& plan, LedgerRun& ledger, const Run& run, Caller caller);

  void make_changes();

  bool must_decide_anew() const { return must_decide_anew_; }
  // Where it was wanted. An empty folder that was not wanted any more is, too, when it has gone.
  bool is_home(Item item) const;
  bool has_moved(Item item) const { return moved_.contains(item) || removed_.contains(item); }
  bool was_cut_off() const;                              // A stop came before the last change.
  const Failure* failure(Item item) const;               // Null when it had none.
  std::filesystem::path path(const Place& place) const;  // As it is now.
  Place place(Item item) const;
  uint32_t folders_removed() const { return static_cast<uint32_t>(removed_.size()); }

 private:
  std::filesystem::path planned_path(const Place& place) const;
  bool is_aside(Item item, const Place& place) const;

  void make_all_possible();
  bool has_ended() const;
  void plan_move(const Change& change);
  bool may_move(const Change& change, LedgerMove& move);
  bool is_folder_still_at(Item folder, const std::filesystem::path& path) const;
  void move_planned();
  void after_move(size_t i, const LedgerMoveResult& result);
  bool confirm_last();
  void make_folder(const Change& change);
  void remove_emptied();
  void take_home_to_end(Item folder);
  void take_back_what_is_aside();
  void end_what_belongs_together();
  void restore_rights() const;

  const Finding& finding_;
  const Plan& plan_;
  LedgerRun& ledger_;
  const Run& run_;
  const Caller caller_;

  Tree now_;                                             // As it will be when all that is planned has moved.
  std::unordered_map<Place, Item, HashPlace> replaced_;  // By where they lie.
  std::optional<size_t> last_;                           // The move that was made last.
  std::vector<size_t> misplaced_;                        // Moves into another folder.
  std::vector<LedgerMove> moves_;                        // Many files move together,
  std::vector<Change> planned_;                          // by the same changes.
  std::vector<Item> emptied_;                            // Folders that go after them.
  std::unordered_set<Place, HashPlace> left_by_files_;   // Places that these free.
  std::unordered_set<Place, HashPlace> left_by_folders_;
  std::unordered_map<Item, Place> moved_;
  std::unordered_set<Item> removed_;
  std::unordered_map<Item, FileFacts> made_;  // Folders that were gone.
  std::unordered_map<Item, Failure> failures_;
  int count_aside_ = 0;
  bool must_decide_anew_ = false;
  bool is_lost_ = false;  // A folder isn't where the rest of the plan needs it.
};

}  // namespace quorva
