/*
 * Takes one file or folder back to an earlier place, either as a check that moves nothing or for
 * real. Both ways read the ledger after a search for moved folders, find the item and its visit to
 * that place, look for an obstacle and let plan_revert choose the target. The real one then makes
 * the folders again, moves the file, settles which recorded moves still stand and takes the
 * companions along, in this order. Refusals come before the ledger run begins, and trouble with
 * the database while settling is only logged, since the file has moved by then.
 */
#include "history/undo/file_revert.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <unordered_set>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "files/move/file_groups.h"
#include "files/move/move.h"
#include "files/move/running_operations.h"
#include "files/paths/drives.h"
#include "files/paths/sidecars.h"
#include "files/read/fingerprint.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/failures.h"
#include "history/ledger/file_lines.h"
#include "history/ledger/identity.h"
#include "history/ledger/ledger_run.h"
#include "history/ledger/linked_folder.h"
#include "history/undo/moved_file_trace.h"
#include "history/way_back/after_undo.h"
#include "history/way_back/folder_rights.h"
#include "os/file_facts.h"
#include "os/system_error.h"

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
    json::phrase_field("warningPhrases", &FileRevertPreflight::warnings),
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

// Why its folder can't be reached.
std::optional<Sentence> reason_to_stay(Database& db, const FileLines& lines, const fs::path& from,
                                       const fs::path& to) {
  const fs::path folder = to.parent_path();
  // When the file's own folder counts as away too, the drive is no reason to stay.
  if (is_drive_away(db, folder) && !is_drive_away(db, from.parent_path()))
    return Sentence(kDriveAway, {{"folder", folder.native()}});
  // A wrong link on the way is reported like a folder that can't be made, with "not a directory"
  // as the cause.
  if (const auto link = wrong_link_around(to, lines)) {
    const Sentence cause = sentence_of(std::make_error_code(std::errc::not_a_directory));
    return Sentence(kFolderNotMadeAgain, {{"folder", link->native()}, {"cause", cause}});
  }
  return std::nullopt;
}

Sentence describe(const FileChange& change) {
  if (change.content_changed) return kHasOtherContents;
  // Without changed contents there must be a recorded size: check_file_unchanged gives such a
  // change only after comparing one. A negative record is shown as 0.
  return {kHasOtherSize,
          {{"before", std::max<int64_t>(*change.recorded_size, 0)}, {"now", change.current_size}}};
}

Sentence reason_of_failure(const LedgerMove& move, const LedgerMoveResult& result) {
  if (result.step == LedgerMoveResult::Step::kRecord) return {kNotRecorded, {{"cause", result.reason}}};
  if (result.step == LedgerMoveResult::Step::kMakeFolder) {
    return {kFolderNotMadeAgain, {{"folder", move.to.parent_path().native()}, {"cause", result.reason}}};
  }
  return reason_of_failed_move(move, result);
}

// Those around the file get the rights that they had.
void make_folders_again(const FileLines& lines, const FileLines::Visit& visit, LedgerRun& ledger) {
  const AfterUndo after(lines, {});
  // An outer path is the beginning of each inner one, so the map's order puts /a before /a/b,
  // whatever order the ledger gives.
  std::map<std::string, FileLines::Item> around;  // Outer ones first.
  for (const FileLines::Item folder : lines.folders_above(visit.folder))
    around.emplace(lines.path(folder), folder);
  for (const auto& [path, folder] : around)  // Those that the person has removed.
    ledger.make_folder_again(path, {}, lines.last_identity(folder), lines.own_rights(folder));
  for (const auto& [path, folder] : around) {
    const auto rights = after.rights_ever(folder);
    // Without any recorded rights this second pass leaves the folder as it is.
    if (!rights) continue;
    ledger.make_folder_again(path, rights, lines.last_identity(folder));
    // When the ledger now knows another folder at this path, this line leaves that one's rights
    // alone.
    if (lines.folder_known_at(path) == folder) give_rights(path, *rights);  // A run had made it anew.
  }
}

// Exactly those moves stand that had led to where it is now.
void settle(Database& db, const FileLines& lines, FileLines::Item item, const std::vector<int>& led,
            LedgerRun& ledger) {
  std::vector<std::string> standing;
  std::vector<OperationKey> settled;
  std::vector<int> taken_back;
  // Say runs moved the file from A to B, then to C, then to D, and it is back in B, so `led` holds
  // only the first move. The other two are settled as undone. Had the first been marked undone
  // before, it stands again.
  for (const int each : lines.steps_of(item)) {
    const FileLines::Step& step = lines.at(each);
    // Steps that aren't by a run carry no mark to change here.
    if (step.by != FileLines::By::kRun) continue;
    const bool stands = std::ranges::count(led, each) > 0;
    if (stands && step.undone) standing.push_back(step.id);
    if (!stands && !step.undone) settled.push_back(step.key());
    // Includes moves that were undone before, so the folders they left are looked at again as
    // well.
    if (!stands) taken_back.push_back(each);
  }
  settle_file_operations(db, settled);
  let_file_operations_stand(db, standing);
  std::vector<fs::path> left = lines.left_folders(taken_back);
  std::erase_if(left, [&](const fs::path& folder) {  // The person may have made another one there.
    // A folder stays a candidate when the ledger has no identity for it. It is dropped from the
    // list, and so kept on the disk, when its identity now is another one or can't be read.
    const auto known = lines.folder_known_at(folder);
    const std::string* own = known ? lines.last_identity(*known) : nullptr;
    return own && identity_of(folder) != *own;
  });
  remove_empty_parent_dirs(left, [&](const std::string& identity) { ledger.note_gone(identity); });
}

// A person may have put it where the ledger has another one.
std::optional<FileLines::Item> find_item(const FileLines& lines, const std::string& file) {
  // The identity goes before the path. If the ledger has item 7 at this path but the file there
  // bears the identity of item 9, the answer is 9. The path decides only when the ledger doesn't
  // know the identity.
  const auto own = lines.file_with(identity_of(file).value_or(""));
  return own ? own : lines.item_at(file);
}

std::optional<FileLines::Visit> find_visit(const FileLines& lines, const std::string& file,
                                           const std::string& place) {
  const auto item = find_item(lines, file);
  return item ? lines.visit(*item, place) : std::nullopt;
}

// The ledger, after a look for the folder to which the file shall go back: a person may have dragged it
// elsewhere.
FileLines read_lines(Database& db, const std::string& file, const std::string& place,
                     const WatchedFolders& spaces, const Run& run, bool is_check) {
  UndoContext context = undo_search_roots(run, spaces);
  context.lines = FileLines::read(db);
  std::unordered_set<std::string> of_runs;
  bool has_found_any = false;
  // A first reading has to come before the search, as the steps of the item tell where to look and
  // which folders matter.
  if (const auto item = find_item(*context.lines, file)) {
    const std::vector<int>& steps = context.lines->steps_of(*item);
    add_search_roots(context, steps);
    of_runs = folders_of_runs(*context.lines, steps);
    has_found_any = find_replaced_files(context, steps);
  }
  const auto visit = find_visit(*context.lines, file, place);
  // Limits the search to folders around the file, around the place it goes to, or used by the runs
  // that moved it.
  const auto is_around = [&](const std::string& folder) {  // It may leave one, too.
    return is_within(file, folder) || (visit && is_within(visit->place, folder)) || of_runs.contains(folder);
  };
  // With |= the search for folders runs even when replaced files have been found already.
  has_found_any |= find_lost_folders(db, context, is_around);
  // Nothing new turned up, so the first reading still holds and is handed over.
  if (!has_found_any) return std::move(*context.lines);
  // Only a real revert keeps the found identities in the ledger. A check uses them just for the
  // reading below.
  if (!is_check) keep_identities(db, context.found_folders);
  // Items of the first reading aren't carried over: callers look theirs up in what this returns.
  return FileLines::read(db, context.found_folders);
}

// Nothing when the file shall stay. Its companions go to the same name.
std::optional<LedgerMove> plan_revert(const fs::path& from, const fs::path& to,
                                      const std::vector<fs::path>& companions,
                                      std::optional<UndoAction> resolution) {
  // With kFail, something that appears at the target after the looks below makes the move fail
  // instead of being replaced.
  LedgerMove move{.from = from, .to = to, .if_taken = LedgerMove::IfTaken::kFail, .name = from.filename()};
  const auto have_room = [&](const fs::path& place) {
    return std::ranges::none_of(companions, [&](const fs::path& companion) {
      // Each companion needs a free place too, under the name that goes with the file's new one.
      // One that would stay where it is takes no room from anybody.
      const fs::path beside = place_beside(companion, from, place);
      return beside != companion && file_facts(beside);
    });
  };
  const auto is_free = [&](const fs::path& place) { return !file_facts(place) && have_room(place); };
  // If both paths mean the same file, what lies at `to` is the file itself and doesn't count as
  // taken.
  if (is_free(to) || same_file_path(from, to)) return move;
  // The resolution matters only from here on: a free target is used even with kSkip.
  if (resolution == UndoAction::kSkip) return std::nullopt;
  const auto occupant = file_facts(to);
  const auto facts = file_facts(from);
  const bool are_files =
      facts && facts->kind != FileKind::kFolder && occupant && occupant->kind != FileKind::kFolder;
  // Nobody has agreed to lose another photo's edits, nor may this one get them.
  if (resolution == UndoAction::kOverwrite && are_files && have_room(to) && FileGroups().stands_alone(to)) {
    move.if_taken = LedgerMove::IfTaken::kReplace;
  } else {
    // Tries number 1, then 2 and so on, until the file and all its companions find room under the
    // same new name.
    for (int number = 1; number == 1 || !is_free(move.to); ++number) move.to = restored_name(to, number);
  }
  return move;
}

// The file went from `from` to `now`; before that it belonged at `home`.
void take_companions(Database& db, const FileLines& lines, const std::vector<fs::path>& companions,
                     const fs::path& from, const fs::path& home, const fs::path& now, LedgerRun& ledger) {
  for (const fs::path& companion : companions) {
    // The visit is looked up beside `home`, where the companion once lay, but the move goes beside
    // `now`. If a.jpg belonged in /b and came to lie there under a new name, the ledger is asked
    // for the companion's old name in /b, while the companion itself takes the new one.
    const auto item = find_item(lines, companion);
    const auto visit = item ? lines.visit(*item, place_beside(companion, from, home)) : std::nullopt;
    // A companion that the ledger doesn't know there goes along all the same. Only its folders and
    // earlier moves are left alone.
    if (visit) make_folders_again(lines, *visit, ledger);
    const LedgerMoveResult moved = ledger.move({.from = companion,
                                                .to = place_beside(companion, from, now),
                                                .if_taken = LedgerMove::IfTaken::kFail,
                                                .name = companion.filename()});
    // Just a warning, as the file itself has already moved and the other companions may still
    // follow.
    if (moved.state == LedgerMoveResult::State::kFailed)
      log_warn("{} stays without its file: {}", companion.native(), moved.reason.text);
    if (moved.state == LedgerMoveResult::State::kMoved && visit) settle(db, lines, *item, visit->led, ledger);
  }
}

}  // namespace

std::optional<FileChange> check_file_unchanged(Database& db, const std::string& path) {
  try {
    const std::optional<LastMoveInto> last = operations_into_path(db, path);
    return last ? check_file_unchanged(*last, path) : std::nullopt;
  } catch (const DatabaseError&) {
    // A ledger that can't be read counts as "can't be told", which callers treat like an unchanged
    // file.
    return std::nullopt;
  }
}

std::optional<FileChange> check_file_unchanged(const LastMoveInto& move, const std::string& path) {
  // Looks at what a link leads to. A missing file or a folder has nothing to compare.
  const auto facts = file_facts_behind_links(path);
  if (!facts || facts->kind == FileKind::kFolder) return std::nullopt;
  // The size comes first, as it spares reading the file. With 100 recorded and 120 now, the answer
  // has `content_changed` false, `current_size` 120 and `recorded_size` 100.
  if (move.file_size && *move.file_size != static_cast<int64_t>(facts->size)) {
    return FileChange{.content_changed = false, .current_size = facts->size, .recorded_size = move.file_size};
  }
  // Reached with equal sizes or without a recorded one. Without a recorded hash, or when the file
  // can't be read, nothing is reported.
  const auto fingerprint = move.file_hash ? file_content_fingerprint(path) : std::nullopt;
  if (!fingerprint || fingerprint->hash == move.file_hash) return std::nullopt;
  return FileChange{.content_changed = true, .current_size = facts->size, .recorded_size = move.file_size};
}

FileRevertPreflight preflight_file_revert(Database& db, const std::string& current_path,
                                          const std::string& target_path, bool require_unchanged,
                                          const WatchedFolders& spaces) {
  FileRevertPreflight result;
  result.file_exists = file_facts(current_path).has_value();
  if (result.file_exists && require_unchanged) result.change_detail = check_file_unchanged(db, current_path);
  if (result.change_detail) result.warnings.push_back(describe(*result.change_detail));
  const FileLines lines = read_lines(db, current_path, target_path, spaces, {}, true);
  const auto visit = find_visit(lines, current_path, target_path);
  // Where the old folder lies today, which may differ from the target asked for. Everything below
  // checks this place. Without a visit the target itself is used, so that the other warnings still
  // make sense.
  const std::string place = visit ? visit->place : target_path;
  const bool is_there = result.file_exists && place == current_path;
  if (place != target_path) result.warnings.push_back({kFolderLiesElsewhere, {{"place", place}}});
  if (is_there) result.warnings.push_back(kLiesThereAlready);
  if (result.file_exists && !visit) {
    result.warnings.push_back({kHasNotLainThere, {{"file", current_path}, {"place", target_path}}});
  }
  const auto obstacle = reason_to_stay(db, lines, current_path, place);
  if (obstacle) result.warnings.push_back(*obstacle);
  // A file that lies there already would be found as its own obstacle.
  if (const auto occupant = is_there ? std::nullopt : file_facts(place))
    result.conflict_detail = conflict_with(place, *occupant, false);
  const fs::path folder = fs::path(place).parent_path();
  // A link to a folder counts as one. Without a visit the revert is refused, so no folder would be
  // made.
  if (visit && !folder.empty() && !file_facts_behind_links(folder)) {
    result.warnings.push_back({kMakesFolder, {{"folder", folder.native()}}});
  }
  if (!result.file_exists) result.warnings.push_back(kNotAtCurrentPath);
  result.file_changed = result.change_detail.has_value();
  // Planned without a resolution, so a taken place shows as another name in `move->to`.
  const auto move = plan_revert(current_path, place, FileGroups().companions_of(current_path), {});
  result.destination_conflict = move && move->to != place;  // Also when only its companions have no room.
  // A taken target doesn't stand in the way, since the revert then follows the resolution or takes
  // another name.
  result.can_proceed = result.file_exists && !result.file_changed && visit && !obstacle && !is_there;
  return result;
}

FileRevertResult execute_file_revert(Database& db, const std::string& current_path,
                                     const std::string& target_path,
                                     const std::optional<UndoAction>& resolution, bool require_unchanged,
                                     const WatchedFolders& spaces, const Run& run) {
  const auto place = begin_undo_run(db, UndoKind::kFileRevert, "", std::nullopt);
  if (!file_facts(current_path)) throw Error(kNotAtCurrentPath);
  // Checked again here, as the file may have changed since a preflight.
  if (const auto change = require_unchanged ? check_file_unchanged(db, current_path) : std::nullopt) {
    log_warn("Refusing to revert {}: {}", current_path, describe(*change).text);
    throw Error(describe(*change));
  }
  const FileLines lines = read_lines(db, current_path, target_path, spaces, run, false);
  // The item is kept apart from its visit because settle needs it after the move.
  const auto item = find_item(lines, current_path);
  const auto visit = item ? lines.visit(*item, target_path) : std::nullopt;
  if (!visit) throw Error(kHasNotLainThere, {{"file", current_path}, {"place", target_path}});
  if (visit->place == current_path) throw Error(kLiesThereAlready);
  if (const auto reason = reason_to_stay(db, lines, current_path, visit->place)) throw Error(*reason);
  // A file that belongs to a photo doesn't go back alone. The error names the photo, which takes
  // its companions along.
  const auto photo =
      is_part(FileLines::name_in(current_path)) ? FileGroups().owner_of(current_path) : std::nullopt;
  if (photo) throw Error(kBelongsTo, {{"file", photo->filename().native()}});
  // Gathered before the move, while the file still lies beside them.
  const std::vector<fs::path> companions = FileGroups().companions_of(current_path);
  const auto move = plan_revert(current_path, visit->place, companions, resolution);
  // A skip is neither a success nor an error, and it returns before any folder is made.
  if (!move) return {.error = {}, .restored_to = {}, .skipped = true, .success = false};

  try {
    LedgerRun ledger = LedgerRun::revert(db, current_path);
    // Before the move, which needs its target folder.
    make_folders_again(lines, *visit, ledger);
    const LedgerMoveResult result = ledger.move(*move, run);
    // Tested before the general failure, so a move that fails once the run has been stopped is
    // reported as Stopped and not as an error.
    if (result.state == LedgerMoveResult::State::kFailed && run.stopped()) throw Stopped();
    if (result.state == LedgerMoveResult::State::kFailed) throw Error(reason_of_failure(*move, result));
    try {
      settle(db, lines, *item, visit->led, ledger);
      // `visit->place` is where the file belonged and `result.place` where it came to lie. They
      // differ when it got another name.
      take_companions(db, lines, companions, current_path, visit->place, result.place, ledger);
    } catch (const DatabaseError& error) {  // The file has moved. The next undo sees that by itself.
      log_warn("Earlier moves of {} can't be marked yet: {}", current_path, error.what());
    }
    ledger.close();
    log_info("File reverted: {} -> {}", current_path, result.place.native());
    return {.error = {}, .restored_to = result.place, .skipped = false, .success = true};
  } catch (const DatabaseError& error) {
    // Callers get a database failure as an Error with a sentence for the person, like the refusals
    // above.
    throw Error(kNotRecorded, {{"cause", error.sentence()}});
  }
}

}  // namespace quorva
