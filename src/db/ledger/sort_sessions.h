// The runs that changed people's files, one row for each: sorts, automations, moves, undos, restores,
// reverts. A run's row stands before its first file moves, and a run that changed nothing leaves none. What
// the run did to each file is told by file_operations.h, the lists over all runs by session_history.h.
//
//   create_in_progress_session(db, id, folder, "Sort by year");   // "in_progress"
//   ... files move, each with a row of its own ...
//   add_session_counts(db, id, 12, 3, 840);                       // "completed"
//   mark_session_undone(db, id);                                  // "undone"
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

// Forward runs.
void create_in_progress_session(const Connection& db, std::string_view id, std::string_view folder,
                                std::optional<std::string_view> prompt);
// Ends a run, or adds a later one to a session that it continued. An undone session stays as it is.
void add_session_counts(const Connection& db, std::string_view id, int64_t files, int64_t folders,
                        std::optional<int64_t> duration_ms);
// After a run that continued a session: a file that both have moved is still one file. To count them all
// takes a while in a long session, so it is done only if that had moved one of them to where this run found
// it.
bool has_moved_to(const Connection& db, std::string_view id, std::string_view path);
void recount_session_files(const Connection& db, std::string_view id);
void reopen_completed_session(const Connection& db, std::string_view id);
void note_session_unfinished(const Connection& db, std::string_view id);  // It ended early.
void reopen_undone_session(const Connection& db, std::string_view id);    // "completed" again.
// A sort that goes on with a merge of folders gives the session the words of the person.
void give_merge_a_prompt(const Connection& db, std::string_view id, std::string_view prompt);
bool delete_empty_undo_session(const Connection& db, std::string_view id);
bool delete_empty_in_progress_session(const Connection& db, std::string_view id);

// Undos. One without a duration has not finished; that holds for forward runs, too.
void create_undo_session(const Connection& db, std::string_view id, std::string_view parent_id, int64_t files,
                         std::optional<int64_t> duration_ms);
// The move of one file back to an earlier place. It is "in_progress" until the file has moved.
void create_revert_session(const Connection& db, std::string_view id, std::string_view current_path);
void complete_revert_session(const Connection& db, std::string_view id);
void create_restore_session(const Connection& db, std::string_view id, std::string_view folder,
                            int64_t changes, bool is_of_folder = false);  // Else of everything.
// Folders count among the files.
void close_undo_session(const Connection& db, std::string_view id, int64_t files,
                        std::optional<int64_t> folders, int64_t duration_ms);
void mark_session_undone(const Connection& db, std::string_view id);  // With all its operations.
void set_session_preflight(const Connection& db, std::string_view id, int64_t restorable);
// End what an interrupted undo left open, with the files that
// it did put back. Both answer how many they closed.
int64_t close_undo_children(const Connection& db, std::string_view parent_id);
int64_t close_restore_sweeps(const Connection& db, std::string_view id_prefix);

// The folders that a run made, each once, in the order in which they were recorded.
void record_created_folders(const Connection& db, std::string_view id,
                            const std::vector<std::string>& folders);
void forget_created_folders(const Connection& db, std::string_view id,
                            const std::vector<std::string>& folders);  // They are gone again.
std::vector<std::string> get_created_folders(const Connection& db, std::string_view id);

// The person's own folders that a run left empty and removed, with the rights that they had.
using FolderRights = std::map<std::string, uint32_t>;
void record_removed_folders(const Connection& db, std::string_view id, FolderRights folders);
FolderRights get_removed_folders(const Connection& db, std::string_view id);

// Nothing when there is no such session.
std::optional<std::string> get_session_type(const Connection& db, std::string_view id);
std::optional<std::string> get_session_status(const Connection& db, std::string_view id);
std::optional<std::string> get_session_created_at(const Connection& db, std::string_view id);
std::optional<std::string> get_session_folder_path(const Connection& db, std::string_view id);

// At start-up, before any run can begin. Of each run that was cut off it is found out what it had done. Then
// all of them end with that, or go if it is nothing. Of `unclear` ones nobody knows it yet: they stay among
// those that were cut off, though History shows what they had planned.
void settle_cut_off_session(const Connection& db, std::string_view id);
struct CutOffSort {
  std::string session_id;
  std::string folder;
  int64_t files = 0;    // That had moved, with whole folders.
  int64_t folders = 0;  // Of these.
};
struct ReconciledSessions {
  std::vector<CutOffSort> adopted;
  int64_t discarded = 0;
};
ReconciledSessions reconcile_interrupted_sessions(const Connection& db,
                                                  const std::vector<std::string>& unclear = {});

// After damage to the database: a run whose own row was lost gets one again, by what is known of its files.
// So it can still be undone.
void restore_lost_sessions(const Connection& db);

}  // namespace quorva
