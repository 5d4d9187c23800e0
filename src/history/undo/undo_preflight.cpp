#include "history/undo/undo_preflight.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <map>

#include "base/log.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "db/or_throw.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "os/file_facts.h"

namespace quorva {

const json::Record PathConflict::record{
    "PathConflict",
    json::field("existingFilePath", &PathConflict::existing_file_path),
    json::field("existingFileSize", &PathConflict::existing_file_size),
};

const json::Record PreflightEntry::record{
    "PreflightEntry",
    json::field("operationId", &PreflightEntry::operation_id),
    json::field("fileName", &PreflightEntry::file_name),
    json::field("recordedTarget", &PreflightEntry::recorded_target),
    json::field("actualLocation", &PreflightEntry::actual_location),
    json::field("undoDestination", &PreflightEntry::undo_destination),
    json::field("status", &PreflightEntry::status),
    json::field("conflictDetail", &PreflightEntry::conflict_detail),
    json::field("missingReason", &PreflightEntry::missing_reason).omit_empty(),
};

const json::Record PreflightResult::record{
    "PreflightResult",
    json::field("sessionId", &PreflightResult::session_id),
    json::field("cancelled", &PreflightResult::cancelled).omit_empty(),
    json::field("canProceed", &PreflightResult::can_proceed),
    json::field("isTopOfStack", &PreflightResult::is_top_of_stack),
    json::field("totalOperations", &PreflightResult::total_operations),
    json::field("operations", &PreflightResult::operations),
    json::field("blockers", &PreflightResult::blockers),
    json::field("warnings", &PreflightResult::warnings),
};

namespace fs = std::filesystem;
namespace {

// Why a run that is undone as a whole can't be undone again.
std::optional<std::string> already_undone(Database& db, const std::string& session_id, size_t files) {
  const auto session = undone_session(db, session_id);
  if (!session) return std::nullopt;
  const std::string when = session->undone_at ? fmt::format(" on {}", *session->undone_at) : "";
  std::string detail;
  const auto restored = session->files_restored;
  if (!restored) {
    detail = "It is not recorded how many files that undo restored.";
  } else if (*restored <= 0) {
    detail = fmt::format(
        "That undo restored none of the {} files, so they are still in their sorted locations.", files);
  } else if (*restored < static_cast<int64_t>(files)) {
    detail = fmt::format(
        "{} of {} files were restored; the rest were skipped or could not be found, and are still in their "
        "sorted locations.",
        *restored, files);
  } else {
    detail = fmt::format("All {} files were restored to their original locations.", *restored);
  }
  return fmt::format("This sort was already undone{}. {}", when, detail);
}

// Looks at the files in the order in which the undo takes them.
class Check {
 public:
  Check(Database& db, const std::string& session_id, UndoContext& context)
      : db_(db), context_(context), folder_(get_session_folder_path(db, session_id)) {}

  void look_at(const FileOperation& operation) {
    TraceOutcome found;
    try {
      found = find_moved_file(db_, context_, operation, folder_);
    } catch (const DatabaseError&) {
      found = trace_moved_file(db_, context_, operation, folder_);
    }
    PreflightEntry entry{.operation_id = operation.id,
                         .file_name = operation.file_name,
                         .recorded_target = operation.target_path,
                         .actual_location = {},
                         .undo_destination = operation.source_path,
                         .status = {},
                         .conflict_detail = {},
                         .missing_reason = {}};
    // This very run has moved the file on, as a sort does after a merge: its way back is one step longer.
    const auto last_step = leaving_.find(found.path);
    const bool is_earlier_step = found.kind == TraceOutcome::Kind::kMovedOn && last_step != leaving_.end();
    if (is_earlier_step && !occupant_of(entry.undo_destination)) {
      entries_[last_step->second].undo_destination = entry.undo_destination;
      return;
    }
    if (!is_earlier_step) tell_where(operation, found, entry);
    if (found.kind != TraceOutcome::Kind::kAlreadyHome) tell_conflict(found, entry);
    entries_.push_back(std::move(entry));
  }

  // In the order of the ledger.
  std::vector<PreflightEntry> entries() { return {entries_.rbegin(), entries_.rend()}; }
  std::vector<std::string> warnings() { return {warnings_.rbegin(), warnings_.rend()}; }

 private:
  void tell_where(const FileOperation& operation, const TraceOutcome& found, PreflightEntry& entry) {
    using Kind = TraceOutcome::Kind;
    if (found.kind != Kind::kAtTarget && !found.path.empty()) entry.actual_location = found.path;
    switch (found.kind) {
      case Kind::kAtTarget:
        entry.status = was_modified(operation) ? PreflightStatus::kModified : PreflightStatus::kOk;
        if (entry.status != PreflightStatus::kOk)
          warn(fmt::format("{} was modified since sorting", operation.file_name));
        return;
      case Kind::kAlreadyHome:
        entry.status = PreflightStatus::kOk;
        return;
      case Kind::kMovedOn:
        entry.status = PreflightStatus::kMovedOn;
        return warn(fmt::format("{} was moved by a later sort (now at {})", operation.file_name,
                                found.path.native()));
      case Kind::kFound:
        entry.status = PreflightStatus::kFound;
        return;
      case Kind::kOutside:
        entry.status = PreflightStatus::kMissing;
        entry.missing_reason = "found_elsewhere";
        return;
      case Kind::kNotFound:
        entry.status = PreflightStatus::kMissing;
        if (is_deleted_from_duplicates(operation, folder_)) entry.missing_reason = "deleted_from_duplicates";
        return;
    }
  }

  // A file of this run that goes back before this one makes room.
  std::optional<FileFacts> occupant_of(const fs::path& place) const {
    return leaving_.contains(place) ? std::nullopt : file_facts(place);
  }

  void tell_conflict(const TraceOutcome& found, PreflightEntry& entry) {
    if (const auto occupant = occupant_of(entry.undo_destination)) {
      entry.conflict_detail = {entry.undo_destination, occupant->size};
      if (entry.status != PreflightStatus::kMissing) entry.status = PreflightStatus::kConflict;
    }
    if (entry.status != PreflightStatus::kMissing && entry.status != PreflightStatus::kConflict)
      leaving_.emplace(found.path, entries_.size());
  }

  static bool was_modified(const FileOperation& operation) {
    const auto facts = file_facts_behind_links(operation.target_path);
    return !is_folder_move(operation) && operation.file_size && facts &&
           static_cast<int64_t>(facts->size) != *operation.file_size;
  }

  void warn(std::string text) { warnings_.push_back(std::move(text)); }

  Database& db_;
  UndoContext& context_;
  const std::optional<std::string> folder_;
  std::map<fs::path, size_t> leaving_;  // Where files lie that go back, and their place in `entries_`.
  std::vector<PreflightEntry> entries_;
  std::vector<std::string> warnings_;
};

void record_check(Database& db, const std::string& session_id, const std::vector<PreflightEntry>& entries) {
  const int64_t restorable = std::ranges::count_if(entries, [](const PreflightEntry& entry) {
    return entry.status == PreflightStatus::kOk || entry.status == PreflightStatus::kFound;
  });
  try {
    set_session_preflight(db, session_id, restorable);
  } catch (const DatabaseError& error) {
    log_warn("Failed to record preflight result for {}: {}", session_id, error.what());
  }
}

}  // namespace

PreflightResult preflight_undo_session(Database& db, const std::string& session_id, UndoContext& context) {
  refuse_undo_of_undo(db, session_id);
  refuse_running_sort(db, session_id);
  PreflightResult result;
  result.session_id = session_id;
  result.is_top_of_stack =
      or_throw("Failed to check undo stack", [&] { return latest_undoable_session_id(db, session_id); });
  const auto created =
      or_throw("Failed to get session timestamp", [&] { return get_session_created_at(db, session_id); });
  if (!created) throw Error(fmt::format("Session {} not found", session_id));

  const auto read_operations = [&] {
    return or_throw("Failed to get session operations",
                    [&] { return list_session_operations(db, session_id); });
  };
  std::vector<FileOperation> operations = read_operations();
  if (reenable_undone_ops(db, session_id, operations)) operations = read_operations();
  look_for_files_of(db, context, operations);

  if (auto blocker = already_undone(db, session_id, count_moved_files(operations))) {
    result.blockers.push_back(std::move(*blocker));
    return result;
  }
  if (operations.empty()) {
    result.blockers.push_back(
        "No file operations were recorded for this sort session. This may be a sort that was applied before "
        "history tracking was enabled.");
    return result;
  }
  if (std::ranges::all_of(operations, &FileOperation::undone)) {
    result.total_operations = operations.size();
    result.blockers.push_back(
        "This sort has already been fully reversed. All files were moved back to their original locations by "
        "a previous undo.");
    return result;
  }

  Check check(db, session_id, context);
  emit_undo_progress(context, "checking", 0, operations.size());
  uint64_t checked = 0;
  for (auto operation = operations.rbegin(); operation != operations.rend(); ++operation) {
    report_undo_progress(context, "checking", checked++, operations.size());
    if (!operation->undone) check.look_at(*operation);
    if (context.run.stopped()) {  // A search that was stopped has found nothing.
      log_info("preflight_undo of {} cancelled by user", session_id);
      result.cancelled = true;
      return result;
    }
  }
  result.operations = check.entries();
  result.warnings = check.warnings();
  if (!result.is_top_of_stack) {
    result.warnings.insert(
        result.warnings.begin(),
        "This sort is not the most recent. Some files may have been moved by later sorts.");
  }
  emit_undo_progress(context, "checking", operations.size(), operations.size());
  record_check(db, session_id, result.operations);
  result.cancelled = false;
  result.can_proceed = true;
  result.total_operations = result.operations.size();
  return result;
}

}  // namespace quorva
