#include "history/undo/interrupted_undos.h"

#include <chrono>

#include "base/clock.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/running_operations.h"
#include "history/ledger/failures.h"
#include "history/ledger/ledger_run.h"

namespace quorva {
namespace {

constexpr std::chrono::days kRemembered{30};

bool has_anything_to_restore(Database& db) {
  try {
    return !list_restorable_sessions(db, std::nullopt, false).empty();
  } catch (const DatabaseError&) {
    return false;
  }
}

}  // namespace

std::vector<InterruptedUndo> get_interrupted_undos(Database& db) {
  if (current_running_undo(db)) return {};
  const std::string since = time_text(wall_now() - kRemembered);
  return read_history("Could not read unfinished undos", [&] {
    std::vector<InterruptedUndo> interrupted;
    for (const UnfinishedUndo& undo : list_interrupted_undos_by_parent(db, since)) {
      interrupted.push_back({.kind = "session",
                             .session_id = undo.parent_id,
                             .started_at = undo.last_started,
                             .prompt = undo.prompt,
                             .folder_path = undo.folder_path,
                             .restored_so_far = undo.put_back,
                             .total = undo.put_back + undo.still_to_put_back});
    }
    const auto restore = list_interrupted_restore_sessions(db, since, kRestoreSessionPrefix);
    if (restore && has_anything_to_restore(db)) {
      interrupted.push_back({.kind = "restore_everything",
                             .session_id = {},
                             .started_at = restore->started_at,
                             .prompt = {},
                             .folder_path = "",
                             .restored_so_far = restore->put_back,
                             .folders_restored = restore->folders,
                             .total = {}});
    }
    return interrupted;
  });
}

void dismiss_interrupted_undo(Database& db, const std::optional<std::string>& session_id) {
  if (current_running_undo(db)) return;
  read_history("Could not dismiss", [&] {
    return session_id ? close_undo_children(db, *session_id)
                      : close_restore_sweeps(db, kRestoreSessionPrefix);
  });
}

}  // namespace quorva
