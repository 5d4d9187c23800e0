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

TEST_F(PlannedMovesTest, AFaultOfTheCallerEndsThemAndHistoryKnowsWhatHasMoved) {
  {
    PlannedMoves planned(&run, {});
    for (const LedgerMove& move : many_moves()) planned.add(move);
    planned.start();
    const auto fail = [](size_t, const LedgerMoveResult&) { throw std::runtime_error("a fault"); };
    EXPECT_THROW(planned.finish(fail), std::runtime_error);
  }
  run.close();
  EXPECT_FALSE(rows("s").empty());
  for (const FileOperation& row : list_session_operations(db, "s")) {
    EXPECT_TRUE(std::filesystem::exists(row.target_path)) << row.target_path;
  }
}

}  // namespace
}  // namespace quorva
