/*
 * Checks that history can tell, for a file where it lies now, whether a run with a certain prompt
 * had put it there. A move made under the prompt "own" stands for that run; sorts, undos and
 * changes by hand then come on top, and PlacedBy is asked again.
 */
#include "history/ledger/placed_by.h"

#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

class PlacedByTest : public UndoTestBase {
 protected:
  std::string file_by_rule(const std::string& from, const std::string& to) {
    LedgerRun run(*db, {.id = random_uuid(), .folder = folder, .prompt = "own"});
    run.move({.from = folder / from, .to = folder / to});
    return run.close().session_id;
  }
  bool is_own(const std::string& file) {
    return PlacedBy(*db).was_placed_by((folder / file).native(), read(file).size(),
                                       [](std::string_view prompt) { return prompt == "own"; });
  }
};

TEST_F(PlacedByTest, AnUndoTakesAFileBackToWhoeverHadPlacedItThere) {
  put("note", "note");
  const std::string rule = file_by_rule("note", "note scanned");
  const std::string sorted = sort({{"note scanned", "x/note scanned"}});
  EXPECT_TRUE(is_own("x/note scanned"));
  undo(sorted);
  EXPECT_TRUE(is_own("note scanned"));
  undo(rule);
  EXPECT_FALSE(is_own("note"));
}

TEST_F(PlacedByTest, AFileIsKnownInAFolderThatWasMoved) {
  put("note", "note");
  file_by_rule("note", "x/note");
  const std::string moved = sort({{"x", "y/x"}});
  EXPECT_TRUE(is_own("y/x/note"));
  undo(moved);
  EXPECT_TRUE(is_own("x/note"));
}

TEST_F(PlacedByTest, ANewFileIsNotTakenForOneThatAPersonHasMovedAway) {
  put("note", "note");
  file_by_rule("note", "x/note");
  std::filesystem::rename(folder / "x/note", folder / "kept");
  put("x/note", "another");
  PlacedBy past(*db);
  // Both places are looked up together: the renamed file still counts as the one that was moved,
  // while the new file under the old name has no moves.
  past.look_up({folder / "x/note", folder / "kept"});
  EXPECT_EQ(past.moves_of(folder / "kept").size(), 1);
  EXPECT_TRUE(past.moves_of(folder / "x/note").empty());
}

TEST_F(PlacedByTest, AFileWithSeveralNamesIsKnownWhereItWasPut) {
  put("note", "note");
  file_by_rule("note", "x/note");
  // Two names for one and the same file, so its identity fits both places.
  std::filesystem::create_hard_link(folder / "x/note", folder / "a copy");
  PlacedBy past(*db);
  past.look_up({folder / "a copy", folder / "x/note"});
  EXPECT_EQ(past.moves_of(folder / "x/note").size(), 1);
}

TEST_F(PlacedByTest, AnEditedFileIsANewOne) {
  put("note", "note");
  file_by_rule("note", "x/note");
  // As long as the old content, four bytes, so the size alone can't tell them apart.
  put("x/note", "edit");
  EXPECT_FALSE(is_own("x/note"));
}

}  // namespace
}  // namespace quorva
