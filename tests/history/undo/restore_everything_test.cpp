/*
 * Runs a restore of everything, and the preview that announces it, against real files and a ledger
 * of moves, and compares what is on the disk afterwards. A typical test writes files whose text
 * tells where they began, lets recorded runs move them, changes things by hand behind the ledger's
 * back, and then calls preview and restore. The preview has to come first, as the restore changes
 * the very state that it counts. The expected tree lists files as "path: text" and empty folders
 * with a slash at the end, so a folder left behind shows up too. Later tests deal with files that
 * an earlier undo put beside their own place, with undos that were cut off, and with folders that
 * were merged, renamed or nested.
 */
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <functional>

#include "db/ledger/session_history.h"
#include "db/settings.h"
#include "history/undo/interrupted_undos.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The helpers build a new UndoContext for each call, so a second preview or restore in a test goes
// by the ledger and the disk, not by what the former call kept in its context. An empty
// RestoreScope stands for everything; a scope with a folder narrows the call to that folder.
class RestoreEverythingTest : public UndoTestBase {
 protected:
  RestoreResult restore(const RestoreScope& scope = {}) {
    UndoContext context = undo_search_roots({}, {});
    return restore_everything_sweep(*db, scope, context);
  }

  RestorePreview preview(const RestoreScope& scope = {}) {
    UndoContext context = undo_search_roots({}, {});
    return preview_restore_everything_scan(*db, scope, context);
  }

  // Makes the named folder itself the sorted folder of the run, not the test's own folder, which
  // matters to the tests of scopes. The text of the file is the name it was given:
  // sort_alone("Docs") leaves "Docs/x/a" with the text "Docs", so the tree still tells whose file
  // it is after folders have changed names.
  void sort_alone(const std::string& name) {
    put(name + "/a", name);
    LedgerRun run(*db, {.id = random_uuid(), .folder = folder / name, .prompt = {}});
    run.move({.from = folder / name / "a", .to = folder / name / "x/a"});
  }

  // Stops it as soon as it tells of progress when this is so.
  void stop_restore_when(const std::function<bool()>& is_time) {
    // Guards against a test that passes without a stop: if the condition never holds while
    // progress is told, this stays false and the check below fails.
    bool was_stopped = false;
    quorva::TaskList tasks;
    // Declared before it is assigned because the callback captures it by reference and has to stop
    // the very run that start returns.
    quorva::Run run;
    run = tasks.start("restore", [&](std::string_view, std::string) {
      if (!is_time()) return;
      run.stop("enough");
      was_stopped = true;
    });
    UndoContext context = undo_search_roots(run, {});
    // With no pause between reports, a state that lasts a moment, such as a file under a name in
    // between, can be seen by the callback before it is gone.
    context.pause_between_reports = {};
    const bool was_cancelled = restore_everything_sweep(*db, {}, context).cancelled;
    EXPECT_TRUE(was_stopped);
    // Exactly one of the two may be true: a cancelled restore must leave something restorable, and
    // one that says it wasn't cancelled must have left nothing. So a stop that comes too late to
    // matter can't be passed off as a cancellation.
    EXPECT_NE(was_cancelled, list_restorable_sessions(db, {}, false).empty());
  }
};

// The first run knew the file as "b", the second as "c". It now lies at "y/c", so only the newest
// recorded name leads to it, while its home is still the "a" from which the first run took it. Two
// runs moved it, yet it counts as one file.
TEST_F(RestoreEverythingTest, FindsWhatThePersonMovedByTheNameOfTheLastRun) {
  put("a", "a");
  sort({{"a", "x/b"}});
  sort({{"x/b", "x/c"}});
  move_by_hand("x/c", "y/c");
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(restore_everything_sweep(*db, {}, context).files_restored, 1u);
  EXPECT_EQ(read("a"), "a");
}

// Home is where the file lay before the runs that are still open. The first run is undone while
// both items are in A again, so it has no claim left when they are later sorted out of B.
TEST_F(RestoreEverythingTest, WhatThePersonHadTakenHomeAndThenElsewhereStaysThere) {
  for (const char* file : {"A/a", "A/in/b", "B/c"}) put(file, file);
  const std::string first = sort({{"A/a", "Z/a"}, {"A/in", "Z/in"}});
  for (const char* item : {"a", "in"}) move_by_hand(fs::path("Z") / item, fs::path("A") / item);
  UndoContext context = undo_search_roots({}, {});
  undo_session(*db, first, {}, context);
  for (const char* item : {"a", "in"}) move_by_hand(fs::path("A") / item, fs::path("B") / item);
  sort({{"B/a", "Y/a"}, {"B/in", "Y/in"}});
  // The second round must change nothing: once back in B, the items may not travel on to A, which
  // stays as an empty folder.
  for (int times = 0; times < 2; ++times) {
    restore();
    EXPECT_THAT(tree(), ElementsAre("A/", "B/a: A/a", "B/c: B/c", "B/in/b: A/in/b"));
  }
}

// Recorded paths are followed through later renames of the folders in them. The ledger says
// "A/in/a", but A has become B by hand, so the file goes to "B/in/a" and no new A is made.
TEST_F(RestoreEverythingTest, AFileGoesHomeToItsFolderWhoeverHasMovedThatSince) {
  for (const char* file : {"A/in/a", "A/b", "Y/y"}) put(file, file);
  sort({{"A/in/a", "A/a"}});
  move_by_hand("A", "B");
  sort({{"B", "Y/B"}});
  restore();
  EXPECT_THAT(tree(), ElementsAre("B/b: A/b", "B/in/a: A/in/a", "Y/y: Y/y"));
  move_by_hand("B", "C");
  sort({{"C/in/a", "x/a"}});
  // This time a person puts the folder into Y as D, which no run has recorded. The file comes back
  // to "Y/D/in/a", and the folder stays where the person put it.
  move_by_hand("C", "Y/D");
  restore();
  const std::vector<std::string> after = {"Y/D/b: A/b", "Y/D/in/a: A/in/a", "Y/y: Y/y"};
  EXPECT_EQ(tree(), after);
  sort({{"Y/y", "z/y"}});
  restore();
  EXPECT_EQ(tree(), after) << "others stay where they are";
}

// A file that is already at home isn't counted at all, while one whose place is taken is counted
// but not promised. Here "a" is found in y but a new "a" has its place, and "b" has been taken
// home by hand, which leaves one file.
TEST_F(RestoreEverythingTest, PromisesNoFileWhosePlaceIsTaken) {
  for (const char* file : {"a", "b"}) put(file, file);
  sort({{"a", "x/a"}, {"b", "x/b"}});
  move_by_hand("x/a", "y/a");
  put("a", "new");
  move_by_hand("x/b", "b");
  // The call needs "this->" because the new variable hides the method of the same name even within
  // its own initializer.
  const RestorePreview preview = this->preview();
  EXPECT_EQ(preview.files_whose_spot_is_taken, 1u);
  EXPECT_EQ(preview.files, 1u) << "b is at home";
}

// A can't go back because a new A is there, B has been deleted, and c has a new file in its place.
// The two files whose spot is taken are c and the one inside A.
TEST_F(RestoreEverythingTest, CountsFoldersThatStay) {
  for (const char* file : {"A/a", "B/b", "c"}) put(file, file);
  sort({{"A", "x/A"}, {"B", "x/B"}, {"c", "x/c"}});
  for (const char* file : {"A/new", "c"}) put(file, "new");
  fs::remove_all(folder / "x/B");
  const RestorePreview preview = this->preview();
  EXPECT_EQ(preview.files_whose_spot_is_taken, 2u);
  EXPECT_EQ(preview.folders_whose_spot_is_taken, 1u);
  EXPECT_EQ(preview.folders_staying, 1u);
  EXPECT_EQ(preview.folders_not_found, 1u);
  // The restore counts A and B together as folders that stay, where the preview tells B apart as
  // not found. Neither call may settle B for good, so the next preview names it again.
  EXPECT_EQ(restore().folders_staying, 2u);
  EXPECT_EQ(this->preview().folders_not_found, 1u) << "each time";
}

TEST_F(RestoreEverythingTest, ADeletedFileIsNamedEachTimeAndComesHomeWhenItTurnsUpAgain) {
  for (const char* file : {"a", "b"}) put(file, file);
  sort({{"a", "x/a"}});
  sort({{"b", "y/b"}});
  // Takes a preview and then a restore, and demands the same errors and the same counts of both.
  // It returns whether one file stays, so each later use also shows that the restore before it
  // hasn't written the lost file off.
  const auto is_told = [&](const std::string& why) {
    const RestorePreview before = preview();
    EXPECT_THAT(texts(before.errors), ElementsAre(testing::HasSubstr(why)));
    const RestoreResult result = restore();
    EXPECT_EQ(texts(result.errors), texts(before.errors));
    EXPECT_EQ(result.files_restored, before.files_ready);
    EXPECT_EQ(result.files_failed, before.files_staying);
    return before.files_staying == 1;
  };
  const std::string gone = "File not found: " + (folder / "x/a").native();
  fs::remove(folder / "x/a");
  // Both runs are still open, but a run whose only file is lost has nothing to put back and isn't
  // counted. After the first restore has brought b home, the count falls to zero.
  EXPECT_EQ(preview().sessions, 1u) << "that of b";
  EXPECT_TRUE(is_told(gone));
  EXPECT_TRUE(is_told(gone)) << "though it is all that is left";
  EXPECT_EQ(preview().sessions, 0u);
  // The file turns up with its old text, but beside the sorted folder and not in it. It is
  // reported as lying outside and left there.
  put("../a", "a");
  EXPECT_TRUE(is_told("outside the sorted folder"));
  fs::remove(folder / "../a");

  // The setting is a JSON list of paths. With x named in it as a mount point, the same missing
  // file is explained by a disk that isn't connected and not by a deletion.
  write_setting(*db, "mount_points_seen", fmt::format(R"(["{}"])", (folder / "x").native()));
  EXPECT_TRUE(is_told("is not connected"));
  write_setting(*db, "mount_points_seen", "[]");
  put("x", "a file in the place of its folder");
  EXPECT_TRUE(is_told(gone));
  fs::remove(folder / "x");
  // The right name at the right place isn't enough: the text differs, so this file isn't taken for
  // the lost one, and the restore must leave it untouched.
  put("x/a", "a new one");
  EXPECT_TRUE(is_told("a was not found. What is at " + (folder / "x/a").native()));
  EXPECT_EQ(read("x/a"), "a new one");

  put("x/a", "a");  // Out of the wastebasket.
  EXPECT_EQ(preview().files_ready, 1u);
  EXPECT_EQ(restore().files_restored, 1u);
  EXPECT_THAT(list_restorable_sessions(db, {}, false), IsEmpty());
}

// The second run moved the folder x, from which the undo of the first has since taken the only
// file, and b was carried home by hand. Neither run has a file to put back, yet both would stay on
// the list for ever if a restore didn't mark them as done.
TEST_F(RestoreEverythingTest, OffersToEndRunsThatHaveNothingToPutBack) {
  for (const char* file : {"a", "b", "old/c"}) put(file, file);
  const std::string run = sort({{"a", "x/a"}});
  sort({{"x", "old/x"}});
  undo(run, UndoAction::kRevert);
  sort({{"b", "y/b"}});
  move_by_hand("y/b", "b");
  const RestorePreview preview = this->preview();
  EXPECT_EQ(preview.files, 0u);
  EXPECT_EQ(preview.only_marked, 2u) << "an empty folder, and b";
  EXPECT_EQ(restore().files_restored, 0u);
  // The empty x is gone from old as well and hasn't come back to the top, as the tree would list
  // it as "x/" or "old/x/".
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "old/c: old/c"));
  EXPECT_THAT(list_restorable_sessions(db, {}, false), IsEmpty());
}

// Files that no longer lie where the ledger last put them need a search. After the first two moves
// these are a and the f inside trip, as a moved folder counts by its files.
TEST_F(RestoreEverythingTest, ThePreviewTellsWhatTheRestoreMustLookFor) {
  for (const char* file : {"a", "b", "c", "d", "e", "trip/f"}) put(file, file);
  sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}, {"d", "x/d"}, {"e", "x/e"}, {"trip", "x/trip"}});
  EXPECT_EQ(preview().files_needing_search, 0u);
  move_by_hand("x/a", "y/a");
  move_by_hand("x/trip", "y/trip");
  EXPECT_EQ(preview().files_needing_search, 2u);
  EXPECT_EQ(preview().files_ready, 6u) << "These two are among them.";
  fs::remove(folder / "x/b");
  move_by_hand("x/c", "../c");
  move_by_hand("x/d", "d");
  // The four are a, f, the deleted b and c, which is outside: what can't be found must be looked
  // for as well. Of the six files only d is out of the count, which leaves five.
  EXPECT_EQ(preview().files_needing_search, 4u) << "d is at home.";
  EXPECT_EQ(preview().files, 5u);
}

// Three runs are put back under a single history entry. Of the five files, b has its place taken,
// "old copy" was deleted out of _Duplicates, and a, c and copy are ready. A copy deleted there
// counts as already deleted and not as a file that stays.
TEST_F(RestoreEverythingTest, PutsBackRunAfterRunAsOneEntry) {
  for (const char* file : {"a", "b", "c", "copy", "old copy"}) put(file, file);
  sort({{"copy", "_Duplicates/copy"}, {"old copy", "_Duplicates/old copy"}}, "duplicate_move");
  sort({{"a", "x/a"}, {"b", "x/b"}});
  sort({{"x/a", "y/a"}, {"c", "y/c"}});
  put("b", "new");
  fs::remove(folder / "_Duplicates/old copy");

  const RestorePreview preview = this->preview();
  EXPECT_EQ(preview.sessions, 3u);
  EXPECT_EQ(preview.files, 5u);
  EXPECT_EQ(preview.files_whose_spot_is_taken, 1u);
  EXPECT_EQ(preview.files_staying, 0u);
  EXPECT_EQ(preview.files_already_deleted, 1u);
  EXPECT_EQ(preview.files_ready, 3u);

  const RestoreResult result = restore();
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: new", "c: c", "copy: copy", "x/b: b"));
  EXPECT_EQ(
      result.status_message,
      "Put back 3 files from 3 changes. 1 was left alone (something else is in their place, or they could "
      "not be found). 1 copies set aside as duplicates were already deleted from _Duplicates, so there was "
      "nothing to put back for them.");
  // One row for each file put back: a went by way of x to y, but it comes home in one step and not
  // in two.
  EXPECT_THAT(rows(*result.undo_session_id), SizeIs(3));
  // The run that is left is the one that moved a and b, since b still waits in x. Once the new
  // file at "b" is removed, the next restore finishes it.
  EXPECT_THAT(list_restorable_sessions(db, {}, false), SizeIs(1));
  fs::remove(folder / "b");
  EXPECT_EQ(restore().files_restored, 1u);
  EXPECT_EQ(restore().status_message,
            "Nothing to restore: every file Quorva moved is already where it started.");
}

// After the runs, the file a lies at "b" and the file b lies at "a", so neither can go first
// without a name in between. The new file at "x/a" closes the way back by the recorded steps.
TEST_F(RestoreEverythingTest, TwoFilesInEachOthersPlaceBothComeHome) {
  for (const char* file : {"a", "b"}) put(file, file);
  sort({{"a", "x/a"}});
  sort({{"b", "a"}});
  sort({{"x/a", "b"}});
  put("x/a", "new");  // So there is no way back over the places in between.
  EXPECT_EQ(restore().files_restored, 2u);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "x/a: new"));
  EXPECT_EQ(preview().files, 0u);
}

TEST_F(RestoreEverythingTest, AFileComesHomeWhenTheLastRoundHasMadeRoomForIt) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::vector<std::string> before = tree();
  // Swaps two files in one recorded run of three moves, by way of a name in between that a person
  // never gets to see.
  const auto swap = [&](const std::string& one, const std::string& other) {
    sort({{one, one + " (moving)"}, {other, one}, {one + " (moving)", other}});
  };
  swap("a", "c");
  swap("b", "c");
  // The two swaps leave c at "a", a at "b" and b at "c". The moves by hand then exchange "a" and
  // "c", so c is at home and the files a and b lie in each other's place, though no single run has
  // put them so.
  move_by_hand("a", "a~");
  move_by_hand("c", "a");
  move_by_hand("a~", "c");
  restore();
  EXPECT_EQ(tree(), before);
  EXPECT_THAT(list_restorable_sessions(db, {}, false), IsEmpty());
}

// The first two runs cancel each other out, and the third swaps a and b by way of "c". The restore
// has to close all three, or the first two would stay on the list with nothing to put back.
TEST_F(RestoreEverythingTest, NothingIsLeftOfAFileThatRunsHadTakenAwayAndHomeBefore) {
  for (const char* file : {"a", "b"}) put(file, file);
  sort({{"a", "x/a"}});
  sort({{"x/a", "a"}});
  sort({{"a", "c"}, {"b", "a"}, {"c", "b"}});
  EXPECT_EQ(restore().files_restored, 2u);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b"));
  EXPECT_THAT(list_restorable_sessions(db, {}, false), IsEmpty());
}

TEST_F(RestoreEverythingTest, AFolderComesHomeOutOfTheOneThatHasItsPlace) {
  for (const char* file : {"a/a", "b/b"}) put(file, file);
  const std::vector<std::string> before = tree();
  // After these runs the folder a lies at "a/a", with b inside it at "a/a/b". The name it must go
  // back to belongs to the folder around it, so it first has to step out under the name "a
  // (moving)".
  sort({{"b", "a/b"}});
  sort({{"a", "b/a"}});
  sort({{"b", "a"}});  // Now "b" is taken when this one goes back.
  stop_restore_when([&] { return fs::exists(folder / "a (moving)"); });
  // A stop at that very moment must still tidy up: the name in between may not remain, and the
  // restore that follows must be able to finish from wherever the stop has left things.
  EXPECT_FALSE(fs::exists(folder / "a (moving)"));
  restore();
  EXPECT_EQ(tree(), before);
  EXPECT_THAT(list_restorable_sessions(db, {}, false), IsEmpty());
}

// Both files lie in each other's place, so one of them has to step aside. The stop is asked for
// just then, and the restore may obey only once no file bears such a name any more.
TEST_F(RestoreEverythingTest, AStopLeavesNoFileUnderANameInBetween) {
  for (const char* file : {"a", "b"}) put(file, file);
  sort({{"a", "x/a"}});
  sort({{"b", "a"}});
  sort({{"x/a", "b"}});
  put("x/a", "new");
  const auto has_stepped_aside = [&] {
    return fs::exists(folder / "a (moving)") || fs::exists(folder / "b (moving)");
  };
  stop_restore_when(has_stepped_aside);
  EXPECT_FALSE(has_stepped_aside());
  restore();
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "x/a: new"));
}

// Both runs are open, but a was taken home by hand. Preview and restore must agree that b's is the
// one change that was put back.
TEST_F(RestoreEverythingTest, CountsNoChangeWhoseFilesAreAtHomeAlready) {
  for (const char* file : {"a", "b"}) put(file, file);
  sort({{"a", "x/a"}});
  sort({{"b", "x/b"}});
  move_by_hand("x/a", "a");
  EXPECT_EQ(preview().sessions, 1u);
  EXPECT_EQ(restore().sessions_restored, 1u);
}

// "Docs2" begins with the same letters but is no part of Docs, so a comparison of paths as plain
// text would wrongly bring it in. The run of the nested "Docs/old" does belong to the scope, which
// makes two.
TEST_F(RestoreEverythingTest, KeepsToTheFolder) {
  for (const char* name : {"Docs", "Docs/old", "Docs2"}) sort_alone(name);
  EXPECT_EQ(restore({.folder = folder / "Docs"}).sessions_restored, 2u);
  EXPECT_THAT(tree(), ElementsAre("Docs/a: Docs", "Docs/old/a: Docs/old", "Docs2/x/a: Docs2"));
}

// The scope goes by what the folder holds now and not by recorded names. A now holds what was
// sorted as B, besides C and D, so three runs are put back. What was sorted as A lies in B and
// isn't touched.
TEST_F(RestoreEverythingTest, TheFolderIsWhatLiesThereNow) {
  for (const char* name : {"A", "B", "C/in", "D"}) sort_alone(name);
  move_by_hand("A", "other");  // These two change names.
  move_by_hand("B", "A");
  move_by_hand("other", "B");
  move_by_hand("C", "A/deep/C");
  // This move belongs to the test's own folder and not to A, so D stays in A while the file that
  // was sorted within D goes back to its place there.
  sort({{"D", "A/D"}});
  EXPECT_EQ(restore({.folder = folder / "A"}).sessions_restored, 3u);
  EXPECT_THAT(tree(), ElementsAre("A/D/a: D", "A/a: B", "A/deep/C/in/a: C/in", "B/x/a: A"));
}

TEST_F(RestoreEverythingTest, TheFolderMayLieInOneThatHasItsOldName) {
  for (const char* name : {"A", "B", "gone"}) sort_alone(name);
  fs::remove_all(folder / "gone");  // For which it looks, too.
  // The folder first sorted as A ends up at "A/A", inside the former B that now has its old name.
  // Each scope has to pick the one run that belongs to the folder at that path today.
  move_by_hand("A", "B/A");
  move_by_hand("B", "A");
  EXPECT_EQ(restore({.folder = folder / "A/A"}).sessions_restored, 1u);
  EXPECT_THAT(tree(), ElementsAre("A/A/a: A", "A/x/a: B"));
  EXPECT_EQ(restore({.folder = folder / "A"}).sessions_restored, 1u);
  EXPECT_THAT(tree(), ElementsAre("A/A/a: A", "A/a: B"));
}

// A preview of one folder names another whose run has moved things into it or out of it, as
// restoring the first alone leaves these where they are.
TEST_F(RestoreEverythingTest, TheFolderMayHoldWhatBelongsToChangesOfAnotherOne) {
  for (const char* file : {"X/in/i", "Y/y", "Z/z", "l"}) put(file, file);
  sort({{"X/in", "Y/in"}, {"l", "Y/l"}});
  sort_in(folder / "Y", *db, {{"y", "own/y"}});
  const auto outer = [&](const char* name) { return preview({.folder = folder / name}).other_folder; };
  // X lost a folder to the run, Y received things, and "Y/in" is itself what was moved. All three
  // point to the folder of that run, while Z, which it never touched, points to none.
  for (const char* name : {"X", "Y", "Y/in"}) EXPECT_EQ(outer(name), folder) << name;
  EXPECT_EQ(outer("Z"), std::nullopt);
  LedgerRun rule(*db, {.id = random_uuid(), .folder = folder / "Z", .prompt = {}});
  // A run may also move files out of its own folder. The target then points back to Z, though Z
  // doesn't contain it.
  rule.move({.from = folder / "Z/z", .to = folder / "of a rule/z"});
  rule.close();
  EXPECT_EQ(outer("of a rule"), folder / "Z");
  // An empty name gives the folder of the runs itself, which has no other one to point to.
  EXPECT_EQ(outer(""), std::nullopt);
  // Y was the target of the outer run for i and l as well, but only y was moved by a run of Y
  // itself, so it alone is ready within this scope.
  EXPECT_EQ(preview({.folder = folder / "Y"}).files_ready, 1u) << "which was moved in there";
  restore();
  EXPECT_EQ(outer("Y"), std::nullopt);
}

TEST_F(RestoreEverythingTest, WhatWasCutOffIsOfferedAgainUntilItIsFinishedOrDismissed) {
  put("a", "a");
  const std::string session = sort({{"a", "x/a"}});
  const auto offered = [&] {
    std::vector<std::string> offered;
    for (const InterruptedUndo& each : get_interrupted_undos(*db)) offered.push_back(each.kind);
    return offered;
  };
  EXPECT_THAT(offered(), IsEmpty());
  // Undo sessions that are begun and never ended are just what a program leaves that was cut off
  // in the middle.
  create_undo_session(db, "undo", session, 0, {});
  create_restore_session(db, "restore-all-1", folder.native(), 1);
  EXPECT_THAT(offered(), ElementsAre("session", "restore_everything"));
  {
    // While an undo is running nothing is offered. A dismissal at that time has no effect either:
    // the undo of the session is still there afterwards.
    const auto running = begin_undo_run(*db, UndoKind::kSession, "", {});
    EXPECT_THAT(offered(), IsEmpty());
    dismiss_interrupted_undo(*db, session);
  }
  // With no session given, the dismissal is meant for the restore of everything and leaves the
  // undo of the single session on offer.
  dismiss_interrupted_undo(*db, std::nullopt);
  EXPECT_THAT(offered(), ElementsAre("session"));
  // It brings home the file that the undo of the session was after, which ends that offer although
  // the undo itself was never resumed.
  restore();
  EXPECT_THAT(offered(), IsEmpty());
}

// An interrupted undo is worth offering only while it has something left to do. Here somebody else
// brings its file home, and neither a file known to be deleted nor a run made later may keep the
// offer alive.
TEST_F(RestoreEverythingTest, WhatSomebodyElseHasFinishedIsNotOfferedAgain) {
  put("deleted", "deleted");
  sort({{"deleted", "x/deleted"}});
  fs::remove(folder / "x/deleted");
  preview();  // Which tells so.
  sort_alone("other");
  const struct {
    const char* who;
    std::function<void(const std::string& session)> bring_home;
  } cases[] = {
      {"the undo of the run", [&](const std::string& session) { undo(session); }},
      {"the person", [&](const auto&) { move_by_hand("mine/y/a", "mine/a"); }},
  };
  for (const auto& [who, bring_home] : cases) {
    for (const bool is_of_folder : {true, false}) {
      SCOPED_TRACE(who);
      // The restore of the second round is for everything, so the file still away in "other" would
      // rightly keep it on offer. In the round before, the restore is limited to "mine" and this
      // file must not matter.
      if (!is_of_folder) restore({.folder = folder / "other"});
      put("mine/a", who);
      const std::string session = sort_in(folder / "mine", *db, {{"a", "y/a"}});
      create_undo_session(db, random_uuid(), session, 0, {});
      create_restore_session(db, "restore-all-" + random_uuid(), (folder / "mine").native(), 1, is_of_folder);
      EXPECT_THAT(get_interrupted_undos(*db), SizeIs(2));
      // This run came after the interrupted undos, so it was never part of their work. Its file is
      // still away when the offers are expected to be gone.
      put("mine/later", "later");
      sort_in(folder / "mine", *db, {{"later", "y/later"}});
      bring_home(session);
      EXPECT_THAT(get_interrupted_undos(*db), IsEmpty());
      // Brings the later file home, so the next round starts with no open run in this folder.
      restore({.folder = folder / "mine"});
    }
  }
}

// The first undo had to leave the file in x because its place was taken, and a person has moved it
// since. The interrupted undo is still on offer, as its file isn't at home.
TEST_F(RestoreEverythingTest, WhatAnEarlierUndoHadToLeaveIsOfferedAgainWhereverItIsNow) {
  put("a", "a");
  const std::string session = sort({{"a", "x/a"}});
  put("a", "new");
  undo(session);
  move_by_hand("x/a", "y/a");
  create_undo_session(db, random_uuid(), session, 0, {});
  EXPECT_THAT(get_interrupted_undos(*db), SizeIs(1));
}

// What an earlier undo had to leave elsewhere, though nothing is left to undo.
class OwnPlaceTest : public RestoreEverythingTest {
 protected:
  // "R (restored)", "a (restored)" and "b" in a folder that stands in for its own.
  void leave_elsewhere() {
    // Wipes the files and the ledger first, as some tests call this in a loop and nothing of an
    // earlier round may count as a claim.
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    for (const char* file : {"R/r", "S/s", "W/a", "B/b", "C/c"}) put(file, file);
    // Taken before anything is moved, so a later comparison means that every file is in its first
    // place.
    before_ = tree();
    const std::string moved = sort({{"R", "S/R"}, {"W/a", "S/a"}, {"B/b", "C/b"}});
    // The sort has emptied B, and C then takes its name by hand. So b stands at "B/b", which looks
    // like its home, but the folder around it is really C.
    fs::remove(folder / "B");
    move_by_hand("C", "B");
    // New things take the places of R and of "W/a", which makes the undo put the old ones beside
    // them as "(restored)".
    for (const char* file : {"R/own", "W/a"}) put(file, "own");
    undo(moved, UndoAction::kRename);
    EXPECT_THAT(tree(), ElementsAre("B/b: B/b", "B/c: C/c", "R (restored)/r: R/r", "R/own: own", "S/s: S/s",
                                    "W/a (restored): W/a", "W/a: own"));
  }
  // Frees three places: the folder around b becomes C again, so b is no longer at home, and the
  // things that had the names of R and "W/a" are deleted. Three files and one folder can then be
  // put back.
  void free_all() {
    move_by_hand("B", "C");
    fs::remove_all(folder / "R");
    fs::remove(folder / "W/a");
  }
  // Checks that one press gives back the stated number of files and folders, and that the preview
  // has promised just that. There is one message for each file, the same in both, and all that is
  // given back counts as a single change.
  void expect_put_back(uint64_t files, uint64_t folders, const RestoreScope& scope = {}) {
    const RestorePreview check = preview(scope);
    const RestoreResult result = restore(scope);
    EXPECT_EQ(check.files, files);
    EXPECT_EQ(check.files_ready, files);
    EXPECT_EQ(check.folders, folders);
    EXPECT_EQ(check.sessions, files > 0);
    EXPECT_THAT(check.errors, SizeIs(files));
    EXPECT_EQ(texts(result.errors), texts(check.errors));
    EXPECT_EQ(result.files_restored, files);
    EXPECT_EQ(result.folders_restored, folders);
    EXPECT_EQ(result.undo_session_id.has_value(), files > 0);
    // Needs a history with at least one entry even when nothing is to be put back, since front()
    // is called before the early return.
    const HistoryEntry newest = list_sort_history(db, {.limit = 1}).front();
    // With nothing put back there is no undo session, so the newest entry belongs to something
    // earlier and says nothing about this restore.
    if (files == 0) return;
    EXPECT_EQ(newest.session.id, result.undo_session_id);
    EXPECT_EQ(newest.session.file_count, static_cast<int64_t>(files));
    EXPECT_EQ(newest.session.folder_path, scope.folder.value_or(folder));
    EXPECT_EQ(newest.folders_moved, static_cast<int64_t>(folders));
  }

  // As "a (restored)", a file or a folder with one.
  void come_beside(const std::string& file, const std::string& text) {
    // Afterwards the text lies at "a (restored)" and "mine" has the name a. If the first of these
    // names exists already, the next one becomes "a (restored 2)". The target in x bears the text
    // as its name, which keeps two calls apart.
    put(file, text);
    const std::string run = sort({{"a", "x/" + text}});
    put(file, "mine");
    undo(run, UndoAction::kRename);
  }

  std::vector<std::string> before_;
};

TEST_F(OwnPlaceTest, IsGivenBackOnceItIsFree) {
  leave_elsewhere();
  // As long as the places are taken, a restore must not even write a history entry.
  expect_put_back(0, 0);
  free_all();
  // Within W only "W/a" is due. The second call, for everything, brings the other two files, r
  // inside its folder R and b. A third finds nothing left.
  expect_put_back(1, 0, {.folder = folder / "W"});
  EXPECT_TRUE(fs::exists(folder / "R (restored)")) << "which lies in another folder";
  expect_put_back(2, 1);
  EXPECT_EQ(tree(), before_);
  expect_put_back(0, 0);
}

// A name without "(restored)" was chosen by a person, so it is kept though the old place is free.
// That leaves only b to be put back.
TEST_F(OwnPlaceTest, IsOfNoUseToWhatAPersonHasRenamed) {
  leave_elsewhere();
  free_all();
  move_by_hand("R (restored)", "Mine");
  move_by_hand("W/a (restored)", "W/mine");
  expect_put_back(1, 0);
  EXPECT_THAT(tree(), ElementsAre("B/b: B/b", "C/c: C/c", "Mine/r: R/r", "S/s: S/s", "W/mine: W/a"));
}

TEST_F(OwnPlaceTest, IsTheOneToWhichALaterUndoLeads) {
  put("a", "one");
  const std::string run = sort({{"a", "x/a"}});
  put("a", "mine");
  undo(run, UndoAction::kRename);
  move_by_hand("a", "mine");
  // Moves "one" from "a (restored)" to "a", which is free by now. From here on "a" has to count as
  // its place, and the next sort starts from there.
  restore();
  const std::string again = sort({{"a", "x/a"}});
  move_by_hand("mine", "a");
  UndoContext context = undo_search_roots({}, {});
  // The undo of the new run leads to "a" itself, so a file there is a conflict. It doesn't fall
  // back on the former "a (restored)".
  EXPECT_EQ(preflight_undo_session(*db, again, context).operations.at(0).status, PreflightStatus::kConflict);
  fs::remove(folder / "a");
  undo(again);
  EXPECT_THAT(tree(), ElementsAre("a: one"));
}

// Both files began at "a" and now lie beside it as "a (restored)" and "a (restored 2)". Once the
// name is free, one of them gets it and the other stays, with no second change of names.
TEST_F(OwnPlaceTest, IsGivenToOneAlone) {
  std::vector<std::string> runs;
  for (const char* text : {"one", "two"}) {
    put("a", text);
    runs.push_back(sort({{"a", std::string("x/") + text}}));
  }
  put("a", "mine");
  for (const std::string& run : runs) undo(run, UndoAction::kRename);
  move_by_hand("a", "mine");
  expect_put_back(1, 0);
  EXPECT_THAT(tree(), ElementsAre("a (restored 2): two", "a: one", "mine: mine"));
}

TEST_F(OwnPlaceTest, BelongsToWhatHadItLast) {
  put("a", "one");
  const std::string run = sort({{"a", "x/a"}});
  put("a", "mine");
  undo(run, UndoAction::kRename);
  // While this run and its undo are at work, "a" is free for a moment. The file beside it must not
  // slip in, because the place belongs to "mine", which had it last.
  undo(sort({{"a", "x/a"}}));
  EXPECT_THAT(tree(), ElementsAre("a (restored): one", "a: mine"));
  sort({{"a", "x/a"}});
  restore();
  EXPECT_THAT(tree(), ElementsAre("a (restored): one", "a: mine"));
  sort({{"a", "x/a"}});
  // Now a person gives "mine" a name of its own, so it comes home as "mine" and lays no claim to
  // "a". The same restore can therefore hand "a" to the other file.
  move_by_hand("x/a", "mine");
  restore();
  EXPECT_THAT(tree(), ElementsAre("a: one", "mine: mine")) << "at once, as that one keeps its new name";
}

// Runs have taken it elsewhere as "a (restored)" since.
TEST_F(OwnPlaceTest, IsWhereOnePressLeadsWhateverHasMovedItOn) {
  // Each case tells how a file that stood beside its place was moved on, and what one press must
  // make of it: straight to its own place if that is free, or else back beside it. The last number
  // counts the files put back.
  const struct {
    const char* name;
    std::function<void()> story;
    std::vector<std::string> then;
    uint64_t restored;
  } cases[] = {
      {"a file",
       [&] {
         come_beside("a", "one");
         sort({{"a (restored)", "x/a (restored)"}});
         move_by_hand("a", "mine");
       },
       {"a: one", "mine: mine"},
       1},
      {"a folder",
       [&] {
         come_beside("a/a", "one");
         sort({{"a (restored)", "x/a (restored)"}});
         move_by_hand("a", "mine");
       },
       {"a/a: one", "mine/a: mine"},
       1},
      {"a file that has yet another name there",
       [&] {
         come_beside("a", "one");
         // The way back leads from "y/c" over "x/b" to "a (restored)" and from there on to "a".
         // Without the link between the runs and the earlier undo it would end at the name in
         // between.
         sort({{"a (restored)", "x/b"}});
         sort({{"x/b", "y/c"}});
         move_by_hand("a", "mine");
       },
       {"a: one", "mine: mine"},
       1},
      {"two of them",
       [&] {
         come_beside("a", "one");
         fs::remove(folder / "a");
         come_beside("a", "two");
         // Two files claim the name a. Both come out of x in the same press, but only one can get
         // it, so the other goes back to "a (restored 2)".
         sort({{"a (restored)", "x/a (restored)"}, {"a (restored 2)", "x/a (restored 2)"}});
         move_by_hand("a", "mine");
       },
       {"a (restored 2): two", "a: one", "mine: mine"},
       2},
      {"two of them, of which one is there",
       [&] {
         come_beside("a", "one");
         fs::remove(folder / "a");
         come_beside("a", "two");
         // Only the second file was moved on. It returns to "a (restored 2)", while the one that
         // never left moves to the free "a"; both count as put back.
         sort({{"a (restored 2)", "x/a (restored 2)"}});
         move_by_hand("a", "mine");
       },
       {"a (restored 2): two", "a: one", "mine: mine"},
       2},
      {"a photo and its edits",
       [&] {
         for (const char* file : {"p.jpg", "p.jpg.xmp"}) put(file, file);
         const std::string run = sort({{"p.jpg", "x/p.jpg"}, {"p.jpg.xmp", "x/p.jpg.xmp"}});
         // Only the place of the photo is taken, yet the undo renames its edits with it, or the
         // two names would no longer match. For the same reason both have to get their own names
         // back together.
         put("p.jpg", "mine");
         undo(run, UndoAction::kRename);
         sort({{"p (restored).jpg", "x/p (restored).jpg"},
               {"p (restored).jpg.xmp", "x/p (restored).jpg.xmp"}});
         move_by_hand("p.jpg", "mine");
       },
       {"mine: mine", "p.jpg.xmp: p.jpg.xmp", "p.jpg: p.jpg"},
       2},
      {"a photo and its edits, whose name is still taken",
       [&] {
         for (const char* file : {"p.jpg", "p.jpg.xmp"}) put(file, file);
         const std::string run = sort({{"p.jpg", "x/p.jpg"}, {"p.jpg.xmp", "x/p.jpg.xmp"}});
         put("p.jpg", "mine");
         undo(run, UndoAction::kRename);
         // With "p.jpg" still taken, the pair goes back to its shared "(restored)" name. The name
         // "p.jpg.xmp" is free, but using it would part the edits from their photo.
         sort({{"p (restored).jpg", "x/p (restored).jpg"},
               {"p (restored).jpg.xmp", "x/p (restored).jpg.xmp"}});
       },
       {"p (restored).jpg.xmp: p.jpg.xmp", "p (restored).jpg: p.jpg", "p.jpg: mine"},
       2},
      {"a photo and its edits that are there",
       [&] {
         for (const char* file : {"p.jpg", "p.jpg.xmp"}) put(file, file);
         const std::string run = sort({{"p.jpg", "x/p.jpg"}, {"p.jpg.xmp", "x/p.jpg.xmp"}});
         put("p.jpg", "mine");
         undo(run, UndoAction::kRename);
         move_by_hand("p.jpg", "mine");
       },
       {"mine: mine", "p.jpg.xmp: p.jpg.xmp", "p.jpg: p.jpg"},
       2},
      {"the name gets free by the same press",
       [&] {
         put("b", "b");
         come_beside("a", "one");
         sort({{"a (restored)", "x/a (restored)"}});
         move_by_hand("a", "mine");
         // b holds the name a until this same press takes it home. So the file has to be given its
         // place after b has left, in a single restore.
         sort({{"b", "a"}});
       },
       {"a: one", "b: b", "mine: mine"},
       2},
      {"the name gets free as another one keeps its new name",
       [&] {
         come_beside("a", "one");
         sort({{"a (restored)", "x/a (restored)"}, {"a", "x/a"}});
         // The file that had the name last was renamed by hand within x. It comes home as "mine",
         // which leaves "a" free for the other one.
         move_by_hand("x/a", "x/mine");
       },
       {"a: one", "mine: mine"},
       2},
      {"the name is still taken",
       [&] {
         come_beside("a", "one");
         sort({{"a (restored)", "x/a (restored)"}});
       },
       {"a (restored): one", "a: mine"},
       1},
      {"the name goes home with the same press",
       [&] {
         come_beside("a", "one");
         // Both were sorted away, but "mine" had the name last and goes back to it, so the other
         // stops at "a (restored)".
         sort({{"a (restored)", "x/a (restored)"}, {"a", "x/a"}});
       },
       {"a (restored): one", "a: mine"},
       2},
      {"another one had got such a name before",
       [&] {
         come_beside("a", "one");
         sort({{"a (restored)", "x/a (restored)"}, {"a", "x/a"}});
         put("a", "new");
         // Three files have had the name a. The newest, "new", gets it back, "one" returns to "a
         // (restored)", and "mine" finds both names in use and becomes "a (restored 2)".
         sort({{"a", "y/a"}});
       },
       {"a (restored 2): mine", "a (restored): one", "a: new"},
       3},
      {"the person has given it another name",
       [&] {
         come_beside("a", "one");
         sort({{"a (restored)", "x/a (restored)"}});
         move_by_hand("a", "mine");
         // A name given by hand is kept on the way home as well: the file returns to the top
         // folder as "own", though "a" is free.
         move_by_hand("x/a (restored)", "x/own");
       },
       {"mine: mine", "own: one"},
       1},
  };
  for (const auto& [name, story, then, restored] : cases) {
    SCOPED_TRACE(name);
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    story();
    const RestorePreview check = preview();
    const RestoreResult result = restore();
    EXPECT_EQ(tree(), then);
    EXPECT_EQ(check.files_ready, restored);
    EXPECT_EQ(result.files_restored, restored);
    EXPECT_EQ(texts(result.errors), texts(check.errors));
    // A second press must find nothing more to do, or files would change their names from one
    // press to the next.
    expect_put_back(0, 0);
    EXPECT_EQ(tree(), then);
  }
}

// The undo of a single run may lead on to the true home too, unless another run still holds the
// file that had this place last. In that case the file goes back beside it, and the undo of the
// other run brings "mine" to "a".
TEST_F(OwnPlaceTest, IsWhereTheUndoOfOneRunLeadsUnlessAnotherRunHoldsWhatHadItLast) {
  for (const bool is_held : {false, true}) {
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    come_beside("a", "one");
    const std::string run = sort({{"a (restored)", "x/a (restored)"}});
    const std::string other = is_held ? sort({{"a", "y/a"}}) : "";
    if (!is_held) move_by_hand("a", "y/a");
    UndoContext context = undo_search_roots({}, {});
    const PreflightResult check = preflight_undo_session(*db, run, context);
    const std::string home = folder / (is_held ? "a (restored)" : "a");
    EXPECT_EQ(check.operations.at(0).undo_destination, home);
    // One warning if the file will end up somewhere other than where this run took it from, and
    // none if it just goes back there. The undo must repeat the same text.
    EXPECT_THAT(check.warnings, SizeIs(!is_held));
    EXPECT_EQ(texts(undo(run).errors), texts(check.warnings));
    EXPECT_TRUE(fs::exists(home));
    if (is_held) undo(other);
    EXPECT_EQ(read("a"), is_held ? "mine" : "one");
  }
}

// "a" looks free on the disk, but the file that had it is only away in y with another run. An undo
// that has nothing to do with either must not give the place away.
TEST_F(OwnPlaceTest, IsNotTakenFromWhatAnotherRunHolds) {
  come_beside("a", "one");
  const std::string held = sort({{"a", "y/a"}});
  put("b", "b");
  undo(sort({{"b", "x/b"}}));
  EXPECT_THAT(tree(), ElementsAre("a (restored): one", "b: b", "y/a: mine"));
  undo(held);
  EXPECT_THAT(tree(), ElementsAre("a (restored): one", "a: mine", "b: b"));
}

TEST_F(OwnPlaceTest, IsOfNoInterestToAnUndoInAnotherFolderNorWhereAPersonHasPutIt) {
  for (const bool was_dragged : {false, true}) {
    SCOPED_TRACE(was_dragged);
    leave_elsewhere();
    free_all();
    // Even with "(restored)" still in its name, a folder that was dragged into another one counts
    // as placed by a person and stays there.
    if (was_dragged) move_by_hand("R (restored)", "S/R (restored)");
    put("Other/o", "o");
    const std::string other = sort_in(folder / "Other", *db, {{"o", "p/o"}});
    UndoContext context = undo_search_roots({}, {});
    EXPECT_THAT(preflight_undo_session(*db, other, context).warnings, IsEmpty());
    // The undo in Other neither announces nor moves what waits in W. Only the restore of
    // everything gives that back.
    undo(other);
    EXPECT_TRUE(fs::exists(folder / "W/a (restored)"));
    restore();
    EXPECT_TRUE(fs::exists(folder / "W/a"));
    EXPECT_TRUE(fs::exists(folder / (was_dragged ? "S/R (restored)" : "R")));
  }
}

TEST_F(OwnPlaceTest, IsGivenBackWheneverTheProgramIsKilled) {
  bool has_died = true;
  // Lets the sweep die one step later in each round, until a round gets through to the end. Each
  // round builds the whole scene anew, since the former one has changed files and ledger.
  for (int step = 1; has_died; ++step) {
    SCOPED_TRACE(step);
    leave_elsewhere();
    free_all();
    has_died = dies_at(step, {}, [&] {
      UndoContext context = undo_search_roots({}, {});
      restore_everything_sweep(*Database::open(sandbox_ / "quorva.db", {}), {}, context);
    });
    start_again();
    const bool is_home = tree() == before_;
    // At whatever step it died, either everything is at home or the next preview still promises
    // something. A file that was neither would be forgotten.
    EXPECT_TRUE(is_home || preview().files_ready > 0);
    if (is_home) EXPECT_THAT(get_interrupted_undos(*db), IsEmpty());
    restore();
    EXPECT_EQ(tree(), before_);
    EXPECT_THAT(get_interrupted_undos(*db), IsEmpty());
  }
}

TEST_F(RestoreEverythingTest, AnInterruptedUndoIsCalledWhatThePersonKnows) {
  // This text has 80 characters, which is the longest that is shown whole. One more and it is cut
  // to 79 and given an ellipsis, so the label is 80 characters long again.
  const std::string long_wish = "Please " + std::string(73, 'x');
  const struct {
    std::optional<std::string> prompt;
    // "Rule: " and the folder in brackets are dropped, spaces around the text are trimmed, and a
    // prompt that is blank or missing gives "folder" instead.
    std::string label;
  } cases[] = {{"Rule: Invoices (Downloads)", "Invoices"},
               {"Rule: Invoices", "Invoices"},
               {"  By year ", "By year"},
               {long_wish, long_wish},
               {long_wish + "y", long_wish.substr(0, 79) + "…"},
               {" ", "folder"},
               {{}, "folder"}};
  for (const auto& [prompt, label] : cases) {
    // The id "s" is used again in each round, so the former session has to go first.
    Connection(db).batch("DELETE FROM sort_sessions");
    put("a", "a");
    LedgerRun run(*db, {.id = "s", .folder = folder, .prompt = prompt});
    run.move({.from = folder / "a", .to = folder / "x/a"});
    run.close();
    create_undo_session(db, "undo", "s", 0, {});
    EXPECT_EQ(get_interrupted_undos(*db).at(0).label, label);
    fs::remove_all(folder);
  }
}

TEST_F(RestoreEverythingTest, AnInterruptedUndoTellsHowManyOfAllFilesAreBack) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::string session = sort({{"a", "y/a"}, {"b", "y/b"}, {"c", "x/c"}});
  // Continues the same session, so a and b are moved twice in it, from y on to x. The total must
  // still be three files and not five moves.
  LedgerRun more(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
  for (const char* file : {"a", "b"}) more.move({.from = folder / "y" / file, .to = folder / "x" / file});
  more.close();
  {
    // The undo puts back one of the three files and ends there, as if it had been cut off.
    LedgerRun cut_off = LedgerRun::undo(*db, session);
    cut_off.move({.from = folder / "x/a", .to = folder / "a"});
  }
  start_again();
  const InterruptedUndo found = get_interrupted_undos(*db).at(0);
  EXPECT_EQ(found.restored_so_far, 1);
  EXPECT_EQ(found.total, 3);
  EXPECT_EQ(found.folders, 0);
  move_by_hand("x/c", "c");
  EXPECT_EQ(get_interrupted_undos(*db).at(0).total, 2) << "without what a person has taken home";
  move_by_hand("c", "x/c");

  put("docs/d", "d");
  sort({{"docs", "old"}});
  {
    // Puts back a folder and a file before it breaks off. Both moves show in the number restored
    // so far, and one of them also counts as a folder.
    LedgerRun cut_off = LedgerRun::restore(*db, folder, 2);
    cut_off.move({.from = folder / "old", .to = folder / "docs"});
    cut_off.move({.from = folder / "x/b", .to = folder / "b"});
  }
  start_again();
  const InterruptedUndo all = get_interrupted_undos(*db).back();
  EXPECT_EQ(all.restored_so_far, 2);
  EXPECT_EQ(all.folders, 1);
}

// The place of a is held by b, so a has to wait. In the meantime papers goes home as docs and
// takes a along, so in the next round a must be looked for in docs and no longer at "papers/a".
TEST_F(RestoreEverythingTest, AFileComesHomeOutOfAFolderThatHasGoneBackBeforeIt) {
  for (const char* file : {"a", "b", "docs/c"}) put(file, file);
  const std::vector<std::string> before = tree();
  sort({{"a", "x/a"}});
  sort({{"docs", "papers"}});
  move_by_hand("x/a", "papers/a");
  sort({{"b", "a"}});  // So its place is free only in the second round.
  restore();
  // The runs' folder x has been empty since the file was dragged out of it, and the tree would
  // list it.
  fs::remove(folder / "x");
  EXPECT_EQ(tree(), before);
}

// The merge empties b and removes it, and a then takes its name. So "b/inner" can go home only
// after that folder is back at "a"; going earlier would put it inside the wrong one.
TEST_F(RestoreEverythingTest, AFolderComesHomeThoughAnotherOneHasThePlaceAroundIt) {
  for (const char* file : {"a/a", "b/b", "b/inner/c", "d/d"}) put(file, file);
  const std::vector<std::string> before = tree();
  sort({{"b/inner", "d/inner"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "b/b", .to = folder / "d/b"});
  merge.remove_left_folders({folder / "b"});
  merge.close();
  sort({{"a", "b"}});
  restore();
  EXPECT_EQ(tree(), before);
}

// The run was asked to remove a, but a still held something and stayed. The restore therefore has
// no folder to make again, and must not reset permissions that the person has changed since.
TEST_F(RestoreEverythingTest, AFolderThatThePersonHasProtectedStaysProtected) {
  put("a/file", "1");
  LedgerRun run(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  run.move({.from = folder / "a/file", .to = folder / "a/new/file"});
  run.remove_left_folders({folder / "a"});  // It isn't empty.
  run.close();
  fs::permissions(folder / "a", fs::perms(0555));
  restore();
  EXPECT_EQ(fs::status(folder / "a").permissions(), fs::perms(0555));
  // Without the right to write in it, nothing in the folder could be deleted later.
  fs::permissions(folder / "a", fs::perms(0755));
}

// The merge removed b, and the folder a then took its name. The restore has to clear that name and
// make the first b again, even if the other folder can't go back because there is a new "a".
TEST_F(RestoreEverythingTest, AFolderOfARunLeavesThePlaceOfOneThatAMergeHadRemoved) {
  for (const bool is_its_place_taken : {false, true}) {
    SCOPED_TRACE(is_its_place_taken);
    fs::remove_all(folder);
    for (const char* file : {"b/b", "b/inner/i", "c"}) put(file, file);
    // An unusual permission, so that the check at the end can tell the first b from the folder
    // that came from "a".
    fs::permissions(folder / "b", fs::perms(0700));
    std::vector<std::string> before = tree();
    LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
    merge.move({.from = folder / "b/b", .to = folder / "d/b"});
    merge.move({.from = folder / "b/inner/i", .to = folder / "d/inner/i"});
    merge.remove_left_folders({folder / "b", folder / "b/inner"});
    merge.close();
    sort({{"c", "a/c"}});
    sort({{"a", "b"}});
    if (is_its_place_taken) {
      put("a/new", "new");
      // Goes to the front because the tree is in order of paths, and "a/new" comes before "b/b".
      before.insert(before.begin(), "a/new: new");
    }
    restore();
    EXPECT_EQ(tree(), before);
    EXPECT_EQ(fs::status(folder / "b").permissions(), fs::perms(0700));
    EXPECT_THAT(list_restorable_sessions(db, {}, false), IsEmpty());
  }
}

// Covers both orders, the file leaving docs before or after docs itself is moved. Either way docs
// has to be found in "older", whose new name no run has recorded, and the file must end up in it
// again.
TEST_F(RestoreEverythingTest, AFolderComesHomeOutOfOneThatThePersonHasRenamed) {
  for (const char* file : {"docs/a", "docs/b", "old/c"}) put(file, file);
  const std::vector<std::string> before = tree();
  for (const bool is_moved_first : {false, true}) {
    if (is_moved_first) sort({{"docs", "old/docs"}});
    sort({{is_moved_first ? "old/docs/a" : "docs/a", "mixed/a"}});
    if (!is_moved_first) sort({{"docs", "old/docs"}});
    move_by_hand("old", "older");
    restore();
    move_by_hand("older", "old");
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(RestoreEverythingTest, OnePressDoesWhatItsPreviewSays) {
  // Moves and removal belong to one run. The folders are removed in the order given, so an inner
  // one has to stand before the one around it, as "B/C" before "B".
  const auto sort_and_clear = [&](const Moves& moves, const std::vector<std::string>& left) {
    LedgerRun run(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
    for (const auto& [from, to] : moves) run.move({.from = folder / from, .to = folder / to});
    std::vector<fs::path> folders;
    for (const std::string& each : left) folders.push_back(folder / each);
    run.remove_left_folders(folders);
  };
  const struct {
    const char* name;
    std::vector<std::string> files;
    std::function<void()> story;
    std::vector<std::string> then;
    uint64_t restored;
  } cases[] = {
      {"a moved folder was dragged elsewhere",
       {"A/C/a", "Old/o"},
       [&] {
         sort({{"A/C", "N/C"}});
         move_by_hand("N/C", "Old/C");
       },
       {"A/C/a: A/C/a", "Old/o: Old/o"},
       1},
      {"and a file had been sorted into it",
       {"A/C/a", "Old/o", "b"},
       [&] {
         sort({{"A/C", "N/C"}});
         sort({{"b", "N/C/b"}});
         // The folder goes back into A but keeps the name D that it was given by hand. The file b,
         // sorted into it by a later run, leaves it for its own place.
         move_by_hand("N/C", "Old/D");
       },
       {"A/D/a: A/C/a", "Old/o: Old/o", "b: b"},
       2},
      {"the sorted folder has another name",
       {"X/a"},
       [&] {
         sort_in(folder / "X", *db, {{"a", "K/a"}});
         // The sorted folder itself was renamed, so its file goes to "Y/a", and no folder X may
         // appear for it.
         move_by_hand("X", "Y");
       },
       {"Y/a: X/a"},
       1},
      {"the sorted folder lies elsewhere",
       {"X/a", "Old/o"},
       [&] {
         sort_in(folder / "X", *db, {{"a", "K/a"}});
         move_by_hand("X", "Old/2024/Y");
       },
       {"Old/2024/Y/a: X/a", "Old/o: Old/o"},
       1},
      {"what can't go home stays where it is",
       {"B/u"},
       [&] {
         sort({{"B/u", "N/u"}});
         sort({{"N/u", "A/u"}});
         // The home of u is taken, so it stays at "A/u". Going back halfway to "N/u" would help
         // nobody, and the count is zero.
         put("B/u", "new");
       },
       {"A/u: B/u", "B/u: new"},
       0},
      {"a renamed folder was emptied",
       {"A/C/a"},
       [&] {
         sort({{"A", "B"}});
         sort_and_clear({{"B/C/a", "A/C/a"}}, {"B/C", "B"});
         // The file has gone from A to B, back to A and on to New, and two folders on that way no
         // longer exist. One move has to bring it home, and neither B nor New may be left.
         sort({{"A/C", "New/C"}});
       },
       {"A/C/a: A/C/a"},
       1},
      {"a folder that one run made was removed by the next",
       {"a"},
       [&] {
         sort({{"a", "x/a"}});
         // The step in between, x, was removed by the second run. The file goes straight home, and
         // x isn't made again.
         sort_and_clear({{"x/a", "y/a"}}, {"x"});
       },
       {"a: a"},
       1},
  };
  for (const auto& [name, files, story, then, restored] : cases) {
    SCOPED_TRACE(name);
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    for (const std::string& file : files) put(file, file);
    story();
    const RestorePreview promised = preview();
    const RestoreResult result = restore();
    EXPECT_EQ(tree(), then);
    EXPECT_EQ(promised.files_ready, restored);
    EXPECT_EQ(result.files_restored, restored);
    EXPECT_EQ(promised.folders, result.folders_restored);
    EXPECT_EQ(texts(promised.errors), texts(result.errors));
  }
}

// As downloads do that come again.
TEST_F(RestoreEverythingTest, OfTwoFilesOfOneNameItTellsThatOneGotAnother) {
  // The text names the target, so the tree shows which file got the name: the one sorted last gets
  // "a", and the earlier one is put beside it and counted as renamed.
  for (const char* target : {"x/a", "x/a (1)"}) {
    put("a", target);
    sort({{"a", target}});
  }
  EXPECT_EQ(restore().files_renamed, 1u);
  EXPECT_THAT(tree(), ElementsAre("a (restored): x/a", "a: x/a (1)"));
}

}  // namespace
}  // namespace quorva
