/*
 * Makes rows look as if their undo had not been noted, lets the program settle them, and looks at
 * the status they get. A run counts as undone when its files are back, but not when a person has
 * since moved them out again.
 */
#include "history/undo/old_rows.h"

#include <gmock/gmock.h>

#include "db/ledger/session_history.h"
#include "db/settings.h"
#include "history/undo/file_revert.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

class OldRowsTest : public UndoTestBase {
 protected:
  // As earlier versions did.
  void let_stand(const std::string& run) {
    // Marks all rows of the run as standing, though the files stay where they are. The setting is
    // removed too, so that the database doesn't claim the settling was done.
    std::vector<std::string> rows;
    for (const FileOperation& row : list_session_operations(db, run)) rows.push_back(row.id);
    let_file_operations_stand(db, rows);
    write_setting(db, "old_rows_are_settled", "");
    Connection(db).run("DELETE FROM settings WHERE key = 'old_rows_are_settled'");
  }
  std::string status(const std::string& run) { return get_session_status(db, run).value(); }
};

// Undoing the first run takes the file home from y/a, past the second run, which so has nothing
// left to undo. It gets the time of that undo, not the time of the settling.
TEST_F(OldRowsTest, ARunWhoseFilesAllWentBackIsUndone) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string first = sort({{"a", "x/a"}});
  const std::string second = sort({{"x/a", "y/a"}});
  const std::string undo_id = undo(first).undo_session_id;
  const std::string reverted = sort({{"b", "x/b"}});
  execute_file_revert(*db, (folder / "x/b").native(), (folder / "b").native(), {}, false);
  for (const std::string& run : {second, reverted}) let_stand(run);

  settle_old_rows(*db);
  EXPECT_EQ(status(second), "undone");
  EXPECT_EQ(undone_session(db, second)->undone_at, get_session_created_at(db, undo_id));
  EXPECT_EQ(status(reverted), "undone");
}

TEST_F(OldRowsTest, WhatThePersonHasTakenAwayAgainCanBeUndone) {
  put("a", "a");
  const std::string run = sort({{"a", "x/a"}});
  undo(run);
  move_by_hand("a", "x/a");
  let_stand(run);
  settle_old_rows(*db);
  EXPECT_EQ(status(run), "completed");
}

// Without identities a folder is known by its path alone. in/a is still there when they are filled
// in, and is found after its renaming; in/b had been renamed before.
TEST_F(OldRowsTest, AFolderThatWasMovedLongAgoIsFoundWhenThePersonRenamesIt) {
  for (const char* file : {"a/x", "b/y"}) put(file, file);
  const std::string first = sort({{"a", "in/a"}});
  const std::string second = sort({{"b", "in/b"}});
  Connection(db).run("UPDATE file_operations SET identity = NULL");
  move_by_hand("in/b", "in/renamed before");
  identify_moved_folders(*db);
  move_by_hand("in/a", "in/renamed");
  EXPECT_EQ(undo(first).files_restored, 1);
  EXPECT_EQ(undo(second).files_failed, 1);  // It can't be told from other folders.
  // The found folder goes back to the top but keeps the name the person gave it.
  EXPECT_THAT(tree(), testing::ElementsAre("in/renamed before/y: b/y", "renamed/x: a/x"));
}

}  // namespace
}  // namespace quorva
