/*
 * Carries out what a page chose for the groups of a finished scan: it checks the choice, plans the
 * moves, waits for its turn and moves the copies through the history ledger. Selections lead to
 * groups, groups give copies, and plan_jointly turns the wanted moves of these copies into the
 * final list, together with files that go along. `moves` and `moving` run side by side, and
 * `moving` points into `copies`, which must not grow once those pointers are taken. A bad
 * selection, a refused folder or a blocked "_Duplicates" throws before the turn is taken and the
 * history opened.
 */
#include "duplicates/move.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/turns.h"
#include "duplicates/progress.h"
#include "duplicates/scan.h"
#include "files/move/file_groups.h"
#include "files/move/move.h"
#include "files/paths/skip_rules.h"
#include "history/ledger/ledger_run.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Selections = std::map<uint64_t, const DuplicateSelection*>;  // By their groups.

// Throws for an unknown group, an index past the end of its files, or a group that is selected
// twice, so later code can index without asking again. The map points into `selections`, which
// must outlive it.
Selections check_selections(const std::vector<DuplicateGroup>& groups,
                            const std::vector<DuplicateSelection>& selections) {
  Selections checked;
  for (const DuplicateSelection& selection : selections) {
    const bool is_known = selection.group_id < groups.size();
    // An unknown group counts as one without files, so its keeper index fails the same test as an
    // index out of range.
    const size_t files = is_known ? groups[selection.group_id].files.size() : 0;
    const auto is_file = [&](uint64_t index) { return index < files; };
    const auto& skipped = selection.skip_indexes;
    if (!is_file(selection.keeper_index) || (skipped && !std::ranges::all_of(*skipped, is_file)) ||
        !checked.emplace(selection.group_id, &selection).second) {
      throw Error(kBadSelection);
    }
  }
  return checked;
}

// In a group of four files with keeper 1 and skip_indexes {3}, files 0 and 2 are chosen. Without
// skip_indexes it would be 0, 2 and 3.
bool is_chosen(const DuplicateSelection& selection, uint64_t index) {
  return index != selection.keeper_index &&
         !(selection.skip_indexes && std::ranges::count(*selection.skip_indexes, index) > 0);
}

// Both files can change here, because is_still_a_copy renews their facts. Copies of one group
// share the keeper, so what was learned about it for one copy serves the next.
struct Copy {
  ScannedFile file;
  fs::path target;
  std::shared_ptr<ScannedFile> keeper;  // The equal file that stays.
};

std::vector<Copy> chosen_copies(const std::vector<DuplicateGroup>& groups, const Selections& selections,
                                const fs::path& duplicates_folder) {
  std::vector<Copy> copies;
  for (const auto& [id, selection] : selections) {
    const DuplicateGroup& group = groups[id];
    const auto keeper = std::make_shared<ScannedFile>(group.scanned[selection->keeper_index]);
    for (size_t i = 0; i < group.files.size(); ++i) {
      if (!is_chosen(*selection, i)) continue;
      // The path within the searched folder is kept: "a/b.txt" goes to "_Duplicates/a/b.txt", so
      // files of the same name from different folders don't meet.
      copies.push_back({group.scanned[i], duplicates_folder / group.files[i].rel_path, keeper});
    }
  }
  return copies;
}

// Asked right before the copy moves.
bool is_still_a_copy(Copy& copy, const Run& run) {
  // A keeper that is gone or holds something else now keeps its copies where they are, since one
  // of them may be the last good one.
  return is_unchanged(*copy.keeper, run) && is_unchanged(copy.file, run) &&
         // A linked folder may have made one file of them.
         !same_file_path(copy.keeper->path, copy.file.path);
}

// One move at a time: nothing holds the keeper after the look at it, and another move may have chosen that
// one as its copy. Answers nothing when the run is stopped.
std::shared_ptr<void> wait_for_other_moves(const Run& run) {
  static Turns& turns = *new Turns;  // Never destroyed: runs may end until the process is gone.
  try {
    return turns.take("duplicates", run);
  } catch (const Stopped&) {
    // The empty answer lets the caller reach its normal end, where the stopped run shows as
    // `cancelled` in the result.
    return {};
  }
}

LedgerRun open_history(Database& db, const fs::path& folder, const std::optional<std::string>& prompt) {
  try {
    return LedgerRun(
        db, {.id = random_uuid(), .folder = folder, .prompt = prompt, .operation = "duplicate_move"});
  } catch (const Error& error) {
    log_warn("Duplicates stay, because History cannot be written: {}", error.what());
    throw Error(kNoHistory);
  }
}

// A refusal by may_move counts as changed, not as failed. When "_Duplicates" itself is missing
// after a failed attempt to make a folder, the whole move ends with an error instead of one entry
// per copy.
void count(DuplicateMoveResult& result, const ScannedFile& copy, const LedgerMoveResult& moved) {
  if (moved.state == LedgerMoveResult::State::kMoved) {
    ++result.moved;
    result.bytes_moved += copy.facts.size;
  } else if (moved.state == LedgerMoveResult::State::kNotAllowed) {
    ++result.skipped_changed;
  } else if (moved.step == LedgerMoveResult::Step::kMakeFolder && !file_facts(result.duplicates_folder)) {
    throw Error(kNoDuplicatesFolder);
  } else {
    ++result.failed;
    result.errors.push_back({copy.path, moved.reason});
  }
}

}  // namespace

DuplicateMoveResult move_duplicates(Database& db, const DuplicateScanResult& scan,
                                    const std::vector<DuplicateSelection>& selections,
                                    const std::optional<std::string>& prompt, const Run& run) {
  const SteadyTime start = steady_now();
  const Selections checked = check_selections(scan.groups, selections);
  const fs::path folder = scan.root_path;
  check_scan_root(folder, kDuplicatesRefusals);
  const fs::path duplicates_folder = folder / "_Duplicates";
  // Nothing at that place is fine, but a file or a link there would stand in the way of the
  // folder.
  const auto in_its_place = file_facts(duplicates_folder);
  if (in_its_place && in_its_place->kind != FileKind::kFolder) throw Error(kNoDuplicatesFolder);

  std::vector<Copy> copies = chosen_copies(scan.groups, checked, duplicates_folder);
  std::vector<WantedMove> wanted;
  // Keeps the order of `copies`, so that an index in the plan (`move.wanted`) is also an index in
  // `copies`.
  for (const Copy& copy : copies) wanted.push_back({copy.file.path, copy.target});
  std::vector<LedgerMove> moves;
  std::vector<const Copy*> moving;  // None for what only goes along with its file.
  uint64_t bytes = 0;
  for (const JointMove& move : plan_jointly(wanted, {.may_be_apart = false})) {
    if (!move.stays_with.empty()) continue;
    Copy* copy = move.wanted ? &copies[*move.wanted] : nullptr;
    moves.push_back(
        {.from = move.from, .to = move.to, .may_move = move.may_move(), .goes_along = !move.with.empty()});
    // A move that goes with no other must come from a wanted one, as `copy` is used here without a
    // test. The lambda runs during move_all and needs `copies` and `run` to be there still.
    if (move.with.empty()) moves.back().may_move = [copy, &run] { return is_still_a_copy(*copy, run); };
    moving.push_back(copy);
    if (copy) bytes += copy->file.facts.size;
  }

  DuplicateMoveResult result;
  result.duplicates_folder = duplicates_folder;
  // Held until the return, so the last look at each keeper and the move after it fall within one
  // turn.
  const auto turn = wait_for_other_moves(run);
  LedgerRun history = open_history(db, folder, prompt);
  history.keep_rights_of_folders(moves);
  DuplicatesMeter meter(run, DuplicatesPhase::kMoving, moves.size(), bytes);
  history.move_all(moves, run, [&](size_t i, const LedgerMoveResult& moved) {
    // What a stop left unmoved is neither a failure nor a change, so it stays out of the counts.
    if (moved.state != LedgerMoveResult::State::kMoved && run.stopped()) return;
    if (moving[i]) count(result, moving[i]->file, moved);
    meter.add(1, moving[i] ? moving[i]->file.facts.size : 0);
  });
  const LedgerRun::Summary summary = history.close();
  meter.end_phase();

  if (summary.has_entry) result.session_id = summary.session_id;
  result.cancelled = run.stopped();
  result.duration_ms = millis_since(start);
  return result;
}

}  // namespace quorva
