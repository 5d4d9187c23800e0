/*
 * Undoes recorded moves in a scratch folder and checks where each file and folder ends up, above
 * all when a person or a later run has changed things in between. A test writes files, moves them
 * with sort() or a LedgerRun, disturbs the result by hand, undoes one or more runs and compares
 * tree(), whose lines pair a path with its content. Many files hold their own starting path as
 * content, so "b/c: c/c" shows a file from c/c lying at b/c, and a line that ends in a slash is an
 * empty folder. The moves recorded in the shared database are what an undo works from, so the
 * order of the sorts and undos is part of each case. Later tests stop, disturb or kill an undo at
 * one disk step after another until a pass gets through untouched.
 */
#include "history/undo/undoing.h"

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "history/undo/file_revert.h"
#include "history/undo/restore_everything.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

// Adds to the base fixture a way to ask what an undo would do, a short way to undo one run, and a
// text form of the answer that can be compared with plain strings.
class UndoingTest : public UndoTestBase {
 protected:
  // "a: back to a", "b: stays at x/b, taken by 3 bytes"
  std::vector<std::string> told(const std::string& session) {
    // The order matters: the steps are numbers into context.lines, so the lines are read from the
    // database first, and the contents are read before the ways are decided.
    UndoContext context = undo_search_roots({}, {});
    context.lines = FileLines::read(*db);
    const std::vector<int> steps = steps_of(*context.lines, {session});
    read_contents_of(context, steps);
    // This decides without moving anything, which the first test relies on: after told() the real
    // undo still finds four files to restore.
    Undoing(*db, context, steps, {}).check();
    std::vector<std::string> told;
    for (const int number : steps) {
      const FileLines::Step& step = context.lines->at(number);
      // The check has to leave a way for each step's item, since at() throws where there is none.
      // The name is the last part of the path, so "docs/deep" is told as "deep".
      told.push_back(step.name + ": " + text_of(context.ways.at(step.item)));
    }
    return told;
  }

  // With no action given, a file whose place is taken stays where it is; kRename brings it back
  // beside the other under a name such as "c (restored)".
  void put_back(const std::string& run, std::optional<UndoAction> action = {}) {
    LedgerRun ledger = LedgerRun::undo(*db, run);
    undo_decided({run}, ledger, {}, action);
  }

  // Edits are told just for what goes back. A file at home also counts as going back and reads
  // "from home to home", while a failure is reduced to its code.
  std::string text_of(const WayBack& way) {
    const std::string edited = way.found.is_modified ? "edited, " : "";
    switch (way.end) {
      case WayBack::End::kBack:
        return edited + "from " + short_path(way.found.path) + " to " + short_path(way.home);
      case WayBack::End::kStays:
        // Where nothing is known of what took the place, a default FileFacts gives the size, so
        // the text can still be built.
        return "stays at " + short_path(way.then) + ", taken by " +
               std::to_string(way.taken.value_or(FileFacts()).size) + " bytes";
      case WayBack::End::kFailed:
        return way.reason.code;
      case WayBack::End::kDeleted:
        return "deleted";
      case WayBack::End::kGone:
        return "nothing is left";
      case WayBack::End::kNotReached:
        return "not reached";
    }
    return "";
  }
};

TEST_F(UndoingTest, TellsWhatItThenDoesWithEachFile) {
  const Moves moves = {{"as it was", "x/as it was"}, {"edited", "x/edited"},     {"moved on", "x/moved on"},
                       {"by hand", "x/by hand"},     {"far away", "x/far away"}, {"deleted", "x/deleted"},
                       {"home", "x/home"},           {"taken", "x/taken"},       {"docs/deep", "x/deep"}};
  for (const auto& [file, target] : moves) put(file, file);
  // Each name stands for one state the undo has to tell apart. The changes that follow are made
  // after this sort, so the run's own record still says x/... for files that have since gone
  // elsewhere.
  const std::string session = sort(moves);
  put("x/edited", "longer than before");
  sort({{"x/moved on", "y/moved on"}});
  move_by_hand("x/by hand", "x/deeper/by hand");
  move_by_hand("x/far away", "../far away");
  move_by_hand("x/home", "home");
  // Three bytes, which is the size that told() reports for what has the place of "taken".
  put("taken", "new");
  fs::remove_all(folder / "docs");
  // A file now has the name of the folder that "docs/deep" needs, so that folder can't be made and
  // the file has to stay in x/deep.
  put("docs", "a file in the place of its folder");
  fs::remove(folder / "x/deleted");  // Last, or another file might get its number within the same tick.
  EXPECT_THAT(
      told(session),
      ElementsAre("as it was: from x/as it was to as it was", "edited: edited, from x/edited to edited",
                  "moved on: from y/moved on to moved on", "by hand: from x/deeper/by hand to by hand",
                  "far away: undo.only_outside", "deleted: files.gone", "home: from home to home",
                  "taken: stays at x/taken, taken by 3 bytes", "deep: undo.not_put_back"));

  LedgerRun ledger = LedgerRun::undo(*db, session);
  const UndoResult result = undo_decided({session}, ledger);
  // The nine files add up to 4 + 1 + 1 + 3: restored are "as it was", "edited", "moved on" and "by
  // hand"; traced is "home"; skipped is "taken"; failed are "far away", "deleted" and "docs/deep".
  EXPECT_EQ(result.files_restored, 4u);  // One was home.
  EXPECT_EQ(result.files_traced, 1u);
  EXPECT_EQ(result.files_skipped, 1u);
  EXPECT_EQ(result.files_failed, 3u);
  EXPECT_THAT(tree(), ElementsAre("as it was: as it was", "by hand: by hand",
                                  "docs: a file in the place of its folder", "edited: longer than before",
                                  "home: home", "moved on: moved on", "taken: new", "x/deep: docs/deep",
                                  "x/deeper/", "x/taken: taken"));
}

// Whether or not a later run has moved it on there.
TEST_F(UndoingTest, WhatAPersonHasTakenOutOfTheSortedFolderStaysThere) {
  // A sibling of the sorted folder, so what is moved there has left the area in which the undo may
  // take things back.
  const fs::path other = folder.parent_path() / "other";
  for (const char* file : {"file", "folder/f", "file there", "folder there/f", "around/inner/f", "back"})
    put(file, file);
  fs::create_directories(other);
  const std::string run = sort({{"file", "x/file"},
                                {"folder", "x/folder"},
                                {"file there", "x/file there"},
                                {"folder there", "x/folder there"},
                                {"back", "x/back"}});
  for (const char* name : {"file", "folder", "file there", "folder there", "back"})
    fs::rename(folder / "x" / name, other / name);
  // A second run with this other folder as its own moves three of the five on, so the test covers
  // both what was merely carried out and what was sorted again out there.
  LedgerRun there(*db, {.id = "there", .folder = other, .prompt = {}});
  for (const char* name : {"file there", "folder there", "back"})
    there.move({.from = other / name, .to = other / "y" / name});
  there.close();
  // "back" lies within the sorted folder again, so it can go home although it has been outside and
  // was moved by a run there.
  move_by_hand("../other/y/back", "z/back");
  EXPECT_THAT(told(run), ElementsAre("file: undo.only_outside", "folder: undo.folder_outside",
                                     "file there: undo.only_outside", "folder there: undo.folder_outside",
                                     "back: from z/back to back"));

  LedgerRun ledger = LedgerRun::restore(*db, folder, 2);  // Each run takes back its own part of the way.
  undo_decided({run, "there"}, ledger);
  for (const char* name : {"file", "folder/f", "file there", "folder there/f"})
    EXPECT_TRUE(fs::exists(other / name)) << name;
}

// The next undo that frees its place gives it back, whichever run that undoes.
TEST_F(UndoingTest, WhatCameBackBesideAnotherGetsItsOwnNameOnceThatIsFree) {
  for (const char* file : {"Beta/b", "Gamma/g", "c"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string moved = sort({{"Beta", "Gamma/Beta"}, {"c", "Gamma/c"}});
  // Gamma now has the name Beta, with the real Beta inside it, and Gamma's file g has the place of
  // c. Both things that the first run moved thus find their homes taken.
  const std::string renamed = sort({{"Gamma", "Beta"}}), taken = sort({{"Beta/g", "c"}});
  put_back(moved, UndoAction::kRename);
  EXPECT_THAT(tree(), ElementsAre("Beta (restored)/b: Beta/b", "Beta/", "c (restored): c", "c: Gamma/g"));
  // Each of these undoes frees one name: g leaves "c", so "c (restored)" becomes "c", and then the
  // folder at Beta becomes Gamma again, so "Beta (restored)" becomes "Beta".
  put_back(taken);
  put_back(renamed);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, ANameThatAPersonGaveIsNotKeptFromWhatHasItAtHome) {
  for (const char* file : {"Reise/r", "Geld/g", "Haus/h"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"Reise", "Geld/Reise"}}), second = sort({{"Geld", "Haus/Geld"}});
  // Geld now has the name Reise, and the real Reise lies in it at Reise/Reise. The first undo must
  // give it a name beside that one, and the second takes Geld home and so frees the name.
  move_by_hand("Haus/Geld", "Reise");
  put_back(first, UndoAction::kRename);
  put_back(second);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, ANameIsToldOnlyByTheUndoThatGaveIt) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string first = sort({{"a", "x/a"}});
  sort({{"b", "a"}});
  LedgerRun ledger = LedgerRun::undo(*db, first);
  EXPECT_EQ(undo_decided({first}, ledger, {}, UndoAction::kRename).files_renamed, 1u);
  const std::string again = sort({{"a (restored)", "x/a (restored)"}});
  LedgerRun next = LedgerRun::undo(*db, again);
  // The file goes back to "a (restored)", which is where this run took it from. That name came
  // from the earlier undo, so it isn't counted again.
  EXPECT_EQ(undo_decided({again}, next).files_renamed, 0u);
}

TEST_F(UndoingTest, ANameIsToldAlsoOfAFileThatAnEarlierRunHadRenamed) {
  put("a", "a");
  sort({{"a", "b"}});
  const std::string run = sort({{"b", "x/b"}});
  put("b", "another");
  // The run began at "b", so that is the home it gives back, and not the "a" of the run before. As
  // "b" is taken, the new name is built from "b" too.
  EXPECT_EQ(undo(run, UndoAction::kRename).files_renamed, 1u);
  EXPECT_THAT(tree(), ElementsAre("b (restored): a", "b: another"));
}

TEST_F(UndoingTest, AFolderIsFoundWithinTheOneThatHasItsPlace) {
  for (const char* file : {"a/a", "c/c"}) put(file, file);
  const std::string run = sort({{"a", "b"}});
  move_by_hand("b", "c/b");
  // The recorded place "b" now has folder c, with folder a inside it at b/b. Taking whatever lies
  // at "b" for the moved folder would carry c home as a.
  move_by_hand("c", "b");
  EXPECT_THAT(told(run), ElementsAre("a: from b/b to a"));
  put_back(run);
  EXPECT_THAT(tree(), ElementsAre("a/a: a/a", "b/c: c/c"));
}

TEST_F(UndoingTest, SeveralRunsGoBackAtOnceThoughTheirFoldersHoldEachOthersPlaces) {
  for (const char* file : {"Letters/a", "Photos/b", "Old/c"}) put(file, file);
  const std::vector<std::string> before = tree();
  // Braces evaluate from left to right, so the sorts happen in this order. They leave a in
  // Old/Letters and b in Photos/Letters/Photos, where the outer folders are new ones with the old
  // names.
  const std::set<std::string> runs = {sort({{"Letters", "Old/Letters"}}),
                                      sort({{"Photos", "Letters/Photos"}}),
                                      sort({{"Letters", "Photos/Letters"}})};
  // The last argument is the number of runs that this one restore covers.
  LedgerRun ledger = LedgerRun::restore(*db, folder, std::ssize(runs));
  undo_decided(runs, ledger);
  EXPECT_EQ(tree(), before);
  for (const std::string& run : runs) EXPECT_EQ(get_session_status(db, run), "undone");
}

TEST_F(UndoingTest, AFileIsAtHomeInItsMovedFolderThoughAnotherHadThatNameBefore) {
  put("C/d", "d");
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"C/d", "A/d"}});
  // "A" was a folder made by the first run. Later C gets that same name, so the path A/d stands
  // for two different folders in the record.
  sort({{"A/d", "B/d"}});
  put_back(first);
  const std::string moved = sort({{"C", "A"}}), last = sort({{"A/d", "x/d"}});
  put_back(moved);
  // The run took the file from A/d, but that folder is C again by now, so the file's home is C/d
  // and no new "A" may be made.
  put_back(last);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, WhatCameBackBesideAnotherGoesAlongToItsOwnFolder) {
  for (const char* file : {"B/a", "C/a"}) put(file, file);
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "B/a", .to = folder / "A/a"});
  merge.remove_left_folders({folder / "B"});
  merge.close();
  // With B removed, C takes its name and brings its own "a" along, so the merged file finds B/a
  // taken by C/a.
  const std::string moved = sort({{"C", "B"}});
  put_back("merge", UndoAction::kRename);
  EXPECT_THAT(tree(), ElementsAre("B/a (restored): B/a", "B/a: C/a"));
  // The folder goes back to C, but the restored file inside it belongs to B. It has to leave that
  // folder, get a B of its own and drop "(restored)".
  put_back(moved);
  EXPECT_THAT(tree(), ElementsAre("B/a: B/a", "C/a: C/a"));
}

// A folder that a run had made has the place to which the file goes that lies in it.
TEST_F(UndoingTest, AFileComesHomeToThePlaceOfTheFolderThatHoldsIt) {
  for (const char* file : {"A", "New/A"}) put(file, file);
  const std::vector<std::string> before = tree();
  // The file goes into a folder that has the file's own name, so it must step aside first: a file
  // and a folder can't share the path "A".
  const std::string first = sort({{"A", "A (moving)"}, {"A (moving)", "A/B/a"}});
  const std::string into = sort({{"New/A", "A/A"}}), out = sort({{"A/A", "Old/A"}});
  put_back(first);
  EXPECT_THAT(told(out), ElementsAre("A: undo.not_put_back"));  // Which was "A", and is a file by now.
  put_back(out);
  EXPECT_THAT(tree(), ElementsAre("A: A", "New/", "Old/A: New/A"));
  // The file from New/A is still in Old/A, as the undo before this one had nowhere to put it. This
  // undo takes it home from there although its own record ends at A/A.
  put_back(into);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, ARunThatGoesOnMayHaveMadeTwoFoldersOfOneName) {
  for (const char* file : {"A/a", "b"}) put(file, file);
  const std::vector<std::string> before = tree();
  // With continues set, a second LedgerRun under the same id adds to the first, so both moves are
  // undone as one run.
  const auto move = [&](const char* from, const char* to, bool continues) {
    LedgerRun run(*db, {.id = "run", .folder = folder, .prompt = {}, .continues = continues});
    run.move({.from = folder / from, .to = folder / to});
    run.close();
  };
  move("A/a", "E/a", false);
  const std::string moved = sort({{"E", "D"}});
  // E is D by now, so this move makes a second E. The record of the run then has two folders under
  // that path, and the undo has to remove the right one for each file.
  move("b", "E/b", true);
  put_back("run");
  put_back(moved);
  EXPECT_EQ(tree(), before);
}

// One of that name was the moved folder, in which the run had begun and which the person has renamed since.
TEST_F(UndoingTest, AFileIsFoundInAFolderThatARunMadeWhereTheMovedOneHadBeen) {
  for (const char* file : {"a", "x/c"}) put(file, file);
  const std::string moved = sort({{"x", "y/x"}});
  move_by_hand("y/x", "y/new");
  const auto run = [&](const char* from, const char* to, bool continues) {
    LedgerRun ledger(*db, {.id = "run", .folder = folder / "y/new", .prompt = {}, .continues = continues});
    ledger.move({.from = folder / from, .to = folder / to});
    ledger.close();
  };
  run("a", "y/new/a", false);
  move_by_hand("y/new", "y/newer");
  // y/new is made anew here, while the moved folder that had this path is now y/newer. The file
  // must be found in the new one.
  run("y/newer/a", "y/new/a", true);
  LedgerRun ledger = LedgerRun::restore(*db, folder, 2);
  undo_decided({"run", moved}, ledger);
  // The moved folder goes back to where "x" was but keeps the name the person gave it, so its file
  // ends up as newer/c.
  EXPECT_THAT(tree(), testing::ElementsAre("a: a", "newer/c: x/c"));
}

TEST_F(UndoingTest, AFolderThatHadComeBackIsNotMadeAnewWhenAPersonHasDraggedIt) {
  for (const char* file : {"a", "B/C/c", "B/d"}) put(file, file);
  const std::string first = sort({{"a", "B/a"}});
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "B/C/c", .to = folder / "B/c"});
  merge.remove_left_folders({folder / "B/C"});
  merge.close();
  put_back("merge");
  const std::string moved = sort({{"B/C", "C"}});
  // The person has put the folder back into B, where it belongs, under a name of their own.
  // Undoing the move later must change nothing, neither the name nor by adding an empty B/C.
  move_by_hand("C", "B/C by hand");
  put_back(first);
  const std::vector<std::string> then = {"B/C by hand/c: B/C/c", "B/d: B/d", "a: a"};
  EXPECT_EQ(tree(), then);
  put_back(moved);
  EXPECT_EQ(tree(), then);
}

TEST_F(UndoingTest, AFolderThatIsBackStaysWhereAPersonPutsItThen) {
  for (const char* file : {"O/a", "O/b", "L/x"}) put(file, file);
  const std::string moved = sort({{"O", "T/O"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  for (const char* file : {"a", "b"}) merge.move({.from = folder / "T/O" / file, .to = folder / "X" / file});
  merge.remove_left_folders({folder / "T/O"});
  const std::string merged = merge.close().session_id;
  // T/O is gone, so there is no folder to move. What the undo settles is that files which belong
  // in T/O now belong in O.
  put_back(moved);
  // Taking back this one file makes O again. From then on it's a real folder that the person can
  // move, and b has to follow it to L/mine.
  execute_file_revert(*db, (folder / "X/a").native(), (folder / "O/a").native(), {}, false);
  EXPECT_THAT(tree(), ElementsAre("L/x: L/x", "O/a: O/a", "X/b: O/b"));
  move_by_hand("O", "L/mine");
  put_back(merged);
  EXPECT_THAT(tree(), ElementsAre("L/mine/a: O/a", "L/mine/b: O/b", "L/x: L/x"));
}

TEST_F(UndoingTest, AFolderOfARunGoesThoughAMovedOneHadItsNameBefore) {
  for (const char* file : {"B/a", "Letters/b"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string renamed = sort({{"B", "New"}});
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "New/a", .to = folder / "Letters/a"});
  merge.remove_left_folders({folder / "New"});
  merge.close();
  // This makes a second folder "New" and undoes it at once, so the path New has by now stood for
  // the renamed B and for a folder of a run. The later undoes need the first meaning.
  put_back(sort({{"Letters/b", "New/Deep/b"}}));
  put_back("merge");
  put_back(renamed);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, AFolderOfThePersonStaysThoughOneOfTheRunHadItsName) {
  put("a", "a");
  const std::string run = sort({{"a", "x/a"}});
  fs::rename(folder / "x", folder / "tens");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // The clock of files ticks slowly.
  fs::create_directory(folder / "x");
  put_back(run);
  // Both folders are empty but stay: "tens" because the person named it, and "x" because the
  // person made it after the run.
  EXPECT_THAT(tree(), ElementsAre("a: a", "tens/", "x/"));
}

// The first undo takes it home under the last name, which goes with the run that had given it.
TEST_F(UndoingTest, AFileThatHasGivenItsNameAwayGetsItsOwnBack) {
  for (const char* file : {"x/a", "b", "y/c"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string moved = sort({{"x/a", "a"}}), renamed = sort({{"a", "new"}});
  // The run lets the two files change places and is undone at once, so its rows stay in the record
  // but no longer count.
  put_back(sort({{"new", "new (moving)"}, {"y/c", "new"}, {"new (moving)", "y/c"}}));
  // After this swap "b" holds the file from x/a and "new" holds the one from b. Three undoes,
  // oldest first, must untangle that.
  const std::string swapped = sort({{"b", "b (moving)"}, {"new", "b"}, {"b (moving)", "new"}});
  for (const std::string& run : {moved, renamed, swapped}) put_back(run);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, WhatIsHomeStaysThereThoughAnotherRunHadFoundItElsewhere) {
  for (const char* file : {"b", "c", "A/d"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"b", "E/b"}});
  move_by_hand("E/b", "A/b");
  put_back(first);
  // This takes the file from its home back to A/b, so the next run starts there and records A/b as
  // the place it came from.
  execute_file_revert(*db, folder / "b", folder / "A/b", {}, false);
  const std::string later = sort({{"A/b", "x/b"}, {"c", "x/c"}});
  put_back(first);
  // The file is home already at "b". By the rows of this run it came from A/b, and following them
  // would carry it away again.
  put_back(later);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, AFileKeepsTheNewNameThatAnotherHadBeforeIt) {
  for (const char* file : {"report", "draft"}) put(file, file);
  const std::string run = sort({{"report", "x/report"}, {"draft", "x/draft"}});
  move_by_hand("x/report", "x/report 2023");
  move_by_hand("x/draft", "x/report");
  // The person's names are kept. "report" is free for the draft because the file that had it comes
  // home as "report 2023".
  put_back(run);
  EXPECT_THAT(tree(), ElementsAre("report 2023: report", "report: draft"));
}

// Else both would want that name, and the other one could never come home.
TEST_F(UndoingTest, AFileGivesUpItsNewNameWhereAnotherWillComeHome) {
  for (const char* file : {"old", "new"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"new", "x/new"}}), second = sort({{"old", "y/old"}});
  // The renamed file would come home as "new", which is the home of the other file that is still
  // in x. So it goes back to "old" instead.
  move_by_hand("y/old", "y/new");
  put_back(second);
  put_back(first);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoingTest, AnEmptyFolderThatCameBackBeforeTheLastFileOfItsRunGoesHomeToo) {
  for (const char* file : {"A/a", "B/a", "B/b"}) put(file, file);
  fs::create_directory(folder / "B/empty");
  const std::vector<std::string> before = tree();
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  for (const char* file : {"a", "b"}) merge.move({.from = folder / "B" / file, .to = folder / "C" / file});
  merge.remove_left_folders({folder / "B", folder / "B/empty"});
  merge.close();
  const std::string moved = sort({{"A", "B"}});
  put_back("merge");
  // The merged "a" finds its place taken by A's file and stays in C, while b and the empty folder
  // come back into the folder that now has the name B.
  EXPECT_THAT(tree(), ElementsAre("B/a: A/a", "B/b: B/b", "B/empty/", "C/a: B/a"));
  put_back(moved);
  // The same run is undone a second time: now that B is its own folder again, the file left in C
  // can follow.
  put_back("merge");
  EXPECT_EQ(tree(), before);
}

// The undo of the merge moves nothing, as another folder has the place of the one that is gone.
TEST_F(UndoingTest, WhatWasFoundAtHomeInAnotherFolderGoesToItsOwn) {
  for (const char* file : {"A/a", "B/b", "C/c"}) put(file, file);
  const std::vector<std::string> before = tree();
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "A/a", .to = folder / "B/a"});
  merge.remove_left_folders({folder / "A"});
  merge.close();
  sort({{"B/a", "C/a"}});
  // The file is back in folder B, which the next sort renames to A. Its path is then A/a, just as
  // at the start, but the folder around it is B.
  move_by_hand("C/a", "B/a");
  const std::string moved = sort({{"B", "A"}});
  put_back("merge");
  // Moving the folder back would take the file along to B/a, so it has to be taken out into an A
  // of its own.
  put_back(moved);
  EXPECT_EQ(tree(), before);
}

// Its folder was moved, removed there by a merge, and belongs where another one lies by now.
TEST_F(UndoingTest, AFileGoesOnToItsOwnFolderThoughThatHadAnotherPlaceThen) {
  for (const char* file : {"A/a", "B/b"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"A", "C/A"}});
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "C/A/a", .to = folder / "B/A/a"});
  // The first sort had made C just to hold A, so the merge removes both once they are empty.
  merge.remove_left_folders({folder / "C", folder / "C/A"});
  merge.close();
  // After these sorts the file lies at A/a, its first path, but inside folder B. The path alone
  // would wrongly say that it is home.
  const std::string moved = sort({{"B", "A"}}), last = sort({{"A/A/a", "A/a"}});
  for (const std::string& run : {first, last, std::string("merge"), moved}) put_back(run);
  EXPECT_EQ(tree(), before);
}

// The empty one of "B" came back where another folder has one of that name.
TEST_F(UndoingTest, AFolderIsNotTakenForTheEmptyOneForWhichItStoodIn) {
  for (const char* file : {"A/2024/a", "B/b"}) put(file, file);
  fs::create_directory(folder / "B/2024");
  let_grow_older(folder / "A/2024");
  const std::vector<std::string> before = tree();
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "B/b", .to = folder / "C/b"});
  merge.remove_left_folders({folder / "B", folder / "B/2024"});
  merge.close();
  // The folder at B now has a 2024 with a file in it, just where the undo of the merge wants the
  // empty B/2024 back.
  const std::string moved = sort({{"A", "B"}});
  for (const std::string& run : {std::string("merge"), moved}) put_back(run);
  // The full 2024 must go with its folder to A, and B must still end up with an empty 2024 of its
  // own.
  EXPECT_EQ(tree(), before);
}

// By its rows "Letters" was removed, so another one has its place. But it is there, in that one.
TEST_F(UndoingTest, AllGoesHomeFromAFolderThatLiesWhereItHadBeenRemoved) {
  for (const char* file : {"Letters/a", "Letters/b", "c", "d"}) put(file, file);
  const std::string first = sort({{"Letters", "Old/Letters"}}), second = sort({{"c", "Old/Letters/c"}}),
                    healthy = sort({{"d", "x/d"}});
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "Old/Letters/b", .to = folder / "Photos/b"});
  merge.close();
  // The record is written by hand to claim a removal that didn't happen: Old/Letters still holds a
  // and c at this point.
  record_removed_folders(*db, "merge", {{folder / "Old/Letters", 0755}});
  Connection(db).run("UPDATE sort_sessions SET renamed_folders = NULL WHERE id = 'merge'");
  move_by_hand("Old/Letters", "aside");
  // A folder can't be renamed into itself, so the person's move takes two steps. The real Letters
  // then lies inside another folder that has its recorded path.
  move_by_hand("aside", "Old/Letters/Letters");
  LedgerRun ledger = LedgerRun::restore(*db, folder, 4);
  const UndoResult result = undo_decided({first, second, "merge", healthy}, ledger);
  EXPECT_THAT(texts(result.errors), testing::IsEmpty());
  // The outer Old/Letters stays although it is empty, as it came from the person's move. The
  // unrelated file d shows that the odd record holds up no other run.
  EXPECT_THAT(tree(),
              ElementsAre("Letters/a: Letters/a", "Letters/b: Letters/b", "Old/Letters/", "c: c", "d: d"));
}

TEST_F(UndoingTest, FilesFollowTheirFolderThatAPersonMovesMeanwhile) {
  struct Case {
    Moves moved;  // By the person, when the first file is back.
    std::vector<std::string> then;
  };
  const std::vector<Case> cases = {
      {{{"A", "new"}}, {"B/x: B/x", "B/y: B/y", "new/x: A/x", "new/y: A/y", "new/z: A/z"}},
      {{{"A", "B/A"}}, {"B/A/x: A/x", "B/A/y: A/y", "B/A/z: A/z", "B/x: B/x", "B/y: B/y"}},
      {{{"A", "t"}, {"B", "A"}, {"t", "B"}}, {"A/x: B/x", "A/y: B/y", "B/x: A/x", "B/y: A/y", "B/z: A/z"}},
  };
  // With was_removed the undo has to make A anew; without it the empty A is still there. The files
  // left must follow the folder in both cases.
  for (const bool was_removed : {false, true}) {
    for (const auto& [moved, then] : cases) {
      SCOPED_TRACE(testing::PrintToString(std::pair(was_removed, moved)));
      fs::remove_all(folder);
      for (const char* file : {"A/x", "A/y", "A/z", "B/x", "B/y"}) put(file, file);
      const std::string first = sort({{"A/x", "C/x"}, {"A/y", "C/y"}}), second = sort({{"B/x", "D/x"}});
      LedgerRun last(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
      last.move({.from = folder / "A/z", .to = folder / "C/z"});
      if (was_removed) last.remove_left_folders({folder / "A"});
      const std::string third = last.close().session_id;
      bool has_moved = false;
      TaskList tasks;
      // Run is written with its namespace because the test class inherits a member function Run
      // from testing::Test, which hides the plain name.
      const quorva::Run run = tasks.start("undo", [&](std::string_view, std::string) {
        // is_empty() throws for a missing path, so exists() is asked first. An empty A isn't
        // enough: the move has to come after the first file is back, and just once.
        const bool is_time = !has_moved && fs::exists(folder / "A") && !fs::is_empty(folder / "A");
        if (!is_time) return;
        has_moved = true;
        for (const auto& [from, to] : moved) fs::rename(folder / from, folder / to);
      });
      const std::set<std::string> runs = {first, second, third};
      LedgerRun ledger = LedgerRun::restore(*db, folder, std::ssize(runs));
      undo_decided(runs, ledger, run);
      EXPECT_TRUE(has_moved);
      EXPECT_EQ(tree(), then);
    }
  }
}

TEST_F(UndoingTest, OfTwoFoldersThatARunHasMadeOnlyTheOneThatAPersonNamedStays) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  LedgerRun run(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  for (const char* file : {"a", "b", "c"}) {
    run.move({.from = folder / file, .to = folder / "Texts" / file});
    // After the first file the person renames the folder, so the run makes a second Texts for b
    // and c.
    if (*file != 'a') continue;
    fs::rename(folder / "Texts", folder / "Mine");
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // So the next one is younger than the file.
  }
  const std::string session = run.close().session_id;
  LedgerRun ledger = LedgerRun::undo(*db, session);
  undo_decided({session}, ledger);
  // Mine stays although it is empty, since the person has named it, while the second Texts goes
  // with its last file.
  EXPECT_THAT(tree(), ElementsAre("Mine/", "a: a", "b: b", "c: c"));
}

TEST_F(UndoingTest, WheneverAPersonLetsTwoHomesChangeNamesEachFileComesToItsOwn) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"A/x", "A/y", "A/z", "B/x", "B/y"}) put(file, file);
    // A/z and B/y are left in place. They show afterwards which folder is which, as the swap
    // carries them along.
    const std::string session = sort({{"A/x", "C/x"}, {"A/y", "C/y"}, {"B/x", "D/x"}});
    // The swap happens in the middle of the undo, at the disk step with this number. The loop
    // moves it one step later each time and ends when the undo is over before that step comes.
    DiskTrouble trouble(step, [&] {
      for (const auto& [from, to] : Moves{{"A", "t"}, {"B", "A"}, {"t", "B"}})
        fs::rename(folder / from, folder / to);
    });
    put_back(session);
    if (!trouble.came()) break;
    // The homes are the folders and not their names: A/x belongs to the folder that is now called
    // B, so it comes back as B/x.
    EXPECT_THAT(tree(), ElementsAre("A/x: B/x", "A/y: B/y", "B/x: A/x", "B/y: A/y", "B/z: A/z"));
  }
}

// It takes a file back out of the wrong home then.
TEST_F(UndoingTest, AKillAfterTwoHomesChangedNamesLeavesNoFileInTheWrongOne) {
  bool came = true;
  for (int step = 1; came; ++step) {
    bool died = true;
    // The outer loop sets when the folders are swapped, the inner one how many disk steps later
    // the undo dies. The inner loop ends with the first pass that survives.
    for (int after = 1; died; ++after) {
      SCOPED_TRACE(testing::PrintToString(std::pair(step, after)));
      fs::remove_all(folder);
      for (const char* file : {"A/x", "A/y", "A/z", "B/x", "B/y"}) put(file, file);
      sort({{"A/x", "C/x"}, {"B/x", "D/x"}});
      died = dies_at(0, {}, [&] {
        // The part that dies opens the database for itself, so that db stays out of it until
        // start_again().
        const auto own = Database::open(sandbox_ / "quorva.db", {});
        std::optional<DiskTrouble> death;
        const DiskTrouble change(step, [&] {
          for (const auto& [from, to] : Moves{{"A", "t"}, {"B", "A"}, {"t", "B"}})
            fs::rename(folder / from, folder / to);
          // Set inside the swap, so the count to the death starts there and not at the start of
          // the undo.
          death.emplace(DiskKind(), after);
        });
        UndoContext context = undo_search_roots({}, {});
        restore_everything_sweep(*own, {}, context);
      });
      // Only the swap can bring A/z to B/z, so the disk itself tells whether it came. If it
      // didn't, both loops are done.
      came = fs::exists(folder / "B/z");
      if (!came) break;
      start_again();
      UndoContext context = undo_search_roots({}, {});
      // A second sweep finishes what the killed one had left, including files that went into a
      // home before its name changed.
      restore_everything_sweep(*db, {}, context);
      EXPECT_THAT(tree(), ElementsAre("A/x: B/x", "A/y: B/y", "B/x: A/x", "B/y: A/y", "B/z: A/z"));
    }
  }
}

// Many pairs step aside together.
TEST_F(UndoingTest, AKillLeavesNoneOfManyFilesThatChangePlacesAside) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    std::set<std::string> runs;
    for (const char* pair : {"a", "b", "c"}) {
      const std::string one = pair + std::string("/1"), other = pair + std::string("/2");
      put(one, one);
      put(other, other);
      // Each pair changes places in a run of its own, so undoing it needs a name to step aside to,
      // for three pairs at once.
      runs.insert(sort({{one, one + " (moving)"}, {other, one}, {one + " (moving)", other}}));
    }
    const bool died = dies_at(step, {}, [&] {
      const auto own = Database::open(sandbox_ / "quorva.db", {});
      UndoContext context = undo_search_roots({}, {});
      restore_everything_sweep(*own, {}, context);
    });
    start_again();
    // The restart alone, before any new undo, must already have taken the files off their names
    // for stepping aside.
    for (const std::string& file : tree()) EXPECT_EQ(file.find("(moving"), file.npos) << file;
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_THAT(tree(), ElementsAre("a/1: a/1", "a/2: a/2", "b/1: b/1", "b/2: b/2", "c/1: c/1", "c/2: c/2"));
    if (died) continue;
    // Reaching the end at step 16 or later means that at least fifteen passes were killed, so the
    // test can't pass by killing next to nothing.
    EXPECT_GT(step, 15);
    break;
  }
}

TEST_F(UndoingTest, AStopBeforeTheBeginSettlesNothing) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  // A file that isn't where its run left it, so that an undo which got going would have something
  // to settle for it.
  move_by_hand("x/b", "y/b");
  quorva::Run run;
  run.stop("enough");
  LedgerRun ledger = LedgerRun::undo(*db, session);
  EXPECT_TRUE(undo_decided({session}, ledger, run).cancelled);
  EXPECT_THAT(tree(), ElementsAre("x/a: a", "y/b: b"));
  // Not even the rows may change, or a later undo would take these files for done.
  for (const FileOperation& row : list_session_operations(db, session)) EXPECT_FALSE(row.undone);
}

// What belongs together goes home all the same, and then nobody would come back for its folder.
TEST_F(UndoingTest, AStopLeavesNoFolderOfARunEmpty) {
  bool came = true;
  for (int step = 1; came; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    Moves moves;
    // The film and its subtitles belong together, while a.txt stands alone, so a stop can fall
    // before, between or within these two groups.
    for (const std::string file : {"a.txt", "film.mkv", "film.en.srt", "film.de.srt", "film.fr.srt"}) {
      put(file, file);
      moves.emplace_back(file, "Films/" + file);
    }
    const std::vector<std::string> before = tree();
    const std::string session = sort(moves);
    quorva::Run run;
    {
      // The inner block closes the ledger and ends the planned stop before the tree is read.
      LedgerRun ledger = LedgerRun::undo(*db, session);
      const DiskTrouble stop(step, [&] { run.stop("enough"); });
      undo_decided({session}, ledger, run);
      came = stop.came();
    }
    // With one file of each group at home, all are expected to be, and "Films" must be gone as
    // well. After an earlier stop nothing is checked, as files may rightly still be in it.
    if (fs::exists(folder / "film.mkv") && fs::exists(folder / "a.txt")) EXPECT_EQ(tree(), before);
  }
}

// The first of them would have stepped aside.
TEST_F(UndoingTest, AStopBeforeFilesChangePlacesIsNoFailure) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  // Three files change places in a ring: a goes to b, b to c and c to a. None has a free home, so
  // the undo must move one aside first.
  const std::string session = sort({{"a", "a (moving)"}, {"c", "a"}, {"b", "c"}, {"a (moving)", "b"}});
  // Taken after the sort, unlike in the tests above: a stopped undo has to leave the sorted state.
  const std::vector<std::string> before = tree();
  const FileLines lines = FileLines::read(*db);
  Finding finding(lines, lines.standing_steps_of(session), {}, {.search = {}});
  const Plan plan = finding.plan();
  quorva::Run run;
  LedgerRun ledger = LedgerRun::undo(*db, session);
  size_t prepared = 0;
  const auto stop_before_all = [&](Item, LedgerMove&) {
    // The stop comes while the last change is being prepared, so the plan is ready but no file has
    // moved yet.
    if (++prepared == plan.changes.size()) run.stop("enough");
  };
  // Built from its parts instead of through undo_decided, as the test needs the prepare hook and
  // the failure of each item.
  Moving moving(finding, plan, ledger, run, {.prepare = stop_before_all});
  moving.make_changes();
  EXPECT_EQ(tree(), before);
  for (const auto& [item, _] : plan.decision.wanted) EXPECT_EQ(moving.failure(item), nullptr);
}

}  // namespace
}  // namespace quorva
