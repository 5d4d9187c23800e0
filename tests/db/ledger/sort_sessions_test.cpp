/*
 * Follows rows of sort_sessions from opening to their end: closed with counts, reopened, undone,
 * deleted when empty, or closed after an interruption. The tests call these functions in the order
 * a run would and compare the row as one line of text made by state(). Operations written with
 * record() matter because the functions that clean up count them to decide what a session did. The
 * folders that a session created are kept with it and tested last.
 */
#include "db/ledger/sort_sessions.h"

#include <gmock/gmock.h>

#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class SortSessions : public LedgerTestBase {
 protected:
  // "completed 3 files 1 folders 20 ms"
  std::string state(std::string_view id) {
    // Joining NULL to a text gives NULL in SQL, so a missing duration shows as "unfinished". A
    // missing row gives no value at all and shows as "gone".
    return Connection(db)
        .first(
            "SELECT status || ' ' || file_count || ' files ' || folders_created || ' folders '"
            " || COALESCE(duration_ms || ' ms', 'unfinished') FROM sort_sessions WHERE id = ?",
            [](const Row& row) { return row.text(0); }, id)
        .value_or("gone");
  }
};

TEST_F(SortSessions, AreOpenedClosedContinuedAndUndone) {
  create_in_progress_session(db, "s", R"(\\?\C:\Users/me)", {});
  EXPECT_EQ(state("s"), "in_progress 0 files 0 folders unfinished");
  EXPECT_EQ(get_session_folder_path(db, "s"), R"(C:\Users\me)");
  EXPECT_EQ(get_session_type(db, "s"), "sort");
  EXPECT_THROW(create_in_progress_session(db, "s", "/t", {}), DatabaseError);

  add_session_counts(db, "s", 3, 1, {});
  // Closing without a duration stores 0 ms, not NULL, so the session doesn't look unfinished.
  EXPECT_EQ(state("s"), "completed 3 files 1 folders 0 ms");
  reopen_completed_session(db, "s");
  EXPECT_EQ(get_session_status(db, "s"), "in_progress");
  add_session_counts(db, "s", 2, 0, 20);
  // Counts add up over the parts of a run: 3 + 2 files and 1 + 0 folders.
  EXPECT_EQ(state("s"), "completed 5 files 1 folders 20 ms");

  record("s", "/t/a", "/t/b");
  record("other", "/t/c", "/t/d");
  mark_session_undone(db, "s");
  EXPECT_TRUE(list_session_operations(db, "s")[0].undone);
  EXPECT_FALSE(list_session_operations(db, "other")[0].undone);
  // Undone is final for both of these calls: neither the counts nor the status change.
  add_session_counts(db, "s", 1, 1, 1);
  reopen_completed_session(db, "s");
  EXPECT_EQ(state("s"), "undone 5 files 1 folders 20 ms");
  EXPECT_EQ(get_session_status(db, "none"), std::nullopt);
}

TEST_F(SortSessions, LeaveNothingWhenNothingMoved) {
  create_in_progress_session(db, "empty", "/t", {});
  create_in_progress_session(db, "completed", "/t", "By year");
  add_session_counts(db, "completed", 0, 0, 5);
  record("moved", "/t/a", "/t/b");
  EXPECT_TRUE(delete_empty_in_progress_session(db, "empty"));
  // The answer tells whether a row was deleted, so a second call says no. The other two stay as
  // well: one has ended, though with no files, and one has an operation.
  EXPECT_FALSE(delete_empty_in_progress_session(db, "empty"));
  EXPECT_FALSE(delete_empty_in_progress_session(db, "completed"));
  EXPECT_FALSE(delete_empty_in_progress_session(db, "moved"));
}

TEST_F(SortSessions, ThatWereCutOffEndWithWhatTheyDid) {
  create_in_progress_session(db, "empty", "/t", {});
  record("cut off", "/t/1", "/t/x/1");
  record("cut off", "/t/2", "/t/x/2", "folder_move");
  mark_undone(record("cut off", "/t/3", "/t/x/3"));
  create_in_progress_session(db, "ended", "/t", {});
  add_session_counts(db, "ended", 9, 1, 5);

  const ReconciledSessions reconciled = reconcile_interrupted_sessions(db);
  ASSERT_EQ(reconciled.adopted.size(), 1u);
  // Every row counts as a file here, the folder move and the undone one included. The folder move
  // is also counted by itself.
  EXPECT_EQ(reconciled.adopted[0].files, 3);
  EXPECT_EQ(reconciled.adopted[0].folders, 1);
  EXPECT_EQ(reconciled.discarded, 1);
  EXPECT_EQ(state("empty"), "gone");
  // The moved folder isn't written as a created one, so the row says 0 folders. The duration stays
  // empty, as nobody knows when the run ended.
  EXPECT_EQ(state("cut off"), "completed 3 files 0 folders unfinished");
  EXPECT_EQ(state("ended"), "completed 9 files 1 folders 5 ms");
}

TEST_F(SortSessions, OfUndosAreClosedWithWhatTheyPutBack) {
  record("sort", "/t/a", "/t/b");
  create_undo_session(db, "unfinished", "sort", 0, {});
  create_undo_session(db, "finished", "sort", 4, 10);
  // The parent doesn't exist, so there is no folder to take over and "unknown" is stored instead.
  create_undo_session(db, "of another", "no such session", 0, {});
  create_restore_session(db, "restore-all-1", "/t", 12);
  create_restore_session(db, "Restore-all-2", "/t", 12);
  create_restore_session(db, "restore_all-3", "/t", 12);
  record("unfinished", "/t/b", "/t/a", "undo_move");
  record("restore-all-1", "/t/b", "/t/a", "undo_move");
  EXPECT_EQ(get_session_folder_path(db, "unfinished"), "/home/t/sort");
  EXPECT_EQ(get_session_folder_path(db, "of another"), "unknown");

  // Of the two undos of "sort" just the one without a duration is closed, with its one recorded
  // operation as the count. The finished one keeps its 4 files.
  EXPECT_EQ(close_undo_children(db, "sort"), 1);
  EXPECT_EQ(state("unfinished"), "completed 1 files 0 folders 0 ms");
  EXPECT_EQ(state("finished"), "completed 4 files 0 folders 10 ms");
  EXPECT_EQ(state("of another"), "completed 0 files 0 folders unfinished");

  // The prefix must fit exactly, so a capital letter or an underscore in place of the hyphen keeps
  // a session out.
  EXPECT_EQ(close_restore_sweeps(db, "restore-all-"), 1);
  EXPECT_EQ(state("restore-all-1"), "completed 1 files 0 folders 0 ms");
  EXPECT_EQ(state("Restore-all-2"), "completed 0 files 0 folders unfinished");
  EXPECT_EQ(state("restore_all-3"), "completed 0 files 0 folders unfinished");
}

TEST_F(SortSessions, KeepTheFoldersThatTheyMade) {
  create_in_progress_session(db, "s", "/t", {});
  record_created_folders(db, "s", {"/t/2024", "/t/\"odd\"\n"});
  // New folders are added behind the known ones, and each path is kept once. /T/2025 differs in
  // case and counts as another folder.
  record_created_folders(db, "s", {"/t/2024", "/t/2025", "/t/2025", "/T/2025"});
  EXPECT_THAT(get_created_folders(db, "s"), ElementsAre("/t/2024", "/t/\"odd\"\n", "/t/2025", "/T/2025"));

  // Text that isn't a list of strings is read as no folders instead of raising an error, and the
  // next write below starts a new list.
  for (const char* damaged : {"not a list", "{\"a\":1}", "[1]", ""}) {
    Connection(db).run("UPDATE sort_sessions SET created_folders = ?", damaged);
    EXPECT_THAT(get_created_folders(db, "s"), IsEmpty()) << damaged;
  }
  record_created_folders(db, "s", {"/t/new"});
  EXPECT_THAT(get_created_folders(db, "s"), ElementsAre("/t/new"));
  // Writing for a session that doesn't exist neither throws nor creates one.
  record_created_folders(db, "none", {"/t/new"});
  EXPECT_THAT(get_created_folders(db, "none"), IsEmpty());
}

}  // namespace
}  // namespace quorva
