/*
 * Kills sorts, undos and whole restores at one step after another and checks that the next start
 * and the next undo bring files and history into agreement. A typical test builds its files, lets
 * dies_at run the work on a database opened just for it, perhaps changes files as a person would,
 * calls start_again() and compares the tree. Its loop ends at the first step that the work no
 * longer reaches, and a lower bound on that step shows that the kills really came. The history is
 * emptied between rounds, since the next one uses the same database.
 */
#include "history/ledger/recovery.h"

#include <gmock/gmock.h>

#include <fmt/format.h>

#include <chrono>
#include <cstring>
#include <thread>

#include "base/bytes.h"
#include "db/index/file_index.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "db/settings.h"
#include "files/read/fingerprint.h"
#include "history/history_lists.h"
#include "history/undo/interrupted_undos.h"
#include "history/undo/restore_everything.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::SizeIs;

class RecoveryTest : public UndoTestBase {
 protected:
  // What had been written ahead when the program was killed.
  void plan(std::string_view session, const fs::path& from, const fs::path& to, const char* kind = "move") {
    // Read from the file at its old place, so plan() has to come before the file is moved by hand.
    const auto mark = file_content_fingerprint(folder / from).value();
    insert_file_operation(db, session, kind,
                          {.id = random_uuid(),
                           .file_name = from.filename(),
                           .source_path = folder / from,
                           .target_path = folder / to,
                           .rename_to = {},
                           .file_size = mark.size,
                           .file_hash = mark.hash});
  }

  void put_files() {
    fs::remove_all(folder);
    for (const char* file : {"a", "b", "c", "docs/d"}) put(file, file);
    // Already there, so the sort has to name its own file "x/b (1)".
    put("x/b", "older");
  }
  // A new folder within a new folder, a taken name, a name that is free only because b has left
  // it, and a whole folder.
  const Moves moves = {{"a", "y/z/a"}, {"b", "x/b"}, {"c", "b"}, {"docs", "papers"}};
};

constexpr DiskKind kDisks[] = {{}, {.has_two_volumes = true}, {.lacks_careful_renames = true}};

// A person had removed it, empty as a run had left it.
TEST_F(RecoveryTest, AFolderGetsItsRightsBackWhateverStepItsUndoDiesAt) {
  // One folder is closed to the group, the other open to it, so a fixed default for folders made
  // again would fit at most one.
  for (const fs::perms rights : {fs::perms(0700), fs::perms(0770)}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(step);
      fs::remove_all(folder);
      for (const char* file : {"own/a", "own/b", "other/c"}) put(file, file);
      fs::permissions(folder / "own", rights);
      const std::string session = sort({{"own/a", "x/a"}, {"own/b", "x/b"}});
      fs::remove(folder / "own");
      const bool died = dies_at(step, {}, [&] {
        const auto db = Database::open(sandbox_ / "quorva.db", {});
        UndoContext context;
        undo_session(*db, session, {}, context);
      });
      const auto now = [&] { return fs::status(folder / "own").permissions(); };
      // Halfway it may have fewer rights than before but no more: 0755 & ~0700 leaves 0055, which
      // would fail.
      if (fs::exists(folder / "own")) EXPECT_EQ(now() & ~rights, fs::perms::none) << "open to others";
      start_again();
      // The undo may have been complete by the kill, and then there is nothing left to undo.
      if (get_session_status(db, session) != "undone") undo(session);
      EXPECT_THAT(tree(), ElementsAre("other/c: other/c", "own/a: own/a", "own/b: own/b"));
      EXPECT_EQ(now(), rights);
      Connection(db).batch("DELETE FROM sort_sessions");
      if (!died) break;
    }
  }
}

// The expected tree is built from the rows that the next start leaves in history, so a row without
// its move fails as surely as a move without its row.
TEST_F(RecoveryTest, WhateverStepASortDiesAtHistoryTellsWhatMoved) {
  for (const DiskKind& disk : kDisks) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(step);
      put_files();
      const std::vector<std::string> before = tree();
      const bool died =
          dies_at(step, disk, [&] { sort(*Database::open(sandbox_ / "quorva.db", {}), moves); });
      start_again(disk);

      std::vector<std::string> expected = {"x/b: older"};
      const auto session = list_undoable_sessions(db);
      const std::vector<std::string> rows = session ? this->rows(session->id) : std::vector<std::string>();
      const auto add = [&](const char* row, const char* if_moved, const char* if_not) {
        // Exactly one row counts as moved; with none, or a doubled one, the file is expected at
        // its old place.
        expected.push_back(std::ranges::count(rows, row) == 1 ? if_moved : if_not);
      };
      add("a -> y/z/a", "y/z/a: a", "a: a");
      add("b -> x/b (1)", "x/b (1): b", "b: b");
      add("c -> b", "b: c", "c: c");
      add("docs -> papers", "papers/d: docs/d", "docs/d: docs/d");
      std::ranges::sort(expected);
      EXPECT_EQ(tree(), expected);
      if (session) EXPECT_EQ(undo(session->id).files_restored, rows.size());
      EXPECT_EQ(tree(), before);
      Connection(db).batch("DELETE FROM sort_sessions");
      if (died) continue;
      // The work has ended without a kill. A small step here would mean that the kills hardly
      // touched it.
      EXPECT_GT(step, 10);
      break;
    }
  }
}

TEST_F(RecoveryTest, WhateverStepItDiesAtAFolderThatWasRenamedSinceHidesNoFile) {
  // The word new marks a file that has arrived, so count_new() can tell from the tree alone how
  // many moves were done.
  const Moves moves = {{"in/a", "in/new a"}, {"in/b", "in/new b"}, {"in/c", "in/x/new c"}};
  struct Kind {
    bool is_undo, has_new, is_inner;  // Another folder has its place. And it isn't the sorted one itself.
  };
  for (const auto& [is_undo, has_new, is_inner] : std::initializer_list<Kind>{
           {false, false, true}, {false, true, false}, {true, false, false}, {true, true, true}}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(fmt::format("{} {} {} {}", is_undo, has_new, is_inner, step));
      fs::remove_all(folder);
      for (const auto& [from, _] : moves) put(from, from);
      const auto sort_them = [&](Database& own) {
        // Sorting the parent makes "in" an inner folder of the run; otherwise "in" is the sorted
        // folder itself, and the hand then moves the run's own root.
        LedgerRun run(own, {.id = random_uuid(), .folder = is_inner ? folder : folder / "in", .prompt = {}});
        std::vector<LedgerMove> planned;
        for (const auto& [from, to] : moves) planned.push_back({.from = folder / from, .to = folder / to});
        run.move_all(planned, {}, [](size_t, const LedgerMoveResult&) {});
        return run.close().session_id;
      };
      std::string session = is_undo ? sort_them(*db) : "";
      const bool died = dies_at(step, {}, [&] {
        const auto own = Database::open(sandbox_ / "quorva.db", {});
        UndoContext context;
        is_undo ? void(undo_session(*own, session, {}, context)) : void(sort_them(*own));
      });
      move_by_hand("in", is_inner ? "later" : "Pictures/in");
      // A path from history now leads to this folder, though the sorted files lie in the renamed
      // one.
      if (has_new) put("in/a", "another");
      const auto count_new = [&] {
        return std::ranges::count_if(tree(),
                                     [](const std::string& file) { return file.find("new ") != file.npos; });
      };
      // Counted before the next start, as the kill left it; history must then own up to exactly
      // this many moves.
      const auto moved = count_new();
      start_again();
      if (const auto last = list_undoable_sessions(db)) {
        session = last->id;
        EXPECT_EQ(std::ranges::count(list_session_operations(db, session), false, &FileOperation::undone),
                  moved);
        undo(session);
      }
      EXPECT_EQ(count_new(), 0);
      Connection(db).batch("DELETE FROM sort_sessions");
      if (!died) break;
    }
  }
}

// An undo that was cut off must leave history and disk in step, so that a second undo takes back
// just the rest and nothing twice.
TEST_F(RecoveryTest, WhateverStepAnUndoDiesAtTheNextOneFinishesIt) {
  for (const DiskKind& disk : kDisks) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(step);
      put_files();
      const std::vector<std::string> before = tree();
      const std::string session = sort(moves);
      const bool died = dies_at(step, disk, [&] {
        const auto own = Database::open(sandbox_ / "quorva.db", {});
        rollback_session_via_undo(*own, session);
      });
      start_again(disk);
      // History knows which files are back, so the next undo has only the others left.
      const auto left =
          std::ranges::count(list_session_operations(db, session), false, &FileOperation::undone);
      // Undone if and only if no row is left, also when the kill came between the last file and
      // the closing of the entry.
      EXPECT_EQ(get_session_status(db, session) == "undone", left == 0);
      if (left > 0) EXPECT_EQ(undo(session).files_restored, left);
      EXPECT_EQ(tree(), before);
      EXPECT_EQ(get_session_status(db, session), "undone");
      if (died) continue;
      EXPECT_GT(step, 10);
      break;
    }
  }
}

// An undone entry is taken up again with one more move, and that is killed. Two volumes make the
// move a copy followed by a deletion, with a moment in between at which both files exist.
TEST_F(RecoveryTest, WhateverStepAnUndoneSortDiesAtWhenItGoesOnNoFileIsDoubled) {
  for (const bool was_clock_wrong : {false, true}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(fmt::format("{} {}", was_clock_wrong, step));
      put_files();
      const std::vector<std::string> before = tree();
      const std::string session = sort(moves);
      undo(session);
      // Replaces the year and keeps the rest, so the old rows seem younger than any that the
      // second part writes.
      if (was_clock_wrong)
        Connection(db).run("UPDATE file_operations SET created_at = '2099' || substr(created_at, 5)");
      const bool died = dies_at(step, {.has_two_volumes = true}, [&] {
        const auto own = Database::open(sandbox_ / "quorva.db", {});
        LedgerRun run(*own, {.id = session, .folder = folder, .prompt = {}, .continues = true});
        run.move({.from = folder / "c", .to = folder / "new/c"});
      });
      start_again();
      // The four rows of the first part stay, whether or not one for c has joined them.
      EXPECT_GE(rows(session).size(), moves.size());
      // Only the arrival of c revives the entry; otherwise it goes back to being undone.
      EXPECT_EQ(get_session_status(db, session), fs::exists(folder / "new/c") ? "completed" : "undone");
      if (fs::exists(folder / "new")) undo(session);
      EXPECT_THAT(tree(), testing::IsSupersetOf(before));  // An empty folder may stay after a wrong clock.
      if (!was_clock_wrong) EXPECT_THAT(tree(), SizeIs(before.size()));
      if (died) continue;
      EXPECT_GT(step, 10);
      break;
    }
  }
}

// Two folders of a run, one of which the person has put into the other. That one has a new name.
TEST_F(RecoveryTest, OfNestedFoldersOnlyTheOneStaysThatThePersonHasNamed) {
  // New and Old are made by the sort. New goes into Old by hand, and Old becomes Older: in the end
  // New is removed as a run's empty folder, while Older stays, empty, for its new name.
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"1", "2", "3", "4", "own/x"}) put(file, file);
    std::vector<std::string> expected = tree();
    const std::string session = sort({{"1", "New/1"}, {"2", "New/2"}, {"3", "Old/3"}, {"4", "Old/4"}});
    move_by_hand("New", "Old/New");
    move_by_hand("Old", "Older");
    const bool died = dies_at(
        step, {}, [&] { rollback_session_via_undo(*Database::open(sandbox_ / "quorva.db", {}), session); });
    start_again();
    if (list_undoable_sessions(db)) rollback_session_via_undo(*db, session);
    expected.emplace_back("Older/");
    EXPECT_THAT(tree(), testing::UnorderedElementsAreArray(expected));
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 10);
    break;
  }
}

// The disk may fail for good between two parts of a run.
TEST_F(RecoveryTest, WhatCouldNotMoveDoesNotCountAsMovedThoughItsRunWentOn) {
  for (const char* file : {"a", "b"}) put(file, file);
  // Asked right before b moves, when its row is already written. It refuses the move and from then
  // on lets no row be deleted and no entry be changed, so the row of b remains.
  const auto fail_for_good = [&] {
    Connection(db).batch(
        "CREATE TRIGGER rows BEFORE DELETE ON file_operations BEGIN SELECT RAISE(ABORT, 'failed'); END;"
        "CREATE TRIGGER entry BEFORE UPDATE ON sort_sessions BEGIN SELECT RAISE(ABORT, 'failed'); END");
    return false;
  };
  LedgerRun::Entry entry{.id = "s", .folder = folder, .prompt = {}, .is_part = true};
  LedgerRun(*db, entry)
      .move_all({{.from = folder / "a", .to = folder / "x/a"},
                 {.from = folder / "b", .to = folder / "x/b", .may_move = fail_for_good}},
                {}, [](size_t, const LedgerMoveResult&) {});
  entry.continues = true;
  // The second part opens and closes under the same trouble, and can't put the row right either.
  LedgerRun(*db, entry).close();
  Connection(db).batch("DROP TRIGGER rows; DROP TRIGGER entry");
  start_again();
  EXPECT_THAT(rows("s"), ElementsAre("a -> x/a"));
}

// The entry and its rows are written by hand, as a sort killed during its first move would have
// left them.
TEST_F(RecoveryTest, ARunIsLookedAtAgainWhenItsDriveIsBack) {
  put("a", "a");
  put("b", "b");
  create_in_progress_session(db, "s", folder.native(), {});
  record_created_folders(db, "s", {folder / "x"});
  plan("s", "a", "x/a");
  plan("s", "b", "x/b");
  put("x/a", "a");  // The copy is whole, but the old file was not yet deleted.

  fs::rename(folder, sandbox_ / "unplugged");
  // Marks the folder as a mount point that was seen before; it is gone for now, so nothing can be
  // said about its files.
  write_setting(*db, "mount_points_seen", fmt::format(R"(["{}"])", folder.native()));
  start_again();
  EXPECT_EQ(get_session_status(db, "s"), "completed");  // The person sees it.
  start_again();
  fs::rename(sandbox_ / "unplugged", folder);
  write_setting(*db, "mount_points_seen", "[]");
  start_again();
  // With the drive back, the copy in x goes, and so does the folder. Nothing has moved then, so
  // the entry goes too.
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b"));
  EXPECT_EQ(get_session_status(db, "s"), std::nullopt);
}

// The computer may be switched off again, the disk fail, or the folder be missing for a while.
TEST_F(RecoveryTest, WhatTheNextStartCouldNotDoTheOneAfterDoes) {
  const fs::path missing = sandbox_.path().native() + " missing";
  const Moves moves = {{"a", "a (moving)"}, {"b", "a"}, {"a (moving)", "b"}};
  const auto start_without_folder = [&] {
    fs::rename(folder, missing);
    recover();
    fs::rename(missing, folder);
  };
  const auto start_and_fail_at = [&](int step) {
    const DiskTrouble fails({}, step, EIO);
    try {
      recover();
    } catch (const Error&) {  // The program starts all the same.
    }
    return fails.came();
  };
  const auto start_and_die_at = [&](int step) {
    return dies_at(step, {}, [&] {
      db = Database::open(sandbox_ / "quorva.db", {});
      recover();
    });
  };
  for (const bool is_undo : {false, true}) {
    bool died = true;
    for (int step = 1; died; ++step) {
      bool may_fail = true, may_die = true;
      // Next 0 starts without the folder. After that odd numbers die and even ones fail, each at
      // steps 1, 2, 3: 1 dies at 1, 2 fails at 1, 3 dies at 2. It ends once neither reaches its
      // step.
      for (int next = 0; may_fail || may_die; ++next) {
        SCOPED_TRACE(fmt::format("{}, step {}, then {}", is_undo ? "undo" : "sort", step, next));
        fs::remove_all(folder);
        for (const char* file : {"a", "b"}) put(file, file);
        const std::vector<std::string> before = tree();
        const std::string session = is_undo ? sort(moves) : "";
        died = dies_at(step, {}, [&] {
          const auto own = Database::open(sandbox_ / "quorva.db", {});
          is_undo ? void(rollback_session_via_undo(*own, session)) : void(sort(*own, moves));
        });
        db = Database::open(sandbox_ / "quorva.db", {});
        if (next == 0) {
          start_without_folder();
        } else {
          (next % 2 ? may_die : may_fail) =
              next % 2 ? start_and_die_at((next + 1) / 2) : start_and_fail_at(next / 2);
        }
        start_again();
        // Contents may still be swapped, but neither file may keep the name "a (moving)".
        EXPECT_THAT(tree(), ElementsAre(testing::StartsWith("a: "), testing::StartsWith("b: ")));
        const auto left = list_undoable_sessions(db);
        EXPECT_EQ(left.has_value(), tree() != before);
        if (left) undo(left->id);
        EXPECT_EQ(tree(), before);
        EXPECT_FALSE(list_undoable_sessions(db));
        Connection(db).batch("DELETE FROM sort_sessions");
      }
    }
  }
}

// The second sort moves on what the first had moved: a lies in y/z/a and then in y/a. The restore
// has to follow each file back through both sorts, also across the kill.
TEST_F(RecoveryTest, WhateverStepARestoreOfEverythingDiesAtTheNextOneGoesOn) {
  const auto restore = [](Database& own) {
    UndoContext context = undo_search_roots({}, {});
    return restore_everything_sweep(own, {}, context);
  };
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    put_files();
    const std::vector<std::string> before = tree();
    sort(moves);
    sort({{"y/z/a", "y/a"}, {"papers/d", "d"}});
    const bool died = dies_at(step, {}, [&] { restore(*Database::open(sandbox_ / "quorva.db", {})); });
    start_again();
    restore(*db);
    EXPECT_EQ(tree(), before);
    EXPECT_FALSE(list_undoable_sessions(db));
    if (died) continue;
    EXPECT_GT(step, 10);
    break;
  }
}

// The folders change places, are put back and change places again, so history already holds an
// undo that ended at the same names. It mustn't be mistaken for the one that was killed.
TEST_F(RecoveryTest, WhatWaitedIsKnownThoughAnEarlierUndoHadPutItThere) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"A/1", "B/2", "C/3"}) put(file, file);
    const std::vector<std::string> before = tree();
    const auto swap = [&] {
      return sort({{"A", "A (moving)"}, {"B", "A"}, {"A (moving)", "B"}}, "folder_move");
    };
    undo(swap());
    const std::string session = swap();
    // Odd steps undo the one sort, even ones restore everything, and both die at the same point: 1
    // and 2 at step 1, 3 and 4 at step 2.
    const bool is_of_all = step % 2 == 0;
    const bool died = dies_at((step + 1) / 2, {}, [&] {
      const auto own = Database::open(sandbox_ / "quorva.db", {});
      UndoContext context = undo_search_roots({}, {});
      if (is_of_all) restore_everything_sweep(*own, {}, context);
      if (!is_of_all) rollback_session_via_undo(*own, session);
    });
    for (const char* waiting : {"A (moving)", "B (moving)"}) {
      if (fs::exists(folder / waiting)) move_by_hand(waiting, fs::path("C") / waiting);
    }
    start_again();
    // After the swap A holds 2 and B holds 1, so A/1 and B/2 exist only once their folder is home,
    // and the sum is 0, 1 or 2.
    for (const InterruptedUndo& undo : get_interrupted_undos(*db))
      EXPECT_EQ(undo.restored_so_far, fs::exists(folder / "A/1") + fs::exists(folder / "B/2"));
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_EQ(tree(), before);
    Connection(db).batch("DELETE FROM sort_sessions");
    // Ends only when a whole restore gets through, as a single undo may need fewer steps.
    if (died || !is_of_all) continue;
    EXPECT_GT(step, 10);
    break;
  }
}

// The person has dragged the next one away, and made an empty one in its place.
TEST_F(RecoveryTest, NoFolderIsTakenForBackBecauseAnotherHasItsPlace) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"Ant/a", "Bee/b", "Cat/c", "Own/o", "Zoo/z"}) put(file, file);
    std::vector<std::string> expected = tree();
    sort({{"Ant", "Zoo/Ant"}, {"Bee", "Zoo/Bee"}, {"Cat", "Zoo/Cat"}}, "folder_move");
    const bool is_of_all = step % 2 == 0;
    const std::string session = list_restorable_sessions(db, {}, false).front().id;
    const bool died = dies_at((step + 1) / 2, {}, [&] {
      const auto own = Database::open(sandbox_ / "quorva.db", {});
      UndoContext context = undo_search_roots({}, {});
      if (is_of_all) restore_everything_sweep(*own, {}, context);
      if (!is_of_all) rollback_session_via_undo(*own, session);
    });
    // Those not yet home are dragged to Own, and an empty folder takes the place that history
    // knows. That one has to stay where it is, so it joins the expected tree.
    for (const char* each : {"Ant", "Bee", "Cat"}) {
      if (!fs::exists(folder / "Zoo" / each)) continue;
      move_by_hand(fs::path("Zoo") / each, fs::path("Own") / each);
      fs::create_directory(folder / "Zoo" / each);
      expected.push_back(fmt::format("Zoo/{}/", each));
    }
    start_again();
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_THAT(tree(), testing::UnorderedElementsAreArray(expected));
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died || !is_of_all) continue;
    EXPECT_GT(step, 10);
    break;
  }
}

// The person has dragged its folder away, and made an empty one in its place.
TEST_F(RecoveryTest, NoFileIsTakenForBackBecauseItsFolderIsAnotherByNow) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"Inn/1", "Inn/2", "Inn/3", "Out/o"}) put(file, file);
    const std::vector<std::string> before = tree();
    // Inn goes into Out, and two of its files go on to Picked, so the way home for them leads
    // through a folder that must itself come back.
    sort({{"Inn", "Out/Inn"}}, "folder_move");
    sort({{"Out/Inn/1", "Picked/1"}, {"Out/Inn/2", "Picked/2"}});
    const bool died = dies_at(step, {}, [&] {
      const auto own = Database::open(sandbox_ / "quorva.db", {});
      UndoContext context = undo_search_roots({}, {});
      restore_everything_sweep(*own, {}, context);
    });
    // The files move along in the folder, while the path Picked now leads to an empty one. Not
    // finding them there says nothing about their being home.
    if (fs::exists(folder / "Picked")) move_by_hand("Picked", "Out/Picked");
    fs::create_directory(folder / "Picked");
    start_again();
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    // fs::remove throws on a folder that isn't empty, so a file left in either would make the test
    // fail.
    for (const char* empty : {"Picked", "Out/Picked"}) fs::remove(folder / empty);  // Perhaps the person's.
    EXPECT_EQ(tree(), before);
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 8);
    break;
  }
}

// By then the folders in which its files had lain may have each other's names.
TEST_F(RecoveryTest, WhateverStepARestoreOfSwappedFoldersDiesAtNoFileIsLeftBehind) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"A/1", "A/2", "A/3", "B/1", "B/2", "B/3", "c"}) put(file, file);
    const std::vector<std::string> before = tree();
    // Files first change folders, then the folders change names. B/1 ends in the old folder A, now
    // called B, so its path is the same as at the start though it isn't home.
    sort({{"A/1", "B/1 (1)"},
          {"A/2", "B/2 (1)"},
          {"A/3", "B/3 (1)"},
          {"B/1", "A/1"},
          {"B/2", "A/2"},
          {"B/3", "A/3"},
          {"c", "C/c"}});
    sort({{"A", "A (moving)"}, {"B", "A"}, {"A (moving)", "B"}}, "folder_move");
    const bool died = dies_at(step, {}, [&] {
      const auto own = Database::open(sandbox_ / "quorva.db", {});
      UndoContext context = undo_search_roots({}, {});
      restore_everything_sweep(*own, {}, context);
    });
    start_again();
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_EQ(tree(), before);
    EXPECT_FALSE(list_undoable_sessions(db));
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 10);
    break;
  }
}

// The second sort passes the names round: with three files a becomes b.txt, b becomes c.txt and c
// becomes a.txt. Taking them back needs a name for waiting, and that must be gone after the next
// start.
TEST_F(RecoveryTest, NoFileKeepsTheNameThatItHadWhileOthersChangedPlaces) {
  const std::vector<std::string> names = {"a.txt", "b.txt", "c.txt"};
  for (const size_t count : {2, 3}) {
    for (const bool puts_everything_back : {false, true}) {
      for (int step = 1;; ++step) {
        SCOPED_TRACE(fmt::format("{} files, step {}", count, step));
        fs::remove_all(folder);
        Moves there, on;
        for (size_t i = 0; i < count; ++i) {
          put(names[i], names[i]);
          there.emplace_back(names[i], "x/" + names[i]);
          on.emplace_back("x/" + names[i], names[(i + 1) % count]);
        }
        const std::vector<std::string> before = tree();
        const std::string session = sort(there);
        sort(on);
        const auto put_back = [&](Database& own) {
          if (!puts_everything_back) return void(rollback_session_via_undo(own, session));
          UndoContext context = undo_search_roots({}, {});
          restore_everything_sweep(own, {}, context);
        };
        const bool died = dies_at(step, {}, [&] { put_back(*Database::open(sandbox_ / "quorva.db", {})); });
        start_again();
        EXPECT_THAT(tree(), testing::Each(testing::Not(testing::HasSubstr("(moving"))));
        if (list_undoable_sessions(db)) put_back(*db);
        EXPECT_EQ(tree(), before);
        Connection(db).batch("DELETE FROM sort_sessions");
        if (died) continue;
        EXPECT_GT(step, 10);
        break;
      }
    }
  }
}

// Before the next start, a person may drag away what was waiting for its place, or give it a name of their
// own.
TEST_F(RecoveryTest, TheNameThatAThingHadWhileItWaitedIsNeverThePersons) {
  // In the rows with x and y the two things come from different folders, and the person puts the
  // waiting one into either of these or a third.
  const struct {
    const char *first, *second;  // They have changed places, and their names.
    fs::path to;                 // Where the one that waits is put.
    const char* own_name = "";   // Without one it keeps the name that it had while it waited.
    bool puts_everything_back = false;
    int kills = 1;
  } kCases[] = {
      {"a.txt", "b.txt", "z"},
      {"a.txt", "b.txt", "z", "mine"},
      {"x/a.txt", "y/b.txt", "x"},
      {"x/a.txt", "y/b.txt", "y"},
      {"x/a.txt", "y/b.txt", "z", "", true, 2},
      {"a", "b", "z"},
      {"a", "b", "z", "", true, 2},
      {"a", "b", "z", "mine"},
      {"a", "b", "z", "mine", true},
      {"x/a", "y/b", "x"},
      {"x/a", "y/b", "y"},
      {"x/a", "y/b", "z", "", true},
  };
  // The path of what waits, told by its name; empty when the kill left nothing waiting.
  const auto waiting = [&]() -> fs::path {
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.path().filename().native().find("(moving") != std::string::npos) return entry.path();
    }
    return {};
  };
  for (const auto& [first, second, to, own_name, puts_everything_back, kills] : kCases) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(fmt::format("{} and {}, to {}/{}, step {}", first, second, to.native(), own_name, step));
      fs::remove_all(folder);
      // No extension means folders here: "a" is made as a/1, "a.txt" as a file.
      const bool are_folders = fs::path(first).extension().empty();
      for (const std::string name : {first, second}) put(are_folders ? name + "/1" : name, name);
      for (const char* other : {"x/1", "y/1", "z/1"}) put(other, other);
      std::vector<std::string> before = tree();
      const std::string session =
          sort({{first, "t"}, {second, first}, {"t", second}}, are_folders ? "folder_move" : "move");
      const auto put_back = [&](Database& own) {
        if (!puts_everything_back) return void(rollback_session_via_undo(own, session));
        UndoContext context = undo_search_roots({}, {});
        restore_everything_sweep(own, {}, context);
      };
      bool died = false, has_own_name = false;
      for (int kill = 0; kill < kills && list_undoable_sessions(db); ++kill) {
        // The call stands left of the ||, so it runs also when an earlier kill has set died.
        died = dies_at(step, {}, [&] { put_back(*Database::open(sandbox_ / "quorva.db", {})); }) || died;
        const fs::path place = waiting();
        has_own_name = has_own_name || (!place.empty() && *own_name);
        const fs::path name = *own_name ? own_name : place.filename();
        if (!place.empty()) move_by_hand(short_path(place), to / name);
        start_again();
      }
      if (list_undoable_sessions(db)) put_back(*db);
      if (has_own_name) {
        // The one that waits comes home to its folder but keeps the person's name: "b.txt: b.txt"
        // becomes "mine: b.txt", "b/1: b" becomes "mine/1: b".
        for (std::string& each : before) {
          if (each.starts_with(second)) each.replace(0, strlen(second), own_name);
        }
      }
      EXPECT_THAT(tree(), testing::UnorderedElementsAreArray(before));
      EXPECT_FALSE(list_undoable_sessions(db));
      Connection(db).batch("DELETE FROM sort_sessions");
      if (died) continue;
      EXPECT_GT(step, 10);
      break;
    }
  }
}

// Before the next start, a person may also put something of their own where a thing had lain that waits.
TEST_F(RecoveryTest, WhatCouldNotGetItsNameBackGetsItOnceThatIsFree) {
  for (const bool puts_everything_back : {false, true}) {
    for (const std::string inner : {"", "/1"}) {  // Files, or folders.
      for (int step = 1;; ++step) {
        SCOPED_TRACE(fmt::format("{}{}, step {}", inner, puts_everything_back ? ", all" : "", step));
        fs::remove_all(folder);
        for (const char* name : {"a", "b"}) put(name + inner, name);
        std::vector<std::string> before = tree();
        const std::string session =
            sort({{"a", "t"}, {"b", "a"}, {"t", "b"}}, inner.empty() ? "move" : "folder_move");
        const auto put_back = [&](Database& own, bool all) {
          if (!all) return void(rollback_session_via_undo(own, session));
          UndoContext context = undo_search_roots({}, {});
          restore_everything_sweep(own, {}, context);
        };
        // Looks at the content, since after the swap both names exist, each with the other's
        // thing.
        const auto is_home = [&](const std::string& name) { return read(name + inner) == name; };
        const bool died = dies_at(
            step, {}, [&] { put_back(*Database::open(sandbox_ / "quorva.db", {}), puts_everything_back); });
        std::string taken;
        for (const char* name : {"a", "b"}) {
          // Fills the name that the kill left free and remembers it; taken stays empty if both are
          // there.
          if (!fs::exists(folder / name)) put((taken = name) + inner, "mine");
        }
        start_again();
        const HistoryEntry last = get_sort_history(*db, {}, {}, {}, {}).sessions.front();
        // The undo shown in history must count just those that are back, not the one whose name is
        // taken.
        if (died && last.session.session_type == "undo")
          EXPECT_EQ(last.session.file_count, is_home("a") + is_home("b"));
        // This press may still find the name taken. Only after the person's thing has gone to
        // "mine" must the last one bring all home.
        if (list_undoable_sessions(db)) put_back(*db, puts_everything_back);
        if (!taken.empty()) {
          move_by_hand(taken, "mine");
          before.push_back("mine" + inner + ": mine");
        }
        put_back(*db, true);
        EXPECT_THAT(tree(), testing::UnorderedElementsAreArray(before));
        EXPECT_FALSE(list_undoable_sessions(db));
        Connection(db).batch("DELETE FROM sort_sessions");
        if (died) continue;
        EXPECT_GT(step, 5);
        break;
      }
    }
  }
}

// What was home by the kill is so once more, or lies where the person has put it since.
TEST_F(RecoveryTest, WhatHasWaitedForItsPlaceGoesThere) {
  // A swap of two and a ring of three: a goes to b, c to a, b to c. The number of moves tells them
  // apart below.
  for (const Moves& round :
       {Moves{{"a", "t"}, {"b", "a"}, {"t", "b"}}, Moves{{"a", "t"}, {"c", "a"}, {"b", "c"}, {"t", "b"}}}) {
    const std::vector<std::string> names =
        round.size() == 3 ? std::vector<std::string>{"a", "b"} : std::vector<std::string>{"a", "b", "c"};
    for (int step = 1;; ++step) {
      SCOPED_TRACE(fmt::format("{} folders, step {}", names.size(), step));
      fs::remove_all(folder);
      for (const std::string& name : names) put(name + "/1", name);
      const std::string session = sort(round, "folder_move");
      const bool died = dies_at(
          step, {}, [&] { rollback_session_via_undo(*Database::open(sandbox_ / "quorva.db", {}), session); });
      for (const std::string& name : names) {
        // Content and name agree only for what is home by now, and that is dragged into x.
        if (read(name + "/1") == name) move_by_hand(name, "x/" + name);
      }
      start_again();
      if (list_undoable_sessions(db)) rollback_session_via_undo(*db, session);
      for (const std::string& name : names)
        EXPECT_TRUE(read(name + "/1") == name || read("x/" + name + "/1") == name);
      Connection(db).batch("DELETE FROM sort_sessions");
      if (died) continue;
      EXPECT_GT(step, 5);
      break;
    }
  }
}

// Three runs: X and Y swap names, In goes from the old Y into the old X, and that goes into the
// old Y. In then lies at X/Y/In, and its home must get the name Y back before Y/In is the right
// place again.
TEST_F(RecoveryTest, WhatWasNextGoesHomeIntoAFolderThatHasJustGotItsNameBack) {
  bool is_folder = true;
  for (int step = 1;; ++step) {
    SCOPED_TRACE(fmt::format("{}, step {}", is_folder ? "a folder" : "a file", step));
    fs::remove_all(folder);
    for (const char* file : {"X/x", "Y/y", is_folder ? "Y/In/i" : "Y/In"}) put(file, file);
    const std::vector<std::string> before = tree();
    sort({{"X", "X (moving)"}, {"Y", "X"}, {"X (moving)", "Y"}}, "folder_move");
    sort({{"X/In", "Y/In"}}, is_folder ? "folder_move" : "move");
    sort({{"Y", "X/Y"}}, "folder_move");
    const auto put_back = [&](Database& own) {
      UndoContext context = undo_search_roots({}, {});
      restore_everything_sweep(own, {}, context);
    };
    const bool died = dies_at(step, {}, [&] { put_back(*Database::open(sandbox_ / "quorva.db", {})); });
    const auto killed = tree();
    start_again();
    put_back(*db);
    EXPECT_EQ(tree(), before) << testing::PrintToString(killed);
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 10);
    if (!is_folder) break;
    is_folder = false;
    // The loop's ++step makes this 1, so the steps begin again with In as a file.
    step = 0;
  }
}

// Once a and b have swapped names, b's file 2 is found as a/2 and goes to all/2. Its row names a,
// but it belongs in the folder that becomes b again.
TEST_F(RecoveryTest, FilesGoHomeToFoldersThatWereJustGettingTheirNamesBack) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a/1", "b/2"}) put(file, file);
    const std::vector<std::string> before = tree();
    sort({{"a", "a (moving)"}, {"b", "a"}, {"a (moving)", "b"}}, "folder_move");
    sort({{"a/2", "all/2"}, {"b/1", "all/1"}});
    const auto put_back = [&](Database& own) {
      UndoContext context = undo_search_roots({}, {});
      restore_everything_sweep(own, {}, context);
    };
    const bool died = dies_at(step, {}, [&] { put_back(*Database::open(sandbox_ / "quorva.db", {})); });
    start_again();
    put_back(*db);
    EXPECT_EQ(tree(), before);
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 10);
    break;
  }
}

// The undo frees a name for a moment, and the person makes a folder there. The next start may be
// about to use that name for what waits, yet it has to leave this folder alone.
TEST_F(RecoveryTest, WhatAPersonHasMadeInThePlaceOfAThingThatWaitsStays) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a/1", "b/1"}) put(file, file);
    const std::string session = sort({{"a", "t"}, {"b", "a"}, {"t", "b"}}, "folder_move");
    const bool died = dies_at(
        step, {}, [&] { rollback_session_via_undo(*Database::open(sandbox_ / "quorva.db", {}), session); });
    const fs::path own = folder / (fs::exists(folder / "a") ? "b" : "a");
    const bool is_free = !fs::exists(own);
    if (is_free) fs::create_directory(own);
    const auto made = identity_of(own);
    start_again();
    // The identity shows that it is the same folder and not one made again under its name.
    if (is_free) EXPECT_EQ(identity_of(own), made);
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 5);
    break;
  }
}

// A file named taxes stands where the folder taxes is to be, so it steps aside as "taxes
// (moving)", the folder is made, and it goes in, followed by bill.
TEST_F(RecoveryTest, NoFileKeepsTheNameThatItHadWhileItMadeRoomForAFolder) {
  for (const bool is_dragged : {false, true}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(fmt::format("{}, step {}", is_dragged ? "dragged" : "left there", step));
      fs::remove_all(folder);
      for (const char* file : {"x/taxes", "x/1", "y/1", "bill"}) put(file, file);
      const std::vector<std::string> before = tree();
      const std::string first = sort({{"x/taxes", "taxes"}});
      const bool died = dies_at(step, {}, [&] {
        sort(*Database::open(sandbox_ / "quorva.db", {}),
             {{"taxes", "taxes (moving)"}, {"taxes (moving)", "taxes/taxes"}, {"bill", "taxes/bill"}});
      });
      if (is_dragged && fs::exists(folder / "taxes (moving)"))
        move_by_hand("taxes (moving)", "y/taxes (moving)");
      start_again();
      if (!is_dragged) EXPECT_THAT(tree(), testing::Each(testing::Not(testing::HasSubstr("(moving"))));
      // The older sort is undone first, so the file must be found wherever the later sort has left
      // it.
      undo(first);
      EXPECT_THAT(tree(), testing::Contains("x/taxes: x/taxes"));
      if (const auto session = list_undoable_sessions(db)) undo(session->id);
      EXPECT_EQ(tree(), before);
      Connection(db).batch("DELETE FROM sort_sessions");
      if (died) continue;
      EXPECT_GT(step, 10);
      break;
    }
  }
}

// Here the program lives on and gets an error instead of being killed, from a full disk, a broken
// one or a refused access, first in the sort and at later steps in its undo.
TEST_F(RecoveryTest, WhateverStepTheDiskFailsAtEverythingCanBePutBack) {
  for (const int error : {ENOSPC, EIO, EACCES}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(fmt::format("{} at step {}", strerror(error), step));
      put_files();
      const std::vector<std::string> before = tree();
      bool has_failed = false;
      std::string session;
      {
        DiskTrouble trouble({}, step, error);
        try {
          // The id is stored before the constructor runs, so it is known below even if that
          // throws.
          LedgerRun run(*db, {.id = session = random_uuid(), .folder = folder, .prompt = {}});
          for (const auto& [from, to] : moves) run.move({.from = folder / from, .to = folder / to});
          run.close();
          rollback_session_via_undo(*db, session);
        } catch (const Error&) {
          // Then nothing has moved, or not all came back.
        }
        // Asked while trouble still exists; the block then ends it, and the next start meets a
        // disk that works.
        has_failed = trouble.came();
      }
      start_again();
      if (get_session_status(db, session) == "completed") undo(session);
      std::vector<std::string> now = tree();
      std::erase(now, "y/z/");  // Perhaps the disk has refused to remove it.
      EXPECT_EQ(now, before);
      EXPECT_NE(get_session_status(db, session), "completed");
      if (has_failed) continue;
      EXPECT_GT(step, 20);
      break;
    }
  }
}

// Six moves were written ahead, and the kill is followed by changes of the person's. A row stays
// where the file has left its old place, even if it is gone altogether; it goes where the planned
// file still lies there, whatever has come to the target.
TEST_F(RecoveryTest, WhatThePersonDidMeanwhileIsRespected) {
  const char* files[] = {"moved", "new in its place", "gone", "planned", "next", "edited"};
  create_in_progress_session(db, "s", folder.native(), {});
  for (const char* file : files) {
    put(file, file);
    upsert_indexed_file(db, (folder / file).native(), "", 7, 1, 1);
    plan("s", file, fs::path("x") / file);
  }
  move_by_hand("moved", "x/moved");
  move_by_hand("new in its place", "x/new in its place");

  put("new in its place", "another one");
  fs::remove(folder / "gone");
  put("x/planned", "somebody's own");
  put("x/next", "");  // No move had come to it.
  put("edited", "edited since");
  const std::vector<std::string> before = tree();
  start_again();

  EXPECT_EQ(tree(), before);
  EXPECT_THAT(rows("s"),
              ElementsAre("moved -> x/moved", "new in its place -> x/new in its place", "gone -> x/gone"));
  // The index follows the file that moved, and keeps the entry of a path where a file still lies.
  EXPECT_TRUE(indexed_file_version(db, (folder / "x/moved").native()));
  EXPECT_TRUE(indexed_file_version(db, (folder / "planned").native()));
  EXPECT_TRUE(indexed_file_version(db, (folder / "new in its place").native()));
}

// As on a new disk, each file is another one then.
TEST_F(RecoveryTest, OnlyWhatHadMovedCountsThoughAllWasCopiedSince) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a", "b"}) put(file, file);
    const bool died = dies_at(step, {}, [&] {
      sort(*Database::open(sandbox_ / "quorva.db", {}), {{"a", "x/a"}, {"b", "x/b"}});
    });
    let_clock_come_after();
    fs::rename(folder, sandbox_ / "first");
    // Copies have identities of their own, so those of the first files fit nothing any more and
    // what had moved has to be told otherwise.
    fs::copy(sandbox_ / "first", folder, fs::copy_options::recursive);
    fs::remove_all(sandbox_ / "first");
    start_again();
    const auto entry = list_undoable_sessions(db);
    EXPECT_EQ(entry ? entry->file_count : 0, fs::exists(folder / "x/a") + fs::exists(folder / "x/b"));
    Connection(db).batch("DELETE FROM sort_sessions");
    if (died) continue;
    EXPECT_GT(step, 3);
    break;
  }
}

// Nor is what they have put there the one that was on its way.
TEST_F(RecoveryTest, AFolderThatThePersonMakesMeanwhileIsNotTheOneThatWasToMove) {
  for (const bool is_dragged : {false, true}) {
    fs::remove_all(folder);
    for (const char* file : {"a/a", "b/b"}) put(file, file);
    const std::vector<std::string> before = tree();
    const std::string run = sort({{"a", "x/a"}, {"b", "x/b"}});
    // An undo killed before its first move: both rows are written ahead, each with the identity of
    // the folder that is to go home.
    const std::string undo = "undo of " + run;
    create_undo_session(db, undo, run, 0, {});
    for (const char* name : {"a", "b"}) {
      insert_file_operation(db, undo, "undo_move",
                            {.id = random_uuid(),
                             .file_name = name,
                             .source_path = folder / "x" / name,
                             .target_path = folder / name,
                             .identity = identity_of(folder / "x" / name)});
    }
    if (is_dragged) move_by_hand("x/a", "elsewhere/a");
    fs::create_directory(folder / "a");
    start_again();
    // The folder a at the target has another identity, so neither row may count as done.
    EXPECT_THAT(rows(undo), testing::IsEmpty()) << is_dragged;
    fs::remove(folder / "a");
    UndoContext context;
    undo_session(*db, run, {}, context);
    // Empty once a has gone home; the undo leaves it, as the person had made it.
    if (is_dragged) fs::remove(folder / "elsewhere");
    EXPECT_EQ(tree(), before) << is_dragged;
  }
}

// a is back and b isn't when the program ends, so the first start keeps one row and drops the
// other.
TEST_F(RecoveryTest, AnUndoIsLookedAtOnceAndCanStillBeFinished) {
  put("x/a", "a");
  put("x/b", "b");
  create_in_progress_session(db, "sort", folder.native(), {});
  add_session_counts(db, "sort", 2, 1, 5);
  create_undo_session(db, "undo", "sort", 0, {});
  plan("undo", "x/a", "a", "undo_move");
  plan("undo", "x/b", "b", "undo_move");
  move_by_hand("x/a", "a");
  start_again();
  EXPECT_THAT(rows("undo"), ElementsAre("x/a -> a"));

  // Source and target now hold the same content, as if a had only been copied. The next start
  // mustn't judge the settled row again and delete either file.
  put("x/a", "a");  // A copy of their own.
  start_again();
  EXPECT_THAT(tree(), ElementsAre("a: a", "x/a: a", "x/b: b"));
  EXPECT_THAT(rows("undo"), ElementsAre("x/a -> a"));
  EXPECT_EQ(close_undo_children(db, "sort"), 1);
}

}  // namespace
}  // namespace quorva
