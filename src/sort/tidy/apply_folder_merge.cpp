/*
 * Carries out an approved merge plan: it claims the file operation, opens an entry in the ledger,
 * plans the moves, backs the files up, moves them and removes the folders left behind. The order
 * matters, since each step that can refuse comes before the first file moves. A move that fails
 * doesn't throw at once. It is kept in failure_ until the ledger is closed, so that the error can
 * tell how many files moved and which entry holds them.
 */
#include "sort/tidy/apply_folder_merge.h"

#include <fmt/format.h>

#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/log.h"
#include "base/text.h"
#include "bridge/command_table.h"
#include "files/backup/backups.h"
#include "files/backup/presort_backup.h"
#include "files/move/running_operations.h"
#include "files/paths/file_paths.h"
#include "history/ledger/ledger_run.h"
#include "os/system_error.h"
#include "sort/apply/apply_error.h"
#include "sort/apply/without_backup.h"
#include "sort/tidy/merge_moves.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Carries the whole struct for the caller and its message as the sentence of the exception.
RecordError consolidation_error(const ConsolidationError& error) {
  return RecordError(error.message, error);
}

// An error code of zero means that the system reported nothing, so the field stays unset.
std::optional<int32_t> system_code(std::error_code error) {
  return error ? std::optional(error.value()) : std::nullopt;
}

// The message names the file that stayed, and the step is "move" or "ledger". A folder that
// couldn't be made overrides both: the step becomes "create_dir" and the message names the parent
// of the target, not the file.
ConsolidationError error_from_move(const LedgerMove& move, const LedgerMoveResult& result) {
  ConsolidationError error;
  error.os_error = system_code(result.error);
  error.step = result.step == LedgerMoveResult::Step::kRecord ? "ledger" : "move";
  error.message = {is_access_denied(result.error) ? kMergeDenied : kMergeFailed,
                   {{"file", move.from.native()}, {"cause", result.reason}}};
  if (result.step == LedgerMoveResult::Step::kMakeFolder) {
    error.step = "create_dir";
    error.message = {kMergeWithoutFolder,
                     {{"folder", move.to.parent_path().native()}, {"cause", result.reason}}};
  }
  return error;
}

// Serves for one run, because moves_, moved_ and failure_ gather its state and are not reset. It
// keeps references to the arguments, which must outlive it. Without a session id it makes up a new
// one.
class FolderMerge {
 public:
  FolderMerge(Database& db, const fs::path& folder, const std::vector<Watcher>& watchers,
              const std::optional<std::string>& session_id)
      : db_(db),
        folder_(folder),
        watchers_(watchers),
        continues_(session_id),
        session_(session_id.value_or(random_uuid())) {}

  ConsolidationResult run(const FolderConsolidationPlan& plan) {
    // Opened first, so that a ledger that refuses does so before any backup is made.
    LedgerRun ledger = open_history();
    MergeMoves merge(folder_);
    for (const FolderCluster& cluster : plan.clusters) merge.add(cluster);
    moves_ = merge.plan();
    ConsolidationResult result;
    if (moves_.empty()) {
      result.status_message = "No files to consolidate.";
      // The ledger was opened before it was known that there is nothing to do, so it is closed
      // here, too. The id is passed on only if an entry exists under it.
      if (ledger.close().has_entry) result.session_id = session_;
      return result;
    }
    log_info("Applying folder consolidation: {} cluster(s), {} planned file moves", merge.clusters(),
             moves_.size());
    // May throw, and then nothing has moved yet.
    const PresortBackup backup = back_up(result);
    ledger.keep_rights_of_folders(moves_);
    move_files(ledger);
    // With no file moved, the backup guards nothing and no folder has been emptied by this run.
    if (moved_ == 0) {
      drop_new_backup(backup);
    } else {
      // Also reached when a move failed after others had succeeded. Watched folders are taken out
      // of the list first, and their links are resolved for the comparison with the watchers.
      std::vector<fs::path> left = merge.left_folders();
      std::erase_if(left, [&](const fs::path& each) {
        return watched_reason(watchers_, resolve_links(each)).has_value();
      });
      result.folders_removed = ledger.remove_left_folders(left);
    }
    // Throws if a move failed or the ledger was left open, so the lines below run only for a merge
    // that went through.
    if (close(ledger)) result.session_id = session_;

    result.clusters_merged = merge.clusters();
    result.files_moved = moved_;
    // For 2 clusters, 5 files and 3 folders: "Consolidated 2 folder clusters: 5 files moved, 3
    // empty folders removed."
    result.status_message = fmt::format(
        "Consolidated {} folder {}: {} files moved, {} empty folders removed.", result.clusters_merged,
        plural(result.clusters_merged, "cluster", "clusters"), result.files_moved, result.folders_removed);
    log_info("{}", result.status_message);
    return result;
  }

 private:
  LedgerRun open_history() {
    try {
      return LedgerRun(db_, {.id = session_,
                             .folder = folder_,
                             .prompt = "[folder_consolidation]",
                             .operation = "consolidate",
                             .continues = continues_});
    } catch (const Error& error) {
      ConsolidationError refusal;
      refusal.message = {continues_ ? kMergeNotContinued : kMergeNotRecorded, {{"cause", error.sentence()}}};
      refusal.step = "session";
      // Only an entry that existed before can be named. A new one failed to come into being.
      if (continues_) refusal.session_id = session_;
      throw consolidation_error(refusal);
    }
  }

  // Fills result.not_moved with what leave_without_backup() returns for the files that couldn't be
  // read. A backup over the size limit is only logged and the merge goes on without one, whereas
  // an Error ends the merge.
  PresortBackup back_up(ConsolidationResult& result) {
    std::vector<fs::path> files;
    for (const LedgerMove& move : moves_) files.push_back(move.from);
    const std::optional<uint64_t> limit = backup_size_limit(db_);
    try {
      UnreadableFiles unreadable;
      const PresortBackup backup =
          backup_with_history(db_, session_, folder_, files, limit, {}, {}, &unreadable);
      result.not_moved = leave_without_backup(moves_, unreadable);
      if (backup.state == PresortBackup::State::kSkippedTooLarge) {
        log_warn("Consolidation backup skipped: {} bytes over the {} byte limit", backup.total_bytes, *limit);
      }
      return backup;
    } catch (const Error& error) {
      // Only a BackupError brings the cause from the system. For other errors os_error stays
      // unset.
      const auto* from_system = dynamic_cast<const BackupError*>(&error);
      ConsolidationError refusal;
      refusal.message = {kMergeWithoutBackup, {{"cause", error.sentence()}}};
      refusal.step = "backup";
      if (continues_) refusal.session_id = session_;
      if (from_system) refusal.os_error = system_code(from_system->cause);
      refusal.files_moved = 0;
      refusal.planned = moves_.size();
      throw consolidation_error(refusal);
    }
  }

  // Up to the first that can't move.
  void move_files(LedgerRun& ledger) {
    const Run run;
    // The index that comes with each result counts in moves_, so the list must not change while
    // this runs.
    ledger.move_all(moves_, run, [&](size_t i, const LedgerMoveResult& result) {
      if (result.state == LedgerMoveResult::State::kMoved) ++moved_;
      if (result.state != LedgerMoveResult::State::kFailed) return;
      failure_ = error_from_move(moves_[i], result);
      // Asks move_all() to end, so that the files behind the failed one stay where they are.
      run.stop("failed");
    });
  }

  // Throws when anything went wrong until then. Answers whether History has an entry.
  bool close(LedgerRun& ledger) {
    const LedgerRun::Summary summary = ledger.close();
    // An entry left open outweighs a failed move: emplace() drops the earlier error with its file
    // and system code. If the third move failed and the entry stays open, the caller sees the step
    // "ledger" with files_moved 2.
    if (!summary.left_open.empty()) {
      failure_.emplace();
      failure_->message = {kMergeLeftOpen, {{"details", summary.left_open}}};
      failure_->step = "ledger";
    }
    if (!failure_) return summary.has_entry;
    if (summary.has_entry) failure_->session_id = session_;
    failure_->recovery_incomplete = !summary.left_open.empty();
    failure_->files_moved = moved_;
    failure_->planned = moves_.size();
    throw consolidation_error(*failure_);
  }

  Database& db_;
  // A reference to the caller's path, not a copy.
  const fs::path& folder_;
  const std::vector<Watcher>& watchers_;
  const bool continues_;  // An entry of History.
  const std::string session_;
  std::vector<LedgerMove> moves_;
  uint32_t moved_ = 0;
  // Set by the first failed move or by close(), which throws it.
  std::optional<ConsolidationError> failure_;
};

// The operation is held for as long as the returned pointer lives. A refusal becomes a
// ConsolidationError like those of the later steps, with the step "start" and no files moved.
std::shared_ptr<void> begin_merge(Database& db) {
  try {
    return begin_file_operation(db, FileOperationKind::kFolderCleanup);
  } catch (const Error& error) {
    ConsolidationError refusal;
    refusal.message = error.sentence();
    refusal.step = "start";
    refusal.files_moved = 0;
    throw consolidation_error(refusal);
  }
}

}  // namespace

ConsolidationResult apply_consolidation_plan(Database& db, const FolderConsolidationPlan& plan,
                                             const fs::path& folder, const std::vector<Watcher>& watchers,
                                             const std::optional<std::string>& session_id) {
  // Has to stay a named variable: a temporary would let go of the operation before the merge
  // begins.
  const auto merging = begin_merge(db);
  return FolderMerge(db, folder, watchers, session_id).run(plan);
}

}  // namespace quorva
