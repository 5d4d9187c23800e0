#include "history/commands.h"

#include <iterator>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/text.h"
#include "db/ledger/sort_sessions.h"
#include "files/paths/watched_folders.h"
#include "history/history_lists.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/failures.h"
#include "history/ledger/kept_names.h"
#include "history/undo/file_revert.h"
#include "history/undo/interrupted_undos.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "history/undo/undo_run.h"
#include "history/undo/undo_session.h"

namespace quorva {
namespace {

// Waiting does not help: the next start closes the entry.
constexpr Phrase kRunLeftOpen{
    "undo.run_left_open",
    "Quorva could not finish its record of this run, perhaps because the disk was full. Make room and start "
    "Quorva again, then undo it in Activity. Nothing was changed.",
    Fixed("History could not finish its record of this run, perhaps because the disk was full. Make room and "
          "start Quorva again, then undo it in Activity. Nothing was changed.")};

// Every window shows the running undo and may stop it, so it needs a name, also when the page gave it none.
Run named_undo(const Run& run, TaskList& tasks) {
  if (!trim(run.task_id()).empty()) return run;
  return tasks.start("undo-" + random_uuid(), [run](std::string_view event, std::string payload) {
    run.report(event, [payload = std::move(payload)] { return payload; });
  });
}

UndoResult execute_undo(Database& db, WatchedFolders& spaces, TaskList& tasks, const std::string& session_id,
                        const std::optional<std::vector<ConflictResolution>>& resolutions, const Run& run) {
  UndoContext context = undo_search_roots(named_undo(run, tasks), spaces);
  context.running = begin_undo_run(db, UndoKind::kSession, context.run.task_id(), session_id);
  // No files are moving by now, so the run of an open entry is over.
  if (get_session_status(db, session_id) == "in_progress") throw Error(kRunLeftOpen);
  refuse_undo_of_undo(db, session_id);
  return run_undo_engine(context, [&] {
    return undo_session(db, session_id, resolutions.value_or(std::vector<ConflictResolution>()), context);
  });
}

RestoreResult restore_everything(Database& db, WatchedFolders& spaces, TaskList& tasks,
                                 const std::optional<std::string>& folder,
                                 std::optional<bool> automations_only,
                                 const std::optional<std::string>& checked_at, const Run& run) {
  UndoContext context = undo_search_roots(named_undo(run, tasks), spaces);
  context.running = begin_undo_run(db, UndoKind::kRestoreEverything, context.run.task_id(), std::nullopt);
  return run_undo_engine(context, [&] {
    return restore_everything_sweep(db, {folder, automations_only.value_or(false), checked_at}, context);
  });
}

std::optional<RunningUndo> get_running_undo(Database& db) {
  const auto running = current_running_undo(db);
  return running ? std::optional(running_undo_snapshot(*running)) : std::nullopt;
}

void add_undo_commands(CommandTable& table) {
  table.event(kUndoProgress);
  table.event(kUndoRunChanged);
  table.phrases({kRunLeftOpen, kNoSuchEntry, kNothingRecorded, kAlreadyUndone, kSortStillRuns, kIsAnUndo,
                 kWaitsForFolder, kComesBackLater, kAlreadyUndoneOn, kHasNotLainThere, kFolderLiesElsewhere,
                 kLiesThereAlready, kModifiedSince, kMovedOnTo, kKeepsNewName, kGetsOldName, kStaysInFolder,
                 kEmptyFolderGone, kGoesHomeToo});
  table.phrases({std::begin(kHistoryFailures), std::end(kHistoryFailures)});
  table.phrases({kNotRecorded, kNoEntryToContinue, kEntryInUse, kMoveNotRecorded, kNameNotRecorded,
                 kFolderToOtherDisk, kTargetDriveAway, kTargetGone});
  table
      .disk_task("execute_undo", {"db", "spaces", "tasks", "sessionId", "resolutions", "taskId?"},
                 execute_undo)
      .breaks_with("Undo task failed: {}");
  table
      .disk_task("restore_everything",
                 {"db", "spaces", "tasks", "folder", "automationsOnly", "checkedAt", "taskId?"},
                 restore_everything)
      .breaks_with("Restore task failed: {}");
  // Answers however long the undo holds up everything else.
  table.urgent("get_running_undo", {"db"}, get_running_undo);
  table.disk_task("get_interrupted_undos", {"db"}, get_interrupted_undos);
  table.quick("dismiss_interrupted_undo", {"db", "sessionId"}, dismiss_interrupted_undo);
}

void add_check_commands(CommandTable& table) {
  table
      .disk_task("preflight_undo", {"db", "spaces", "sessionId", "taskId?"},
                 [](Database& db, WatchedFolders& spaces, std::string session_id, Run run) {
                   UndoContext context = undo_search_roots(run, spaces);
                   begin_undo_check(db);
                   return preflight_undo_session(db, session_id, context);
                 })
      .breaks_with("Preflight task failed: {}");
  table
      .disk_task("preview_restore_everything", {"db", "spaces", "folder", "automationsOnly", "taskId?"},
                 [](Database& db, WatchedFolders& spaces, std::optional<std::string> folder,
                    std::optional<bool> automations_only, Run run) {
                   UndoContext context = undo_search_roots(run, spaces);
                   const std::string checked_at = stored_now();
                   begin_undo_check(db);
                   return preview_restore_everything_scan(
                       db, {std::move(folder), automations_only.value_or(false), checked_at}, context);
                 })
      .breaks_with("Preview task failed: {}");
  table.task("preflight_file_revert", {"db", "spaces", "currentPath", "targetPath", "requireUnchanged"},
             [](Database& db, WatchedFolders& spaces, std::string current_path, std::string target_path,
                std::optional<bool> require_unchanged) {
               return preflight_file_revert(db, current_path, target_path, require_unchanged.value_or(false),
                                            spaces);
             });
  table.disk_task("execute_file_revert",
                  {"db", "spaces", "currentPath", "targetPath", "resolution", "requireUnchanged", "taskId?"},
                  [](Database& db, WatchedFolders& spaces, std::string current_path, std::string target_path,
                     std::optional<UndoAction> resolution, std::optional<bool> require_unchanged, Run run) {
                    return execute_file_revert(db, current_path, target_path, resolution,
                                               require_unchanged.value_or(false), spaces, run);
                  });
}

void add_list_commands(CommandTable& table) {
  table.task("get_sort_history", {"db", "limit", "offset", "search", "order"}, get_sort_history);
  table.task("get_session_details", {"db", "sessionId", "findsFiles"}, get_session_details);
  table.task("get_file_history", {"db", "fileName"}, get_file_history);
  table.task("get_file_history_by_path", {"db", "filePath"}, get_file_history_by_path);
  table.disk_task("find_file_moves", {"db", "query", "limit"}, find_file_moves)
      .breaks_with("File search task failed: {}");
  table.task("get_undoable_session", {"db"}, get_undoable_session);
  table.task("check_sort_repeat", {"db", "folderPath", "prompt"}, check_sort_repeat);
  table.task("get_usage_digest", {"db"}, get_usage_digest);
}

}  // namespace

void add_history_commands(CommandTable& table) {
  add_undo_commands(table);
  add_check_commands(table);
  add_list_commands(table);
}

}  // namespace quorva
