// What pages are told about an undo, and what they answer when a file's old place is taken.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bridge/events.h"
#include "files/move/running_operations.h"
#include "history/undo/folder_now.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

template <>
inline constexpr auto json::names_of<UndoKind> =
    json::names<UndoKind>({{UndoKind::kSession, "session"},
                           {UndoKind::kRestoreEverything, "restore_everything"},
                           {UndoKind::kFileRevert, "file_revert"}});

// What an undo does with one file whose old place is taken, or that a later run has moved on.
enum class UndoAction {
  kSkip,       // It stays where it is.
  kKeep,       // So it does, where the later run has put it.
  kRevert,     // It comes back, under another name if its own is taken.
  kRename,     // The same.
  kOverwrite,  // It replaces the other file. A folder is never replaced.
};
template <>
inline constexpr auto json::names_of<UndoAction> =
    json::names<UndoAction>({{UndoAction::kSkip, "skip"},
                             {UndoAction::kKeep, "revert_to_sort_target"},
                             {UndoAction::kRevert, "revert"},
                             {UndoAction::kRename, "rename_on_restore"},
                             {UndoAction::kOverwrite, "overwrite"}});

struct ConflictResolution {
  std::string operation_id;
  UndoAction action = UndoAction::kSkip;
  static const json::Record record;
};

// An undo that never came to its end.
struct InterruptedUndo {
  std::string kind;  // "session" or "restore_everything".
  std::optional<std::string> session_id = {};
  std::string started_at;
  std::string label = {};  // The prompt of the run in short, or the name of its folder.
  std::string folder_path = {};
  int64_t restored_so_far = 0;  // With whole folders.
  std::optional<int64_t> total = {};
  std::optional<std::string> prompt = {};  // The program may have written it itself.
  int64_t folders = 0;                     // Of the total. Where that isn't known, of those restored.
  static const json::Record record;
};

// How far the undo is that runs now.
struct RunningUndo {
  UndoKind kind = UndoKind::kSession;
  std::string task_id;
  std::optional<std::string> session_id;
  std::string started_at;
  int64_t elapsed_ms = 0;
  uint64_t processed = 0;
  uint64_t total = 0;
  std::string stage;  // "starting", "searching", "restoring", "cleaning_up" or "finishing".
  int64_t since_progress_ms = 0;
  static const json::Record record;
};

struct UndoProgress {
  std::string task_id;
  std::string phase;  // "checking", "searching" or "restoring".
  uint64_t processed = 0;
  uint64_t total = 0;
  static const json::Record record;
};
inline constexpr Event<UndoProgress> kUndoProgress{"undo-progress"};

// An undo has begun, or the one that ran has ended and others may begin. Then only `running` is told.
struct UndoRunChange {
  bool running = false;
  std::optional<UndoKind> kind;
  std::optional<std::string> task_id;
  std::optional<std::optional<std::string>> session_id;
  std::optional<std::string> started_at;
  std::optional<int64_t> elapsed_ms;
  std::optional<uint64_t> processed;
  std::optional<uint64_t> total;
  std::optional<std::string> stage;
  std::optional<int64_t> since_progress_ms;
  static const json::Record record;
};
inline constexpr Event<UndoRunChange> kUndoRunChanged{"undo-run-changed"};

// An earlier undo had left it elsewhere, as its folder was gone or its name taken.
inline constexpr Phrase kGoesHomeToo{"undo.goes_home_too", "{file} goes back to its own place: {place}"};

struct UndoResult {
  std::string undo_session_id;
  bool cancelled = false;
  uint32_t files_restored = 0;  // With whole folders.
  uint32_t folders_restored = 0;
  uint32_t files_renamed = 0;  // Of those: something else has the old name.
  uint32_t files_skipped = 0;
  uint32_t files_already_deleted = 0;  // From _Duplicates. They count as skipped, too.
  uint32_t files_failed = 0;
  uint32_t folders_staying = 0;    // Of those that were skipped or failed,
  uint32_t folders_not_found = 0;  // and of these.
  uint32_t files_traced = 0;       // Back from where later runs had put them. With whole folders.
  uint32_t folders_traced = 0;     // Of these.
  uint32_t others = 0;             // What else went home, not among all these: see kGoesHomeToo.
  uint32_t directories_removed = 0;
  std::optional<FolderNow> folder_now;
  std::vector<Sentence> errors;
  uint64_t duration_ms = 0;
  std::string status_message;
  static const json::Record record;
};

}  // namespace quorva
