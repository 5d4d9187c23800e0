/*
 * Ties the members of the undo's structs to the names they have in JSON. The structs cover a
 * person's answer to a conflict, an undo that was interrupted, one that is running with its
 * progress, and the result at the end. The names are what the other side goes by, so a member can
 * be renamed freely here, but its JSON name only together with whoever reads it.
 */
#include "history/undo/undo_records.h"

#include "json/words.h"

namespace quorva {

// PreflightEntry has "operationId" too, so an answer can be matched to the entry it is about.
const json::Record ConflictResolution::record{
    "ConflictResolution",
    json::field("operationId", &ConflictResolution::operation_id),
    json::field("action", &ConflictResolution::action),
};

// A further kind of undo needs its word in this list too.
constexpr auto kInterruptedKinds = json::words("session", "restore_everything");
const json::Record InterruptedUndo::record{
    "InterruptedUndo",
    json::word_field<kInterruptedKinds>("kind", &InterruptedUndo::kind),
    json::field("sessionId", &InterruptedUndo::session_id),
    json::field("startedAt", &InterruptedUndo::started_at),
    json::field("label", &InterruptedUndo::label),
    json::field("folderPath", &InterruptedUndo::folder_path),
    json::field("restoredSoFar", &InterruptedUndo::restored_so_far),
    json::field("total", &InterruptedUndo::total),
    json::field("prompt", &InterruptedUndo::prompt).omit_empty(),
    json::field("folders", &InterruptedUndo::folders).omit_empty(),
};

const json::Record RunningUndo::record{
    "RunningUndo",
    json::field("kind", &RunningUndo::kind),
    json::field("taskId", &RunningUndo::task_id),
    json::field("sessionId", &RunningUndo::session_id),
    json::field("startedAt", &RunningUndo::started_at),
    json::field("elapsedMs", &RunningUndo::elapsed_ms),
    json::field("processed", &RunningUndo::processed),
    json::field("total", &RunningUndo::total),
    json::field("stage", &RunningUndo::stage),
    json::field("sinceProgressMs", &RunningUndo::since_progress_ms),
};

// emit_undo_progress() takes its phase as plain text, so the compiler doesn't hold a caller to
// these three words. A new phase has to be added here as well.
constexpr auto kUndoPhases = json::words("checking", "searching", "restoring");
const json::Record UndoProgress::record{
    "UndoProgress",
    json::field("taskId", &UndoProgress::task_id),
    json::word_field<kUndoPhases>("phase", &UndoProgress::phase),
    json::field("processed", &UndoProgress::processed),
    json::field("total", &UndoProgress::total),
};

// After "running" come the same names as in RunningUndo, so both can be read alike, and a name
// changed in one has to change in the other. Here they are left out when empty: a change may
// consist of "running" alone.
const json::Record UndoRunChange::record{
    "UndoRunChange",
    json::field("running", &UndoRunChange::running),
    json::field("kind", &UndoRunChange::kind).omit_empty(),
    json::field("taskId", &UndoRunChange::task_id).omit_empty(),
    json::field("sessionId", &UndoRunChange::session_id).omit_empty(),
    json::field("startedAt", &UndoRunChange::started_at).omit_empty(),
    json::field("elapsedMs", &UndoRunChange::elapsed_ms).omit_empty(),
    json::field("processed", &UndoRunChange::processed).omit_empty(),
    json::field("total", &UndoRunChange::total).omit_empty(),
    json::field("stage", &UndoRunChange::stage).omit_empty(),
    json::field("sinceProgressMs", &UndoRunChange::since_progress_ms).omit_empty(),
};

// Fields without omit_empty() are there even when their count is 0, so a reader may rely on them.
// The others are missing when empty and have to be read as none. The errors go out twice from one
// member, plain and as phrases.
const json::Record UndoResult::record{
    "UndoResult",
    json::field("undoSessionId", &UndoResult::undo_session_id),
    json::field("cancelled", &UndoResult::cancelled),
    json::field("filesRestored", &UndoResult::files_restored),
    json::field("foldersRestored", &UndoResult::folders_restored).omit_empty(),
    json::field("filesRenamed", &UndoResult::files_renamed).omit_empty(),
    json::field("filesSkipped", &UndoResult::files_skipped),
    json::field("filesAlreadyDeleted", &UndoResult::files_already_deleted),
    json::field("filesFailed", &UndoResult::files_failed),
    json::field("foldersStaying", &UndoResult::folders_staying).omit_empty(),
    json::field("foldersNotFound", &UndoResult::folders_not_found).omit_empty(),
    json::field("filesTraced", &UndoResult::files_traced),
    json::field("foldersTraced", &UndoResult::folders_traced).omit_empty(),
    json::field("others", &UndoResult::others).omit_empty(),
    json::field("directoriesRemoved", &UndoResult::directories_removed),
    json::field("folderNow", &UndoResult::folder_now).omit_empty(),
    json::field("errors", &UndoResult::errors),
    json::phrase_field("errorPhrases", &UndoResult::errors),
    json::field("durationMs", &UndoResult::duration_ms),
    json::field("statusMessage", &UndoResult::status_message),
};

}  // namespace quorva
