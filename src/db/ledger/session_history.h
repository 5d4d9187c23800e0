// What History, the undo and the usage notices ask about the runs of sort_sessions.h: a page of the list,
// what can still be put back, which undos were cut off, and how much was sorted lately. Nothing here writes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct SortSession {
  std::string id;
  std::string folder_path;
  std::optional<std::string> prompt;
  int64_t file_count = 0;
  int64_t folders_created = 0;
  std::string status;
  std::string created_at;
  std::optional<std::string> undone_at;
  std::optional<int64_t> duration_ms;
  std::string session_type;
  std::optional<std::string> parent_session_id;
  static const json::Record record;
};

struct HistoryEntry {
  SortSession session;
  std::optional<std::string> last_preflight_at;
  std::optional<int64_t> last_preflight_restorable;
  int64_t ops_total = 0;
  int64_t ops_restored = 0;
  bool reapplied_after_undo = false;  // An undo of this run was itself undone.
  int64_t duplicates_set_aside = 0;
  int64_t folders_moved = 0;  // Whole ones. They count among the files.
  bool only_renamed = false;  // No file has left its folder.
  bool was_cut_off = false;   // By a kill or a stop, and nobody went on with it. Undos and reverts are none.
  // Only the room `history` knows these.
  bool is_gone = false;            // All that is left to undo.
  int64_t copies_deleted = 0;      // From _Duplicates, before the undo. They are not among those restored.
  int64_t empty_folders_gone = 0;  // That other runs had made. They aren't counted above.
  int64_t names_kept = 0;  // Of those restored: they are home under names that a person has given them.
  int64_t unchanged = 0;   // Of these: only their names had changed, so their undo did nothing.
  int64_t ops_lost = 0;    // Of files that are not known to be back. Damage of the database cost their rows.
  static const json::Record record;
};

struct HistoryPage {
  int64_t limit = 50;  // Negative: all.
  int64_t offset = 0;
  std::optional<std::string> search;  // In the folder or the prompt; "%" and "_" are wildcards.
  bool oldest_first = false;
};
std::vector<HistoryEntry> list_sort_history(const Connection& db, const HistoryPage& page);
int64_t count_finished_sessions(const Connection& db);  // Whatever is searched for.

int64_t count_files_put_back(const Connection& db, std::string_view id);  // By the undos of this run.

// The newest run of which something can still be undone. Undos and reverts are none.
std::optional<SortSession> list_undoable_sessions(const Connection& db);
bool latest_undoable_session_id(const Connection& db, std::string_view id);  // Whether it is this one.

// What is known of a run that is undone as a whole; nothing when it is not.
struct UndoneSession {
  std::optional<std::string> undone_at;
  std::optional<int64_t> files_restored;  // By its newest undo.
};
std::optional<UndoneSession> undone_session(const Connection& db, std::string_view id);

struct RestorableSession {
  std::string id;
  std::string folder_path;
  std::optional<std::string> prompt;
  std::string created_at;
};
// Of which something can be put back, newest first; with a folder only runs in it or below it.
std::vector<RestorableSession> list_restorable_sessions(const Connection& db,
                                                        std::optional<std::string_view> folder,
                                                        bool automations_only);

// The undos of one run that never finished.
struct UnfinishedUndo {
  std::string parent_id;
  std::string last_started;
  std::string folder_path;  // Of the run, like its prompt.
  std::optional<std::string> prompt;
  int64_t put_back = 0;
  int64_t folders = 0;  // Also of what is still to put back.
};
std::vector<UnfinishedUndo> list_interrupted_undos_by_parent(const Connection& db, std::string_view since);

struct UnfinishedRestore {
  std::string started_at;
  int64_t put_back = 0;
  int64_t folders = 0;                // Of these.
  std::optional<std::string> folder;  // That the person had chosen. Without one, it was of everything.
};
std::optional<UnfinishedRestore> list_interrupted_restore_sessions(const Connection& db,
                                                                   std::string_view since,
                                                                   std::string_view id_prefix);

// The runs of every kind that were cut off with the program, oldest first. Of an undo, which stays unfinished
// until somebody finishes it, only when its files were not counted since.
std::vector<std::string> list_cut_off_sessions(const Connection& db);

// Of those that stand. The folder is compared as it is written, the prompt without the case of ASCII letters.
int64_t count_sorts_of_folder(const Connection& db, std::string_view folder);
int64_t count_sorts_with_prompt(const Connection& db, std::string_view prompt);

struct UsageDigest {
  int64_t moves = 0;  // Those of automations too.
  int64_t sorts = 0;  // Without automations.
  int64_t automation_moves = 0;
};
UsageDigest usage_digest_counts(const Connection& db, int days);

}  // namespace quorva
