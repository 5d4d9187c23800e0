// The words that stand in the columns of sort_sessions and file_operations.
#pragma once

#include "json/words.h"

namespace quorva {

inline constexpr auto kRunStatus = json::words("in_progress", "completed", "undone");
// Versions before this one also wrote "duplicates" and "rename".
inline constexpr auto kRunKinds = json::words("sort", "undo", "revert", "duplicates", "rename");
inline constexpr auto kOperationKinds =
    json::words("move", "folder_move", "consolidate", "duplicate_move", "undo_move", "revert_move");

}  // namespace quorva
