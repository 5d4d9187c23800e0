/*
 * Moves real files in a test folder to check that duplicates go to _Duplicates, that one good copy
 * of each group stays, and that an undo brings back the rest. A test puts files, scans, turns the
 * groups into selections and passes both to move_duplicates; then it compares the tree and the
 * counts. The scan has to come before the move, and some tests change the disk between the two.
 * The last three repeat a move with trouble at step 1, 2, 3 and so on, until a round goes through
 * untouched.
 */
#include "duplicates/move.h"

#include <gmock/gmock.h>

#include <set>
#include <thread>

#include "db/ledger/session_history.h"
#include "duplicates/scan.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

class DuplicateMove : public UndoTestBase {
 protected:
  DuplicateScanResult scan() { return scan_duplicate_files(folder, 10, {}); }

  // As the search proposes it.
  static std::vector<DuplicateSelection> all_of(const DuplicateScanResult& scan) {
    std::vector<DuplicateSelection> selections;
    for (const DuplicateGroup& group : scan.groups) selections.push_back({group.id, group.keeper_index, {}});
    return selections;
  }
  DuplicateMoveResult move(const DuplicateScanResult& scan, const quorva::Run& run = {}) {
    return move_duplicates(*db, scan, all_of(scan), "Find duplicates", run);
  }
  static uint64_t count_files(const fs::path& folder) {
    // The iterator would throw for a folder that is not there, as when nothing has been moved yet.
    if (!fs::exists(folder)) return 0;
    return std::ranges::count_if(fs::recursive_directory_iterator(folder),
                                 [](const fs::directory_entry& entry) { return entry.is_regular_file(); });
  }
  // Returns the text of the error that refuses the move, or an empty string if it goes through.
  std::string refusal(const DuplicateScanResult& scan, const std::vector<DuplicateSelection>& selections) {
    try {
      move_duplicates(*db, scan, selections, {}, {});
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  }
};

TEST_F(DuplicateMove, CopiesKeepTheirFoldersAndComeBack) {
  for (const char* file : {"a", "x/a", "x/y/a"}) put(file, "aaa");
  for (const char* file : {"b", "x/b"}) put(file, "b");
  put("_Duplicates/x/a", "older");
  fs::permissions(folder / "x/y", fs::perms::owner_all);  // What is private stays so.
  const std::vector<std::string> before = tree();

  const DuplicateMoveResult moved = move(scan());
  // The older x/a in _Duplicates keeps its name, so the new one becomes a (1). The 7 bytes below
  // are 3 + 3 + 1, from x/a, x/y/a and x/b.
  EXPECT_THAT(tree(), ElementsAre("_Duplicates/x/a (1): aaa", "_Duplicates/x/a: older", "_Duplicates/x/b: b",
                                  "_Duplicates/x/y/a: aaa", "a: aaa", "b: b", "x/y/"));
  EXPECT_EQ(fs::status(folder / "_Duplicates/x/y").permissions(), fs::perms::owner_all);
  EXPECT_EQ(moved.moved, 3);
  EXPECT_EQ(moved.bytes_moved, 7);
  EXPECT_EQ(moved.duplicates_folder, folder / "_Duplicates");
  const HistoryEntry entry = list_sort_history(db, {}).at(0);
  EXPECT_EQ(entry.session.id, moved.session_id);
  EXPECT_EQ(entry.session.prompt, "Find duplicates");
  EXPECT_EQ(entry.duplicates_set_aside, 3);

  EXPECT_EQ(undo(*moved.session_id).files_restored, 3);
  EXPECT_EQ(tree(), before);
}

TEST_F(DuplicateMove, MovesWhatThePersonChose) {
  for (const char* file : {"a", "b", "c", "d"}) put(file, "a");
  const DuplicateScanResult found = scan();
  // Of a, b, c and d, index 2 keeps c and index 0 leaves a where it is, so b and d move.
  move_duplicates(*db, found, {{.group_id = 0, .keeper_index = 2, .skip_indexes = {{0}}}}, {}, {});
  EXPECT_THAT(tree(), ElementsAre("_Duplicates/b: a", "_Duplicates/d: a", "a: a", "c: a"));
}

TEST_F(DuplicateMove, TheChosenFolderMayBeALinkToAnotherDisk) {
  for (const char* file : {"a", "x/a"}) put(file, "a");
  const std::vector<std::string> before = tree();
  const fs::path documents = sandbox_ / "Documents";
  fs::create_directory_symlink(folder, documents);

  const DuplicateScanResult found = scan_duplicate_files(documents, 10, {});
  const DuplicateMoveResult moved = move(found);
  // The result names the folder by the path that was chosen, not by the link's target.
  EXPECT_EQ(moved.duplicates_folder, documents / "_Duplicates");
  EXPECT_THAT(tree(), ElementsAre("_Duplicates/x/a: a", "a: a", "x/"));
  undo(moved.session_id.value());
  EXPECT_EQ(tree(), before);
}

TEST_F(DuplicateMove, OneGoodCopyStaysWhateverHappenedSince) {
  const fs::path keeper = folder / "1/a";
  const fs::path copy = folder / "2/a";
  // Old and new content are both 3 bytes and the time is put back, so only the content can tell
  // that a file has changed.
  const auto rewrite = [](const fs::path& file, std::string_view content) {
    const auto time = fs::last_write_time(file);
    std::ofstream(file) << content;
    fs::last_write_time(file, time);  // As tools do that copy files with their times.
  };
  // The numbers are moved, changed and failed. A touched keeper with the same content still counts
  // as good. If the keeper leads to the copy itself, the two read the same, but moving the copy
  // would leave no file behind.
  const struct {
    const char* what;
    std::function<void()> happens;
    uint64_t moved = 0;
    uint64_t changed = 0;
    uint64_t failed = 0;
  } cases[] = {
      {"nothing", [] {}, 1},
      {"the keeper was touched", [&] { fs::last_write_time(keeper, fs::file_time_type::clock::now()); }, 1},
      {"the keeper has changed", [&] { rewrite(keeper, "new"); }, 0, 1},
      {"the keeper is gone", [&] { fs::remove(keeper); }, 0, 1},
      {"the keeper is a link to the copy", [&] { fs::remove(keeper), fs::create_symlink(copy, keeper); }, 0,
       1},
      {"the keeper's folder is a link to the copy's",
       [&] { fs::remove_all(folder / "1"), fs::create_directory_symlink("2", folder / "1"); }, 0, 1},
      {"the copy has changed", [&] { rewrite(copy, "new"); }, 0, 1},
      {"the copy is gone", [&] { fs::remove(copy); }, 0, 0, 1},
  };
  for (const auto& [what, happens, moved, changed, failed] : cases) {
    SCOPED_TRACE(what);
    fs::remove_all(folder);
    put("1/a", "old");
    put("2/a", "old");
    const DuplicateScanResult found = scan();
    happens();
    // Taken after the event, which may change the tree itself.
    const std::vector<std::string> before = tree();

    const DuplicateMoveResult result = move(found);
    EXPECT_EQ(result.moved, moved);
    EXPECT_EQ(result.skipped_changed, changed);
    EXPECT_EQ(result.failed, failed);
    EXPECT_EQ(result.errors.size(), failed);
    for (const DuplicateMoveError& error : result.errors) EXPECT_EQ(error.message.code, "system.not_found");
    EXPECT_EQ(result.session_id.has_value(), moved > 0);
    if (moved == 0) EXPECT_EQ(tree(), before);
  }
}

TEST_F(DuplicateMove, TwoMovesAtOnceLeaveOneOfEachPair) {
  constexpr int kPairs = 500;
  for (int i = 0; i < kPairs; ++i) {
    // Each pair has content of its own, so the scan gives 500 groups of two.
    for (const char* side : {"1/", "2/"}) put(side + std::to_string(i), std::to_string(i));
  }
  const DuplicateScanResult found = scan();
  ASSERT_EQ(found.groups.size(), kPairs);
  // One keeps what the other sets aside.
  DuplicateMoveResult results[2];
  const auto move_other_than = [&](uint64_t keeper) {
    std::vector<DuplicateSelection> selections;
    for (const DuplicateGroup& group : found.groups) selections.push_back({group.id, keeper, {}});
    // The keeper's index, 0 or 1, is also the slot of the result, so the threads write to
    // different ones.
    results[keeper] = move_duplicates(*db, found, selections, {}, {});
  };
  std::thread one(move_other_than, 0), other(move_other_than, 1);
  one.join(), other.join();

  EXPECT_EQ(count_files(folder / "1") + count_files(folder / "2"), kPairs);
  EXPECT_EQ(results[0].moved + results[1].moved, kPairs);
  // In a pair, whichever thread comes second finds its keeper gone and counts the copy as changed.
  EXPECT_EQ(results[0].skipped_changed + results[1].skipped_changed, kPairs);
}

TEST_F(DuplicateMove, ABadChoiceMovesNothing) {
  for (const char* file : {"a", "b"}) put(file, "a");
  for (const char* file : {"c", "d"}) put(file, "cc");
  const DuplicateScanResult found = scan();
  // Each list starts with a good choice for group 1, to show that nothing moves before the whole
  // list is checked. Then come an unknown group, a keeper and a skip index past the two files, and
  // group 1 a second time.
  const std::vector<DuplicateSelection> bad[] = {
      {{1, 0, {}}, {2, 0, {}}},
      {{1, 0, {}}, {0, 2, {}}},
      {{1, 0, {}}, {0, 0, {{1, 2}}}},
      {{1, 0, {}}, {1, 1, {}}},
  };
  for (const auto& selections : bad) EXPECT_EQ(refusal(found, selections), "duplicates_error:bad_selection");

  // A file of that name stands where the folder has to go.
  put("_Duplicates", "a file");
  EXPECT_EQ(refusal(found, all_of(found)), "duplicates_error:cannot_create_folder");
  EXPECT_THAT(tree(), ElementsAre("_Duplicates: a file", "a: a", "b: a", "c: cc", "d: cc"));
}

TEST_F(DuplicateMove, AFailureAtAnyMomentIsToldAndLosesNothing) {
  std::set<std::string> refusals;
  // Trouble comes one step later in each round, until a round ends without any.
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a", "b", "c"}) put(file, "a");
    const DuplicateScanResult found = scan();
    std::optional<DuplicateMoveResult> result;
    bool came = false;
    {
      DiskTrouble full({}, step, ENOSPC);
      try {
        result = move(found);
      } catch (const Error& error) {
        refusals.insert(error.what());
      }
      came = full.came();
    }
    const uint64_t moved = result ? result->moved : 0;
    EXPECT_EQ(count_files(folder / "_Duplicates"), moved);
    EXPECT_EQ(count_files(folder), 3);
    // Two of the three files are copies, and each that did not move is counted as failed.
    if (result) EXPECT_EQ(result->failed, 2 - moved);
    if (!came) break;
  }
  EXPECT_THAT(refusals, ElementsAre("duplicates_error:cannot_create_folder", "duplicates_error:ledger"));
}

TEST_F(DuplicateMove, AStopLeavesWhatHasMovedForTheUndo) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a", "b", "c"}) put(file, "a");
    const std::vector<std::string> before = tree();
    const DuplicateScanResult found = scan();
    const quorva::Run run;
    DiskTrouble trouble(step, [&] { run.stop("user"); });
    const DuplicateMoveResult result = move(found, run);
    if (!result.cancelled) break;
    EXPECT_EQ(result.session_id.has_value(), result.moved > 0);
    // Copies that a stop leaves in place are neither failures nor changes.
    EXPECT_EQ(result.failed + result.skipped_changed, 0);
    if (result.session_id) undo(*result.session_id);
    EXPECT_EQ(tree(), before);
    EXPECT_EQ(move(found).moved, 2);  // The same search is good for another try.
  }
}

TEST_F(DuplicateMove, WhateverStepItDiesAtAllCopiesAreThereAndComeBack) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a", "x/a", "y/a"}) put(file, "a");
    const std::vector<std::string> before = tree();
    const DuplicateScanResult found = scan();
    const bool died = dies_at(step, {}, [&] {
      db = Database::open(sandbox_ / "quorva.db", {});
      move(found);
    });
    start_again();
    // No session means that there is nothing to take back, so the tree has to be as before without
    // an undo.
    const auto session = list_undoable_sessions(db);
    EXPECT_EQ(count_files(folder), 3);
    if (session) undo(session->id);
    EXPECT_EQ(tree(), before);
    // Otherwise the next round could find this session instead of its own.
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    // At least three rounds must have died, or the test would prove little.
    EXPECT_GT(step, 3);
    break;
  }
}

}  // namespace
}  // namespace quorva
