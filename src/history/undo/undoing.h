// The undo of rows of the ledger, whichever runs they belong to: finds, decides, orders and moves as
// docs/architecture.md tells in "The way back". For each file and folder it tells in the context what becomes
// of it. A check stops after the decision, so it promises what the undo does.
//
//   Undoing undoing(db, context, steps, answers);
//   undoing.check();                                      // Or:
//   const UndoResult result = undoing.put_back(ledger);
//
// What the ledger and the disk tell of a thing may contradict itself. That one stays where it is, and the
// rest goes home. Not thread-safe. What it throws leaves the rows of all that is back marked.
#pragma once

#include <cstdint>
#include <string>
#include <system_error>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"
#include "files/move/file_groups.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/undo_context.h"
#include "history/undo/undo_records.h"
#include "history/way_back/find.h"
#include "history/way_back/move.h"

namespace quorva {

class Undoing {
 public:
  // Steps of the context's lines, oldest first. The context must outlive this one.
  Undoing(Database& db, UndoContext& context, std::vector<int> steps,
          const std::vector<ConflictResolution>& answers);

  void check();
  UndoResult put_back(LedgerRun& ledger);

 private:
  using End = WayBack::End;
  struct Own {
    std::vector<int> steps = {};  // That are undone, oldest first.
    std::optional<UndoAction> action = {};
  };

  struct Thought {
    Finding finding;
    Plan plan;
  };
  Thought think();
  std::optional<Thought> try_to_think();
  bool knows_more_folders(const Finding& finding);
  void find_what_is_unclear();
  void read_anew();
  void look_anew();
  Finding find();
  std::optional<std::filesystem::path> search(Item file);
  void know_from_now_on(Item file, const std::filesystem::path& place);
  std::optional<Sentence> obstacle(const Finding& finding, Item item, const std::filesystem::path& to);
  bool is_away(const std::filesystem::path& folder);
  struct Folder {
    std::error_code lock;  // Why nothing may come there or leave it.
    uint64_t volume = 0;
  };
  const Folder& folder_at(const std::filesystem::path& path);
  bool has_room(Item file, const FileFacts& facts, const std::filesystem::path& folder);
  const FileLines::Step& oldest(const Own& own) const { return context_.lines->at(own.steps.front()); }
  const FileLines::Step& newest(const Own& own) const { return context_.lines->at(own.steps.back()); }
  int first_to_undo(Item item, const Own& own);
  bool is_to_stay(Item item, const Own& own);
  bool may_replace(const Own& own);
  bool can_replace(Item item, const std::filesystem::path& other);

  void tell(const Finding& finding, const Plan& plan);
  void tell_places_now(const Finding& finding, const Moving& moving);
  void tell_of_others(const Finding& finding, const Decision& decision, const Moving* moving = nullptr);
  WayBack way_of(Item item, const Own& own, const Finding& finding, const Decision& decision);
  TraceOutcome found(Item item, const Own& own, const Finding& finding);
  WayBack missing(WayBack way, const Own& own);

  bool make_changes(const Finding& finding, const Plan& plan, LedgerRun& ledger);
  void give_rights_to_stand_ins(const Finding& finding, const Decision& decision, const Moving& moving) const;
  void prepare(const Finding& finding, Item item, LedgerMove& move) const;
  void settle(const Finding& finding, Item item);
  void mark(Item item, const std::vector<int>& undone);
  void store_marks();
  bool got_old_name(const FileLines::Step& step);
  void tell_progress(std::string_view phase);
  void report_progress();  // Not too often.
  void fail(WayBack& way, const Own& own, const Moving::Failure& failure);
  void finish();
  void tell_what_has_places_of_missing(const std::set<std::string>& left = {});
  void publish();
  void note_what_stays();
  void count();

  Database& db_;
  UndoContext& context_;
  std::vector<int> steps_;
  std::unordered_map<std::string, UndoAction> actions_;
  std::unordered_set<std::string> left_out_;  // What could not move, by its newest row.
  std::unordered_map<Item, Own> own_;
  std::unordered_set<Item> unclear_;  // These contradict what is known of others.
  std::unordered_map<Item, TraceOutcome> searched_;
  std::unordered_map<std::string, WayBack> ways_;        // By the newest row of each.
  std::unordered_set<std::string_view> runs_with_gaps_;  // Of which something doesn't come back.
  std::unordered_set<std::string> settled_;              // By the same.
  std::unordered_map<std::string, bool> are_away_;
  std::unordered_map<std::string, Folder> known_folders_;
  std::unordered_map<uint64_t, uint64_t> free_;  // Bytes, by volume, when all that was found comes there.
  std::unordered_set<Item> have_room_;
  FileGroups groups_;                                                   // As they lie now.
  std::unordered_map<std::string, std::optional<std::string>> checks_;  // Of the runs, the last ones.
  uint64_t done_ = 0;                                                   // Files and folders that are back,
  uint64_t all_ = 0;                                                    // of those that go back.
  std::optional<SteadyTime> last_report_;
  std::vector<OperationKey> marks_;  // Of what is back: rows that are stored together.
  Reasons told_with_marks_;          // Of some of them.
  std::unordered_map<std::string, std::unordered_set<std::string>> got_old_names_;  // Rows, by their runs.
  std::vector<int> settled_steps_;
  UndoResult result_;
};

}  // namespace quorva
