#include "history/undo/undo_session.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <unordered_set>

#include "base/counted.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/file_tracing.h"
#include "db/ledger/sort_sessions.h"
#include "db/or_throw.h"
#include "files/move/move.h"
#include "history/ledger/empty_folders.h"
#include "history/undo/moved_file_trace.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// So the ledger can plan the next moves while others are made.
constexpr size_t kMovesPlanned = 5 * LedgerRun::kMovesAtOnce;

// The moves back of one session, under way.
class SessionUndo {
 public:
  SessionUndo(Database& db, const std::string& session, UndoContext& context, LedgerRun& ledger,
              const std::vector<FileOperation>& operations,
              const std::vector<ConflictResolution>& resolutions)
      : db_(db), session_(session), context_(context), ledger_(ledger), operations_(operations) {
    for (const ConflictResolution& each : resolutions) actions_[each.operation_id] = each.action;
  }

  UndoResult run() {
    folder_ = get_session_folder_path(db_, session_);
    created_folders_ = get_created_folders(db_, session_);
    ledger_.make_folders_again(get_removed_folders(db_, session_));
    put_files_back();
    remove_empty_folders();
    settle();
    reopen_runs_before();
    return std::move(result_);
  }

 private:
  void put_files_back() {
    if (!context_.quiet) emit_undo_progress(context_, "restoring", 0, operations_.size());
    for (auto operation = operations_.rbegin(); operation != operations_.rend(); ++operation) {
      if (context_.run.stopped()) {
        result_.cancelled = true;
        break;
      }
      report_undo_progress(context_, "restoring", handled_, operations_.size());
      if (operation->undone || operation->target_path.empty() || operation->source_path.empty()) {
        ++handled_;
        continue;
      }
      put_back(*operation);
    }
    move_planned();
    if (result_.cancelled) {
      log_info("execute_undo of {} cancelled by user after {} files", session_, result_.files_restored);
    }
    if (!context_.quiet) {
      emit_undo_progress(context_, "restoring", operations_.size(), operations_.size());
    }
  }

  void put_back(const FileOperation& operation) {
    // What is planned may free or take its places.
    const bool is_folder = is_folder_move(operation);
    if (is_folder || is_planned(operation.target_path) || is_planned(operation.source_path)) move_planned();
    try {
      TraceOutcome found = find_moved_file(db_, context_, operation, folder_);
      // Where letter case doesn't count, what is planned may go by another name.
      const bool is_lost =
          found.kind == TraceOutcome::Kind::kFound || found.kind == TraceOutcome::Kind::kNotFound;
      if (is_planned(found.path) || (is_lost && !planned_.empty())) {
        move_planned();
        found = find_moved_file(db_, context_, operation, folder_);
      }
      const bool gave_up = found.kind == TraceOutcome::Kind::kNotFound && context_.run.stopped();
      if (gave_up) return void(result_.cancelled = true);
      put_back(operation, found);
    } catch (const DatabaseError& error) {
      log_warn("Failed to trace file {}: {}", operation.target_path, error.what());
      fail(fmt::format("Trace error for {}: {}", operation.target_path, error.what()));
    }
    if (is_folder || planned_.size() >= kMovesPlanned) move_planned();
  }

  void put_back(const FileOperation& operation, const TraceOutcome& found) {
    using Kind = TraceOutcome::Kind;
    switch (found.kind) {
      case Kind::kAlreadyHome:
        return restored(operation);
      case Kind::kOutside:
        log_warn("{} not moved: the matching file at {} is outside the sort's folder", operation.file_name,
                 found.path.native());
        return fail(fmt::format("Not moved: {} (a matching file is at {}, outside the sorted folder)",
                                operation.target_path, found.path.native()));
      case Kind::kNotFound:
        return missing(operation, found.path);
      case Kind::kMovedOn:
        // Who says so wants it to stay, whether or not its old place is taken.
        if (action(operation) == "skip" || action(operation) == "revert_to_sort_target") return skip();
        [[fallthrough]];
      case Kind::kFound:
        ++result_.files_traced;
        [[fallthrough]];
      case Kind::kAtTarget:
        return plan_move(operation, found.path);
    }
  }

  void missing(const FileOperation& operation, const fs::path& last_known) {
    if (is_deleted_from_duplicates(operation, folder_)) {
      ++result_.files_already_deleted;
      settled_.push_back(operation.id);
      return skip();
    }
    if (last_known.empty()) {
      log_warn("Target file no longer exists and no subsequent moves found: {}", operation.target_path);
      return fail(fmt::format("File not found: {}", operation.target_path));
    }
    log_warn("Traced file to {} but it doesn't exist on disk", last_known.native());
    fail(fmt::format("File not found: {} (traced to {}, also missing)", operation.target_path,
                     last_known.native()));
  }

  void plan_move(const FileOperation& operation, const fs::path& place) {
    fs::path home = operation.source_path;
    auto if_taken = LedgerMove::IfTaken::kFail;
    if (const auto occupant = occupant_of(home)) {
      if (same_file_path(place, home)) return restored(operation);
      std::string action = this->action(operation).value_or("skip");
      // The answer was about what lay there before, not about a file that this undo has brought back.
      const bool must_stay =
          is_folder_move(operation) || occupant->kind == FileKind::kFolder || restored_places_.contains(home);
      if (action == "overwrite" && must_stay) action = "rename_on_restore";
      if (action == "overwrite") {
        if_taken = LedgerMove::IfTaken::kReplace;
      } else if (action == "revert" || action == "rename_on_restore") {
        home = free_restored_name(place, home);
      } else {
        if (action != "skip" && action != "revert_to_sort_target") {
          log_warn("Unknown resolution '{}', skipping {}", action, operation.file_name);
        }
        return skip();
      }
    }
    // A folder that was moved as a whole goes back by its own undo, also when it is empty.
    const fs::path folder = place.parent_path();
    const bool is_of_target = folder == fs::path(operation.target_path).parent_path();
    if (!is_of_target && !operations_into_path(db_, folder.native())) emptied_folders_.push_back(folder);

    planned_.push_back({.from = place, .to = home, .if_taken = if_taken, .name = operation.file_name});
    planned_operations_.push_back(&operation);
    planned_places_.insert({place, home});
  }

  std::optional<FileFacts> occupant_of(const fs::path& place) {
    const auto occupant = file_facts(place);
    if (!occupant || occupant->kind != FileKind::kFolder) return occupant;
    // The run itself may have made a folder where a file had been. It goes when its files are back.
    move_planned();
    std::vector<fs::path> folders;
    for (const std::string& folder : created_folders_) {
      if (is_within(folder, place.native())) folders.push_back(folder);
    }
    remove_empty_parent_dirs(std::move(folders));
    return file_facts(place);
  }

  fs::path free_restored_name(const fs::path& file, const fs::path& home) const {
    for (int number = 1;; ++number) {
      const fs::path name = restored_name(home, number);
      const bool has_it = name == file;  // The person has put back this one before.
      if (has_it || (!file_facts(name) && !is_planned(name))) return name;
    }
  }

  bool is_planned(const fs::path& place) const { return planned_places_.contains(place.native()); }

  void move_planned() {
    size_t moved = 0;
    ledger_.move_all(planned_, context_.run, [&](size_t i, const LedgerMoveResult& result) {
      if (result.error == std::errc::operation_canceled) return;
      ++moved;
      if (result.state == LedgerMoveResult::State::kFailed) return fail_move(planned_[i], result);
      restored(*planned_operations_[i]);
      restored_places_.insert(result.place);
      report_undo_progress(context_, "restoring", handled_, operations_.size());
    });
    if (moved < planned_.size()) result_.cancelled = true;
    planned_.clear();
    planned_operations_.clear();
    planned_places_.clear();
  }

  void fail_move(const LedgerMove& move, const LedgerMoveResult& result) {
    const std::string folder = move.to.parent_path();
    if (result.step == LedgerMoveResult::Step::kMakeFolder) {
      log_warn("Failed to recreate directory {}: {}", folder, result.reason);
      return fail(fmt::format("Cannot create directory: {}", folder));
    }
    std::string reason = result.reason;
    if (result.error == std::errc::file_exists) {
      reason = fmt::format("Refusing to move {} onto an existing file at {}", move.from.native(),
                           move.to.native());
    } else if (result.error) {
      reason = fmt::format("Failed to move {} -> {}: {}", move.from.native(), move.to.native(), reason);
    }
    log_warn("Failed to undo {} -> {}: {}", move.from.native(), move.to.native(), reason);
    fail(fmt::format("Failed to restore {}: {}", move.name, reason));
  }

  std::optional<std::string> action(const FileOperation& operation) const {
    const auto found = actions_.find(operation.id);
    return found == actions_.end() ? std::nullopt : std::optional(found->second);
  }

  void restored(const FileOperation& operation) {
    ++handled_;
    if (!restored_to_.erase(operation.target_path)) ++result_.files_restored;
    restored_to_.insert(operation.source_path);
    settled_.push_back(operation.id);
  }
  void skip() {
    ++handled_;
    ++result_.files_skipped;
  }
  void fail(std::string reason) {
    ++handled_;
    ++result_.files_failed;
    result_.errors.push_back(std::move(reason));
  }

  void remove_empty_folders() {
    if (context_.running) context_.running->set_stage("cleaning_up");
    // An earlier undo that was cut off may have taken the last file out of them.
    std::vector<fs::path> folders = std::move(emptied_folders_);
    folders.insert(folders.end(), created_folders_.begin(), created_folders_.end());
    for (const FileOperation& operation : operations_) {
      folders.push_back(fs::path(operation.target_path).parent_path());
    }
    result_.directories_removed =
        folder_ ? remove_empty_dirs_under_root(folders, *folder_) : remove_empty_parent_dirs(folders);
    if (context_.running) context_.running->set_stage("finishing");
  }

  // What came back is undone, the rest can be undone later.
  void settle() {
    const bool is_whole = !result_.cancelled && result_.files_failed == 0 &&
                          result_.files_skipped == result_.files_already_deleted;
    if (settled_.empty()) {
      log_warn("Undo of {} restored no files ({} skipped, {} failed) — leaving session undoable", session_,
               result_.files_skipped, result_.files_failed);
    } else if (is_whole) {
      or_throw("Failed to mark session as undone", [&] { mark_session_undone(db_, session_); });
    } else {
      try {
        mark_file_operations(db_, settled_, true);
      } catch (const DatabaseError& error) {
        log_warn("Failed to mark {} operations undone: {}", settled_.size(), error.what());
      }
      log_info("Partial undo of {}: {} restored, {} skipped, {} failed — session stays undoable", session_,
               result_.files_restored, result_.files_skipped, result_.files_failed);
    }
  }

  // A file goes back to where this run had found it. When runs are undone out of order, one that is undone by
  // now had put it there. Then that one can be undone again, or the file would be stuck.
  void reopen_runs_before() {
    try {
      std::unordered_set<std::string> explained;  // Files of which it is clear what has put them there.
      for (const FileOperation& earlier : operations_before_session(db_, session_)) {
        const std::string& place = earlier.target_path;
        const std::string file =
            trace_file_current_location(db_, place, earlier.created_at, UndoneMoves::kFollowed)
                .value_or(place);
        const bool is_back = file == place || is_restored_name(file, place);
        if (!is_back || !explained.insert(file).second || !earlier.undone) continue;
        log_info("A file is back where session {} had put it; making it undoable again", earlier.session_id);
        mark_file_operations(db_, {earlier.id}, false);
        reopen_undone_session(db_, earlier.session_id);
      }
    } catch (const DatabaseError& error) {
      log_warn("Failed to reopen the runs before {}: {}", session_, error.what());
    }
  }

  Database& db_;
  const std::string& session_;
  UndoContext& context_;
  LedgerRun& ledger_;
  const std::vector<FileOperation>& operations_;
  std::map<std::string, std::string> actions_;  // By the id of their operation.
  std::optional<std::string> folder_;
  std::vector<std::string> created_folders_;

  // Moves that don't depend on each other are made together, see `LedgerRun::move_all`.
  std::vector<LedgerMove> planned_;
  std::vector<const FileOperation*> planned_operations_;
  std::unordered_set<std::string> planned_places_;

  std::unordered_set<std::string> restored_places_;  // Where this undo has put files.
  std::vector<fs::path> emptied_folders_;

  uint64_t handled_ = 0;
  std::vector<std::string> settled_;             // Operations whose files are back, or deleted.
  std::unordered_set<std::string> restored_to_;  // A file that goes back in two steps counts once.
  UndoResult result_;
};

std::string status_message(const UndoResult& result) {
  const std::string traced =
      result.files_traced ? fmt::format(" ({} traced through cascaded sorts)", result.files_traced) : "";
  const std::string deleted =
      result.files_already_deleted
          ? fmt::format(" ({} already deleted from _Duplicates)", result.files_already_deleted)
          : "";
  return fmt::format("{}: {} restored{}, {} skipped{}, {} failed, {} removed",
                     result.cancelled ? "Undo stopped" : "Undo complete",
                     counted(result.files_restored, "file", "files"), traced, result.files_skipped, deleted,
                     result.files_failed,
                     counted(result.directories_removed, "empty directory", "empty directories"));
}

// What there is to put back. Throws when there is nothing.
std::vector<FileOperation> operations_to_undo(Database& db, const std::string& session_id) {
  const auto created =
      or_throw("Session lookup failed", [&] { return get_session_created_at(db, session_id); });
  if (!created) throw Error(kNoSuchEntry);
  const auto read = [&] {
    return or_throw("Failed to get session operations",
                    [&] { return list_session_operations(db, session_id); });
  };
  std::vector<FileOperation> operations = read();
  if (operations.empty()) throw Error(kNothingRecorded);
  if (reenable_undone_ops(db, session_id, operations)) operations = read();
  if (std::ranges::all_of(operations, &FileOperation::undone)) {
    throw Error(kAlreadyUndone);
  }
  return operations;
}

void close_earlier_undos(Database& db, const std::string& session_id) {
  try {
    const int64_t closed = close_undo_children(db, session_id);
    if (closed > 0) log_info("Undo of {} finishes {} earlier run(s) that did not end", session_id, closed);
  } catch (const DatabaseError& error) {
    log_warn("Could not close earlier undo runs of {}: {}", session_id, error.what());
  }
}

UndoResult run_undo(Database& db, const std::string& session_id, UndoContext& context, LedgerRun& ledger,
                    const std::vector<FileOperation>& operations,
                    const std::vector<ConflictResolution>& resolutions) {
  const SteadyTime started = steady_now();
  log_info("Undo of {} started: {} operations, undo session {}", session_id, operations.size(),
           ledger.session_id());
  look_for_files_of(db, context, operations);
  UndoResult result = SessionUndo(db, session_id, context, ledger, operations, resolutions).run();
  result.undo_session_id = ledger.session_id();
  result.duration_ms = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - started).count();
  result.status_message = status_message(result);
  log_info("{}", result.status_message);
  return result;
}

}  // namespace

UndoResult undo_session(Database& db, const std::string& session_id,
                        const std::vector<ConflictResolution>& resolutions, UndoContext& context) {
  const std::vector<FileOperation> operations = operations_to_undo(db, session_id);
  close_earlier_undos(db, session_id);
  LedgerRun ledger =
      or_throw("Failed to create undo session", [&] { return LedgerRun::undo(db, session_id); });
  const UndoResult result = run_undo(db, session_id, context, ledger, operations, resolutions);
  ledger.close(result.files_restored);
  return result;
}

UndoResult undo_session(Database& db, const std::string& session_id, UndoContext& context,
                        LedgerRun& restore) {
  const std::vector<FileOperation> operations = operations_to_undo(db, session_id);
  close_earlier_undos(db, session_id);
  return run_undo(db, session_id, context, restore, operations, {});
}

UndoResult rollback_session_via_undo(Database& db, const std::string& session_id) {
  UndoContext context = undo_search_roots({}, {});
  return undo_session(db, session_id, {}, context);
}

void refuse_running_sort(Database& db, const std::string& session_id) {
  if (get_session_status(db, session_id) != "in_progress") return;
  throw Error(kSortStillRuns);
}

void refuse_undo_of_undo(Database& db, const std::string& session_id) {
  const auto type = get_session_type(db, session_id);
  if (type != "undo" && type != "revert") return;
  throw Error(kIsAnUndo);
}

bool reenable_undone_ops(Database& db, const std::string& session_id,
                         const std::vector<FileOperation>& operations) {
  std::vector<std::string> back;
  for (const FileOperation& operation : operations) {
    const bool is_back =
        operation.undone && !op_path_exists(operation, operation.source_path) &&
        op_path_exists(operation, operation.target_path) &&
        !operations_into_path(db, operation.target_path);  // Else a later run has put it there.
    if (is_back) back.push_back(operation.id);
  }
  if (back.empty()) return false;
  log_info("Undo: {} of session {}'s files are back in their sorted locations; making it undoable again",
           back.size(), session_id);
  try {
    mark_file_operations(db, back, false);
    reopen_undone_session(db, session_id);
  } catch (const DatabaseError& error) {
    log_warn("Failed to reopen session {}: {}", session_id, error.what());
  }
  return true;
}

}  // namespace quorva
