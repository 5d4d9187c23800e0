// What pages are told about an undo, and what they answer when a file's old place is taken.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "files/running_operations.h"
#include "json/record.h"

namespace quorva {

template <>
inline constexpr auto json::names_of<UndoKind> =
    json::names<UndoKind>({{UndoKind::kSession, "session"},
                           {UndoKind::kRestoreEverything, "restore_everything"},
                           {UndoKind::kFileRevert, "file_revert"}});

// What an undo does with one file whose old place is taken.
struct ConflictResolution {
  std::string operation_id;
  std::string action;  // "skip", "revert", "overwrite", "rename_on_restore" or "revert_to_sort_target".
  static const json::Record record;
};

// An undo that never came to its end.
struct InterruptedUndo {
  std::string kind;  // "session" or "restore_everything".
  std::optional<std::string> session_id;
  std::string started_at;
  std::string label;
  std::string folder_path;
  int64_t restored_so_far = 0;
  std::optional<int64_t> total;
  static const json::Record record;
};

struct RunningUndo {
  UndoKind kind = UndoKind::kSession;
  std::string task_id;
  std::optional<std::string> session_id;
  std::string started_at;
  uint64_t elapsed_ms = 0;
  uint64_t processed = 0;
  uint64_t total = 0;
  std::string stage;  // "starting", "searching" or "restoring".
  uint64_t since_progress_ms = 0;
  static const json::Record record;
};

}  // namespace quorva
