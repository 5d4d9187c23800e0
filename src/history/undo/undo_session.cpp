/*
 * Undoes one recorded run from start to end. undo_session() reads the ledger through
 * read_steps_of(), which fills context.lines and context.run_folder for what follows, and refuses
 * with an Error while nothing has moved yet. Then it opens an entry of its own, lets Undoing put
 * things back and closes that entry with the counts. read_steps_of() may also change the ledger:
 * moves stand again when their files are back at their sorted places.
 */
#include "history/undo/undo_session.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>
#include <set>

#include "base/clock.h"
#include "base/counted.h"
#include "base/log.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/sort_sessions.h"
#include "history/ledger/failures.h"
#include "history/ledger/identity.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undoing.h"

namespace quorva {
namespace {

// What went home besides the run's own files counts as restored, too: 5 files restored and 2
// others make 7. The two brackets appear only for counts above 0.
std::string status_message(const UndoResult& result) {
  const std::string traced =
      result.files_traced ? fmt::format(" ({} traced through cascaded sorts)", result.files_traced) : "";
  const std::string deleted =
      result.files_already_deleted
          ? fmt::format(" ({} already deleted from _Duplicates)", result.files_already_deleted)
          : "";
  return fmt::format("{}: {} restored{}, {} skipped{}, {} failed, {} removed",
                     result.cancelled ? "Undo stopped" : "Undo complete",
                     counted(result.files_restored + result.others, "file", "files"), traced,
                     result.files_skipped, deleted, result.files_failed,
                     counted(result.directories_removed, "empty directory", "empty directories"));
}

}  // namespace

// A failing database is logged here and doesn't keep the new undo from going on.
void close_earlier_undos(Database& db, const std::string& session_id) {
  try {
    const int64_t closed = close_undo_children(db, session_id);
    if (closed > 0) log_info("Undo of {} finishes {} earlier run(s) that did not end", session_id, closed);
  } catch (const DatabaseError& error) {
    log_warn("Could not close earlier undo runs of {}: {}", session_id, error.what());
  }
}

UndoResult undo_session(Database& db, const std::string& session_id,
                        const std::vector<ConflictResolution>& resolutions, UndoContext& context) {
  const auto created =
      read_history("Session lookup failed", [&] { return get_session_created_at(db, session_id); });
  if (!created) throw Error(kNoSuchEntry);
  std::vector<int> steps = read_steps_of(db, session_id, context);
  if (steps.empty()) throw Error(kNothingRecorded);
  // This is more than a question: it also settles steps in the database.
  if (!has_standing_moves(db, *context.lines, steps)) throw Error(kAlreadyUndone);
  // Comes before LedgerRun::undo() makes the new entry, which could otherwise be closed along with
  // the old ones.
  close_earlier_undos(db, session_id);
  // No file may move without an entry, so a failure here ends the undo before put_back().
  LedgerRun ledger = or_throw(kUndoNotRecorded, {{"details", "Failed to create undo session"}},
                              [&] { return LedgerRun::undo(db, session_id); });
  const SteadyTime started = steady_now();
  log_info("Undo of {} started: {} operations, undo session {}", session_id, steps.size(),
           ledger.session_id());
  UndoResult result = Undoing(db, context, std::move(steps), resolutions).put_back(ledger);
  // put_back() has filled context.others by now, and status_message() below needs the number.
  result.others = context.others.told.size();
  result.undo_session_id = ledger.session_id();
  result.duration_ms = millis_since(started);
  result.status_message = status_message(result);
  log_info("{}", result.status_message);
  result.folder_now = folder_now(*context.lines, session_id);
  GoneFiles(db, *context.lines).add_from(context);
  ledger.close(result.files_restored + result.others, result.folders_restored + context.others.folders);
  return result;
}

UndoResult rollback_session_via_undo(Database& db, const std::string& session_id) {
  // No answers go along, so none lets a file replace another.
  UndoContext context = undo_search_roots({}, {});
  return undo_session(db, session_id, {}, context);
}

void refuse_undo_of_undo(Database& db, const std::string& session_id) {
  const auto type = get_session_type(db, session_id);
  if (type != "undo" && type != "revert") return;
  throw Error(kIsAnUndo);
}

std::vector<int> read_steps_of(Database& db, const std::string& session_id, UndoContext& context) {
  context.lines = read_history("Failed to read the ledger", [&] { return FileLines::read(db); });
  const FileLines& lines = *context.lines;
  context.run_folder = lines.folder_of(session_id);
  std::set<int> standing;
  for (const int own : lines.steps_of_session(session_id)) {
    const FileLines::Item item = lines.at(own).item;
    const auto is_at = [&](const std::optional<std::string>& place) {
      return place && is_there(*place, lines.at(own).is_folder);
    };
    // What matters here are steps marked undone whose item is neither where the ledger has it now
    // nor where it was last seen: a person may have moved it.
    if (!lines.at(own).undone || is_at(lines.now(item)) || is_at(lines.last_seen(item))) continue;
    const std::string* folder = lines.is_folder(item) ? lines.identity(item) : nullptr;
    const std::vector<int>& steps = lines.steps_of(item);
    const auto is_run = [&](int each, bool undone) {
      return lines.at(each).by == FileLines::By::kRun && lines.at(each).undone == undone;
    };
    // What has moved it on since can be undone, and then it comes home, too.
    const auto end =
        std::find_if(steps.rbegin(), steps.rend(), [&](int each) { return is_run(each, false); });
    // Tries the undone moves from the newest back to the last one that still stands. With steps 3
    // (standing), 5 and 8 (both undone), 8 is tried first, then 5, and 3 ends the search. A target
    // counts when what lies there matches the record and the ledger has no other item at that
    // place; a folder must have the same identity as well.
    const auto back = std::find_if(steps.rbegin(), end, [&](int each) {
      const std::string place = lines.target(each);
      const auto other = lines.item_at(place);
      return is_run(each, true) && (!other || other == item) && is_recorded(lines.at(each), place) &&
             (!folder || identity_of(place) == *folder);
    });
    if (back == end) continue;
    // What had led up to the move found stands again with it, or the chain of moves would have a
    // hole.
    for (const int each : lines.led_to(*back)) standing.insert(each);
  }
  if (standing.empty()) return lines.steps_of_session(session_id);
  log_info("{} move(s) stand again, because their files are back in their sorted places", standing.size());
  std::vector<std::string> ids;
  for (const int each : standing) ids.push_back(lines.at(each).id);
  // When this fails, the undo goes on with the steps as they were read before.
  try {
    let_file_operations_stand(db, ids);
    context.lines = FileLines::read(db);
  } catch (const DatabaseError& error) {
    log_warn("Failed to let them stand again: {}", error.what());
  }
  // Asked of context.lines, as `lines` refers to the reading that has been replaced.
  return context.lines->steps_of_session(session_id);
}

bool has_standing_moves(Database& db, const FileLines& lines, const std::vector<int>& steps) {
  std::vector<OperationKey> settled;
  for (const int step : steps) {
    if (lines.at(step).was_left_standing) settled.push_back(lines.at(step).key());
  }
  // Changes the database but not `lines`: the answer below rests on what was read before.
  if (!settled.empty()) settle_file_operations(db, settled);
  return !std::ranges::all_of(steps, [&](int step) { return lines.at(step).undone; });
}

}  // namespace quorva
