// Who is moving files now. An undo never starts while files are being moved, and nothing moves files while an
// undo runs. Moves may run side by side.
//
//   run.hold(begin_file_operation(database, FileOperationKind::kRename));
//
// What a function here returns stands for the run: it is over when the last copy of that is gone. A run may
// begin another on its own thread, which counts as a part of it. A refusal is an Error with one of the
// phrases below.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "base/phrase.h"
#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

// Waiting helps against each of these: nothing was changed, and it works when the other run has ended.
inline constexpr Phrase kUndoIsRunning{
    "files.undo_running",
    "An undo is still putting files back. Wait for it to finish, or stop it, then try again. Nothing was "
    "changed."};
inline constexpr Phrase kAnotherUndoIsRunning{"undo.another_running",
                                              "Another undo is still putting files back. Wait for it to "
                                              "finish, or stop it, then try again. Nothing was "
                                              "changed."};
inline constexpr Phrase kFilesAreMoving{"undo.files_moving",
                                        "{what} Wait for it to finish, then undo. Nothing was changed."};

std::vector<Phrase> running_phrases();  // All of them, for the command table.

enum class FileOperationKind {
  kSort,
  kAutomation,
  kRename,
  kMove,
  kDuplicates,
  kFolderCleanup,
  kBackupRestore
};

// In a burst a watched folder files one file after the other, without a gap. So what a person starts holds
// back the next one, and waits this long for the one that is under way.
inline constexpr std::chrono::seconds kWaitForUnattended{3};

// For what a person starts: refused while an undo runs.
[[nodiscard]] std::shared_ptr<void> begin_file_operation(const Database& database, FileOperationKind kind);

struct WaitedOperation {
  std::shared_ptr<void> operation;  // Empty when the run was stopped before the undo had ended.
  std::chrono::nanoseconds waited{0};
};
// For what starts by itself: waits until no undo runs.
[[nodiscard]] WaitedOperation wait_for_undo_then_begin(const Database& database, FileOperationKind kind,
                                                       const Run& run);

// For a check before an undo, which tells all that the undo will do. What has started by itself ends first:
// refused, as the undo would be, if that takes long. What starts by itself later asks for the number of
// checks, and adds to no entry of History that is older than the last one.
void begin_undo_check(const Database& database);
uint64_t count_undo_checks(const Database& database);

bool are_files_moving();  // Any operation or undo, in the whole program.
// Before the program restarts: as long as the returned handle lives, nothing of all this begins. Empty while
// files are being moved.
[[nodiscard]] std::shared_ptr<void> close_for_file_operations();

enum class UndoKind { kSession, kRestoreEverything, kFileRevert };

// How far a running undo is. The undo reports, others read.
class RunningUndoState {
 public:
  RunningUndoState(UndoKind kind, std::string task_id, std::optional<std::string> session_id);

  const UndoKind kind;
  const std::string task_id;
  const std::optional<std::string> session_id;
  const WallTime started_at;
  const SteadyTime started;

  struct Progress {
    uint64_t processed = 0;
    uint64_t total = 0;
    std::string_view stage = "starting";  // Then "searching", "restoring", "cleaning_up", "finishing".
    SteadyTime last_change;
  };
  Progress progress() const;

  void report_progress(std::string_view phase, uint64_t processed, uint64_t total);
  void set_stage(std::string_view stage);  // A text that lives for ever.

 private:
  mutable std::mutex mutex_;
  Progress progress_;
};

// Refused while another undo runs or files are being moved. For what has started by itself it waits first.
[[nodiscard]] std::shared_ptr<RunningUndoState> begin_undo_run(const Database& database, UndoKind kind,
                                                               std::string task_id,
                                                               std::optional<std::string> session_id);
// To look at: it doesn't keep the undo running. Empty when there is none.
std::shared_ptr<const RunningUndoState> current_running_undo(const Database& database);

}  // namespace quorva
