/*
 * Drives LedgerRun against real files in a sandbox and a real database, then compares the
 * directory tree with the rows in history. The fixture turns short names into entries and moves
 * below one test folder. The callback of move_all runs after a move and before the next, and tests
 * use that gap to edit, remove or add files, or to stop the run. Closing, by close() or by the run
 * going out of scope, settles the entry, so its final status is checked afterwards.
 */
#include "history/ledger/ledger_run.h"

#include <gmock/gmock.h>

#include "db/index/file_index.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/placed_paths.h"
#include "tests/history/folder_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using IfTaken = LedgerMove::IfTaken;
using State = LedgerMoveResult::State;
using Step = LedgerMoveResult::Step;

class LedgerRunTest : public FolderTestBase {
 protected:
  LedgerRun::Entry entry(bool continues = false) {
    return {.id = "s", .folder = folder, .prompt = "By year", .operation = "move", .continues = continues};
  }
  LedgerMove move(std::string_view from, std::string_view to, IfTaken if_taken = IfTaken::kFreeName) {
    return {.from = folder / from, .to = folder / to, .if_taken = if_taken};
  }
  // Counts the callbacks as well as judging them: moved++ demands the order 0, 1, 2, and the final
  // comparison catches a run that ends early without reporting a failure.
  void expect_all_moved(LedgerRun& run, const std::vector<LedgerMove>& moves) {
    size_t moved = 0;
    run.move_all(moves, {}, [&](size_t i, const LedgerMoveResult& result) {
      EXPECT_EQ(result.state, State::kMoved) << moves[i].from << ": " << result.reason.text;
      EXPECT_EQ(i, moved++);
    });
    EXPECT_EQ(moved, moves.size());
  }
};

TEST_F(LedgerRunTest, TheRowsStandInHistoryBeforeTheirFilesMove) {
  put("a.txt", "a");
  put("b.txt", "b");
  put("2024/b.txt", "another");
  LedgerRun run(*db, entry());
  run.move_all({move("a.txt", "2024/a.txt"), move("b.txt", "2024/b.txt")}, {}, [&](size_t i, const auto&) {
    // After the first move b.txt is still in its old place, while both rows can be read already,
    // the second with the free name chosen for it.
    EXPECT_EQ(read("b.txt"), i == 0 ? "b" : "");
    EXPECT_THAT(rows("s"), ElementsAre("a.txt -> 2024/a.txt", "b.txt -> 2024/b (1).txt"));
  });
  EXPECT_EQ(get_session_status(db, "s"), "in_progress");
  run.close();

  EXPECT_THAT(tree(), ElementsAre("2024/a.txt: a", "2024/b (1).txt: b", "2024/b.txt: another"));
  const SortSession shown = list_sort_history(db, {}).at(0).session;
  EXPECT_EQ(shown.status, "completed");
  EXPECT_EQ(shown.file_count, 2);
  EXPECT_EQ(list_session_operations(db, "s").at(1).rename_to, "b (1).txt");
  EXPECT_EQ(list_session_operations(db, "s").at(1).file_size, 1);
}

// Else another rule would take it on.
TEST_F(LedgerRunTest, AFileThatWasEditedRightBeforeItsMoveIsKnownAsPlacedByTheProgram) {
  put("a", "a");
  put("b", "b");
  LedgerRun run(*db, entry());
  run.move_all({move("a", "x/a"), move("b", "x/b")}, {}, [&](size_t i, const auto&) {
    // This falls between the writing of the rows and the second move, so a mark of b taken for its
    // row no longer fits the file that arrives.
    if (i == 0) put("b", "edited");
  });
  EXPECT_EQ(read("x/b"), "edited");
  EXPECT_TRUE(was_placed_by_app(folder / "x/b"));
}

TEST_F(LedgerRunTest, ASortThatGoesOnWithAMergeIsShownWithItsOwnWords) {
  put("a", "a");
  put("b", "b");
  LedgerRun merge(*db, {.id = "s", .folder = folder, .prompt = "[folder_consolidation]"});
  expect_all_moved(merge, {move("a", "x/a")});
  merge.close();
  LedgerRun sort(*db, entry(true));
  expect_all_moved(sort, {move("b", "x/b")});
  sort.close();
  EXPECT_EQ(list_sort_history(db, {}).at(0).session.prompt, "By year");
}

TEST_F(LedgerRunTest, NamesThatBecomeFreeOnTheWayAreUsed) {
  put("a", "a");
  put("b", "b");
  put("docs/x", "x");
  LedgerRun run(*db, entry());
  // The file b travels to c and on to d, which leaves b free for a. The folder papers still stands
  // after x has left it, so the last move ends at "papers (1)".
  expect_all_moved(run, {move("b", "c"), move("a", "b"), move("c", "d"), move("docs", "papers"),
                         move("papers/x", "docs/x"), move("b", "papers")});
  run.close();
  EXPECT_THAT(tree(), ElementsAre("d: b", "docs/x: x", "papers (1): a", "papers/"));
  EXPECT_EQ(list_session_operations(db, "s").at(3).operation_type, "folder_move");
}

TEST_F(LedgerRunTest, WhatHasComeToAFreePlaceSinceIsNotReplaced) {
  put("a", "a");
  put("b", "b");
  put("x/a", "another");
  put("x/b", "another");
  LedgerMove stays = move("a", "x/a", IfTaken::kFail), goes = move("b", "x/b");
  // The flag is a claim made earlier that the target is free, and both targets are taken by now.
  // The move must notice: kFail leaves the file where it is, the default takes the next free name.
  stays.is_free = goes.is_free = true;
  LedgerRun run(*db, entry());
  EXPECT_EQ(run.move(stays).error, std::errc::file_exists);
  EXPECT_EQ(run.move(goes).place, folder / "x/b (1)");
  run.close();
  EXPECT_THAT(tree(), ElementsAre("a: a", "x/a: another", "x/b (1): b", "x/b: another"));
  EXPECT_THAT(rows("s"), ElementsAre("b -> x/b (1)"));
}

// Their rows are written together, but not those of moves that depend on others.
TEST_F(LedgerRunTest, VeryManyMovesComeOutAsIfEachWerePlannedInItsTurn) {
  std::vector<LedgerMove> moves;
  // One file fewer than kMovesAtOnce, since the replacing move below fills the last place. The
  // first of the cases thus has the row with index kMovesAtOnce.
  for (size_t i = 1; i < LedgerRun::kMovesAtOnce; ++i) {
    const std::string name = std::to_string(i);
    put(name, name);
    moves.push_back(move(name, "x/" + name));
  }
  for (const char* name : {"a", "b", "c", "d", "e", "old"}) put(name, name);
  // Six bytes against the three of "old", so the row of the later move of old shows whether its
  // size was read before or after the replacement.
  put("new", "larger");
  moves.push_back(move("new", "old", IfTaken::kReplace));
  // Apart from the first, the cases lean on earlier moves: 1 is free once its file has gone, x/2
  // has only just arrived before it leaves for y/2, and e then takes x/2. Names that were filled
  // on the way, such as x/3 or y/a, get " (1)".
  const struct {
    LedgerMove move;
    std::string_view place;
    int64_t size;
  } cases[] = {
      {move("a", "y/a"), "y/a", 1},       {move("old", "y/old"), "y/old", 6}, {move("b", "1"), "1", 1},
      {move("x/2", "y/2"), "y/2", 1},     {move("c", "x/3"), "x/3 (1)", 1},   {move("d", "x"), "x (1)", 1},
      {move("x/4", "y/a"), "y/a (1)", 1}, {move("e", "x/2"), "x/2", 1},
  };
  for (const auto& one : cases) moves.push_back(one.move);

  LedgerRun run(*db, entry());
  expect_all_moved(run, moves);
  run.close();
  EXPECT_EQ(read("x/2"), "e");
  EXPECT_EQ(read("y/2"), "2");
  const std::vector<FileOperation> rows = list_session_operations(db, "s");
  ASSERT_EQ(rows.size(), moves.size());
  for (size_t i = 0; i < std::size(cases); ++i) {
    const FileOperation& row = rows[LedgerRun::kMovesAtOnce + i];
    EXPECT_EQ(row.target_path, folder / cases[i].place);
    EXPECT_EQ(row.file_size, cases[i].size) << row.target_path;
  }
}

TEST_F(LedgerRunTest, AFileThatCannotMoveStaysAndHasNoRow) {
  put("taken", "old");
  put("a", "a");
  put("no folder", "");
  // The byte 0xff can't occur in UTF-8, so history can't hold the name and the move fails before
  // the file is touched.
  const std::string odd = "odd \xff";
  put(odd, "odd");
  const struct {
    LedgerMove move;
    State state;
    Step step;
  } cases[] = {
      {move("a", "taken", IfTaken::kFail), State::kFailed, Step::kMove},
      {move("gone", "x"), State::kFailed, Step::kMove},
      {move("a", "no folder/deep/a"), State::kFailed, Step::kMakeFolder},
      {move(odd, "x"), State::kFailed, Step::kRecord},
      {move("a", "./a"), State::kAlreadyThere, Step::kMove},
      {move("a", "new/deep/\xff"), State::kFailed, Step::kRecord},
  };
  const std::vector<std::string> before = tree();
  {
    LedgerRun run(*db, entry());
    for (const auto& [move, state, step] : cases) {
      const LedgerMoveResult result = run.move(move);
      EXPECT_EQ(result.state, state) << move.from << " to " << move.to;
      if (state == State::kFailed) EXPECT_EQ(result.step, step) << move.from << ": " << result.reason.text;
      EXPECT_EQ(result.place, move.from);
    }
    EXPECT_FALSE(run.close().has_entry);
  }
  // Also shows that new/deep wasn't left behind, as the tree lists empty folders too.
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(get_session_status(db, "s"), std::nullopt);
}

TEST_F(LedgerRunTest, OnlyFilesMoveToAnotherDisk) {
  put("a", "a");
  put("docs/b", "b");
  // A mount of its own in memory, so a plain rename from the sandbox can't reach it.
  const fs::path other = "/dev/shm" / sandbox_.path().filename();
  LedgerRun run(*db, entry());
  EXPECT_EQ(run.move({.from = folder / "a", .to = other / "a"}).state, State::kMoved);
  EXPECT_EQ(run.move({.from = folder / "docs", .to = other / "docs"}).reason.text,
            "Folders cannot be moved to another disk");
  EXPECT_THAT(tree(), ElementsAre("docs/b: b"));
  EXPECT_EQ(fs::remove_all(other), 2);  // The folder and the file.
}

TEST_F(LedgerRunTest, AFailedMoveLeavesItsRowOutWhileTheOthersGoOn) {
  for (const char* name : {"a", "b", "c"}) put(name, name);
  LedgerRun run(*db, entry());
  run.move_all({move("a", "x/a"), move("b", "x/b"), move("c", "x/c")}, {}, [&](size_t i, const auto& result) {
    // The row of b is written by now, so the failed move has to take it out again, and c must
    // still get its turn.
    if (i == 0) fs::remove(folder / "b");
    EXPECT_EQ(result.state, i == 1 ? State::kFailed : State::kMoved);
    if (i == 2) EXPECT_THAT(rows("s"), ElementsAre("a -> x/a", "c -> x/c"));
  });
}

TEST_F(LedgerRunTest, ANameThatSomebodyTakesMeanwhileIsNotOverwritten) {
  for (const char* name : {"a", "b"}) put(name, name);
  LedgerRun run(*db, entry());
  run.move_all({move("a", "x/a"), move("b", "x/b")}, {}, [&](size_t i, const auto&) {
    // The plan says x/b, which was free. The move must find the new file, choose "x/b (1)" and
    // correct the row as well.
    if (i == 0) put("x/b", "new");
  });
  EXPECT_THAT(tree(), ElementsAre("x/a: a", "x/b (1): b", "x/b: new"));
  EXPECT_THAT(rows("s"), ElementsAre("a -> x/a", "b -> x/b (1)"));
}

TEST_F(LedgerRunTest, AFolderThatSomebodyRemovesMeanwhileIsMadeAgain) {
  for (const char* name : {"a", "b"}) put(name, name);
  LedgerRun run(*db, entry());
  run.move_all({move("a", "x/a"), move("b", "x/b")}, {}, [&](size_t i, const LedgerMoveResult& result) {
    EXPECT_EQ(result.state, State::kMoved) << result.reason.text;
    if (i == 0) fs::remove_all(folder / "x");
  });
  EXPECT_THAT(tree(), ElementsAre("x/b: b"));
}

TEST_F(LedgerRunTest, NothingMovesThatHistoryCannotRecord) {
  put("a", "a");
  put("b", "b");
  LedgerRun run(*db, entry());
  expect_all_moved(run, {move("a", "x/a")});
  // Lets history refuse new rows. As the row comes first, b stays put and no folder y appears.
  Connection(db).batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON file_operations BEGIN SELECT RAISE(ABORT, 'no room'); END");
  const LedgerMoveResult result = run.move(move("b", "y/b"));
  EXPECT_EQ(result.step, Step::kRecord);
  EXPECT_THAT(result.reason.text, StartsWith("History cannot record it"));
  EXPECT_THAT(tree(), ElementsAre("b: b", "x/a: a"));

  Connection(db).batch("DROP TRIGGER refuse");
  EXPECT_THROW(LedgerRun(*db, entry()), Error);  // Its id is taken.
  // The first name holds a zero byte, hence the explicit length of 2; the second isn't UTF-8.
  // Neither spoils the run, which still moves b afterwards.
  for (const std::string& name : {std::string("b\0", 2), std::string("\xff")}) {
    EXPECT_EQ(run.move(move("b", name)).step, Step::kRecord);
  }
  EXPECT_EQ(run.move(move("b", "y/b")).state, State::kMoved);
}

TEST_F(LedgerRunTest, AStoppedRunKeepsOnlyTheRowsOfWhatMoved) {
  for (const char* name : {"a", "b", "c"}) put(name, name);
  quorva::Run task;
  {
    LedgerRun run(*db, entry());
    // The stop comes after the first move, so the rows of b and c, written ahead, are removed
    // again, and y doesn't count as a folder made by the run.
    run.move_all({move("a", "x/a"), move("b", "x/b"), move("c", "y/c")}, task,
                 [&](size_t, const auto&) { task.stop("enough"); });
  }  // Closed by going.
  EXPECT_THAT(tree(), ElementsAre("b: b", "c: c", "x/a: a"));
  EXPECT_THAT(rows("s"), ElementsAre("a -> x/a"));
  EXPECT_THAT(get_created_folders(db, "s"), ElementsAre(folder / "x"));
  EXPECT_EQ(get_session_status(db, "s"), "completed");
}

TEST_F(LedgerRunTest, AStopPartsNoFileFromWhatBelongsToIt) {
  std::vector<LedgerMove> moves;
  for (int i = 0; i < 2'401; ++i) {
    put(std::to_string(i), "");
    moves.push_back(move(std::to_string(i), "x/" + std::to_string(i)));
    // Groups of three: 0 leads 1 and 2, 3 leads 4 and 5, up to 2400, which stands alone.
    moves.back().goes_along = i % 3 != 0;
  }
  for (const size_t last : {0, 1, 1998, 1999}) {
    quorva::Run task;
    LedgerRun run(*db, {.id = std::to_string(last), .folder = folder, .prompt = {}});
    size_t moved = 0;
    run.move_all(moves, task, [&](size_t i, const auto&) {
      ++moved;
      if (i == last) task.stop("enough");
    });
    // A stop lets the group finish: at 1999 that is 1999 / 3 * 3 + 3 = 2001 files, the last group
    // being 1998 to 2000.
    EXPECT_EQ(moved, std::min<size_t>(last / 3 * 3 + 3, 2'401));
    for (size_t i = 0; i < moved; ++i)
      fs::rename(folder / "x" / std::to_string(i), folder / std::to_string(i));
  }
}

TEST_F(LedgerRunTest, GoesOnWithAnEntryAndLeavesItAsItWasWhenNothingMoves) {
  EXPECT_THROW(LedgerRun(*db, entry(true)), Error);
  put("a", "a");
  put("b", "b");
  // The temporary run closes at the end of the statement, so the entry is finished before it is
  // marked as undone.
  LedgerRun(*db, entry()).move(move("a", "x/a"));
  mark_session_undone(db, "s");

  LedgerRun(*db, entry(true)).move(move("gone", "x/gone"));
  EXPECT_EQ(get_session_status(db, "s"), "undone");
  {
    LedgerRun run(*db, entry(true));
    EXPECT_THROW(LedgerRun(*db, entry(true)), Error);  // Two at once.
    run.move(move("b", "y/b"));
  }
  const SortSession session = list_undoable_sessions(db).value();
  EXPECT_EQ(session.file_count, 2);
  EXPECT_EQ(session.undone_at, std::nullopt);
  EXPECT_THAT(get_created_folders(db, "s"), ElementsAre(folder / "x", folder / "y"));
}

TEST_F(LedgerRunTest, AFileTakesThePlaceOfAnotherOnlyWhenAsked) {
  put("a", "new");
  put("b", "old");
  LedgerRun run(*db, entry());
  EXPECT_EQ(run.move(move("a", "b", IfTaken::kReplace)).state, State::kMoved);
  EXPECT_THAT(tree(), ElementsAre("b: new"));
}

TEST_F(LedgerRunTest, WhatIsKnownOfFilesFollowsThemInTheOrderOfTheMoves) {
  for (const char* file : {"b", "a", "docs/x"}) {
    put(file, file);
    // The entity's id is the first name of the file, so sorting by it below shows where each one
    // ended: a at b, b at c, docs/x at y.
    upsert_indexed_file(db, (folder / file).native(), "", 1, 1, 1);
    Connection(db).run(
        "INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES (?, ?, '')", file,
        folder / file);
  }
  LedgerRun run(*db, entry());
  // With the first two applied in the other order, the records of a would be carried on from b to
  // c.
  expect_all_moved(run, {move("b", "c"), move("a", "b"), move("docs", "papers"), move("papers/x", "y")});
  run.close();

  const auto known = [&](std::string_view sql) {
    return Connection(db).all(sql, [&](const Row& row) { return short_path(row.text(0)); });
  };
  EXPECT_THAT(known("SELECT source_file_path FROM entity_mentions ORDER BY entity_id"),
              ElementsAre("b", "c", "y"));
  EXPECT_THAT(known("SELECT file_path FROM file_index ORDER BY 1"), ElementsAre("b", "c", "y"));
}

}  // namespace
}  // namespace quorva
