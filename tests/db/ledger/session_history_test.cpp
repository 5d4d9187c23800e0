/*
 * Checks the questions that are asked about past sessions: the paged and searched history, what
 * can be undone or restored, which undos broke off, and the usage counts. Most tests open and
 * close sessions with complete() and then add operations with record(), because many answers
 * depend on whether a session still has standing operations. The order of these calls matters, as
 * results come newest first unless a page asks otherwise. Tests about periods of time hold the
 * clock fixed and move it forward themselves.
 */
#include "db/ledger/session_history.h"

#include <gmock/gmock.h>

#include <chrono>

#include "base/clock.h"
#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

using std::chrono::days;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Lends the tests a way to write a finished session and to read lists as bare ids, in the order in
// which they were returned.
class SessionHistory : public LedgerTestBase {
 protected:
  // Adding counts is what closes the session. The one file exists as a number alone: a test that
  // needs an operation row must call record() as well.
  void complete(const std::string& id, std::optional<std::string_view> prompt = {},
                std::string_view folder = "/t") {
    create_in_progress_session(db, id, folder, prompt);
    add_session_counts(db, id, 1, 0, 10);
  }
  std::vector<std::string> listed(const HistoryPage& page) {
    std::vector<std::string> ids;
    for (const HistoryEntry& entry : list_sort_history(db, page)) ids.push_back(entry.session.id);
    return ids;
  }
  std::vector<std::string> restorable(std::optional<std::string_view> folder, bool automations_only = false) {
    std::vector<std::string> ids;
    for (const RestorableSession& session : list_restorable_sessions(db, folder, automations_only)) {
      ids.push_back(session.id);
    }
    return ids;
  }
};

TEST_F(SessionHistory, IsReadPageByPageAndSearched) {
  complete("1", "Invoices by year", "/t/Documents");
  complete("2", {}, "/t/invoices");
  complete("3", "Photos");
  // This session has never been completed, so the lists and the count below leave it out.
  create_in_progress_session(db, "running", "/t", {});

  EXPECT_THAT(listed({}), ElementsAre("3", "2", "1"));
  // The offset counts in the chosen direction: from 1, 2, 3 it skips "1".
  EXPECT_THAT(listed({.limit = 2, .offset = 1, .oldest_first = true}), ElementsAre("2", "3"));
  // Case is ignored, and both prompt and folder are searched: "2" is found by its folder, "1" by
  // its prompt.
  EXPECT_THAT(listed({.search = "INVOICE"}), ElementsAre("2", "1"));
  EXPECT_THAT(listed({.search = ""}), ElementsAre("3", "2", "1"));
  // The text is searched for as it stands, and the count that follows still finds its table.
  EXPECT_THAT(listed({.search = "'; DROP TABLE sort_sessions; --"}), IsEmpty());
  EXPECT_EQ(count_finished_sessions(db), 3);
}

TEST_F(SessionHistory, TellsWhatBecameOfARun) {
  complete("s", "Tidy");
  mark_undone(record("s", "/t/a", "/t/b"));
  record("s", "/t/c", "/t/_Duplicates/c", "duplicate_move");
  set_session_preflight(db, "s", 2);
  create_undo_session(db, "undo", "s", 1, 5);
  // An undo alone doesn't count as reapplying. The flag turns true once the undo session is itself
  // undone.
  EXPECT_FALSE(list_sort_history(db, {.search = "Tidy"})[0].reapplied_after_undo);
  mark_session_undone(db, "undo");
  // Fixed words replace the real times so that the whole JSON text can be compared.
  Connection(db).run(
      "UPDATE sort_sessions SET created_at = 'then', last_preflight_at = 'later' WHERE id = 's'");

  // The set-aside duplicate counts among the operations, which gives opsTotal 2 with 1 restored.
  // fileCount is 1 because complete() wrote it; record() doesn't raise it.
  EXPECT_EQ(
      json::to_json_string(list_sort_history(db, {.search = "Tidy"})),
      R"([{"id":"s","folderPath":"/t","prompt":"Tidy","fileCount":1,"foldersCreated":0,"status":"completed",)"
      R"("createdAt":"then","undoneAt":null,"durationMs":10,"sessionType":"sort","parentSessionId":null,)"
      R"("lastPreflightAt":"later","lastPreflightRestorable":2,"opsTotal":2,"opsRestored":1,)"
      R"("reappliedAfterUndo":true,"duplicatesSetAside":1,"wasCutOff":false}])");
}

TEST_F(SessionHistory, TellsOfAnUndoOnceItHasPutSomethingBack) {
  complete("s");
  // An undo begun with 0 files and no duration has put nothing back so far, so it stays out of the
  // history until its first operation is recorded.
  create_undo_session(db, "undo", "s", 0, {});
  EXPECT_THAT(listed({}), ElementsAre("s"));
  EXPECT_EQ(count_finished_sessions(db), 1);
  record("undo", "/t/b", "/t/a", "undo_move");
  EXPECT_THAT(listed({}), ElementsAre("undo", "s"));
  EXPECT_EQ(count_finished_sessions(db), 2);
}

TEST_F(SessionHistory, TellsWhatWasCutOffUntilItIsContinued) {
  const auto cut_off = [&] { return list_sort_history(db, {})[0].was_cut_off; };
  complete("s");
  record("s", "/t/a", "/t/b");
  EXPECT_FALSE(cut_off());
  reopen_completed_session(db, "s");
  // The session was in progress without an end, as after a crash. It has an operation, so it is
  // closed and kept rather than discarded, and then counts as cut off.
  reconcile_interrupted_sessions(db);
  EXPECT_TRUE(cut_off());
  reopen_completed_session(db, "s");
  add_session_counts(db, "s", 1, 0, 5);
  EXPECT_FALSE(cut_off());
  reopen_completed_session(db, "s");  // A rule goes on with it.
  // Though in progress again, the run stays in the history and in the count because it had ended
  // before.
  EXPECT_EQ(count_finished_sessions(db), 1);
  EXPECT_FALSE(cut_off());
}

TEST_F(SessionHistory, OffersTheNewestRunThatCanBeUndone) {
  // Despite its name the function yields at most one session, and nullopt when there is none.
  EXPECT_EQ(list_undoable_sessions(db), std::nullopt);
  EXPECT_FALSE(latest_undoable_session_id(db, ""));

  complete("older");
  record("older", "/t/a", "/t/b");
  // Each session from here on is newer than "older" but drops out: everything was put back, it is
  // itself an undo or a revert, or it is still in progress.
  complete("put back");
  mark_undone(record("put back", "/t/c", "/t/d"));
  create_undo_session(db, "undo", "put back", 1, 5);
  record("undo", "/t/d", "/t/c", "undo_move");
  create_undo_session(db, "revert", "", 1, {});
  Connection(db).run("UPDATE sort_sessions SET session_type = 'revert' WHERE id = 'revert'");
  record("revert", "/t/e", "/t/f", "revert_move");
  record("running", "/t/g", "/t/h");

  EXPECT_EQ(list_undoable_sessions(db)->id, "older");
  EXPECT_TRUE(latest_undoable_session_id(db, "older"));
  // The answer is a yes or no about the given id, so "revert" gets a no although an undoable
  // session exists.
  EXPECT_FALSE(latest_undoable_session_id(db, "revert"));
}

TEST_F(SessionHistory, RestoresOnlyWhatLiesInTheFolder) {
  for (const char* folder :
       {"/t/Docs", "/t/Docs/2024", "/t/Docs2", "/t/docs", "/t/Do_s", "/t", R"(C:\Docs)", R"(D:\Docs\x)"}) {
    complete(folder, {}, folder);
    // A session needs a standing operation to be restorable at all, so the folder is left as the
    // single difference between these runs.
    record(folder, "/t/from", "/t/to");
  }
  // The folder itself and what lies below it are found, but not /t/Docs2, which shares the
  // beginning, nor /t/docs, which differs in case.
  EXPECT_THAT(restorable("/t/Docs"), ElementsAre("/t/Docs/2024", "/t/Docs"));
  EXPECT_THAT(restorable("/t/Docs/"), ElementsAre("/t/Docs/2024", "/t/Docs"));
  // The underscore stands for itself; as a LIKE wildcard it would also match /t/Docs.
  EXPECT_THAT(restorable("/t/Do_s"), ElementsAre("/t/Do_s"));
  EXPECT_THAT(restorable("/t/%"), IsEmpty());
  EXPECT_THAT(restorable(R"(\\?\D:\Docs)"), ElementsAre(R"(D:\Docs\x)"));
  // The two Windows folders don't lie under "/", which leaves six of eight. An empty or absent
  // folder sets no limit.
  EXPECT_THAT(restorable("/").size(), 6u);
  EXPECT_THAT(restorable("").size(), 8u);
  EXPECT_THAT(restorable({}).size(), 8u);
}

TEST_F(SessionHistory, RestoresRunsThatChangedSomething) {
  complete("sort", "Rules for my photos");
  record("sort", "/t/a", "/t/b");
  // One operation of "sort" is undone and one still stands, which is enough to keep the session
  // restorable.
  mark_undone(record("sort", "/t/c", "/t/d"));
  complete("automation", "Rule: Photos");
  record("automation", "/t/a", "/t/b");
  complete("put back");
  mark_undone(record("put back", "/t/a", "/t/b"));
  create_undo_session(db, "undo", "put back", 1, 5);
  record("undo", "/t/b", "/t/a", "undo_move");
  record("running", "/t/a", "/t/b");

  EXPECT_THAT(restorable({}), ElementsAre("automation", "sort"));
  // An automation is told by its prompt: "Rule: Photos" counts, "Rules for my photos" doesn't.
  EXPECT_THAT(restorable({}, true), ElementsAre("automation"));
}

TEST_F(SessionHistory, RemembersUndosThatNeverFinished) {
  FixedClock clock(WallTime(days(20000)));
  complete("half", "Tidy", "/t/half");
  record("half", "/t/1", "/t/x/1");
  mark_undone(record("half", "/t/2", "/t/x/2"));
  complete("whole");
  mark_undone(record("whole", "/t/3", "/t/x/3"));
  create_undo_session(db, "long ago", "half", 0, {});
  record("long ago", "/t/x/2", "/t/2", "undo_move");
  create_restore_session(db, "restore-all-old", "/t", 5);

  clock.advance(days(40));
  // The first undo and the first restore began 40 days ago, so a limit of 30 days leaves them out.
  const std::string since = time_text(wall_now() - days(30));
  EXPECT_THAT(list_interrupted_undos_by_parent(db, since), IsEmpty());
  EXPECT_EQ(list_interrupted_restore_sessions(db, since, "restore-all-"), std::nullopt);

  create_undo_session(db, "again", "half", 0, {});
  record("again", "/t/x/1", "/t/1", "undo_move");  // Nobody could tell yet whether it had moved.
  // Nothing of "whole" is left to put back, so this undo isn't reported although it has no end.
  // The revert below has no parent to be listed under.
  create_undo_session(db, "of whole", "whole", 0, {});
  create_undo_session(db, "revert", "", 1, {});
  create_restore_session(db, "restore-all-new", "/t", 5);
  record("restore-all-new", "/t/1", "/t/1 (moving)", "undo_move");  // Two change places.
  record("restore-all-new", "/t/2", "/t/1", "undo_move");
  record("restore-all-new", "/t/1 (moving)", "/t/2", "undo_move");
  // Settling takes the restore off the list of cut-off sessions, yet further down it is still
  // reported as interrupted.
  EXPECT_THAT(list_cut_off_sessions(db), Contains("restore-all-new"));
  settle_cut_off_session(db, "restore-all-new");
  EXPECT_THAT(list_cut_off_sessions(db), Not(Contains("restore-all-new")));
  const std::vector<UnfinishedUndo> undos = list_interrupted_undos_by_parent(db, since);
  ASSERT_EQ(undos.size(), 1u);
  EXPECT_EQ(undos[0].parent_id, "half");
  EXPECT_EQ(undos[0].last_started, get_session_created_at(db, "again"));
  EXPECT_EQ(undos[0].folder_path, "/t/half");
  EXPECT_EQ(undos[0].prompt, "Tidy");
  EXPECT_EQ(undos[0].put_back, 1);
  // Three rows stand for two files: the step to "/t/1 (moving)" is a stopover and isn't counted.
  EXPECT_EQ(list_interrupted_restore_sessions(db, since, "restore-all-")->put_back, 2);
  // The prefix is compared with its case, so "Restore-" doesn't fit "restore-all-new".
  EXPECT_EQ(list_interrupted_restore_sessions(db, since, "Restore-"), std::nullopt);
}

TEST_F(SessionHistory, CountsWhatWasSortedLately) {
  FixedClock clock(WallTime(days(20000)));
  complete("long ago");
  record("long ago", "/t/0", "/t/x/0");
  clock.advance(days(31));
  complete("sort");
  record("sort", "/t/1", "/t/x/1");
  record("sort", "/t/2", "/t/x/2");
  record("sort", "/t/5", "/t/_Duplicates/5", "duplicate_move");
  mark_undone(record("sort", "/t/3", "/t/x/3"));
  complete("automation", "Rule: Photos");
  record("automation", "/t/6", "/t/x/6");
  record("automation", "/t/7", "/t/x/7");

  const UsageDigest digest = usage_digest_counts(db, 30);
  // Two moves of "sort" and two of the automation count; the duplicate and the undone move don't.
  // With 60 days the move of "long ago" makes it five.
  EXPECT_EQ(digest.moves, 4);
  // Automation runs aren't counted as sorts, though their moves are part of the total.
  EXPECT_EQ(digest.sorts, 1);
  EXPECT_EQ(digest.automation_moves, 2);
  EXPECT_EQ(usage_digest_counts(db, 60).moves, 5);
}

}  // namespace
}  // namespace quorva
