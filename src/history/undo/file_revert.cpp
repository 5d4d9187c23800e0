#include "history/undo/file_revert.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "base/log.h"
#include "base/text.h"
#include "db/ledger/file_operations.h"
#include "files/move/move.h"
#include "files/move/running_operations.h"
#include "files/read/fingerprint.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/moved_file_trace.h"
#include "os/file_facts.h"

namespace quorva {

const json::Record FileChange::record{
    "FileChange",
    json::field("contentChanged", &FileChange::content_changed),
    json::field("currentSize", &FileChange::current_size),
    json::field("recordedSize", &FileChange::recorded_size),
};

const json::Record FileRevertPreflight::record{
    "FileRevertPreflight",
    json::field("canProceed", &FileRevertPreflight::can_proceed),
    json::field("changeDetail", &FileRevertPreflight::change_detail),
    json::field("conflictDetail", &FileRevertPreflight::conflict_detail),
    json::field("destinationConflict", &FileRevertPreflight::destination_conflict),
    json::field("fileChanged", &FileRevertPreflight::file_changed),
    json::field("fileExists", &FileRevertPreflight::file_exists),
    json::field("warnings", &FileRevertPreflight::warnings),
};

const json::Record FileRevertResult::record{
    "FileRevertResult",
    json::field("error", &FileRevertResult::error),
    json::field("restoredTo", &FileRevertResult::restored_to),
    json::field("skipped", &FileRevertResult::skipped).omit_empty(),
    json::field("success", &FileRevertResult::success),
};

namespace fs = std::filesystem;
namespace {

std::string describe(const FileChange& change) {
  const bool has_other_size = change.recorded_size && !change.content_changed;
  const std::string how = has_other_size
                              ? fmt::format("it was {} bytes then and is {} bytes now",
                                            format_count(std::max<int64_t>(*change.recorded_size, 0)),
                                            format_count(change.current_size))
                              : "its contents have changed since";
  return fmt::format(
      "This is not the file Quorva last put here: {}, so it may have been edited or replaced. Quorva will "
      "not move "
      "it. Move it by hand if it is the file you want.",
      how);
}

std::string failure_text(const LedgerMove& move, const LedgerMoveResult& result) {
  if (result.step == LedgerMoveResult::Step::kRecord) {
    return fmt::format("Could not record this in History, so nothing was moved: {}", result.reason);
  }
  if (result.step == LedgerMoveResult::Step::kMakeFolder) {
    return fmt::format("Failed to create directory {}: {}", move.to.parent_path().native(), result.reason);
  }
  if (result.error == std::errc::file_exists) {
    return fmt::format("Refusing to move {} onto an existing file at {}", move.from.native(),
                       move.to.native());
  }
  return fmt::format("Failed to move {} -> {}: {}", move.from.native(), move.to.native(), result.reason);
}

// Nothing when the file shall stay.
std::optional<LedgerMove> plan_revert(const fs::path& from, const fs::path& to, std::string_view resolution) {
  LedgerMove move{.from = from, .to = to, .if_taken = LedgerMove::IfTaken::kFail, .name = from.filename()};
  const auto occupant = file_facts(to);
  if (!occupant || same_file_path(from, to)) return move;
  if (resolution == "skip") return std::nullopt;
  const auto facts = file_facts(from);
  const bool are_files = facts && facts->kind != FileKind::kFolder && occupant->kind != FileKind::kFolder;
  if (resolution == "overwrite" && are_files) {
    move.if_taken = LedgerMove::IfTaken::kReplace;
  } else {
    move.to = restored_name(to, 1);
  }
  return move;
}

}  // namespace

std::optional<FileChange> check_file_unchanged(Database& db, const std::string& path) {
  std::optional<LastMoveInto> last;
  try {
    last = operations_into_path(db, path);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
  const auto facts = file_facts_behind_links(path);
  if (!last || !facts || facts->kind == FileKind::kFolder) return std::nullopt;
  if (last->file_size && *last->file_size != static_cast<int64_t>(facts->size)) {
    return FileChange{
        .content_changed = false, .current_size = facts->size, .recorded_size = last->file_size};
  }
  const auto fingerprint = last->file_hash ? file_content_fingerprint(path) : std::nullopt;
  if (!fingerprint || fingerprint->hash == last->file_hash) return std::nullopt;
  return FileChange{.content_changed = true, .current_size = facts->size, .recorded_size = last->file_size};
}

FileRevertPreflight preflight_file_revert(Database& db, const std::string& current_path,
                                          const std::string& target_path, bool require_unchanged) {
  FileRevertPreflight result;
  result.file_exists = file_facts(current_path).has_value();
  if (result.file_exists && require_unchanged) result.change_detail = check_file_unchanged(db, current_path);
  if (result.change_detail) result.warnings.push_back(describe(*result.change_detail));
  if (const auto occupant = file_facts(target_path)) {
    result.conflict_detail = {target_path, occupant->size};
  }
  const fs::path folder = fs::path(target_path).parent_path();
  if (!folder.empty() && !file_facts_behind_links(folder)) {
    result.warnings.push_back(fmt::format("Directory {} will be created", folder.native()));
  }
  if (!result.file_exists) result.warnings.push_back("File does not exist at the current path");
  result.file_changed = result.change_detail.has_value();
  result.destination_conflict = result.conflict_detail.has_value();
  result.can_proceed = result.file_exists && !result.file_changed;
  return result;
}

FileRevertResult execute_file_revert(Database& db, const std::string& current_path,
                                     const std::string& target_path,
                                     const std::optional<std::string>& resolution, bool require_unchanged) {
  const auto place = begin_undo_run(db, UndoKind::kFileRevert, "", std::nullopt);
  if (!file_facts(current_path)) throw Error("File does not exist at the current path");
  if (const auto change = require_unchanged ? check_file_unchanged(db, current_path) : std::nullopt) {
    log_warn("Refusing to revert {}: {}", current_path, describe(*change));
    throw Error(describe(*change));
  }
  const auto move = plan_revert(current_path, target_path, resolution.value_or(""));
  if (!move) return {.error = {}, .restored_to = {}, .skipped = true, .success = false};

  try {
    LedgerRun ledger = LedgerRun::revert(db, current_path);
    const LedgerMoveResult result = ledger.move(*move);
    if (result.state == LedgerMoveResult::State::kFailed) throw Error(failure_text(*move, result));
    ledger.close();
    log_info("File reverted: {} -> {}", current_path, result.place.native());
    return {.error = {}, .restored_to = result.place, .skipped = false, .success = true};
  } catch (const DatabaseError& error) {
    throw Error(fmt::format("Could not record this in History, so nothing was moved: {}", error.what()));
  }
}

}  // namespace quorva
