/*
 * Undoes the moves of a stopped run and counts what was moved, restored and kept.
 */
#include "sort/stopped_run.h"

#include <algorithm>

#include "base/log.h"
#include "db/file_operations.h"
#include "history/moved_file_trace.h"
#include "history/undo_session.h"

namespace quorva {
namespace {

// Asks the disk too: a move not undone counts only if its target still exists.
size_t count_kept(const std::vector<FileOperation>& operations) {
  return std::ranges::count_if(operations, [](const FileOperation& operation) {
    return !operation.undone && op_path_exists(operation, operation.target_path);
  });
}

}  // namespace

PutBack put_back_stopped_run(Database& db, const std::string& session_id, std::string_view command) {
  PutBack done;
  try {
    done.moved = std::ranges::count(list_session_operations(db, session_id), false, &FileOperation::undone);
    // Assumed until the rollback is through, so if that throws, all moves are reported as kept.
    done.kept = done.moved;
    if (done.moved == 0) return {.is_whole = true};
    const UndoResult result = rollback_session_via_undo(db, session_id);
    done.restored = result.files_restored;
    // Skipped files are forgiven if they were already deleted: 2 skipped and 2 deleted is whole, 3
    // and 2 is not.
    done.is_whole = result.files_failed == 0 && result.files_skipped == result.files_already_deleted;
    done.kept = done.is_whole ? 0 : count_kept(list_session_operations(db, session_id));
  } catch (const Error& error) {
    log_warn("{}: stop rollback of {} failed: {}", command, session_id, error.what());
  }
  return done;
}

}  // namespace quorva
