#include "history/undo/restore_everything.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <ranges>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/clock.h"
#include "base/counted.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "files/paths/drives.h"
#include "files/paths/file_names.h"
#include "history/ledger/failures.h"
#include "history/ledger/identity.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "history/way_back/find.h"
#include "os/file_facts.h"
#include "os/file_manager.h"

namespace quorva {

const json::Record RestoreResult::record{
    "RestoreResult",
    json::field("undoSessionId", &RestoreResult::undo_session_id).omit_empty(),
    json::field("sessionsConsidered", &RestoreResult::sessions_considered).omit_empty(),
    json::field("sessionsRestored", &RestoreResult::sessions_restored),
    json::field("filesRestored", &RestoreResult::files_restored),
    json::field("foldersRestored", &RestoreResult::folders_restored).omit_empty(),
    json::field("filesSkipped", &RestoreResult::files_skipped),
    json::field("filesAlreadyDeleted", &RestoreResult::files_already_deleted),
    json::field("filesFailed", &RestoreResult::files_failed),
    json::field("foldersLeftEmpty", &RestoreResult::folders_left_empty).omit_empty(),
    json::field("cancelled", &RestoreResult::cancelled),
    json::field("errors", &RestoreResult::errors),
    json::phrase_field("errorPhrases", &RestoreResult::errors),
    json::field("durationMs", &RestoreResult::duration_ms).omit_empty(),
    json::field("statusMessage", &RestoreResult::status_message),
};

const json::Record RestorePreview::record{
    "RestorePreview",
    json::field("sessions", &RestorePreview::sessions),
    json::field("automationSessions", &RestorePreview::automation_sessions),
    json::field("duplicatesSessions", &RestorePreview::duplicates_sessions),
    json::field("sortSessions", &RestorePreview::sort_sessions),
    json::field("files", &RestorePreview::files),
    json::field("folders", &RestorePreview::folders).omit_empty(),
    json::field("filesReady", &RestorePreview::files_ready),
    json::field("filesWhoseSpotIsTaken", &RestorePreview::files_whose_spot_is_taken),
    json::field("filesAlreadyDeleted", &RestorePreview::files_already_deleted),
    json::field("filesStaying", &RestorePreview::files_staying),
    json::field("filesGone", &RestorePreview::files_gone).omit_empty(),
    json::field("errors", &RestorePreview::errors),
    json::phrase_field("errorPhrases", &RestorePreview::errors),
    json::field("oldestChange", &RestorePreview::oldest_change),
    json::field("newestChange", &RestorePreview::newest_change),
};

namespace fs = std::filesystem;
namespace {

// Runs in the folder, by whatever name it was sorted: one may lead there through a link.
std::vector<RestorableSession> restorable_sessions(Database& db, const RestoreScope& scope) {
  std::vector<RestorableSession> sessions = read_history("Failed to list what can be restored", [&] {
    return list_restorable_sessions(db, std::nullopt, scope.automations_only);
  });
  if (!scope.folder || scope.folder->empty()) return sessions;
  const auto real = [](const std::string& folder) {
    std::error_code error;
    const std::filesystem::path path = std::filesystem::weakly_canonical(folder, error);
    return error ? folder : path.native();
  };
  const std::string folder = real(*scope.folder);
  std::erase_if(sessions, [&](const RestorableSession& session) {
    return !is_within(session.folder_path, *scope.folder) && !is_within(real(session.folder_path), folder);
  });
  return sessions;
}

std::string status_message(const RestoreResult& result) {
  const std::string restored = counted(result.files_restored, "file", "files");
  const std::string deleted = format_count(result.files_already_deleted);
  if (result.cancelled) {
    return fmt::format(
        "Stopped after putting back {}. Nothing else was moved; you can run it again to carry on.", restored);
  }
  const uint64_t left_alone = result.files_skipped + result.files_failed - result.files_already_deleted;
  if (result.files_restored == 0 && result.files_already_deleted > 0 && left_alone == 0) {
    return fmt::format(
        "Nothing to put back: the {} copies set aside as duplicates were already deleted from _Duplicates.",
        deleted);
  }
  const std::string about_duplicates = result.files_already_deleted == 0
                                           ? ""
                                           : fmt::format(
                                                 " {} copies set aside as duplicates were already deleted "
                                                 "from _Duplicates, so there was nothing to "
                                                 "put back for them.",
                                                 deleted);
  if (result.files_restored == 0) {
    return fmt::format(
        "Nothing could be put back: none of the files Quorva moved could be found where it recorded them, or "
        "they "
        "are already where they started.{}",
        about_duplicates);
  }
  const std::string about_the_rest =
      left_alone == 0
          ? ""
          : fmt::format(" {} left alone (something else is in their place, or they could not be found).",
                        counted(left_alone, "was", "were"));
  return fmt::format("Put back {} from {}.{}{}", restored,
                     counted(result.sessions_restored, "change", "changes"), about_the_rest,
                     about_duplicates);
}

// Each file goes straight home from the oldest run on. One whose place is taken may find it free in the next
// round. Files that have changed places go step by step at last, the newest run first. Where two still lie in
// each other's place, one steps aside.
class Sweep {
 public:
  Sweep(Database& db, UndoContext& context, LedgerRun& ledger, const std::vector<RestorableSession>& sessions)
      : db_(db), context_(context), ledger_(ledger) {
    for (const RestorableSession& session : sessions) runs_.insert(runs_.begin(), session.id);
  }

  void run() {
    emit_undo_progress(context_, "restoring", 0, runs_.size());
    put_back_straight();
    if (is_any_in_the_way()) put_back_all({runs_.rbegin(), runs_.rend()});
    if (has_moved_any_ && is_any_in_the_way()) put_back_straight();
    while (is_any_in_the_way() && let_one_step_aside()) {
    }
    emit_undo_progress(context_, "restoring", runs_.size(), runs_.size());
  }

  bool was_cancelled() const { return was_cancelled_; }

 private:
  void put_back_straight() {
    context_.restored_runs = {runs_.begin(), runs_.end()};
    do {
      put_back_all(runs_);
    } while (has_moved_any_ && is_any_in_the_way());
    context_.restored_runs.clear();
  }

  // False when that is of no use.
  bool let_one_step_aside() {
    const FileLines& lines = *context_.lines;
    for (const auto& [item, way] : context_.ways) {
      const auto other = lines.item_at(way.home);
      const auto place = lines.now(item);
      const bool waits = way.end == WayBack::End::kStays && way.taken && place && other && other != item &&
                         context_.ways.contains(*other) && lines.has_standing_steps(*other);
      // A folder may lie in the one that has its place, which can't go before it is empty.
      const bool is_shut_in = waits && is_within(*place, way.home.native());
      if (!waits || (lines.at(lines.last_step(item)).is_folder && !is_shut_in)) continue;
      const fs::path from = *place, home = way.home;
      const fs::path& beside = is_shut_in ? home : from;
      const auto aside =
          move(item, from, beside.parent_path() / marked_name(beside.filename().native(), "moving"));
      if (!aside) continue;
      const FileLines::Item moved = item;  // The list of ways changes.
      put_back_straight();
      if (!lines.has_standing_steps(moved)) return true;
      const bool is_free = is_shut_in && !file_facts(home);  // Just before a stop.
      move(moved, *aside, is_free ? home : from);
      return false;
    }
    return false;
  }

  std::optional<fs::path> move(FileLines::Item item, const fs::path& from, const fs::path& to) {
    const LedgerMoveResult moved = ledger_.move({.from = from, .to = to});  // Also back after a stop.
    if (moved.state != LedgerMoveResult::State::kMoved) return std::nullopt;
    context_.lines->add_undo(context_.lines->last_step(item), ledger_.session_id(), from, moved.place);
    return moved.place;
  }

  void put_back_all(const std::vector<std::string>& runs) {
    has_moved_any_ = false;
    uint64_t visited = 0;
    for (const std::string& run : runs) {
      was_cancelled_ = was_cancelled_ || context_.run.stopped();
      if (was_cancelled_) return;
      put_back(run);
      emit_undo_progress(context_, "restoring", ++visited, runs.size());
    }
  }

  void put_back(const std::string& run) {
    if (!context_.lines->has_standing_steps_of(run)) return;
    try {
      const UndoResult result = undo_session(db_, run, context_, ledger_);
      // An empty folder that has gone makes room, too.
      const bool is_settled = !context_.lines->has_standing_steps_of(run);
      has_moved_any_ = has_moved_any_ || is_settled || result.files_restored > 0;
      was_cancelled_ = result.cancelled;
    } catch (const Error& error) {
      log_warn("Restore everything: session {} could not be undone ({})", run, error.what());
    }
  }

  bool is_any_in_the_way() const {
    return !was_cancelled_ && std::ranges::any_of(context_.ways, [&](const auto& way) {
      const auto& [item, back] = way;
      const bool waits = back.reason.code == kWaitsForFolder.code;
      // A younger run may have let it change places with another one.
      const bool is_halfway = back.end == WayBack::End::kBack && is_left_to_these_runs(item);
      return (back.end == WayBack::End::kStays && back.taken) || waits || is_halfway;
    });
  }

  bool is_left_to_these_runs(FileLines::Item item) const {
    const FileLines& lines = *context_.lines;
    return std::ranges::any_of(lines.steps_of(item), [&](int each) {
      const FileLines::Step& step = lines.at(each);
      return step.by == FileLines::By::kRun && !step.undone && std::ranges::count(runs_, step.session) > 0;
    });
  }

  Database& db_;
  UndoContext& context_;
  LedgerRun& ledger_;
  std::vector<std::string> runs_;  // Oldest first.
  bool has_moved_any_ = false;
  bool was_cancelled_ = false;
};

Sentence of_taken_place(const fs::path& file, const fs::path& place) {
  return {kStaysBesideOther, {{"file", file.native()}, {"place", place.native()}}};
}

// A folder counts if it was there before, and still is: one that a run had made goes when it is empty.
void count(RestoreResult& result, const UndoContext& context,
           const std::unordered_set<FileLines::Item>& removed_before, GoneFiles& gone) {
  for (const auto& [item, way] : context.ways) {
    using End = WayBack::End;
    if (GoneFiles::was_looked_for_in_vain(way) && gone.contains(item)) continue;  // The person knows it.
    if (way.end == End::kFailed) result.errors.push_back(way.reason);
    if (way.end == End::kStays && way.taken) {
      result.errors.push_back(of_taken_place(context.lines->now(item).value_or(way.found.path), way.home));
    }
    const bool is_folder = context.lines->is_folder(item);
    const auto place = context.lines->now(item);
    const bool counts = !is_folder || (!removed_before.contains(item) && place && file_facts(*place));
    const bool is_back = way.was_put_back() && counts;
    result.files_restored += is_back;
    result.folders_restored += is_back && is_folder;
    result.files_skipped += way.end == End::kStays || way.end == End::kDeleted;
    result.files_already_deleted += way.end == End::kDeleted;
    result.files_failed += way.end == End::kFailed;
  }
  gone.add_from(context);
  result.sessions_restored = context.settled_runs.size();
}

void close_earlier_restores(Database& db) {
  try {
    close_restore_sweeps(db, kRestoreSessionPrefix);
  } catch (const DatabaseError& error) {
    log_warn("Could not close earlier sweeps: {}", error.what());
  }
}

// What the sweep would do with each file. What is there goes where way_back/decide says: whether a place will
// be free depends on all the others.
class Forecast {
 public:
  Forecast(Database& db, UndoContext& context, RestorePreview& preview)
      : db_(db), context_(context), lines_(*context.lines), preview_(preview) {}

  void add(const FileOperation& operation, int step, const RestorableSession& session) {
    const FileLines::Item item = lines_.at(step).item;
    steps_.push_back(step);
    if (!seen_.insert(item).second) return;
    const std::string home = lines_.home(step);
    const TraceOutcome found = find(operation, item, session.folder_path);
    using Kind = TraceOutcome::Kind;
    if (found.kind == Kind::kOutside) {
      const std::string place = found.path;
      return stays({kOnlyOutside, {{"file", operation.target_path}, {"place", place}}});
    }
    if (found.kind == Kind::kNotFound) return add_missing(operation, item, session, found.path);
    if (is_away(home) && !is_away(found.path)) return stays(drive_away(home));
    places_.emplace(item, found.path);
  }

  void end() {
    std::erase_if(steps_, [&](int step) { return !places_.contains(lines_.at(step).item); });
    Finding finding(lines_, steps_, {},
                    {.search = [&](Item file) { return Finding::Found{places_.at(file)}; }});
    const Decision decision = finding.plan().decision;
    for (const auto& [item, step] : finding.after().first_steps()) {
      if (decision.stays.contains(item)) {
        ++preview_.files_whose_spot_is_taken;
        preview_.errors.push_back(of_taken_place(finding.path(item), lines_.home(step)));
        continue;
      }
      const auto now = decision.now.find(item), wanted = decision.wanted.find(item);
      if (now == decision.now.end() || wanted == decision.wanted.end() || now->second == wanted->second)
        continue;
      ++preview_.files_ready;
      preview_.folders += lines_.is_folder(item);
    }
  }

 private:
  // Only what isn't in its place is looked for.
  TraceOutcome find(const FileOperation& operation, FileLines::Item item, const std::string& folder) {
    const auto now = lines_.now(item);
    const std::string* identity = lines_.identity(item);
    const bool is_there =
        now && op_path_exists(operation, *now) && (!identity || identity_of(*now) == *identity);
    if (is_there) return {TraceOutcome::Kind::kAtTarget, *now};
    look_for_files_of(context_, {operation});
    return find_moved_file(db_, context_, operation, folder);
  }

  void add_missing(const FileOperation& operation, FileLines::Item item, const RestorableSession& session,
                   const fs::path& last_known) {
    const fs::path place = last_known.empty() ? fs::path(operation.target_path) : last_known;
    if (is_away(place)) return stays(drive_away(place));
    if (is_deleted_from_duplicates(operation, session.folder_path)) {
      ++preview_.files_already_deleted;
    } else if (!lines_.was_removed(item)) {
      stays({kFileGone, {{"file", place.native()}}});
    }
  }

  void stays(Sentence reason) {
    ++preview_.files_staying;
    preview_.errors.push_back(std::move(reason));
  }

  static Sentence drive_away(const fs::path& place) {
    return {kDriveAway, {{"folder", place.parent_path().native()}}};
  }

  bool is_away(const fs::path& place) {
    const auto [known, is_new] = are_away_.try_emplace(place.parent_path().native());
    if (is_new) known->second = is_drive_away(db_, known->first);
    return known->second;
  }

  Database& db_;
  UndoContext& context_;
  const FileLines& lines_;
  RestorePreview& preview_;
  std::vector<int> steps_;
  std::set<FileLines::Item> seen_;
  std::unordered_map<FileLines::Item, fs::path> places_;  // Of what is there, and may go.
  std::unordered_map<std::string, bool> are_away_;        // By folder: whether its drive is.
};

}  // namespace

RestoreResult restore_everything_sweep(Database& db, const RestoreScope& scope, UndoContext& context) {
  const SteadyTime started = steady_now();
  RestoreResult result;
  const std::vector<RestorableSession> sessions = restorable_sessions(db, scope);
  if (sessions.empty()) {
    result.status_message = "Nothing to restore: every file Quorva moved is already where it started.";
    return result;
  }
  close_earlier_restores(db);
  LedgerRun ledger = or_throw(kUndoNotRecorded, {{"details", "Failed to create the restore session"}}, [&] {
    return LedgerRun::restore(db, scope.folder.value_or(sessions.front().folder_path), std::ssize(sessions));
  });

  context.quiet = true;
  context.lines = read_history("Failed to read the ledger", [&] { return FileLines::read(db); });
  std::unordered_set<FileLines::Item> removed;
  for (FileLines::Item item = 1; item < context.lines->count_items(); ++item) {
    if (context.lines->was_removed(item)) removed.insert(item);
  }
  Sweep sweep(db, context, ledger, sessions);
  sweep.run();
  result.cancelled = sweep.was_cancelled();
  GoneFiles gone(db, *context.lines);
  count(result, context, removed, gone);
  result.folders_left_empty = persons_empty_folders(context);

  ledger.close(result.files_restored);
  result.undo_session_id = ledger.session_id();
  result.sessions_considered = sessions.size();
  result.duration_ms = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - started).count();
  result.status_message = status_message(result);
  log_info("Restore everything: {}", result.status_message);
  return result;
}

RestorePreview preview_restore_everything_scan(Database& db, const RestoreScope& scope,
                                               UndoContext& context) {
  const std::vector<RestorableSession> sessions = restorable_sessions(db, scope);
  context.lines = read_history("Failed to read what can be restored", [&] { return FileLines::read(db); });
  const FileLines& lines = *context.lines;
  const GoneFiles gone(db, lines);
  RestorePreview preview;
  Forecast forecast(db, context, preview);
  std::set<FileLines::Item> gone_files;
  for (const RestorableSession& session : sessions | std::views::reverse) {
    bool has_duplicates = false, has_gone = false, has_others = false;
    for (const FileOperation& operation : list_session_operations(db, session.id)) {
      const int step = lines.find(operation.id).value();
      const FileLines::Item item = lines.at(step).item;
      if (lines.at(step).undone) continue;
      if (gone.contains(item)) {
        gone_files.insert(item);
        has_gone = true;
        continue;
      }
      has_others = true;
      has_duplicates = has_duplicates || lines.at(step).is_set_aside;
      forecast.add(operation, step, session);
    }
    if (has_gone && !has_others) continue;
    ++preview.sessions;
    preview.duplicates_sessions += has_duplicates;
    preview.automation_sessions += session.prompt && session.prompt->starts_with("Rule: ");
    if (!preview.oldest_change) preview.oldest_change = session.created_at;
    preview.newest_change = session.created_at;
  }
  forecast.end();
  preview.files_gone = gone_files.size();
  preview.sort_sessions = preview.sessions - preview.automation_sessions;
  preview.files = preview.files_ready + preview.files_whose_spot_is_taken + preview.files_already_deleted +
                  preview.files_staying;
  return preview;
}

}  // namespace quorva
