/*
 * Undoes the standing runs of all folders or of one in a single sweep, or tells beforehand what
 * that would do. Each way in lists the runs with `find_restorable`, reads the ledger into
 * `context.lines` and gives the standing steps to `Undoing`, which either moves the files or only
 * checks. The context carries the folders found, the way of each item and the settled runs from
 * step to step. So `context.lines` has to be set before `Undoing` is made, and the numbers are
 * taken from the context after it has run.
 */
#include "history/undo/restore_everything.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <ranges>
#include <set>
#include <utility>

#include "base/clock.h"
#include "base/counted.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "history/ledger/failures.h"
#include "history/ledger/identity.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "history/undo/undoing.h"

namespace quorva {

const json::Record RestoreResult::record{
    "RestoreResult",
    json::field("undoSessionId", &RestoreResult::undo_session_id).omit_empty(),
    json::field("sessionsConsidered", &RestoreResult::sessions_considered).omit_empty(),
    json::field("sessionsRestored", &RestoreResult::sessions_restored),
    json::field("filesRestored", &RestoreResult::files_restored),
    json::field("foldersRestored", &RestoreResult::folders_restored).omit_empty(),
    json::field("filesRenamed", &RestoreResult::files_renamed).omit_empty(),
    json::field("filesSkipped", &RestoreResult::files_skipped),
    json::field("filesAlreadyDeleted", &RestoreResult::files_already_deleted),
    json::field("filesFailed", &RestoreResult::files_failed),
    json::field("foldersStaying", &RestoreResult::folders_staying).omit_empty(),
    json::field("foldersNotFound", &RestoreResult::folders_not_found).omit_empty(),
    json::field("foldersNow", &RestoreResult::folders_now).omit_empty(),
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
    json::field("uploadSessions", &RestorePreview::upload_sessions),
    json::field("sortSessions", &RestorePreview::sort_sessions),
    json::field("files", &RestorePreview::files),
    json::field("folders", &RestorePreview::folders).omit_empty(),
    json::field("filesReady", &RestorePreview::files_ready),
    json::field("filesNeedingSearch", &RestorePreview::files_needing_search),
    json::field("filesWhoseSpotIsTaken", &RestorePreview::files_whose_spot_is_taken),
    json::field("filesAlreadyDeleted", &RestorePreview::files_already_deleted),
    json::field("filesStaying", &RestorePreview::files_staying),
    json::field("foldersWhoseSpotIsTaken", &RestorePreview::folders_whose_spot_is_taken).omit_empty(),
    json::field("foldersStaying", &RestorePreview::folders_staying).omit_empty(),
    json::field("foldersNotFound", &RestorePreview::folders_not_found).omit_empty(),
    json::field("onlyMarked", &RestorePreview::only_marked).omit_empty(),
    json::field("foldersNow", &RestorePreview::folders_now).omit_empty(),
    json::field("otherFolder", &RestorePreview::other_folder).omit_empty(),
    json::field("errors", &RestorePreview::errors),
    json::phrase_field("errorPhrases", &RestorePreview::errors),
    json::field("oldestChange", &RestorePreview::oldest_change),
    json::field("newestChange", &RestorePreview::newest_change),
    json::field("checkedAt", &RestorePreview::checked_at).omit_empty(),
};

namespace fs = std::filesystem;
namespace {

// Where the folders of these runs lie today. Those that a person has moved are looked for in the chosen one.
FileLines lines_in(Database& db, const std::string& folder, UndoContext& context) {
  FoundFolders& found = context.found_folders;
  // Starts anew with the chosen folder alone. `found` belongs to the context, so what is added
  // here also serves the later reads of the ledger.
  found.places = {{identity_of(folder).value_or(""), folder}};
  FileLines lines = FileLines::read(db, found);
  if (lines.lost_folders().empty()) return lines;
  context.locator.look_into(folder, context.run);
  for (const auto& [identity, _] : lines.lost_folders()) {
    if (const auto place = context.locator.folder_with(identity)) found.places.emplace(identity, *place);
  }
  // One place means that no lost folder was found, and the first reading still holds. With more,
  // the ledger is read again, so that its lines lead to the places found.
  return found.places.size() == 1 ? std::move(lines) : FileLines::read(db, found);
}

// The order of the members matters: callers take them apart by position. `other_folder` is the
// outermost folder of a run that lies outside the chosen one but has moved things through it.
struct Restorable {
  std::vector<RestorableSession> sessions;
  std::vector<FolderNow> folders_now;
  std::optional<std::string> other_folder = {};
};

// The undo has found them by then.
void add_folders_now(std::vector<FolderNow>& folders, const UndoContext& context,
                     const std::vector<RestorableSession>& sessions) {
  for (const RestorableSession& session : sessions) {
    const auto now = folder_now(*context.lines, session.id);
    // Several runs may have worked in the same folder, which is told once.
    if (now && std::ranges::count(folders, *now) == 0) folders.push_back(*now);
  }
}

// Into the folder, or out of it.
bool has_moved_through(const FileLines& lines, const std::string& run, const std::string& folder) {
  // One standing step is enough, if it began or ended in the folder and its file or folder still
  // exists where the ledger follows it to. Things that are gone don't count.
  return std::ranges::any_of(lines.standing_steps_of(run), [&](int number) {
    const FileLines::Step& step = lines.at(number);
    const auto now = lines.now(step.item);
    return (is_within(lines.home(number), folder) || is_within(lines.target(number), folder)) && now &&
           is_there(*now, step.is_folder);
  });
}

// Runs in the folder, whatever it was called then. One may lead there through a link.
Restorable find_restorable(Database& db, const RestoreScope& scope, UndoContext& context) {
  // An empty name counts as no folder, so it doesn't narrow the list.
  if (scope.folder && !scope.folder->empty()) context.others_in = scope.folder;
  return read_history("Failed to list what can be restored", [&] {
    Restorable found{.sessions = list_restorable_sessions(db, std::nullopt, scope.automations_only),
                     .folders_now = {}};
    auto& [sessions, folders_now, other] = found;
    // The times are compared as text. A run that began at exactly `checked_at` stays in the list.
    if (scope.checked_at)
      std::erase_if(sessions, [&](const auto& session) { return session.created_at > *scope.checked_at; });
    if (sessions.empty() || !context.others_in) return found;
    // Resolves links, so that a folder reached by two paths compares as one. If that fails, the
    // path is compared as it was given.
    const auto real = [](const std::string& folder) {
      std::error_code error;
      const fs::path path = fs::weakly_canonical(folder, error);
      return error ? folder : path.native();
    };
    const FileLines lines = lines_in(db, *scope.folder, context);
    const std::string folder = real(*scope.folder);
    // Besides choosing the runs to drop, this gathers `other` and `folders_now` on its way, also
    // from runs that are dropped.
    std::erase_if(sessions, [&](const RestorableSession& session) {
      const std::string own = lines.folder_of(session.id);
      const bool lies_there = is_within(real(own), folder);
      // The shortest path wins: if runs in /a/b and in /a have both moved things through /a/b/c,
      // `other` ends as /a, whichever comes first.
      if (!lies_there && (!other || own.size() < other->size()) &&
          has_moved_through(lines, session.id, *scope.folder))
        other = own;
      // The run's folder was in the chosen one then but may lie elsewhere now. Such a run is not
      // restored, yet its folder's place today is still told.
      const bool is_told_there = is_within(real(lines.folder_then(session.id)), folder);
      const auto now = lies_there || is_told_there ? folder_now(lines, session.id) : std::nullopt;
      if (now && std::ranges::count(folders_now, *now) == 0) folders_now.push_back(*now);
      return !lies_there;
    });
    return found;
  });
}

std::string status_message(const RestoreResult& result) {
  const std::string restored = counted(result.files_restored, "file", "files");
  const std::string deleted = format_count(result.files_already_deleted);
  // Goes first, as the other sentences speak of a sweep that has come to its end.
  if (result.cancelled) {
    return fmt::format(
        "Stopped after putting back {}. Nothing else was moved; you can run it again to carry on.", restored);
  }
  // Deleted copies are among the skipped ones and have a sentence of their own. With 5 skipped, 1
  // failed and 4 deleted, 2 were left alone. The numbers are unsigned, so the deleted ones must be
  // part of that sum.
  const uint64_t left_alone = result.files_skipped + result.files_failed - result.files_already_deleted;
  // Holds only if deleted copies are all there was. With even one other file left alone, the more
  // general sentence below is used, and the copies are added at its end.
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

// That stand of all these runs, oldest first. One may have gone on while others worked.
std::vector<int> steps_of(const FileLines& lines, const std::vector<RestorableSession>& sessions) {
  std::vector<int> steps;
  for (const RestorableSession& session : sessions)
    std::ranges::copy(lines.standing_steps_of(session.id), std::back_inserter(steps));
  // Runs come one after another in the list, but their steps may interleave. If one has steps 3
  // and 4 and an older one 1, 2 and 5, they are joined as 3, 4, 1, 2, 5 and only sorting gives the
  // order in which they happened.
  std::ranges::sort(steps);
  return steps;
}

// Some rows stand though their file is home already, as a person has taken back the name that its run had
// given it. Nothing is left to undo of these.
FileLines read_lines(Database& db, const std::vector<RestorableSession>& sessions,
                     const FoundFolders& found) {
  FileLines lines = FileLines::read(db, found);
  // The answer is dropped; the call is made for its effect on the rows of files that are home
  // already.
  for (const RestorableSession& session : sessions)
    has_standing_moves(db, lines, lines.steps_of_session(session.id));
  return lines;
}

void close_earlier_restores(Database& db) {
  // A failure is only logged, so that leftovers of an earlier sweep can't keep this one from
  // running.
  try {
    close_restore_sweeps(db, kRestoreSessionPrefix);
  } catch (const DatabaseError& error) {
    log_warn("Could not close earlier sweeps: {}", error.what());
  }
}

bool was_moved_since(const FileLines& lines, FileLines::Item item, const WayBack& way) {
  using Kind = TraceOutcome::Kind;
  // Compared with the place that the item's last step recorded. A file recorded at /a/x and found
  // at /b/x counts as moved; one still at /a/x doesn't.
  const bool is_elsewhere = way.found.path != lines.at(lines.last_step(item)).to;  // Perhaps with its folder.
  if (way.end == WayBack::End::kBack) return way.leads_home() && is_elsewhere;
  return way.stays() && (way.found.kind == Kind::kFound || way.found.kind == Kind::kOutside ||
                         GoneFiles::was_looked_for_in_vain(way));
}

void count(RestorePreview& preview, const UndoContext& context) {
  // Adds to what the preview already holds. Each item goes into one of the numbers of files, into
  // `only_marked`, or nowhere if it was not reached. The numbers of folders count some of the same
  // items once more.
  for (const auto& [item, way] : context.ways) {
    const bool is_folder = context.lines->is_folder(item);
    if (way.is_told()) preview.errors.push_back(way.reason);
    preview.files_needing_search += was_moved_since(*context.lines, item, way);
    switch (way.end) {
      case WayBack::End::kBack:
        // On its way back but not led home means that nothing has to move: only its row is marked.
        ++(way.leads_home() ? preview.files_ready : preview.only_marked);
        preview.folders += way.leads_home() && is_folder;
        break;
      case WayBack::End::kDeleted:
        ++preview.files_already_deleted;
        break;
      case WayBack::End::kStays:
      case WayBack::End::kFailed:
        // A place that is taken goes before other reasons to stay, so no item is counted in both.
        ++(way.taken ? preview.files_whose_spot_is_taken : preview.files_staying);
        (way.taken ? preview.folders_whose_spot_is_taken : preview.folders_staying) += is_folder;
        preview.folders_not_found += GoneFiles::was_looked_for_in_vain(way) && is_folder;
        break;
      case WayBack::End::kGone:
        ++preview.only_marked;
        break;
      case WayBack::End::kNotReached:
        break;
    }
  }
}

}  // namespace

// Finds the runs, opens one ledger entry for all of them, lets `Undoing` put the files back and
// fills the result from what it and the context tell. If there is nothing to do it returns before
// the entry is made, so History gets none.
RestoreResult restore_everything_sweep(Database& db, const RestoreScope& scope, UndoContext& context) {
  const SteadyTime started = steady_now();
  RestoreResult result;
  auto [sessions, folders_now, _] = find_restorable(db, scope, context);
  const auto read = [&, &all = sessions] { return read_lines(db, all, context.found_folders); };
  size_t awaited = 0;
  if (sessions.empty()) {  // An earlier undo may have left something elsewhere, whose own place is free now.
    context.lines = read_history("Failed to read the ledger", read);
    // Given no steps, so it can only tell of what earlier undos left elsewhere. Nothing is moved
    // yet.
    Undoing(db, context, {}, {}).check();
    // Keeps the number alone and empties the list, or `put_back` would add to it and each of these
    // files would be counted twice.
    awaited = std::exchange(context.others, {}).told.size();
    if (awaited == 0) {
      result.status_message = "Nothing to restore: every file Quorva moved is already where it started.";
      return result;
    }
  }
  // Without a run of its own to name, the entry takes the folder of one that the check has
  // settled. It is used only if the scope names no folder.
  const std::string folder = sessions.empty() ? context.lines->folder_then(*context.settled_runs.begin())
                                              : sessions.front().folder_path;
  close_earlier_restores(db);
  // Has to succeed before `put_back`, which records its moves in it. If it fails, this throws
  // while every file is still in its place.
  LedgerRun ledger = or_throw(kUndoNotRecorded, {{"details", "Failed to create the restore session"}}, [&] {
    return LedgerRun::restore(db, scope.folder.value_or(folder), std::ssize(sessions),
                              scope.folder.has_value());
  });

  context.lines = read_history("Failed to read the ledger", read);
  for (const RestorableSession& session : sessions) close_earlier_undos(db, session.id);
  UndoResult undone = Undoing(db, context, steps_of(*context.lines, sessions), {}).put_back(ledger);
  GoneFiles(db, *context.lines).add_from(context);
  // Also holds runs of which only a leftover went home, so it can exceed `sessions_considered`:
  // with no standing run that is 0, while one settled run makes this 1.
  result.sessions_restored = context.settled_runs.size();
  result.files_restored = undone.files_restored + context.others.told.size();
  result.folders_restored = undone.folders_restored + context.others.folders;
  result.files_renamed = undone.files_renamed;
  result.files_skipped = undone.files_skipped;
  result.files_already_deleted = undone.files_already_deleted;
  result.files_failed = undone.files_failed;
  result.folders_staying = undone.folders_staying;
  result.folders_not_found = undone.folders_not_found;
  // The second part matters only when leftovers were all there was, as `awaited` is 0 otherwise.
  // If 3 were awaited and a stop came after 1, it was cancelled; if all 3 had gone home by then,
  // it was not.
  result.cancelled = undone.cancelled || (context.run.stopped() && context.others.told.size() < awaited);
  result.errors = std::move(undone.errors);
  add_folders_now(folders_now, context, sessions);
  std::erase_if(folders_now, [](const FolderNow& each) { return !fs::exists(each.now); });  // It went home.
  result.folders_now = std::move(folders_now);

  ledger.close(result.files_restored, result.folders_restored);
  result.undo_session_id = ledger.session_id();
  result.sessions_considered = sessions.size();
  result.duration_ms = millis_since(started);
  // Comes after the counts and `cancelled` are set, as the sentence is made from them.
  result.status_message = status_message(result);
  log_info("Restore everything: {}", result.status_message);
  return result;
}

// Goes the same way as the sweep, but with `check` in place of `put_back` and without a ledger
// entry. The caller gets back the `checked_at` it gave, to hand it to the restore.
RestorePreview preview_restore_everything_scan(Database& db, const RestoreScope& scope,
                                               UndoContext& context) {
  auto [sessions, folders_now, other_folder] = find_restorable(db, scope, context);
  context.lines = read_history("Failed to read what can be restored",
                               [&, &all = sessions] { return read_lines(db, all, context.found_folders); });
  RestorePreview preview;
  preview.other_folder = std::move(other_folder);
  preview.checked_at = scope.checked_at;
  const std::vector<int> steps = steps_of(*context.lines, sessions);
  Undoing(db, context, steps, {}).check();
  add_folders_now(folders_now, context, sessions);
  preview.folders_now = std::move(folders_now);
  // These three are set before `count`, which adds to them. The other way round they would wipe
  // out its numbers.
  preview.errors = context.others.told;
  preview.files_ready = context.others.told.size();
  preview.folders = context.others.folders;
  count(preview, context);
  GoneFiles(db, *context.lines).add_from(context);
  // The sets hold views of names that belong to the context, so its runs and lines must stay as
  // they are while the sets are in use.
  std::set<std::string_view> undone(context.settled_runs.begin(), context.settled_runs.end()), of_copies;
  for (const int number : steps) {
    const FileLines::Step& step = context.lines->at(number);
    const auto way = context.ways.find(step.item);
    // Only steps from the way's first one on are undone. If an item has steps 3, 7 and 9 and its
    // way begins with 7, the runs of 7 and 9 count and that of 3 doesn't through this item.
    const bool goes = way != context.ways.end() && number >= way->second.first &&
                      (way->second.leads_home() || way->second.end == WayBack::End::kDeleted);
    if (goes) undone.insert(step.session);  // Not if it was at home already.
    if (step.is_set_aside) of_copies.insert(step.session);
  }
  // The list has the newest run first. Turned round, the first one that passes gives
  // `oldest_change`, and each later one overwrites `newest_change` until the last remains.
  for (const RestorableSession& session : sessions | std::views::reverse) {
    if (!undone.contains(session.id)) continue;
    preview.duplicates_sessions += of_copies.contains(session.id);
    // The kind of a run is told by its prompt alone, so these words must match the recorded ones
    // exactly; for automations the beginning is enough.
    preview.upload_sessions += session.prompt == "Archived after upload to Clio";
    preview.automation_sessions += session.prompt && session.prompt->starts_with("Rule: ");
    if (!preview.oldest_change) preview.oldest_change = session.created_at;
    preview.newest_change = session.created_at;
  }
  // Includes settled runs that aren't in the list. They count here, but not in the kinds or the
  // two dates above.
  preview.sessions = undone.size();
  // Runs with duplicates or uploads stay in this number: of 5 runs with 2 automations it is 3,
  // even if one of these was an upload.
  preview.sort_sessions = preview.sessions - preview.automation_sessions;
  // Leaves out `only_marked`: 10 ready, 2 with a taken place, 3 deleted and 1 staying make 16,
  // however many are only marked.
  preview.files = preview.files_ready + preview.files_whose_spot_is_taken + preview.files_already_deleted +
                  preview.files_staying;
  return preview;
}

void check_without_search(Database& db, const RestoreScope& scope, UndoContext& context) {
  // Stays off in the context afterwards, so a caller who wants the full search needs to turn it on
  // again or use another context.
  context.looks_far = false;
  const auto sessions = find_restorable(db, scope, context).sessions;
  // Read without the extra pass of `read_lines`, so rows whose file is home already may still be
  // among the steps.
  context.lines = FileLines::read(db, context.found_folders);
  Undoing(db, context, steps_of(*context.lines, sessions), {}).check();
}

}  // namespace quorva
