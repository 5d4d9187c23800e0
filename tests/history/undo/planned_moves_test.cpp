/*
 * Plans five hundred moves that can begin while more are still being added, then listens as they
 * are told. It covers the plain course, add, start, add and finish, and the one where the listener
 * throws and give_up() tells the rest. In both, what was told must fit the disk and the history.
 */
#include "history/undo/planned_moves.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "tests/history/folder_test_base.h"

namespace quorva {
namespace {

class PlannedMovesTest : public FolderTestBase {
 protected:
  std::vector<LedgerMove> many_moves() {
    std::vector<LedgerMove> moves;
    for (int i = 0; i < 500; ++i) {
      const std::string name = std::to_string(i);
      put(name, name);
      moves.push_back({.from = folder / name, .to = folder / "x" / name});
    }
    return moves;
  }
  LedgerRun run{*db, {.id = "s", .folder = folder, .prompt = {}}};
};

TEST_F(PlannedMovesTest, BeginWhileOthersAreAddedAndTellOfEachInItsTurn) {
  const std::vector<LedgerMove> moves = many_moves();
  PlannedMoves planned(&run, {});
  planned.add(moves[0]);
  planned.start();
  // Added after start(), so the moves may be under way meanwhile; the order told is still that of
  // adding.
  for (size_t i = 1; i < moves.size(); ++i) planned.add(moves[i]);
  size_t next = 0;
  planned.finish([&](size_t i, const LedgerMoveResult& result) {
    EXPECT_EQ(i, next++);
    EXPECT_EQ(result.place, moves[i].to);
    EXPECT_TRUE(std::filesystem::exists(result.place));
  });
  EXPECT_EQ(next, moves.size());
  EXPECT_EQ(run.close().moved, moves.size());
}

TEST_F(PlannedMovesTest, WhoeverGivesUpStillHearsOfAllThatHasMoved) {
  const std::vector<LedgerMove> moves = many_moves();
  std::vector<std::filesystem::path> told;
  // The index must equal the count told so far, which shows a gap or a repetition at once, also
  // across finish() and give_up().
  const auto note = [&](size_t i, const LedgerMoveResult& result) {
    EXPECT_EQ(i, told.size());
    told.push_back(result.place);
  };
  {
    PlannedMoves planned(&run, {});
    for (const LedgerMove& move : moves) planned.add(move);
    planned.start();
    // Notes before it throws, so move 2 counts as told and give_up() has to go on with 3.
    const auto fail = [&](size_t i, const LedgerMoveResult& result) {
      note(i, result);
      if (i == 2) throw std::runtime_error("a fault");
    };
    EXPECT_THROW(planned.finish(fail), std::runtime_error);
    // Inside the block, so that the plan is gone before the run is closed.
    planned.give_up(note);
  }
  run.close();
  // Somewhere from 3 to 500, depending on how far the moves had come.
  size_t moved = 0;
  for (const LedgerMove& move : moves) moved += std::filesystem::exists(move.to);
  EXPECT_EQ(told.size(), moved);
  const std::vector<FileOperation> rows = list_session_operations(db, "s");
  ASSERT_EQ(rows.size(), moved);  // History knows them, too.
  for (size_t i = 0; i < moved; ++i) EXPECT_EQ(rows[i].target_path, told[i]);
}

}  // namespace
}  // namespace quorva
