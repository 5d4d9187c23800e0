/*
 * Merges the folders of each cluster into the one at its `canonical_index`, all as one run in
 * History. FolderMerge opens the entry, has MergePlan work out every move, backs up the files,
 * moves them until one fails, removes the folders left empty and closes the entry. MergePlan must
 * know all clusters before it is asked for moves, since the target of one can be merged away by
 * another. Failures at these steps are thrown as a ConsolidationError that names the step.
 */
#include "sort/apply_folder_merge.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "bridge/command_table.h"
#include "files/backups.h"
#include "files/folder_tests.h"
#include "files/presort_backup.h"
#include "files/protected_folders.h"
#include "files/running_operations.h"
#include "files/walk.h"
#include "history/empty_folders.h"
#include "history/ledger_run.h"
#include "os/file_facts.h"
#include "sort/apply_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

RecordError consolidation_error(const ConsolidationError& error) {
  return RecordError(error.message, error);
}

bool is_folder(const fs::path& path) {
  const auto facts = file_facts(path);
  return facts && facts->kind == FileKind::kFolder;
}

// A repository or package is one thing: two of them can't be mixed, and nothing else belongs into it.
bool is_one_thing(const fs::path& folder) {
  // In worktrees and submodules `.git` is a file and not a folder, so it is enough that something
  // has this name.
  return is_app_library_folder(folder.filename()) || file_facts(folder / ".git");
}

// Also of what isn't there; empty when the system won't tell.
fs::path resolved(const fs::path& path) {
  std::error_code unknown;
  return fs::weakly_canonical(path, unknown);
}

// Folders are compared as text, so "/t/a/" and "/t/b/../a" both have to become "/t/a". After a
// closing slash the file name is empty, and parent_path takes the slash off.
std::string plain(const fs::path& folder) {
  const fs::path normal = folder.lexically_normal();
  return normal.has_filename() ? normal : normal.parent_path();
}

// Holds the merges as a map from folder to folder and only reads the disk. `emptied_` is filled by
// moves(), so emptied_folders() has nothing to tell before that, and a second call of moves()
// would list the folders twice.
class MergePlan {
 public:
  explicit MergePlan(const fs::path& root) : root_(root), real_root_(resolved(root)) {}

  void add(const FolderCluster& cluster) {
    std::vector<std::string> folders;
    for (const std::string& folder : cluster.folders) folders.push_back(plain(folder));
    // A cluster is refused as a whole. The check also makes sure that the index used next is in
    // range.
    if (const auto reason = reason_to_skip(folders, cluster.canonical_index)) return log_warn("{}", *reason);
    const std::string& kept = folders[cluster.canonical_index];
    const size_t known = merged_.size();
    for (const std::string& folder : folders) {
      // A folder can go into one place only. If an earlier cluster has claimed it, emplace changes
      // nothing and this cluster goes on without it.
      if (folder != kept && is_folder(folder) && goes_into_.emplace(folder, kept).second)
        merged_.push_back(folder);
    }
    // A cluster that added no folder, because the others are gone or claimed, isn't counted.
    if (merged_.size() > known) ++clusters_;
  }

  // After all clusters.
  std::vector<LedgerMove> moves() {
    std::vector<LedgerMove> moves;
    std::unordered_set<std::string> planned;  // A merged folder may lie in another.
    for (const std::string& member : merged_) {
      emptied_.push_back(member);
      walk(member, {}, [&](const WalkEntry& entry) {
        // to_valid_utf8 alters a name that is not valid UTF-8, so a difference gives it away. Such
        // an entry stays, and so does the folder that holds it.
        if (entry.error || to_valid_utf8(entry.name()) != entry.name()) return WalkStep::kSkip;
        if (entry.kind == FileKind::kFolder) {
          // Skipped before it gets into `emptied_`, so a folder that stays isn't put up for
          // removal either.
          if (stays(entry.path)) return WalkStep::kSkip;
          emptied_.push_back(entry.path);
        }
        // A folder merged by itself and also as part of a merged parent is walked twice. The set
        // lets each of its files be planned once.
        if (entry.kind == FileKind::kFile && planned.insert(entry.path).second) {
          moves.push_back({.from = entry.path, .to = last_place(entry.path)});
        }
        return WalkStep::kOn;
      });
    }
    return moves;
  }

  uint32_t clusters() const { return clusters_; }
  const std::vector<fs::path>& emptied_folders() const { return emptied_; }

 private:
  std::optional<std::string> reason_to_skip(const std::vector<std::string>& folders, uint64_t kept) const {
    if (kept >= folders.size()) return "Skipping cluster: canonical_index out of range";
    for (const std::string& folder : folders) {
      if (const auto reason = reason_to_leave(folder))
        return fmt::format("Skipping cluster: it names {}", *reason);
      // Each folder lies in itself, so one hit is normal. A second means that one lies in another
      // or that the same folder is named twice.
      const auto lies_in = [&](const std::string& other) { return is_within(folder, other); };
      if (std::ranges::count_if(folders, lies_in) > 1)
        return "Skipping cluster: its folders lie in each other";
    }
    if (is_folder(folders[kept])) return std::nullopt;
    return fmt::format("Canonical folder not found, skipping cluster: {}", folders[kept]);
  }

  std::optional<std::string_view> reason_to_leave(const fs::path& folder) const {
    const fs::path real = resolved(folder);
    const fs::path way = real.lexically_relative(real_root_);
    // The written path and the resolved one both have to lie in the root, so a link that leads out
    // of it is refused. The root itself can't be part of a cluster.
    if (!is_within(folder.native(), root_.native()) || !is_within(real.native(), real_root_.native()) ||
        real == real_root_) {
      return "a folder outside the one being tidied";
    }
    if (path_is_inside_duplicates_folder(("/" / way).native())) return "a folder inside _Duplicates";
    if (classify_protected_folder(folder) || classify_protected_folder(real)) return "a protected folder";
    // Climbs up to the root without testing the root itself. The loop comes to an end only because
    // the first check has shown that `real` lies below it.
    for (fs::path above = real; above != real_root_; above = above.parent_path()) {
      if (is_one_thing(above)) return "a repository or package, or a folder in one";
    }
    return std::nullopt;
  }

  // A folder in a merged one.
  bool stays(const fs::path& folder) const {
    // Besides the folder itself, the place where its files would end up is tested, so that nothing
    // gets mixed into a repository there. It is asked for a file in the folder so that the
    // folder's own merge counts, too.
    return is_duplicates_folder_name(folder.filename().native()) || classify_protected_folder(folder) ||
           is_one_thing(folder) || is_one_thing(last_place(folder / "file").parent_path());
  }

  // Where merged folders lie in each other, each of them takes it further.
  fs::path last_place(const fs::path& path) const {
    // With /t/a going into /t/b and /t/b into /t/c, /t/a/x.txt becomes /t/b/x.txt in the first
    // round and /t/c/x.txt in the second.
    std::string place = path;
    // The limit also ends the loop when two clusters send folders into each other.
    for (size_t step = 0; step < merged_.size(); ++step) {
      const auto folders = folder_ancestors(place);
      const auto merged = std::ranges::find_if(
          folders, [&](std::string_view folder) { return goes_into_.contains(std::string(folder)); });
      if (merged == folders.end()) break;
      place = goes_into_.at(std::string(*merged)) + place.substr(merged->size());
    }
    return place;
  }

  const fs::path root_;
  const fs::path real_root_;
  std::unordered_map<std::string, std::string> goes_into_;
  std::vector<std::string> merged_;  // In the order of the plan.
  std::vector<fs::path> emptied_;
  uint32_t clusters_ = 0;
};

std::optional<int32_t> system_code(std::error_code error) {
  return error ? std::optional(error.value()) : std::nullopt;
}

ConsolidationError error_from_move(const LedgerMove& move, const LedgerMoveResult& result) {
  const std::string& from = move.from.native();
  ConsolidationError error;
  error.os_error = system_code(result.error);
  error.step = result.step == LedgerMoveResult::Step::kRecord ? "ledger" : "move";
  error.message = fmt::format("{} {}: {}",
                              is_access_denied(result.error) ? "Permission denied moving" : "Failed to merge",
                              from, result.reason);
  // Here the target's folder failed and not the file, so step and message are replaced. The
  // system's code stays.
  if (result.step == LedgerMoveResult::Step::kMakeFolder) {
    error.step = "create_dir";
    error.message =
        fmt::format("Failed to create target folder {}: {}", move.to.parent_path().native(), result.reason);
  }
  return error;
}

// Serves a single run: `moved_` and `failure_` gather what happened, and close() turns a failure
// into an exception. `folder_` is a reference, so the caller's path has to outlive the object.
class FolderMerge {
 public:
  // `continues_` has to be noted separately, because `session_` gets a random id when none is
  // given and no longer shows the difference.
  FolderMerge(Database& db, const fs::path& folder, const std::optional<std::string>& session_id)
      : db_(db), folder_(folder), continues_(session_id), session_(session_id.value_or(random_uuid())) {}

  ConsolidationResult run(const FolderConsolidationPlan& plan) {
    // Comes first, so that a merge which History can't record ends before any file is touched.
    LedgerRun ledger = open_history();
    MergePlan merge(folder_);
    for (const FolderCluster& cluster : plan.clusters) merge.add(cluster);
    moves_ = merge.moves();
    ConsolidationResult result;
    if (moves_.empty()) {
      result.status_message = "No files to consolidate.";
      // The id is handed out only if History has an entry for it after closing.
      if (ledger.close().has_entry) result.session_id = session_;
      return result;
    }
    log_info("Applying folder consolidation: {} cluster(s), {} planned file moves", merge.clusters(),
             moves_.size());
    const PresortBackup backup = back_up();
    move_files(ledger);
    // The backup is given up only if no file moved. One moved file is enough to keep it, even when
    // a later one failed.
    if (moved_ == 0) drop_new_backup(backup);
    // Also done after a failed move, since the files moved before it may have emptied their
    // folders.
    result.folders_removed = remove_empty_parent_dirs(merge.emptied_folders());
    // Throws if a move failed or the entry stayed open, so the figures below are those of a merge
    // that went through.
    close(ledger);

    result.clusters_merged = merge.clusters();
    result.files_moved = moved_;
    result.session_id = session_;
    result.status_message =
        fmt::format("Consolidated {} folder cluster(s): {} files moved, {} empty folders removed.",
                    result.clusters_merged, result.files_moved, result.folders_removed);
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
      refusal.message =
          fmt::format("Cannot {} folder merges: {}", continues_ ? "continue" : "record", error.what());
      refusal.step = "session";
      // The id of a new session isn't told, because no entry could be opened under it.
      if (continues_) refusal.session_id = session_;
      throw consolidation_error(refusal);
    }
  }

  PresortBackup back_up() {
    std::vector<fs::path> files;
    for (const LedgerMove& move : moves_) files.push_back(move.from);
    const std::optional<uint64_t> limit = backup_size_limit(db_);
    try {
      const PresortBackup backup = backup_with_history(db_, session_, folder_, files, limit);
      // A backup that is too large is left out with a warning and the merge goes on, while one
      // that fails ends it.
      if (backup.state == PresortBackup::State::kSkippedTooLarge) {
        log_warn("Consolidation backup skipped: {} bytes over the {} byte limit", backup.total_bytes, *limit);
      }
      return backup;
    } catch (const BackupError& error) {
      ConsolidationError refusal;
      refusal.message = fmt::format("Folder merge backup failed: {}", error.what());
      refusal.step = "backup";
      if (continues_) refusal.session_id = session_;
      refusal.os_error = system_code(error.cause);
      refusal.files_moved = 0;
      refusal.planned = moves_.size();
      throw consolidation_error(refusal);
    }
  }

  // Up to the first that can't move.
  void move_files(LedgerRun& ledger) {
    const Run run;
    ledger.move_all(moves_, run, [&](size_t i, const LedgerMoveResult& result) {
      if (result.state == LedgerMoveResult::State::kMoved) ++moved_;
      if (result.state != LedgerMoveResult::State::kFailed) return;
      // The run is stopped at the first failure. What was moved before is not put back here, and
      // `moved_` tells how much it was.
      failure_ = error_from_move(moves_[i], result);
      run.stop("failed");
    });
  }

  // Throws when anything went wrong until then.
  void close(LedgerRun& ledger) {
    const LedgerRun::Summary summary = ledger.close();
    if (!summary.left_open.empty()) {
      // An entry that could not be closed outweighs a failed move: emplace() discards the earlier
      // error, and this one is reported in its place.
      failure_.emplace();
      failure_->message = fmt::format("Could not finalize folder merge recovery: {}", summary.left_open);
      failure_->step = "ledger";
    }
    if (!failure_) return;
    if (summary.has_entry) failure_->session_id = session_;
    failure_->recovery_incomplete = !summary.left_open.empty();
    failure_->files_moved = moved_;
    failure_->planned = moves_.size();
    throw consolidation_error(*failure_);
  }

  Database& db_;
  const fs::path& folder_;
  const bool continues_;  // An entry of History.
  const std::string session_;
  std::vector<LedgerMove> moves_;
  uint32_t moved_ = 0;
  std::optional<ConsolidationError> failure_;
};

std::shared_ptr<void> begin_merge(Database& db) {
  try {
    return begin_file_operation(db, FileOperationKind::kFolderCleanup);
  } catch (const Error& error) {
    ConsolidationError refusal;
    refusal.message = error.what();
    refusal.step = "start";
    refusal.files_moved = 0;
    throw consolidation_error(refusal);
  }
}

}  // namespace

ConsolidationResult apply_consolidation_plan(Database& db, const FolderConsolidationPlan& plan,
                                             const fs::path& folder,
                                             const std::optional<std::string>& session_id) {
  // Has to be held by name until the merge has returned or thrown. As a temporary it would be
  // released before the first file moves.
  const auto merging = begin_merge(db);
  return FolderMerge(db, folder, session_id).run(plan);
}

}  // namespace quorva
