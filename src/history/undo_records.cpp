/*
 * Pairs each JSON key of the three undo records with a pointer to the member that holds its value,
 * so a member can be renamed here freely, while a changed key also changes what pages must use.
 */
#include "history/undo_records.h"

namespace quorva {

const json::Record ConflictResolution::record{
    "ConflictResolution",
    json::field("operationId", &ConflictResolution::operation_id),
    json::field("action", &ConflictResolution::action),
};

// `kind` is a plain string here, so the names listed for `UndoKind` don't restrict it.
const json::Record InterruptedUndo::record{
    "InterruptedUndo",
    json::field("kind", &InterruptedUndo::kind),
    json::field("sessionId", &InterruptedUndo::session_id),
    json::field("startedAt", &InterruptedUndo::started_at),
    json::field("label", &InterruptedUndo::label),
    json::field("folderPath", &InterruptedUndo::folder_path),
    json::field("restoredSoFar", &InterruptedUndo::restored_so_far),
    json::field("total", &InterruptedUndo::total),
};

// `kind` is an enum here, named through `json::names_of<UndoKind>`: `kFileRevert` is
// "file_revert".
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

}  // namespace quorva
