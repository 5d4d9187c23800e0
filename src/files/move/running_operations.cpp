/*
 * One registry for the whole process, under one mutex, lists for each database its running
 * operations and its undo, so that the two keep each other out. Beginning either gives a shared
 * handle, whose deleter takes the entry out again. An undo enters itself first and then waits for
 * unattended operations to end; an operation looks for an undo before it enters, unless its thread
 * is already inside another one. Closing is counted across all databases and holds back both.
 */
#include "files/move/running_operations.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <thread>
#include <utility>

#include "base/log.h"
#include "bridge/command_table.h"

namespace quorva {
namespace {

constexpr std::chrono::milliseconds kPause{500};

struct KindTexts {
  std::string_view name;  // For the log.
  Phrase sentence;        // For the person whose undo is refused.
};

constexpr Phrase kSortIsMoving{"files.sort_moving", "A sort is still moving files."};
constexpr Phrase kAutomationIsMoving{"files.automation_moving", "A rule is still moving files.",
                                     Fixed("An automation is still moving files.")};
constexpr Phrase kRenameIsRunning{"files.rename_running", "A rename is still running."};
constexpr Phrase kMoveIsRunning{"files.move_running", "A move is still running."};
constexpr Phrase kCopiesAreMoving{"files.copies_moving", "Find duplicates is still moving copies."};
constexpr Phrase kCleanUpIsMoving{"files.clean_up_moving", "A folder clean-up is still moving files."};
constexpr Phrase kRestoreIsRunning{"files.restore_running", "A restore from backup is still running."};

KindTexts texts_of(FileOperationKind kind) {
  switch (kind) {
    case FileOperationKind::kAutomation:
      return {"Automation", kAutomationIsMoving};
    case FileOperationKind::kRename:
      return {"Rename", kRenameIsRunning};
    case FileOperationKind::kMove:
      return {"Move", kMoveIsRunning};
    case FileOperationKind::kDuplicates:
      return {"Duplicates", kCopiesAreMoving};
    case FileOperationKind::kFolderCleanup:
      return {"FolderCleanup", kCleanUpIsMoving};
    case FileOperationKind::kBackupRestore:
      return {"BackupRestore", kRestoreIsRunning};
    case FileOperationKind::kSort:
      break;
  }
  return {"Sort", kSortIsMoving};
}

struct Operation {
  FileOperationKind kind;
  bool is_unattended;
  // Taken when the Operation is built, so that has to happen on the thread that will do the run.
  std::thread::id thread = std::this_thread::get_id();
};

struct Entry {
  std::map<uint64_t, Operation> operations;
  std::shared_ptr<RunningUndoState> undo;
  uint64_t undo_checks = 0;

  // The one inside which this thread begins another, as the AI step does with its sort. An undo then has not
  // begun yet: it waits for both.
  const Operation* outer_operation() const {
    // The map goes by rising number, so of several nested ones this finds the outermost.
    const auto outer = std::ranges::find_if(
        operations, [](const auto& known) { return known.second.thread == std::this_thread::get_id(); });
    return outer == operations.end() ? nullptr : &outer->second;
  }
};

struct Registry {
  std::mutex mutex;
  std::condition_variable operation_ended;
  // An Entry is never taken out, and a map leaves its elements where they are: both waits for
  // operations keep a reference to one while the lock is let go.
  std::map<const Database*, Entry> entries;
  uint64_t last_operation = 0;
  uint64_t closings = 0;  // While there are any, nothing begins.

  bool are_files_moving() const {
    return std::ranges::any_of(
        entries, [](const auto& known) { return known.second.undo || !known.second.operations.empty(); });
  }
};

Registry& registry() {
  static Registry& one = *new Registry;  // Never destroyed: runs may end until the process is gone.
  return one;
}

// With the lock held.
std::shared_ptr<void> register_operation(Registry& running, const Database& database, Operation operation) {
  const uint64_t number = ++running.last_operation;
  running.entries[&database].operations.emplace(number, operation);
  // The pointer owns nothing and only makes the handle non-null; the deleter does the work. It
  // takes the mutex, so the last copy must not be dropped by a thread that holds it. The database
  // serves as a key alone and is not touched.
  return {&running, [&running, key = &database, number](void*) {
            const std::lock_guard lock(running.mutex);
            running.entries[key].operations.erase(number);
            running.operation_ended.notify_all();
          }};
}

}  // namespace

std::vector<Phrase> running_phrases() {
  return {kUndoIsRunning,   kAnotherUndoIsRunning, kFilesAreMoving,  kSortIsMoving,    kAutomationIsMoving,
          kRenameIsRunning, kMoveIsRunning,        kCopiesAreMoving, kCleanUpIsMoving, kRestoreIsRunning};
}

std::shared_ptr<void> begin_file_operation(const Database& database, FileOperationKind kind) {
  Registry& running = registry();
  const std::lock_guard lock(running.mutex);
  if (running.closings > 0) throw Error(kClosing);
  const Entry& entry = running.entries[&database];
  const Operation* const outer = entry.outer_operation();
  if (entry.undo && !outer) {
    throw Error(kUndoIsRunning);
  }
  // A part of an unattended run is unattended too. Otherwise an undo that is waiting for the outer
  // one would see a person's run and be refused at once.
  return register_operation(running, database, {kind, outer && outer->is_unattended});
}

WaitedOperation wait_for_undo_then_begin(const Database& database, FileOperationKind kind, const Run& run) {
  Registry& running = registry();
  std::optional<SteadyTime> since;
  for (;;) {
    {
      // One hold for both, so that no undo starts between the look and the entry.
      const std::lock_guard lock(running.mutex);
      const Entry& entry = running.entries[&database];
      // A closing is waited out here, where begin_file_operation throws.
      if (running.closings == 0 && (!entry.undo || entry.outer_operation())) {
        const auto waited = since ? steady_now() - *since : std::chrono::nanoseconds{0};
        if (since) {
          log_info("Undo finished; resuming the waiting {} after {:.1f}s", texts_of(kind).name,
                   std::chrono::duration<double>(waited).count());
        }
        return {register_operation(running, database, {kind, true}), waited};
      }
    }
    if (!since) {
      since = steady_now();
      log_info("{} is waiting for the running undo to finish", texts_of(kind).name);
    }
    // The end of an undo notifies nobody, so this looks again every half second, and notices a
    // stop on the way.
    if (!run.wait_for(kPause)) return {nullptr, steady_now() - *since};
  }
}

void begin_undo_check(const Database& database) {
  Registry& running = registry();
  std::unique_lock lock(running.mutex);
  Entry& entry = running.entries[&database];
  // Counted in the same hold in which `last` is taken, so whatever begins later reads a number
  // that includes this check.
  ++entry.undo_checks;
  // A check holds nothing back, so in a burst the list might never be empty. With 7 as the last
  // number, it waits for unattended 5 and 7 but not for 8.
  const auto older = [&entry, last = running.last_operation] {
    return std::ranges::find_if(entry.operations, [&](const auto& known) {
      return known.first <= last && known.second.is_unattended;
    });
  };
  // Gives the predicate's last value with the lock held again, so after a timeout older() still
  // finds one to name.
  const bool have_ended = running.operation_ended.wait_for(lock, kWaitForUnattended,
                                                           [&] { return older() == entry.operations.end(); });
  if (!have_ended)
    throw Error(kFilesAreMoving, {{"what", Sentence(texts_of(older()->second.kind).sentence)}});
}

uint64_t count_undo_checks(const Database& database) {
  Registry& running = registry();
  const std::lock_guard lock(running.mutex);
  return running.entries[&database].undo_checks;
}

bool are_files_moving() {
  Registry& running = registry();
  const std::lock_guard lock(running.mutex);
  return running.are_files_moving();
}

std::shared_ptr<void> close_for_file_operations() {
  Registry& running = registry();
  const std::lock_guard lock(running.mutex);
  if (running.are_files_moving()) return nullptr;
  // A count and not a flag: when one of two closings ends, the other still holds.
  ++running.closings;
  return {&running, [&running](void*) {
            const std::lock_guard lock(running.mutex);
            --running.closings;
          }};
}

RunningUndoState::RunningUndoState(UndoKind kind, std::string task_id, std::optional<std::string> session_id)
    : kind(kind),
      task_id(std::move(task_id)),
      session_id(std::move(session_id)),
      started_at(wall_now()),
      started(steady_now()) {
  progress_.last_change = started;
}

RunningUndoState::Progress RunningUndoState::progress() const {
  const std::lock_guard lock(mutex_);
  return progress_;
}

void RunningUndoState::report_progress(std::string_view phase, uint64_t processed, uint64_t total) {
  if (total > 0) {
    const std::lock_guard lock(mutex_);
    // The same number again is no change: after 40, 40 and 41, `last_change` is the time of the
    // first 40 and then of 41, so a reader can see a standstill.
    if (std::exchange(progress_.processed, processed) != processed) progress_.last_change = steady_now();
    progress_.total = total;
  }
  // After the block, because set_stage locks the same mutex. It gets literals rather than `phase`,
  // as only a view of the text is kept.
  if (phase == "searching") set_stage("searching");
  if (phase == "restoring" && total > 0) set_stage("restoring");
}

void RunningUndoState::set_stage(std::string_view stage) {
  const std::lock_guard lock(mutex_);
  if (progress_.stage == stage) return;
  progress_.stage = stage;
  progress_.last_change = steady_now();
}

std::shared_ptr<RunningUndoState> begin_undo_run(const Database& database, UndoKind kind, std::string task_id,
                                                 std::optional<std::string> session_id) {
  auto state = std::make_shared<RunningUndoState>(kind, std::move(task_id), std::move(session_id));
  Registry& running = registry();
  std::unique_lock lock(running.mutex);
  if (running.closings > 0) throw Error(kClosing);
  Entry& entry = running.entries[&database];
  if (entry.undo) {
    throw Error(kAnotherUndoIsRunning);
  }
  entry.undo = state;  // From here on nothing new begins.
  // One operation that a person started is enough to refuse without waiting. Else the list can run
  // empty, unlike in begin_undo_check, because the entered undo lets in nothing but parts of what
  // already runs.
  if (std::ranges::all_of(entry.operations, [](const auto& known) { return known.second.is_unattended; }))
    running.operation_ended.wait_for(lock, kWaitForUnattended, [&] { return entry.operations.empty(); });
  if (!entry.operations.empty()) {
    // No handle exists yet that would do this, and without it the database would stay blocked.
    entry.undo.reset();
    throw Error(kFilesAreMoving,
                {{"what", Sentence(texts_of(entry.operations.begin()->second.kind).sentence)}});
  }
  // A second shared pointer to the same state, with a count of its own: the run ends with its last
  // copy, however many readers hold the one from the registry. The deleter owns the first pointer,
  // so the state lives as long as the handle.
  RunningUndoState* const shown = state.get();
  return {shown, [&running, key = &database, state = std::move(state)](RunningUndoState*) {
            const std::lock_guard lock(running.mutex);
            running.entries[key].undo.reset();
          }};
}

std::shared_ptr<const RunningUndoState> current_running_undo(const Database& database) {
  Registry& running = registry();
  const std::lock_guard lock(running.mutex);
  return running.entries[&database].undo;
}

}  // namespace quorva
