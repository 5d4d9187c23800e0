#include "history/undo/restore_everything.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <set>

#include "base/clock.h"
#include "base/counted.h"
#include "base/log.h"
#include "base/text.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "db/or_throw.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "os/file_facts.h"

namespace quorva {

const json::Record RestoreResult::record{
    "RestoreResult",
    json::field("undoSessionId", &RestoreResult::undo_session_id).omit_empty(),
    json::field("sessionsConsidered", &RestoreResult::sessions_considered).omit_empty(),
    json::field("sessionsRestored", &RestoreResult::sessions_restored),
    json::field("filesRestored", &RestoreResult::files_restored),
    json::field("filesSkipped", &RestoreResult::files_skipped),
    json::field("filesAlreadyDeleted", &RestoreResult::files_already_deleted),
    json::field("filesFailed", &RestoreResult::files_failed),
    json::field("cancelled", &RestoreResult::cancelled),
    json::field("durationMs", &RestoreResult::duration_ms).omit_empty(),
    json::field("statusMessage", &RestoreResult::status_message),
};

const json::Record RestorePreview::record{
    "RestorePreview",
    json::field("sessions", &RestorePreview::sessions),
    json::field("automationSessions", &RestorePreview::automation_sessions),
    json::field("duplicatesSessions", &RestorePreview::duplicates_sessions),
    json::field("sortSessions", &RestorePreview::sort_sessions),
    json::field("files", &RestorePreview::files),
    json::field("filesReady", &RestorePreview::files_ready),
    json::field("filesNeedingSearch", &RestorePreview::files_needing_search),
    json::field("filesWhoseSpotIsTaken", &RestorePreview::files_whose_spot_is_taken),
    json::field("filesAlreadyDeleted", &RestorePreview::files_already_deleted),
    json::field("oldestChange", &RestorePreview::oldest_change),
    json::field("newestChange", &RestorePreview::newest_change),
};

namespace {

std::vector<RestorableSession> restorable_sessions(Database& db, const RestoreScope& scope) {
  return or_throw("Failed to list what can be restored",
                  [&] { return list_restorable_sessions(db, scope.folder, scope.automations_only); });
}

std::string status_message(const RestoreResult& result) {
  const std::string restored = counted(result.files_restored, "file", "files");
  const std::string deleted = format_count(result.files_already_deleted);
  if (result.cancelled) {
    return fmt::format(
        "Stopped after putting back {}. Nothing else was moved; you can run it again to carry on.", restored);
  }
  const uint64_t left_alone = result.files_skipped + result.files_failed - result.files_already_deleted;
  if (result.files_restored == 0 && result.files_already_deleted > 0 && left_alone == 0) {
    return fmt::format(
        "Nothing to put back: the {} copies set aside as duplicates were already deleted from _Duplicates.",
        deleted);
  }
  const std::string about_duplicates = result.files_already_deleted == 0
                                           ? ""
                                           : fmt::format(
                                                 " {} copies set aside as duplicates were already deleted "
                                                 "from _Duplicates, so there was nothing to "
                                                 "put back for them.",
                                                 deleted);
  if (result.files_restored == 0) {
    return fmt::format(
        "Nothing could be put back: none of the files Quorva moved could be found where it recorded them, or "
        "they "
        "are already where they started.{}",
        about_duplicates);
  }
  const std::string about_the_rest =
      left_alone == 0
          ? ""
          : fmt::format(" {} left alone (something else is in their place, or they could not be found).",
                        counted(left_alone, "was", "were"));
  return fmt::format("Put back {} from {}.{}{}", restored,
                     counted(result.sessions_restored, "change", "changes"), about_the_rest,
                     about_duplicates);
}

void add(RestoreResult& sum, const UndoResult& undo) {
  if (undo.files_restored > 0) ++sum.sessions_restored;
  sum.files_restored += undo.files_restored;
  sum.files_skipped += undo.files_skipped;
  sum.files_already_deleted += undo.files_already_deleted;
  sum.files_failed += undo.files_failed;
  sum.cancelled = undo.cancelled;
}

void close_earlier_restores(Database& db) {
  try {
    close_restore_sweeps(db, kRestoreSessionPrefix);
  } catch (const DatabaseError& error) {
    log_warn("Could not close earlier sweeps: {}", error.what());
  }
}

}  // namespace

RestoreResult restore_everything_sweep(Database& db, const RestoreScope& scope, UndoContext& context) {
  const SteadyTime started = steady_now();
  RestoreResult result;
  const std::vector<RestorableSession> sessions = restorable_sessions(db, scope);
  if (sessions.empty()) {
    result.status_message = "Nothing to restore: every file Quorva moved is already where it started.";
    return result;
  }
  close_earlier_restores(db);
  LedgerRun ledger = or_throw("Failed to create the restore session", [&] {
    return LedgerRun::restore(db, scope.folder.value_or(sessions.front().folder_path), std::ssize(sessions));
  });

  context.quiet = true;
  emit_undo_progress(context, "restoring", 0, sessions.size());
  uint64_t visited = 0;
  for (const RestorableSession& session : sessions) {
    if (context.run.stopped()) result.cancelled = true;
    if (result.cancelled) break;
    try {
      add(result, undo_session(db, session.id, context, ledger));
    } catch (const Error& error) {
      log_warn("Restore everything: session {} could not be undone ({})", session.id, error.what());
    }
    emit_undo_progress(context, "restoring", ++visited, sessions.size());
  }
  emit_undo_progress(context, "restoring", sessions.size(), sessions.size());

  ledger.close(result.files_restored);
  result.undo_session_id = ledger.session_id();
  result.sessions_considered = sessions.size();
  result.duration_ms = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - started).count();
  result.status_message = status_message(result);
  log_info("Restore everything: {}", result.status_message);
  return result;
}

RestorePreview preview_restore_everything_scan(Database& db, const RestoreScope& scope) {
  const std::vector<RestorableSession> sessions = restorable_sessions(db, scope);
  RestorePreview preview;
  std::vector<std::string> ids;
  std::map<std::string, std::string> folders;
  for (const RestorableSession& session : sessions) {
    ids.push_back(session.id);
    folders[session.id] = session.folder_path;
    if (session.prompt && session.prompt->starts_with("Rule: ")) ++preview.automation_sessions;
  }
  const std::vector<FileOperation> pending =
      or_throw("Failed to read what can be restored", [&] { return next_move_after(db, ids); });

  std::set<std::string> with_duplicates;
  for (const FileOperation& operation : pending) {
    if (operation.operation_type == "duplicate_move") with_duplicates.insert(operation.session_id);
    if (op_path_exists(operation, operation.target_path)) {
      ++(file_facts(operation.source_path) ? preview.files_whose_spot_is_taken : preview.files_ready);
    } else if (is_deleted_from_duplicates(operation, folders[operation.session_id])) {
      ++preview.files_already_deleted;
    } else {
      ++preview.files_needing_search;
    }
  }
  preview.sessions = sessions.size();
  preview.sort_sessions = preview.sessions - preview.automation_sessions;
  preview.duplicates_sessions = with_duplicates.size();
  preview.files = pending.size();
  if (!sessions.empty()) {
    preview.newest_change = sessions.front().created_at;
    preview.oldest_change = sessions.back().created_at;
  }
  return preview;
}

}  // namespace quorva
