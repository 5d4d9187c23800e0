/*
 * Moves five hundred files in one run and listens to what is told of each. The listener must hear
 * of the moves in their order with the file already in place, and a listener that throws must
 * leave a history that fits the disk.
 */
#include "history/undo/move_beside.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "tests/history/folder_test_base.h"

namespace quorva {
namespace {

class MoveBesideTest : public FolderTestBase {
 protected:
  // Creates the files as well, so the moves can really be made.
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

TEST_F(MoveBesideTest, TellsOfEachMoveInItsTurn) {
  const std::vector<LedgerMove> moves = many_moves();
  size_t next = 0;
  move_beside(run, moves, {}, [&](size_t i, const LedgerMoveResult& result) {
    EXPECT_EQ(i, next++);
    EXPECT_EQ(result.place, moves[i].to);
    EXPECT_TRUE(std::filesystem::exists(result.place));
  });
  EXPECT_EQ(next, moves.size());
  EXPECT_EQ(run.close().moved, moves.size());
}

// How many have moved by then isn't fixed, so the test asks just that some are recorded and that
// each recorded one lies at its target.
TEST_F(MoveBesideTest, AFaultOfTheCallerEndsItAndHistoryKnowsWhatHasMoved) {
  const auto fail = [](size_t, const LedgerMoveResult&) { throw std::runtime_error("a fault"); };
  EXPECT_THROW(move_beside(run, many_moves(), {}, fail), std::runtime_error);
  run.close();
  EXPECT_FALSE(rows("s").empty());
  for (const FileOperation& row : list_session_operations(db, "s")) {
    EXPECT_TRUE(std::filesystem::exists(row.target_path)) << row.target_path;
  }
}

}  // namespace
}  // namespace quorva
