/*
 * Undoes the session of a stopped run and then counts what still lies where the run had put it. A
 * failed undo is logged and not passed on, so the count is made all the same.
 */
#include "sort/apply/stopped_run.h"

#include <algorithm>

#include "base/log.h"
#include "db/ledger/file_operations.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"

namespace quorva {
namespace {

// Read afresh at each call, so that rows marked as undone in between drop out.
std::vector<FileOperation> still_moved(Database& db, const std::string& session_id) {
  std::vector<FileOperation> operations = list_session_operations(db, session_id);
  std::erase_if(operations, &FileOperation::undone);
  return operations;
}

}  // namespace

PutBack put_back_stopped_run(Database& db, const std::string& session_id, std::string_view command) {
  PutBack done;
  try {
    // `kept` starts at the full number, which stands if the later count fails.
    done.moved = done.kept = count_moved_files(still_moved(db, session_id));
    if (done.moved == 0) return {.is_whole = true};
    const UndoResult result = rollback_session_via_undo(db, session_id);
    done.restored = result.files_restored;
    // Files that were deleted already don't spoil it: 3 skipped with 3 deleted is whole, 3 with 2
    // is not.
    done.is_whole = result.files_failed == 0 && result.files_skipped == result.files_already_deleted;
  } catch (const Error& error) {
    log_warn("{}: stop rollback of {} failed: {}", command, session_id, error.what());
  }
  try {
    // What somebody has moved or deleted meanwhile isn't kept, either.
    done.kept = std::ranges::count_if(still_moved(db, session_id), [](const FileOperation& operation) {
      return is_there(operation.target_path, operation.operation_type == "folder_move");
    });
  } catch (const DatabaseError&) {
    // Then all that had moved counts.
  }
  return done;
}

}  // namespace quorva
