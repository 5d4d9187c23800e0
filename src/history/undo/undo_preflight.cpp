/*
 * Finds out what an undo of one run would meet, and puts it into records for the pages. Runs that
 * can't be undone are turned away first, by an Error or a blocker. Then Undoing goes through the
 * steps as a check, and the ways that the context holds afterwards are turned into entries and
 * warnings. Edits are tied to their photos once all entries are there, since either may come
 * first. A check that was stopped gives no entries and isn't recorded.
 */
#include "history/undo/undo_preflight.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <unordered_map>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/file_groups.h"
#include "files/paths/drives.h"
#include "files/paths/sidecars.h"
#include "history/ledger/failures.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "history/undo/undoing.h"
#include "json/words.h"
#include "os/file_facts.h"

namespace quorva {

const json::Record PathConflict::record{
    "PathConflict",
    json::field("existingFilePath", &PathConflict::existing_file_path),
    json::field("existingFileSize", &PathConflict::existing_file_size),
    json::field("mustStay", &PathConflict::must_stay).omit_empty(),
};

constexpr auto kMissingReasons = json::words("found_elsewhere", "deleted_from_duplicates", "must_stay");
const json::Record PreflightEntry::record{
    "PreflightEntry",
    json::field("operationId", &PreflightEntry::operation_id),
    json::field("fileName", &PreflightEntry::file_name),
    json::field("recordedTarget", &PreflightEntry::recorded_target),
    json::field("actualLocation", &PreflightEntry::actual_location),
    json::field("undoDestination", &PreflightEntry::undo_destination),
    json::field("status", &PreflightEntry::status),
    json::field("conflictDetail", &PreflightEntry::conflict_detail),
    json::word_field<kMissingReasons>("missingReason", &PreflightEntry::missing_reason).omit_empty(),
    json::field("whyItStays", &PreflightEntry::why_it_stays).omit_empty(),
    json::phrase_field("whyItStaysPhrase", &PreflightEntry::why_it_stays),
    json::field("waitsFor", &PreflightEntry::waits_for).omit_empty(),
    json::field("isFolder", &PreflightEntry::is_folder).omit_empty(),
    json::field("isModified", &PreflightEntry::is_modified).omit_empty(),
};

// Blockers and warnings go out under two names each, both drawn from the same member, so the plain
// and the phrase list can't drift apart.
const json::Record PreflightResult::record{
    "PreflightResult",
    json::field("sessionId", &PreflightResult::session_id),
    json::field("cancelled", &PreflightResult::cancelled).omit_empty(),
    json::field("canProceed", &PreflightResult::can_proceed),
    json::field("isTopOfStack", &PreflightResult::is_top_of_stack),
    json::field("totalOperations", &PreflightResult::total_operations),
    json::field("others", &PreflightResult::others).omit_empty(),
    json::field("folderNow", &PreflightResult::folder_now).omit_empty(),
    json::field("operations", &PreflightResult::operations),
    json::field("blockers", &PreflightResult::blockers),
    json::phrase_field("blockerPhrases", &PreflightResult::blockers),
    json::field("warnings", &PreflightResult::warnings),
    json::phrase_field("warningPhrases", &PreflightResult::warnings),
};

namespace fs = std::filesystem;
namespace {

// Either it waits for its photo, or it failed although it was found within reach. A failed file
// that lies only outside, or was looked for in vain, counts as missing instead, unless it waits
// for another.
bool must_stay(const WayBack& way) {
  return !way.waits_for.empty() ||
         (way.end == WayBack::End::kFailed && way.found.kind != TraceOutcome::Kind::kOutside &&
          !GoneFiles::was_looked_for_in_vain(way));
}

// By a person, and not only with the sorted folder itself.
bool was_moved_with_folder(const FileLines& lines, const FileLines::Step& step, const WayBack& way) {
  const std::string& then = lines.folder_then(step.session);
  // Carries the recorded target over to where the sorted folder is now. If folder_then() gives
  // "/a/Sorted" and folder_of() "/b/Sorted", a step to "/a/Sorted/Pics/x.jpg" is expected at
  // "/b/Sorted/Pics/x.jpg". A file found right there has only come along with the folder, and the
  // answer is no.
  const std::string place =
      is_within(step.to, then) ? lines.folder_of(step.session) + step.to.substr(then.size()) : step.to;
  return way.found.kind == TraceOutcome::Kind::kAtTarget && way.found.path != place;
}

// The status is set by rank: each later case overwrites the ones before it. A modified file whose
// old place is taken goes from kModified to kConflict, and if its way has failed too, it ends as
// kMissing. What is overwritten isn't lost, as `is_modified` and `conflict_detail` keep their
// values, so the order of these checks matters more than it seems.
PreflightEntry entry_of(const UndoContext& context, int number, const WayBack& way) {
  using Kind = TraceOutcome::Kind;
  const FileLines::Step& step = context.lines->at(number);
  PreflightEntry entry{.operation_id = step.id,
                       .file_name = step.name,
                       .recorded_target = step.to,
                       .undo_destination = way.home,
                       .is_folder = step.is_folder,
                       .is_modified = way.found.is_modified};
  if (!way.waits_for.empty()) entry.waits_for = way.waits_for;
  const fs::path& place = way.found.path;
  if (!place.empty() && place != step.to) entry.actual_location = place;
  if (way.found.is_modified) entry.status = PreflightStatus::kModified;
  if (way.found.kind == Kind::kMovedOn) entry.status = PreflightStatus::kMovedOn;
  if (way.found.kind == Kind::kFound || was_moved_with_folder(*context.lines, step, way))
    entry.status = PreflightStatus::kFound;
  if (way.taken) {
    entry.conflict_detail = conflict_with(way.home, *way.taken, way.is_kept);
    entry.status = PreflightStatus::kConflict;
  }
  if (way.end == WayBack::End::kFailed || way.end == WayBack::End::kDeleted || entry.waits_for) {
    entry.status = PreflightStatus::kMissing;
    if (way.found.kind == Kind::kOutside) {
      entry.missing_reason = "found_elsewhere";
      entry.recorded_target = context.lines->target(step_before_taken_out(context, number));
    }
    // Here too the last one wins: a file found outside that also waits for its photo ends as
    // "must_stay", not "found_elsewhere".
    if (must_stay(way)) entry.missing_reason = "must_stay";
    if (must_stay(way) || way.reason.code == kOtherInPlace.code) entry.why_it_stays = way.reason;
    if (way.end == WayBack::End::kDeleted) entry.missing_reason = "deleted_from_duplicates";
  }
  return entry;
}

void tell(PreflightResult& result, const UndoContext& context) {
  for (const int number : context.lines->steps_of_session(result.session_id)) {
    const FileLines::Step& step = context.lines->at(number);
    const auto known = context.ways.find(step.item);
    // A file that the run moved twice has two steps but one way. Only the step whose id the way
    // carries makes an entry, so the file is listed once. Items without a way are passed over.
    if (known == context.ways.end() || known->second.operation_id != step.id) continue;
    const WayBack& way = known->second;
    // The reference holds until the next entry is added, so it must not be kept beyond this turn
    // of the loop.
    const PreflightEntry& entry = result.operations.emplace_back(entry_of(context, number, way));
    if (entry.is_modified) result.warnings.push_back({kModifiedSince, {{"file", step.name}}});
    const fs::path &place = way.found.path, &then = way.then;
    // What waits for its photo isn't told as staying, although must_stay() holds for it: the
    // answer about the photo covers both.
    const bool stays = must_stay(way) && !entry.waits_for;
    if (!stays && way.found.kind == TraceOutcome::Kind::kMovedOn) {
      result.warnings.push_back({kMovedOnTo, {{"file", step.name}, {"place", place.native()}}});
    }
    // Settled files may have a reason as well, such as what becomes of their new name.
    if (stays || (way.is_settled() && !way.reason.empty())) result.warnings.push_back(way.reason);
    // Only worth telling if its folder's way back changes where it lies.
    if (way.end == WayBack::End::kStays && !then.empty() && place != then) {
      result.warnings.push_back({kStaysInFolder, {{"file", place.native()}, {"place", then.native()}}});
    }
  }
}

// What a later run has moved on together goes back together.
void bind_edits_to_photos(std::vector<PreflightEntry>& entries) {
  const auto place = [](const PreflightEntry& entry) {
    return entry.actual_location.value_or(entry.recorded_target);
  };
  // Points into `entries`, so nothing may be added to them or taken out while this is in use. The
  // loop below only sets `waits_for`.
  std::unordered_map<std::string, const PreflightEntry*> moved_on;  // By where they lie.
  for (const PreflightEntry& entry : entries) {
    if (entry.status == PreflightStatus::kMovedOn) moved_on.emplace(place(entry), &entry);
  }
  FileGroups groups;
  for (PreflightEntry& entry : entries) {
    if (entry.status != PreflightStatus::kMovedOn || !sidecar_of(entry.file_name)) continue;
    // If "/s/x.jpg" is named as the owner of "/s/x.xmp" and was moved on as well, the edit gets
    // the photo's operation id. If the photo isn't among those moved on, the edit stays on its
    // own.
    const auto photo = moved_on.find(groups.owner_of(place(entry)).value_or(""));
    if (photo != moved_on.end()) entry.waits_for = photo->second->operation_id;
  }
}

// Counts only what is kOk or kFound. Of two kOk, one kFound, one kModified and one kConflict, 3
// are recorded. If the database refuses, that is merely logged, as the person should still get the
// answer of the check.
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

PathConflict conflict_with(const std::string& path, const FileFacts& facts, bool must_stay) {
  const bool is_folder = facts.kind == FileKind::kFolder;
  return {path, is_folder ? std::nullopt : std::optional(facts.size), must_stay};
}

PreflightResult preflight_undo_session(Database& db, const std::string& session_id, UndoContext& context) {
  refuse_undo_of_undo(db, session_id);
  if (get_session_status(db, session_id) == "in_progress") throw Error(kSortStillRuns);
  PreflightResult result;
  result.session_id = session_id;
  result.is_top_of_stack =
      read_history("Failed to check undo stack", [&] { return latest_undoable_session_id(db, session_id); });
  const auto created =
      read_history("Failed to get session timestamp", [&] { return get_session_created_at(db, session_id); });
  if (!created) throw Error(kNoSuchSession, {{"session", session_id}});

  // Has to come before the calls below: they take the lines from the context.
  std::vector<int> steps = read_steps_of(db, session_id, context);
  read_contents_of(context, steps);
  const bool has_any = has_standing_moves(db, *context.lines, steps);

  // Asked before the two cases below, as an undone run may have no standing moves either, and
  // would then lose the answer that tells when it was undone.
  if (const auto undone = undone_session(db, session_id)) {
    result.blockers.push_back({kAlreadyUndoneOn,
                               {{"when", undone->undone_at.value_or("")},
                                {"count", count_moved_files(list_session_operations(db, session_id))}}});
    return result;
  }
  if (steps.empty()) {
    result.blockers.push_back(kNoMovesRecorded);
    return result;
  }
  if (!has_any) {
    // Counts steps, while a check that ran to its end counts entries.
    result.total_operations = steps.size();
    result.blockers.push_back(kFullyReversed);
    return result;
  }

  // Takes the steps over, so `steps` can't be used after this.
  Undoing(db, context, std::move(steps), {}).check();
  if (context.run.stopped()) {  // A search that was stopped has found nothing.
    log_info("preflight_undo of {} cancelled by user", session_id);
    result.cancelled = true;
    return result;
  }
  tell(result, context);
  result.others = context.others.told.size();
  std::ranges::copy(context.others.told, std::back_inserter(result.warnings));
  bind_edits_to_photos(result.operations);
  GoneFiles(db, *context.lines).add_from(context);
  // One such way is enough to leave the count unrecorded for the whole run.
  const bool is_drive_away = std::ranges::any_of(
      context.ways, [](const auto& way) { return way.second.reason.code == kDriveAway.code; });
  if (!is_drive_away) record_check(db, session_id, result.operations);  // It says nothing about later.
  result.cancelled = false;
  // Means that moves still stand and the check ran to its end, not that each file can go home: the
  // entries may all be kMissing.
  result.can_proceed = true;
  result.total_operations = result.operations.size();
  result.folder_now = folder_now(*context.lines, session_id);
  return result;
}

}  // namespace quorva
