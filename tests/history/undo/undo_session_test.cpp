/*
 * Each test plays a whole story on real files in a sandbox: put() lays files down, sort() or a
 * LedgerRun moves them and gives back a session id, plain filesystem calls stand for what the
 * person does behind the ledger's back, and undo() or restore_everything_sweep() takes the runs
 * back. The outcome is read from tree(), which lists "path: content" and gives an empty folder as
 * "path/", and often from the status of the session as well. The fixture's folder and db are
 * shared by all rounds of a loop, so a loop whose rounds reuse names has to clear the files, and
 * often the ledger rows too. Order matters throughout: what is written before or after a sort, and
 * which run is undone first, is usually the very thing under test.
 */
#include "history/undo/undo_session.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <chrono>
#include <functional>
#include <numeric>
#include <ranges>
#include <regex>
#include <thread>

#include "db/ledger/session_history.h"
#include "db/settings.h"
#include "history/ledger/identity.h"
#include "history/ledger/told_folder.h"
#include "history/undo/file_revert.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;
using testing::UnorderedElementsAre;

using UndoSessionTest = UndoTestBase;

// The five moves run one after another, each into a place that the one before may have freed: c
// leaves for 1/2/c, then b becomes c, then a becomes b. The way back has to be the reverse. a/x
// returns to the moved folder first, the then empty folder "a" must go, and after that the file
// "b" can be called "a" again.
TEST_F(UndoSessionTest, PutsEverythingBackAndIsInHistoryItself) {
  for (const char* file : {"a", "b", "c", "docs/x", "docs/y", "1/keep"}) put(file, file);
  const std::vector<std::string> before = tree();
  // Chains, a moved folder, a file out of it, and a folder in the place of a file.
  const std::string session =
      sort({{"c", "1/2/c"}, {"b", "c"}, {"a", "b"}, {"docs", "papers"}, {"papers/x", "a/x"}});
  EXPECT_THAT(tree(),
              ElementsAre("1/2/c: c", "1/keep: 1/keep", "a/x: docs/x", "b: a", "c: b", "papers/y: docs/y"));

  const UndoResult result = undo(session);
  EXPECT_EQ(tree(), before);
  // Five counts the moves, so the folder docs is one although it holds two files. The two removed
  // directories are 1/2 and a, which the sort had to make. 1 stays because of 1/keep, and papers
  // is not removed but gets its name docs back.
  EXPECT_EQ(result.status_message,
            "Undo complete: 5 files restored, 0 skipped, 0 failed, 2 empty directories removed");
  EXPECT_EQ(get_session_status(db, session), "undone");
  // An undo is a session of its own, with one row for each move it made, and it is the newest
  // entry of History. Its id differs from that of the session it took back, whose status becomes
  // "undone".
  EXPECT_THAT(rows(result.undo_session_id), SizeIs(5));
  const HistoryEntry newest = list_sort_history(db, {}).at(0);
  EXPECT_EQ(newest.session.id, result.undo_session_id);
  EXPECT_EQ(newest.session.file_count, 5);
  EXPECT_TRUE(newest.session.duration_ms);
  EXPECT_THROW(undo(session), Error);  // Already undone.
}

TEST_F(UndoSessionTest, AFolderThatWasSortedUnderTwoNamesIsOne) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::vector<std::string> before = tree();
  const fs::path documents = sandbox_ / "Documents";
  // The link gives one directory a second path, so the two sorts write different absolute paths
  // for the same files. Undoing the older one must recognize that x/a of the one path went on to
  // y/a of the other. It then brings both files home in one step and ends the newer run too. The
  // tree is as before after each round, so the loop needs no cleaning.
  fs::create_directory_symlink(folder, documents);
  for (const bool is_link_first : {true, false}) {
    const std::string older = sort_in(is_link_first ? documents : folder, *db, {{"a", "x/a"}, {"b", "x/b"}});
    const std::string newer =
        sort_in(is_link_first ? folder : documents, *db, {{"x/a", "y/a"}, {"x/b", "y/b"}});
    EXPECT_EQ(undo(older).files_restored, 2);
    EXPECT_EQ(tree(), before);
    EXPECT_EQ(get_session_status(db, newer), "undone");
  }
}

// The name of the file "a" now belongs to a directory that holds b and deep/c. So b and c must
// leave first, then a/deep and a have to be removed, and only then can "old a" become "a". In any
// other order the file would find a directory in its place.
TEST_F(UndoSessionTest, AFolderInTheOldPlaceOfAFileMakesRoom) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::string session = sort({{"a", "old a"}, {"b", "a/b"}, {"c", "a/deep/c"}});
  EXPECT_EQ(undo(session).files_restored, 3);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c"));
}

TEST_F(UndoSessionTest, AsksAboutTakenPlaces) {
  // Each row pairs an answer with the tree it must lead to. kSkip and kKeep leave the sorted files
  // where they are, kOverwrite lets them replace the new ones, and kRevert and kRename both put
  // them beside the new ones. The suffix goes before the extension: a.txt gives "a
  // (restored).txt", while b, which has none, gives "b (restored)".
  const struct {
    UndoAction action;
    std::vector<std::string> tree;
  } cases[] = {
      {UndoAction::kSkip, {"a.txt: new", "b: new", "x/a.txt: a", "x/b: b"}},
      {UndoAction::kOverwrite, {"a.txt: a", "b: b"}},
      {UndoAction::kRevert, {"a (restored).txt: a", "a.txt: new", "b (restored): b", "b: new"}},
      {UndoAction::kRename, {"a (restored).txt: a", "a.txt: new", "b (restored): b", "b: new"}},
      {UndoAction::kKeep, {"a.txt: new", "b: new", "x/a.txt: a", "x/b: b"}},
  };
  for (const auto& [action, expected] : cases) {
    SCOPED_TRACE(static_cast<int>(action));
    fs::remove_all(folder);
    put("a.txt", "a");
    put("b", "b");
    const std::string session = sort({{"a.txt", "x/a.txt"}, {"b", "x/b"}});
    put("a.txt", "new");
    put("b", "new");
    // The first line of the expected tree tells the cases apart. Where nothing comes back it is
    // "a.txt: new"; otherwise it is "a.txt: a" or "a (restored).txt: a", which sorts before
    // "a.txt" because a space comes before a dot.
    const bool comes_back = expected[0] != "a.txt: new";
    EXPECT_EQ(undo(session, action).files_restored, comes_back ? 2 : 0);
    EXPECT_EQ(tree(), expected);
    // A session whose files were all left in place stays "completed", so that it can still be
    // undone later. It becomes "undone" when both files have come back, be it under their own or a
    // restored name.
    EXPECT_EQ(get_session_status(db, session), comes_back ? "undone" : "completed");
  }
}

TEST_F(UndoSessionTest, OnlyTheFileThatTheCheckHadShownIsReplaced) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  for (const char* file : {"a", "b"}) put(file, "shown");
  fs::create_directory(folder / "now");
  let_grow_older(folder / "now");
  UndoContext context = undo_search_roots({}, {});
  preflight_undo_session(*db, session, context);
  fs::remove(folder / "now");
  fs::create_directory(folder / "now");
  let_grow_older(folder / "now");
  fs::remove(folder / "now");
  // The file b changes after the check has been made, so the answer kOverwrite was given for
  // something else than what lies there now. It has to stay, and the old b comes back beside it.
  // The file a is still as the check met it and is replaced.
  put("b", "saved while the person was thinking");
  EXPECT_EQ(undo(session, UndoAction::kOverwrite).files_restored, 2);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b (restored): b", "b: saved while the person was thinking"));
}

TEST_F(UndoSessionTest, AFileInANewFolderOfTheOldNameIsReplaced) {
  for (const char* file : {"old/a", "x/b"}) put(file, file);
  // The merge moves the one file out of "old" and then removes that folder, so put("old/a") below
  // makes a new directory with the old name. The file in it is an ordinary conflict: that its
  // folder is not the one the run had known is no reason to refuse the replacement.
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}, .operation = "consolidate"});
  merge.move({.from = folder / "old/a", .to = folder / "x/a"});
  merge.remove_left_folders({folder / "old"});
  const std::string session = merge.close().session_id;
  put("old/a", "new");
  let_clock_come_after();
  UndoContext context = undo_search_roots({}, {});
  const PreflightResult check = preflight_undo_session(*db, session, context);
  // The check and the undo must agree. must_stay is false here, and the kOverwrite that follows
  // really puts the sorted file in the place of the one with the text "new".
  EXPECT_FALSE(check.operations.at(0).conflict_detail.value().must_stay);
  EXPECT_EQ(undo(session, UndoAction::kOverwrite).files_restored, 1u);
  EXPECT_THAT(tree(), ElementsAre("old/a: old/a", "x/b: x/b"));
}

TEST_F(UndoSessionTest, AFileReplacesALinkToItself) {
  put("a.txt", "a");
  const std::string session = sort({{"a.txt", "x/a.txt"}});
  // The link in the old place leads to the very file that is to come home. If it were followed,
  // source and target would look like one file, and after the move the link would point to
  // nothing. It has to be treated as an entry of its own that can be replaced.
  fs::create_symlink("x/a.txt", folder / "a.txt");
  EXPECT_EQ(undo(session, UndoAction::kOverwrite).files_restored, 1);
  // symlink_status does not follow links, so this tells the file itself from a link that merely
  // leads to it. The content alone could not show the difference.
  EXPECT_TRUE(fs::is_regular_file(fs::symlink_status(folder / "a.txt")));
  EXPECT_THAT(tree(), ElementsAre("a.txt: a"));
}

TEST_F(UndoSessionTest, OfTwoEqualFilesEachGoesHomeThoughOneWasSavedAnew) {
  // Both files hold "same", so the content can't say which is which. One of them is then replaced
  // by a new file with the text "edited", as a program does that saves by renaming. For x/a the
  // expected result is "edited" in a and "same" in b; were the untouched x/b taken for a because
  // of its equal content, the two would be swapped.
  for (const bool is_first : {true, false}) {
    fs::remove_all(folder);
    for (const char* file : {"a", "b"}) put(file, "same");
    const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
    let_clock_come_after();
    fs::rename(sandbox_.write("saved", "edited"), folder / (is_first ? "x/a" : "x/b"));
    EXPECT_EQ(undo(session).files_restored, 2);
    EXPECT_EQ(read("a") + read("b"), is_first ? "editedsame" : "sameedited");
  }
}

TEST_F(UndoSessionTest, ANewVersionGoesHomeThoughTheOldOneHasReplacedAnotherFile) {
  for (const char* file : {"report", "copy"}) put(file, file);
  const std::string session = sort({{"report", "x/report"}, {"copy", "x/copy"}});
  let_clock_come_after();
  // x/copy becomes a new file with the text that report had, and x/report a new file with another
  // text. Content alone would send x/copy home under the name report. What lies in the sorted
  // place of report goes home instead, and x/copy stays.
  fs::rename(sandbox_.write("saved", "report"), folder / "x/copy");
  fs::rename(sandbox_.write("saved", "edited"), folder / "x/report");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("report: edited", "x/copy: report"));
}

TEST_F(UndoSessionTest, AlsoTheLongestNameComesBackBesideAnother) {
  // 251 letters and ".txt" make 255 bytes, the longest name that common file systems take. The
  // suffix " (restored)" needs 11 more, so it can't simply be added; the name has to be shortened,
  // or the file could not come back at all.
  const std::string name = std::string(251, 'n') + ".txt";
  put(name, "old");
  const std::string session = sort({{name, "x/a"}});
  put(name, "new");
  EXPECT_EQ(undo(session, UndoAction::kRename).files_restored, 1);
}

// kOverwrite is the answer for all three, yet each has a folder on one side or on both: the file a
// meets a folder, docs meets another docs, and the folder papers meets a file. Replacing would
// cost the person a whole folder or mix two things, so each comes back beside the other. "a
// (restored)" is taken as well, hence "a (restored 2)".
TEST_F(UndoSessionTest, AFolderIsNeverReplacedNorReplacesAFile) {
  put("a", "a");
  put("docs/x", "x");
  put("papers/y", "y");
  const std::string session = sort({{"a", "1/a"}, {"docs", "1/docs"}, {"papers", "1/papers"}});
  put("a/new", "new");
  put("docs/new", "new");
  put("papers", "new");
  put("a (restored)/new", "new");
  EXPECT_EQ(undo(session, UndoAction::kOverwrite).files_restored, 3);
  EXPECT_THAT(tree(),
              ElementsAre("a (restored 2): a", "a (restored)/new: new", "a/new: new", "docs (restored)/x: x",
                          "docs/new: new", "papers (restored)/y: y", "papers: new"));
}

TEST_F(UndoSessionTest, APhotoWithEditsIsNeverReplaced) {
  // The file 1.xmp holds the edits that belong to 1.jpg by its name. Replacing the photo would
  // leave the new edits beside an old picture, so kOverwrite gives way to a restored name. In the
  // second round the old photo has edits of its own, and these must get the same suffix, or the
  // pair would fall apart.
  for (const bool has_own_edits : {false, true}) {
    fs::remove_all(folder);
    put("1.jpg", "old photo");
    Moves moves = {{"1.jpg", "x/1.jpg"}};
    if (has_own_edits) put("1.xmp", "old edits");
    if (has_own_edits) moves.emplace_back("1.xmp", "x/1.xmp");
    const std::string session = sort(moves);
    put("1.jpg", "photo");
    put("1.xmp", "edits");
    // One answer is given, for the first listed operation, even when two files were moved. The
    // other one has to come along without being asked about, which is why the count below is
    // moves.size(), 1 or 2.
    std::vector<ConflictResolution> answer = {
        {list_session_operations(db, session).front().id, UndoAction::kOverwrite}};
    UndoContext context = undo_search_roots({}, {});
    EXPECT_EQ(undo_session(*db, session, answer, context).files_restored, moves.size());
    std::vector<std::string> expected = {"1 (restored).jpg: old photo", "1.jpg: photo", "1.xmp: edits"};
    if (has_own_edits) expected.insert(expected.begin() + 1, "1 (restored).xmp: old edits");
    EXPECT_EQ(tree(), expected);
  }
}

TEST_F(UndoSessionTest, AFileThatCameBackIsNotReplacedByTheNext) {
  put("a", "first");
  const std::string session = sort({{"a", "x/a"}});
  put("a", "second");
  // The same session goes on with continues, so it now holds two moves that both began at "a". The
  // newer is undone first: "second" replaces "third", as the answer allows. Then "first" finds
  // "second" in its place. That file has just been brought back by this same undo, so the answer
  // no longer holds for it, and "first" goes beside it.
  LedgerRun again(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
  again.move({.from = folder / "a", .to = folder / "y/a"});
  again.close();
  put("a", "third");
  EXPECT_EQ(undo(session, UndoAction::kOverwrite).files_restored, 2);
  EXPECT_THAT(tree(), ElementsAre("a (restored): first", "a: second"));
}

TEST_F(UndoSessionTest, WhatDidNotComeBackCanBeUndoneLater) {
  // The first undo brings a and c home and skips b, whose place is taken. The session has to stay
  // open for that one row. When the place is free again, a second undo handles b alone, so it
  // counts one file and not three.
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}});
  put("b", "new");
  quorva::Run run;
  EXPECT_EQ(undo(session).files_skipped, 1);
  EXPECT_EQ(get_session_status(db, session), "completed");
  fs::remove(folder / "b");
  const UndoResult second = undo(session);
  EXPECT_EQ(second.files_restored, 1);
  EXPECT_EQ(get_session_status(db, session), "undone");
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c"));
}

TEST_F(UndoSessionTest, FollowsFilesThatLaterSortsMoved) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string first = sort({{"a", "x/a"}, {"b", "x/b"}});
  // The second sort moves a by name and b along with its folder, so they lie at y/a2 and z/b.
  // Undoing the first sort has to follow both kinds of move. The file also loses the name a2,
  // since that came from a sort and not from the person.
  const std::string second = sort({{"x/a", "y/a2"}, {"x", "z"}});

  EXPECT_EQ(undo(first, UndoAction::kSkip).files_skipped,
            2);  // They shall stay, though their places are free.
  const UndoResult result = undo(first);
  EXPECT_THAT(result.status_message, HasSubstr("2 files restored (2 traced through cascaded sorts)"));
  EXPECT_THAT(tree(), testing::IsSupersetOf({"a: a", "b: b"}));

  // The second sort's file is home already, so only its empty folder is left, and goes.
  EXPECT_THAT(undo(second).status_message,
              HasSubstr("0 files restored, 0 skipped, 0 failed, 1 empty directory removed"));
  EXPECT_THAT(tree(), testing::IsSupersetOf({"a: a", "b: b"}));
}

TEST_F(UndoSessionTest, OnlyALaterRunIsSaidToHaveMovedAFileThatIsGone) {
  // go_on is what happens to the file after the sort, place is where it lies when it gets deleted,
  // and told is the path the message must name. Moves by the same session or by the person just
  // give the last known place. Where another run has moved it last, both ends are named, as in
  // "x/a (traced to y/a, also missing)". If the person moved it after that run, the plain place is
  // right again.
  const struct {
    std::function<void(const std::string& session)> go_on;
    std::string place;
    std::string told;
  } cases[] = {{[](const auto&) {}, "x/a", "x/a"},
               {[&](const std::string& session) {  // It had merged folders first.
                  LedgerRun more(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
                  more.move({.from = folder / "x/a", .to = folder / "y/a"});
                  more.close();
                },
                "y/a", "y/a"},
               {[&](const auto&) { move_by_hand("x", "mine"); }, "mine/a", "mine/a"},
               {[&](const auto&) {
                  sort({{"x/a", "y/a"}});
                },
                "y/a", "x/a (traced to y/a, also missing)"},
               {[&](const auto&) {
                  sort({{"x", "y/x"}});
                },
                "y/x/a", "x/a (traced to y/x/a, also missing)"},
               {[&](const auto&) {  // The person has put it back.
                  sort({{"x", "y/x"}});
                  move_by_hand("y/x", "x");
                },
                "x/a", "x/a"},
               {[&](const auto&) {
                  sort({{"x", "y/x"}});
                  move_by_hand("y/x", "mine");
                },
                "mine/a", "mine/a"}};
  for (const auto& [go_on, place, told] : cases) {
    fs::remove_all(folder);
    // The file b travels in the same folder and is not deleted, so it comes home, and exactly one
    // error is left to compare.
    for (const char* file : {"a", "b"}) put(file, file);
    const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
    go_on(session);
    fs::remove(folder / place);
    std::vector<std::string> errors = texts(undo(session).errors);
    // The messages hold absolute paths. The sandbox folder is cut out of them, so that the table
    // can name places relative to it.
    for (std::string& error : errors)
      error = std::regex_replace(error, std::regex(folder.native() + "/"), "");
    EXPECT_THAT(errors, ElementsAre("File not found: " + told));
  }
}

TEST_F(UndoSessionTest, AFileThatCameBackBesideItsFirstPlaceStaysThere) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  const std::string second = sort({{"x/a", "y/a"}});
  // The first place is taken, so the file ends as "a (restored)". It counts as home all the same,
  // and the later run, which had moved the same file, has to end with it. If that one stayed open,
  // its undo would fetch the file back to x/a.
  put("a", "new");
  undo(first, UndoAction::kRename);
  EXPECT_EQ(get_session_status(db, second), "undone");
  EXPECT_THAT(tree(), ElementsAre("a (restored): a", "a: new"));
}

// Undoing the first run takes the file past x/a to its first place, so there is nothing left for
// the second run to do and it is ended. A new sort from "a" must not bring that ended run back to
// life: its undo throws, and after the third is undone the first still counts as undone.
TEST_F(UndoSessionTest, AnUndoEndsTheLaterRunsOfItsFilesAndOpensNoOther) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  const std::string second = sort({{"x/a", "y/a"}});
  undo(first);
  EXPECT_EQ(get_session_status(db, second), "undone");
  const std::string third = sort({{"a", "z/a"}});
  EXPECT_THROW(undo(second), Error);
  undo(third);
  EXPECT_THAT(tree(), ElementsAre("a: a"));
  EXPECT_EQ(get_session_status(db, first), "undone");
}

// The contract's row tells of Archive/Clients, but by the time it is undone that folder has gone
// back to Clients. A file's home is therefore the folder as such, wherever it lies now, and not
// the path in the row. By the path alone, Archive would be made anew for it.
TEST_F(UndoSessionTest, AFileGoesHomeToItsFolderWhereverThatLies) {
  put("Clients/contract", "contract");
  const std::string folder_move = sort({{"Clients", "Archive/Clients"}});
  const std::string filed = sort({{"Archive/Clients/contract", "Ann/contract"}});
  undo(folder_move);
  undo(filed);
  EXPECT_THAT(tree(), ElementsAre("Clients/contract: contract"));
}

TEST_F(UndoSessionTest, ExactlyTheMovesStandAgainThatLedToWhereThePersonPutTheFile) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  const std::string second = sort({{"x/a", "y/a"}});
  const std::string third = sort({{"y/a", "z/a"}});
  undo(first);
  // y/a is where the first and the second run had taken the file. By putting it there again, the
  // person makes these two moves stand once more, while the third, which had led on to z/a, stays
  // undone. So the first session can be undone again and restores one file.
  move_by_hand("a", "y/a");
  put("a", "another");
  fs::remove(folder / "a");
  EXPECT_EQ(undo(first).files_restored, 1);
  EXPECT_THAT(tree(), ElementsAre("a: a", "y/"));  // A folder that the person has made.

  move_by_hand("a", "elsewhere");
  put("x/a", "not the same file");
  // Nothing had ever put the file into "elsewhere", so no move stands again, and another file at
  // x/a doesn't count as it. The session therefore remains undone, and undoing it throws.
  EXPECT_THROW(undo(first), Error);
}

// Two files share a path in the ledger. docs/a came to x/docs/a inside its folder, which the
// person then renamed to x/papers. After that the sort made a new x/docs and put the other "a"
// into it. Each row has to be read with the folder that had the name at that time. All six orders
// of the three undos must give the same end, with the person's name papers kept.
TEST_F(UndoSessionTest, AFileOutOfARenamedFolderIsNotTheOneThatWentToItsOldName) {
  std::vector<int> order = {0, 1, 2};
  do {
    SCOPED_TRACE(testing::PrintToString(order));
    fs::remove_all(folder);
    for (const char* file : {"a", "docs/a"}) put(file, file);
    std::vector<std::string> runs = {sort({{"docs", "x/docs"}})};
    move_by_hand("x/docs", "x/papers");
    runs.push_back(sort({{"a", "x/docs/a"}}));
    runs.push_back(sort({{"x/papers/a", "y/a"}}));
    for (const int run : order) undo(runs[run]);
    EXPECT_THAT(tree(), ElementsAre("a: a", "papers/a: docs/a"));
  } while (std::ranges::next_permutation(order).found);
}

TEST_F(UndoSessionTest, AFileGoesHomeToARenamedFolderWhoseOldNameAnotherMovedOneHas) {
  for (const char* file : {"docs/a", "docs/b"}) put(file, file);
  const std::string first = sort({{"docs", "x/docs"}});
  put("y/c", "c");
  const std::string second = sort({{"x/docs/a", "y/a"}});
  move_by_hand("x/docs", "x/papers");
  // The third sort moves the folder y, in which docs/a lies by now, to x/docs. So that file is at
  // x/docs/a again, just where the first sort had put it, but in quite another folder. Its real
  // home is the one now called papers, and there it has to end, beside b.
  const std::string third = sort({{"y", "x/docs"}});
  for (const std::string& run : {first, second, third}) undo(run);
  EXPECT_THAT(tree(), ElementsAre("papers/a: docs/a", "papers/b: docs/b", "y/c: c"));
}

// The merge removes S, and the person then makes a new S with a file of their own in the way. For
// the undo this new folder takes the place of the old one. When it is renamed to T, both files
// belong in T; if the last one went by the path in its row, a second S would appear.
TEST_F(UndoSessionTest, FilesStayTogetherInAFolderThatThePersonHadMadeAnew) {
  for (const char* file : {"S/a", "S/b"}) put(file, file);
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  for (const char* file : {"a", "b"}) merge.move({.from = folder / "S" / file, .to = folder / "X" / file});
  merge.remove_left_folders({folder / "S"});
  merge.close();
  put("S/a", "own");
  undo("merge", UndoAction::kSkip);
  fs::remove(folder / "S/a");
  move_by_hand("S", "T");
  undo("merge");
  EXPECT_THAT(tree(), ElementsAre("T/a: S/a", "T/b: S/b"));
}

TEST_F(UndoSessionTest, AFileGoesHomeToAFolderThatHasAnotherNameNow) {
  // files are laid down, sorted is the run, and renamed is what the person does to the folders
  // afterwards. In the third case P becomes Q and Q/in becomes Q/out, so c, whose row says P/in/c,
  // belongs in Q/out. In the fifth, P and Q change names by way of R. The sorted folder then lies
  // at P/in, its first path, and must still move, as its real home is called Q now.
  const struct {
    std::vector<std::string> files;
    Moves sorted, renamed;
    std::vector<std::string> after;
  } cases[] = {
      {{"Old/c", "Old/keep"},
       {{"Old/c", "X/c"}},
       {{"Old", "Older"}},
       {"Older/c: Old/c", "Older/keep: Old/keep"}},
      {{"Old/c"}, {{"Old/c", "X/c"}}, {{"Old", "Older"}}, {"Older/c: Old/c"}},
      {{"P/in/c", "P/in/d"},
       {{"P/in/c", "X/c"}},
       {{"P", "Q"}, {"Q/in", "Q/out"}},
       {"Q/out/c: P/in/c", "Q/out/d: P/in/d"}},
      // Another one has its old name.
      {{"P/p", "Q/q"}, {{"P/p", "Q/p"}}, {{"P", "Pold"}, {"Q", "P"}}, {"P/q: Q/q", "Pold/p: P/p"}},
      {{"P/in/a", "Q/q"},
       {{"P/in", "Q/in"}},
       {{"P", "R"}, {"Q", "P"}, {"R", "Q"}},
       {"P/q: Q/q", "Q/in/a: P/in/a"}},
      // It lies in another one now, perhaps in that to which the file had gone.
      {{"S/a", "S/b", "M/m"}, {{"S/a", "T/a"}}, {{"S", "M/S"}}, {"M/S/a: S/a", "M/S/b: S/b", "M/m: M/m"}},
      {{"S/a", "S/b"}, {{"S/a", "T/a"}}, {{"S", "T/R"}}, {"T/R/a: S/a", "T/R/b: S/b"}},
  };
  for (const auto& [files, sorted, renamed, after] : cases) {
    SCOPED_TRACE(testing::PrintToString(after));
    fs::remove_all(folder);
    // The cases use the same names again. Rows of an earlier case would speak of folders that have
    // just been deleted, and a new folder with the same path could be taken for one of them.
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    for (const std::string& file : files) put(file, file);
    const std::string run = sort(sorted);
    for (const auto& [from, to] : renamed) move_by_hand(from, to);
    undo(run);
    EXPECT_EQ(tree(), after);
  }
}

TEST_F(UndoSessionTest, AFileGoesHomeToItsFolderThoughALaterSortMetAnotherOfThatName) {
  // The folder A becomes Y by hand, and the later sort then meets another A, which it either makes
  // itself or finds with a file of the person in it. In both cases A/1 has to go home to Y/1 and
  // stay there through the second undo. The last line tells the two apart: an A made by the sort
  // goes, the person's own remains.
  for (const bool is_made : {false, true}) {
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    for (const char* file : {"A/1", "A/5", "4"}) put(file, file);
    const std::string run = sort({{"A/1", "X/1"}});
    move_by_hand("A", "Y");
    if (!is_made) put("A/own", "own");
    const std::string later = sort({{"4", "A/4"}});
    undo(run);
    EXPECT_EQ(read("Y/1"), "A/1");
    undo(later);
    EXPECT_EQ(read("Y/1"), "A/1");
    EXPECT_EQ(fs::exists(folder / "A"), !is_made);
  }
}

// Two with one identity ended the program, as one of them went on pointing to what the other had given up.
TEST_F(UndoSessionTest, NoTwoFoldersHaveTheSameIdentity) {
  for (const char* file : {"A/C/1", "A/2", "B/3"}) put(file, file);
  // These runs are chosen to make names change hands. C moves from A to B, B is renamed to N, and
  // a new B is then made and moved into A. So paths such as B and B/C stand for several folders in
  // one ledger.
  sort({{"A/C", "B/C"}});
  const std::string run = sort({{"B/C/1", "A/1"}, {"B/3", "A/3"}});
  move_by_hand("B", "N");
  put("B/4", "4");
  undo(run);
  sort({{"B", "A/B"}});
  sort({{"N/3", "Y/3"}, {"A/B/4", "Y/4"}, {"N/C/1", "Y/1"}});
  // The lines are built from the ledger anew, and each folder with an identity is looked up by it.
  // The lookup gives back one item, so if two folders shared an identity, at least one of them
  // would get the other back and fail here.
  const FileLines lines = FileLines::read(*db);
  for (FileLines::Item item = 0; item < lines.count_items(); ++item) {
    const std::string* identity = lines.is_folder(item) ? lines.identity(item) : nullptr;
    if (identity) EXPECT_EQ(lines.folder_with(*identity), item) << lines.path(item);
  }
}

TEST_F(UndoSessionTest, AFolderThatIsGoneComesBackUnderItsLastName) {
  for (const char* file : {"S/a", "b"}) put(file, file);
  // This first round is undone at once, but its rows remain and know the folder as S. The next run
  // knows it as S2, and then the empty folder is deleted. When the undo has to make it again, the
  // newest name counts, not the one in the older rows.
  undo(sort({{"S/a", "T/a"}, {"b", "T/b"}}));
  move_by_hand("S", "S2");
  const std::string run = sort({{"S2/a", "T/a"}, {"b", "T/b"}});
  fs::remove(folder / "S2");
  undo(run);
  EXPECT_THAT(tree(), ElementsAre("S2/a: S/a", "b: b"));
}

TEST_F(UndoSessionTest, AFileIsAtHomeOnlyWhereNoRunHadPutIt) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  // After this sort the file lies in its first place again, but a run has put it there, not the
  // person. The row of the first run must not be read as "it came home by hand". Later, x/a is
  // again no home: although the file lies there, undoing the third run must count it and bring it
  // to "a".
  sort({{"x/a", "a"}});
  undo(first);
  const std::string third = sort({{"a", "y/a"}});
  move_by_hand("y/a", "x/a");
  EXPECT_EQ(undo(third).files_restored, 1);
  EXPECT_THAT(tree(), ElementsAre("a: a", "x/"));  // The person's own folder.
}

TEST_F(UndoSessionTest, TheFolderOfAnUndoneRunIsNoHome) {
  put("a", "a");
  // The ledger knows x twice, once from a run that is undone and once from the next. When the last
  // undo finds x/a taken, the file comes back beside it. From there "again" still has to take it
  // to "a"; the x of the undone run must not count as the place where it belongs.
  undo(sort({{"a", "x/a"}}));
  const std::string again = sort({{"a", "x/a"}});
  const std::string later = sort({{"x/a", "y/a"}});
  put("x/a", "in its place");
  undo(later, UndoAction::kRevert);
  undo(again);
  EXPECT_THAT(tree(), ElementsAre("a: a", "x/a: in its place"));
}

TEST_F(UndoSessionTest, FollowsFoldersThatMovedAndCameBack) {
  put("a", "a");
  put("b", "b");
  const std::string first = sort({{"a", "x/a"}, {"b", "x/b"}});
  undo(sort({{"x", "y/x"}}));
  put("x/a", "edited since");  // So only History can tell that it is the same file.
  EXPECT_EQ(undo(first).files_restored, 2);
  EXPECT_THAT(tree(), ElementsAre("a: edited since", "b: b"));
}

TEST_F(UndoSessionTest, FindsWhatThePersonMoved) {
  for (const char* file : {"in", "out", "home", "edited"}) put(file, file);
  // Four fates after one sort. "in" went deeper within the sorted folder and can be found, "out"
  // left that folder and is reported but not touched, "home" was brought back by the person, and
  // "edited" has a new content. So two files are restored, and none counts as traced, since no
  // later run had moved them.
  const std::string session =
      sort({{"in", "x/in"}, {"out", "x/out"}, {"home", "x/home"}, {"edited", "x/edited"}});
  move_by_hand("x/in", "x/deep/in");
  move_by_hand("x/out", "../elsewhere/out");
  move_by_hand("x/home", "home");
  put("x/edited", "edited since");

  const UndoResult result = undo(session);
  EXPECT_THAT(tree(), ElementsAre("edited: edited since", "home: home", "in: in", "x/deep/"));
  EXPECT_EQ(result.files_restored, 2);  // One was home.
  EXPECT_EQ(result.files_traced, 0);
  EXPECT_THAT(texts(result.errors), ElementsAre(HasSubstr("outside the sorted folder")));
  EXPECT_EQ(sandbox_.read("elsewhere/out"), "out");
}

// A run has filed things into another folder than the one in which it worked.
TEST_F(UndoSessionTest, FilesComeHomeOutOfAFolderThatHasAnotherNameNow) {
  // was and is name the folder before and after. is_told says that History is informed by
  // follow_folder_in_history, as opposed to having to find out by itself, and is_copy that the
  // files are new ones on the disk and not renamed ones.
  const struct {
    const char *was, *is;
    bool is_told, is_copy;
  } cases[] = {
      {"Work/Papers", "Work/Documents", false, false},
      {"Work/Papers/Bills", "Work/Papers/Old", false, false},
      {"Work", "Job", false, false},
      {"Work/Papers", "Elsewhere/deep/Papers", true, false},
      {"Work/Papers", "Documents", true, true},
  };
  for (const auto& [was, is, is_told, is_copy] : cases) {
    SCOPED_TRACE(fmt::format("{} -> {}", was, is));
    fs::remove_all(folder);
    put("Inbox/a", "a");
    put("Work/Papers/Bills/b", "b");
    const auto in = [&](const std::string& path) { return (folder / path).native(); };
    const auto move = [&](const char* sorted, const char* from, const char* to) {
      // The two runs work in different folders: one files a out of Inbox into Papers, the other
      // files b out of Papers into Inbox. So the renamed folder is the target of the one and the
      // home of the other.
      LedgerRun run(*db, {.id = random_uuid(), .folder = folder / sorted, .prompt = {}});
      run.move({.from = folder / from, .to = folder / to});
      return run.close().session_id;
    };
    const std::string session = move("Inbox", "Inbox/a", "Work/Papers/Bills/a");
    const std::string back = move("Work/Papers", "Work/Papers/Bills/b", "Inbox/b");
    fs::create_directories((folder / is).parent_path());
    if (is_copy) {  // On another disk files get new numbers.
      fs::copy(in(was), in(is), fs::copy_options::recursive);
      // The originals keep their old numbers under the name Backup, while the copy has new ones.
      // Going by the numbers alone would lead to Work/Backup. The undo must follow what History
      // was told and put b into the copy, which the last check reads.
      fs::rename(in(was), in("Work/Backup"));
    } else {
      fs::rename(in(was), in(is));
    }
    if (is_told) follow_folder_in_history(*db, in(was), in(is));
    EXPECT_EQ(undo(session).files_restored, 1);
    EXPECT_EQ(read("Inbox/a"), "a");
    if (!is_told) continue;
    EXPECT_EQ(undo(back).files_restored, 1);
    EXPECT_EQ(read(std::string(is) + "/Bills/b"), "b");
  }
}

TEST_F(UndoSessionTest, FilesThatThePersonHasRenamedOrMixedUpKeepTheirNewNames) {
  for (const char* file : {"a", "b", "c", "d"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}, {"d", "x/d"}});
  // The first three moves let a and b change names within x, by way of the free place "a". Such
  // names were given by the person and are kept: the file with the text "a" comes home as b, and
  // the other as a. The file c likewise brings its new name along.
  move_by_hand("x/a", "a");
  move_by_hand("x/b", "x/a");
  move_by_hand("a", "x/b");
  move_by_hand("x/c", "x/my own name");
  EXPECT_EQ(undo(session).files_restored, 4);
  EXPECT_THAT(tree(), ElementsAre("a: b", "b: a", "d: d", "my own name: c"));

  // What is read from the ledger afterwards knows them apart, too.
  undo(sort({{"a", "y/a"}, {"b", "y/b"}, {"my own name", "y/c"}}));
  EXPECT_THAT(tree(), ElementsAre("a: b", "b: a", "d: d", "my own name: c"));
}

TEST_F(UndoSessionTest, ANameGoesOnlyWithTheRunThatHasGivenIt) {
  // Each row starts from one file "a". first is the sort, by_hand a new name from the person, and
  // second a later sort. The three last fields are the trees after undoing one run alone or both.
  // In the third row a later run names it x/Good: undoing the first takes back the folder but
  // leaves the name, giving "Good: a", and undoing the second too gives "a: a".
  const struct {
    const char* what;
    Moves first;  // Of "a".
    std::string by_hand;
    Moves second;
    const char* without_first;
    const char* without_second;
    const char* without_both;
  } cases[] = {
      {"a person names it", {{"a", "x/a"}}, "x/Mary", {}, "Mary: a", "", "Mary: a"},
      {"and had another name from the run", {{"a", "x/b"}}, "x/Mary", {}, "Mary: a", "", "Mary: a"},
      {"a later run names it", {{"a", "x/a"}}, "", {{"x/a", "x/Good"}}, "Good: a", "x/a: a", "a: a"},
      {"both do", {{"a", "x/b"}}, "", {{"x/b", "x/Good"}}, "Good: a", "x/b: a", "a: a"},
      {"a later run moves it, too", {{"a", "x/a"}}, "", {{"x/a", "y/Good"}}, "a: a", "x/a: a", "a: a"},
      {"a later run moves what a person has named",
       {{"a", "x/a"}},
       "x/Mary",
       {{"x/Mary", "y/Mary"}},
       "Mary: a",
       "x/Mary: a",
       "Mary: a"},
  };
  for (const auto& [what, first, by_hand, second, without_first, without_second, without_both] : cases) {
    for (const bool is_first_undone : {true, false}) {
      SCOPED_TRACE(std::string(what) + (is_first_undone ? ", the first is undone first" : ""));
      fs::remove_all(folder);
      put("a", "a");
      const std::string sorted = sort(first);
      if (!by_hand.empty()) move_by_hand(first[0].second, by_hand);
      const std::string later = second.empty() ? "" : sort(second);
      // Without a later run there is just one thing to undo, so both rounds take this branch and
      // without_second stays empty in those rows.
      if (is_first_undone || later.empty()) {
        undo(sorted);
        EXPECT_THAT(tree(), ElementsAre(without_first));
        // Undoing the first run may already have ended the later one, as in the row with y/Good,
        // where the file goes all the way to "a". Undoing an ended run throws, so its status is
        // asked first.
        if (!later.empty() && get_session_status(db, later) == "completed") undo(later);
      } else {
        undo(later);
        EXPECT_THAT(tree(), ElementsAre(without_second));
        undo(sorted);
      }
      EXPECT_THAT(tree(), ElementsAre(without_both));
    }
  }
}

TEST_F(UndoSessionTest, FilesThatHaveExchangedTheirNamesGetThemBackOneByOne) {
  for (const char* file : {"5", "6"}) put(file, file);
  const std::vector<std::string> before = tree();
  // The exchange goes through the spare name 5~, after which 5 holds "6" and 6 holds "5". The next
  // sort then makes them 7 and 5. So the name 5 has meant three things in two runs, and each undo
  // has to take back just its own step: first to "5: 6" and "6: 5", then to the beginning.
  const std::string exchange = sort({{"5", "5~"}, {"6", "5"}, {"5~", "6"}});
  const std::string names = sort({{"5", "7"}, {"6", "5"}});
  undo(sort({{"7", "x/7"}, {"5", "y/5"}}));
  undo(names);
  EXPECT_THAT(tree(), ElementsAre("5: 6", "6: 5"));
  undo(exchange);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AFileIsKnownThoughThePersonHasMovedItBetweenTwoSorts) {
  for (const bool newest_first : {true, false}) {
    put("a", "a");
    put("b", "b");
    std::vector<std::string> sessions = {sort({{"a", "x/a"}, {"b", "x/b"}})};
    // By these two moves x/a becomes another file: what the first sort had put there is now c, and
    // what it had put at x/b now has that name. The second sort names x/a as a source, and this
    // must be read as the file b.
    move_by_hand("x/a", "c");
    move_by_hand("x/b", "x/a");
    sessions.push_back(sort({{"c", "y/c"}, {"x/a", "y/a"}}));
    if (newest_first) std::ranges::reverse(sessions);
    undo(sessions[0]);
    // With the newest first, the files return to where the person had put them, c and x/a. With
    // the oldest first they go home at once and keep the person's names, so the file b is called
    // a. The second run ends with it, and the loop has nothing more to undo.
    EXPECT_THAT(tree(), newest_first ? ElementsAre("c: a", "x/a: b") : ElementsAre("a: b", "c: a"));
    if (newest_first) undo(sessions[1]);
    EXPECT_THAT(tree(), ElementsAre("a: b", "c: a"));  // As the person has called it.
    for (const std::string& session : sessions) EXPECT_EQ(get_session_status(db, session), "undone");
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM sort_sessions");  // Or "c" is the name of the one that was there.
  }
}

TEST_F(UndoSessionTest, FilesThatThePersonHasExchangedBetweenFoldersGoHomeEachToItsOwn) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::string first = sort({{"a", "x/a"}, {"b", "y/b"}});
  const std::string second = sort({{"c", "z/c"}});
  // Four moves pass three files round in a ring: x/a now holds b, y/b holds c and z/c holds a.
  // Each sorted place is filled with a file that another row put elsewhere. The path alone would
  // bring all three to wrong homes, so the single revert of x/a to "a" must be refused.
  move_by_hand("x/a", "d");
  move_by_hand("y/b", "x/a");
  move_by_hand("z/c", "y/b");
  move_by_hand("d", "z/c");
  EXPECT_THROW(execute_file_revert(*db, folder / "x/a", folder / "a", {}, false), Error);  // It is "b".
  undo(first);
  // a is fetched from z/c and b from x/a, and both get their own names. The file c stays at y/b,
  // since it belongs to the second run, which is undone afterwards.
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "y/b: c"));
  undo(second);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c"));
}

TEST_F(UndoSessionTest, WhatCameBackBesideAnotherPhotoTakesNeitherItsNameNorItsEdits) {
  for (const char* file : {"a.jpg", "a.xmp"}) put(file, "old");
  const std::string first = sort({{"a.jpg", "x/a.jpg"}, {"a.xmp", "x/a.xmp"}});
  put("a.jpg", "new");
  // The photo comes back beside the new one, and its edits get the same suffix although a.xmp
  // itself was free. Otherwise they would lie beside the new photo as if made for it.
  undo(first, UndoAction::kRename);
  const std::vector<std::string> before = tree();
  EXPECT_THAT(before, ElementsAre("a (restored).jpg: old", "a (restored).xmp: old", "a.jpg: new"));
  Moves moves;
  for (const char* file : {"a (restored).jpg", "a (restored).xmp", "a.jpg"})
    moves.emplace_back(file, "x/new " + std::string(file));
  // The list starts in ascending order, so next_permutation goes through all six orders of the
  // three moves. In none of them may a.jpg attract the edits of the restored photo, or a file come
  // back with a name that counts as changed.
  do {
    EXPECT_EQ(undo(sort(moves)).files_renamed, 0u);
    EXPECT_EQ(tree(), before);
  } while (std::ranges::next_permutation(moves).found);
}

TEST_F(UndoSessionTest, AFileThatThePersonHadTakenHomeBeforeIsHomeForBothRuns) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  // The person has done by hand what an undo of the first run would do. When the second run is
  // undone and the file is back at "a", nothing remains for the first one, so it has to be shown
  // as undone as well.
  move_by_hand("x/a", "a");
  const std::string second = sort({{"a", "y/a"}});
  undo(second);
  EXPECT_EQ(get_session_status(db, first), "undone");
}

TEST_F(UndoSessionTest, TheCopyThatAnEditorKeepsIsAFileOfItsOwn) {
  put("notes", "old");
  sort({{"notes", "x/notes"}});
  // An editor renames the file to notes~ and writes a new one under its name. By its identity, the
  // copy is the file that the first sort moved. The second sort moves both, and undoing it must
  // bring each back to its own place in x, not take one for the other.
  move_by_hand("x/notes", "x/notes~");
  put("x/notes", "new");
  const std::vector<std::string> before = tree();
  undo(sort({{"x/notes", "y/notes"}, {"x/notes~", "y/notes~"}}));
  EXPECT_EQ(tree(), before);
}

// After such a save the moved file itself has the name of a copy, and a new file has its sorted
// name. What the person calls their notes is the new one, so that goes home and the copy stays in
// x. The list holds the ways in which editors name such copies, with the mark at the end, in front
// or around the name.
TEST_F(UndoSessionTest, TheFileThatAnEditorHasSavedAnewGoesHomeWithoutTheCopy) {
  for (const char* copy : {"notes.txt~", "notes.bak", ".notes.txt.swp", "#notes.txt#", "notes.txt.~2~",
                           "Backup of notes.txt", "notes.txt.2024-01-01.bak"}) {
    for (const bool was_moved_on : {false, true}) {
      begin_anew();
      put("notes.txt", "old");
      const std::string first = sort({{"notes.txt", "x/notes.txt"}});
      move_by_hand("x/notes.txt", std::string("x/") + copy);
      put("x/notes.txt", "new");
      // Here a later run has had the new file as well and was undone, so the ledger now knows two
      // files that were at x/notes.txt. The outcome must be the same.
      if (was_moved_on) undo(sort({{"x/notes.txt", "y/notes.txt"}}));
      undo(first);
      EXPECT_THAT(tree(), UnorderedElementsAre("notes.txt: new", std::string("x/") + copy + ": old"));
    }
  }
}

// Whatever its person and later runs have done with the file and the copy, before and after it was saved.
TEST_F(UndoSessionTest, TheCopyThatAnEditorKeepsNeverGoesHomeInPlaceOfTheFile) {
  // The factors are three kinds of copy names, two names at the time of saving, four things done
  // to the file afterwards, five later runs, three orders of undoing, and whether an older copy
  // lay beside the file at home. That makes 720 rounds, and those from 360 on have the older copy.
  constexpr int kAll = 3 * 2 * 4 * 5 * 3 * 2;
  const auto has_older_copy = [](int i) { return i >= kAll / 2; };
  const std::array copies = {".txt~", ".txt.bak", ".bak"};
  // The trees of all rounds are made before the one sleep below, then moved into place one by one.
  // The files must be clearly older than what is saved later, and sleeping in each of the 720
  // rounds would take very long.
  for (int i = 0; i < kAll; ++i) {
    if (has_older_copy(i)) put("all/" + std::to_string(i) + "/home/notes" + copies[i % 3], "older");
    put("all/" + std::to_string(i) + "/home/notes.txt", "old");
    put("all/" + std::to_string(i) + "/desk/other.txt", "other");
  }
  fs::rename(folder / "all", sandbox_ / "all");
  std::this_thread::sleep_for(3 * kBirthTick);
  for (int i = 0; i < kAll; ++i) {
    // The number of the round is taken apart like digits. For i = 500: copy is 500 % 3 = 2,
    // first_name is 166 % 2 = 0, then is 83 % 4 = 3, later is 20 % 5 = 0 and order is 4 % 3 = 1.
    // As 500 is not below 360, there is an older copy too.
    const int copy = i % 3, first_name = i / 3 % 2, then = i / 6 % 4, later = i / 24 % 5, order = i / 120 % 3;
    SCOPED_TRACE(testing::Message() << i << " copy " << copy << " first name " << first_name << " then "
                                    << then << " later " << later << " order " << order);
    begin_anew();
    fs::rename(sandbox_ / "all" / std::to_string(i), folder);
    Moves all = {{"home/notes.txt", "x/notes.txt"}};
    const std::string older = std::string("notes") + copies[copy];
    if (has_older_copy(i)) all.emplace_back("home/" + older, "x/" + older);
    std::vector<std::string> runs = {sort(all)};
    const std::string name = first_name == 0 ? "notes" : "draft";
    if (first_name == 1) move_by_hand("x/notes.txt", "x/draft.txt");
    const std::string kept = name + copies[copy];
    // These two lines are the save itself: the moved file becomes the copy, and a new file takes
    // its name. Everything before them is the first sort and perhaps a new name from the person,
    // everything after them happens to a file that is already split in two.
    move_by_hand("x/" + name + ".txt", "x/" + kept);
    put("x/" + name + ".txt", "new");
    const std::string around = later == 1 ? "y/" : "x/";
    if (later == 1) runs.push_back(sort({{"x/" + name + ".txt", "y/" + name + ".txt"}}));
    const bool is_renamed = then % 2 == 1;
    // then counts the person's doings with the saved file: 0 leaves it, 1 renames it to
    // report.txt, 2 drags it to desk, and 3 does both. later says what a second run moves: 1 the
    // saved file before that, 2 the saved file after it, 3 the copy, and 4 both.
    const std::string now = (then < 2 ? around : "desk/") + (is_renamed ? "report" : name) + ".txt";
    if (then > 0) move_by_hand(around + name + ".txt", now);
    if (later == 2) runs.push_back(sort({{now, "z/" + fs::path(now).filename().native()}}));
    if (later >= 3) all = {{"x/" + kept, "z/" + kept}};
    if (later == 4) all.emplace_back(now, "z/" + fs::path(now).filename().native());
    if (later >= 3) runs.push_back(sort(all));
    if (order == 1) std::ranges::reverse(runs);
    for (const std::string& run : runs) {
      // Orders 0 and 1 undo the runs one by one, from the oldest or from the newest. Order 2
      // undoes none here and leaves everything to the sweep below. One undo may end another run
      // along with its own, so the status is asked first.
      if (order < 2 && get_session_status(db, run) != "undone") undo(run);
    }
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    std::vector<std::string> home = tree(), wanted;
    // Of all the files, those in home are what counts. The older copy that went home by right is
    // left out, and as the prefix ends in ": old" it fits both the text "older" and the text
    // "old".
    std::erase_if(home, [&](const std::string& file) {
      const bool is_older = has_older_copy(i) && file.starts_with("home/" + older + ": old");
      return !file.starts_with("home/") || file == "home/" || is_older;
    });
    // A person may have called the old one so, or the copy has another time since.
    const bool is_unclear = is_renamed && later != 1 && (copy > 0 || later >= 3);
    // Where the case is unclear, wanted stays empty, so the test then asks that neither of the two
    // goes home. Otherwise the saved file must be there, under the name that its person gave it
    // last.
    if (!is_unclear) wanted = {"home/" + fs::path(now).filename().native() + ": new"};
    EXPECT_EQ(home, wanted);
  }
}

TEST_F(UndoSessionTest, AFolderComesBackWithItsRightsThoughThePersonHadRemovedIt) {
  for (const char* file : {"secret/a", "secret/team/b", "open/c"}) put(file, file);
  const auto rights = [&](const char* each) { return fs::status(folder / each).permissions(); };
  // The three modes differ from each other, and 02750 also has the set-group-ID bit, so a folder
  // made with default rights would be noticed.
  fs::permissions(folder / "secret", fs::perms(0700));
  fs::permissions(folder / "secret/team", fs::perms(02750));
  fs::permissions(folder / "open", fs::perms(0775));
  const std::string first = sort({{"secret/a", "x/a"}});
  const std::string second = sort({{"secret/team/b", "x/b"}, {"open/c", "x/c"}});
  for (const char* each : {"secret", "open"}) fs::remove_all(folder / each);
  // The run undone first needs secret/team and so has to make secret as well, although its own
  // file never lay directly in there. secret must be closed from that moment on, with 0700, and
  // not only when the other run brings a back.
  undo(second);
  undo(first);
  EXPECT_THAT(tree(), ElementsAre("open/c: open/c", "secret/a: secret/a", "secret/team/b: secret/team/b"));
  EXPECT_EQ(rights("secret"), fs::perms(0700));
  EXPECT_EQ(rights("secret/team"), fs::perms(02750));
  EXPECT_EQ(rights("open"), fs::perms(0775));
}

TEST_F(UndoSessionTest, AFolderThatWasClosedBetweenTwoUndosStaysClosed) {
  for (const char* file : {"files/a", "files/b", "files/c"}) put(file, file);
  LedgerRun run(*db, {.id = "run", .folder = folder, .prompt = {}});
  for (const std::string file : {"a", "b", "c"})
    run.move({.from = folder / "files" / file, .to = folder / "x" / file});
  run.remove_left_folders({folder / "files"});
  run.close();
  // Reverting a makes the folder anew, with the rights it had when the run removed it. Then the
  // person closes it. From now on the folder exists, so neither the next revert nor the undo of
  // the rest may apply the recorded rights again, or it would be opened behind the person's back.
  const auto revert = [&](const std::string& file) {
    execute_file_revert(*db, folder / "x" / file, folder / "files" / file, {}, true);
  };
  revert("a");
  fs::permissions(folder / "files", fs::perms(0700));
  revert("b");
  EXPECT_EQ(fs::status(folder / "files").permissions(), fs::perms(0700));
  undo("run");
  EXPECT_EQ(fs::status(folder / "files").permissions(), fs::perms(0700));
}

TEST_F(UndoSessionTest, AFolderOfARunThatWasClosedStaysSoWhereThePersonsOwnHadBeen) {
  put("C/a", "a");
  put("b", "b");
  LedgerRun run(*db, {.id = "run", .folder = folder, .prompt = {}});
  run.move({.from = folder / "C/a", .to = folder / "x/a"});
  run.remove_left_folders({folder / "C"});
  run.close();
  // The person's own C was removed by the first run, and this sort makes another C in its place.
  // The sweep takes back both runs, and between the two C would stand empty. If it were removed
  // there and made again with the rights of the first one, the 0700 set below would be lost.
  sort({{"x/a", "C/a"}, {"b", "C/b"}});
  fs::permissions(folder / "C", fs::perms(0700));
  UndoContext context = undo_search_roots({}, {});
  restore_everything_sweep(*db, {.folder = folder}, context);
  EXPECT_THAT(tree(), ElementsAre("C/a: a", "b: b"));
  EXPECT_EQ(fs::status(folder / "C").permissions(), fs::perms(0700));
}

TEST_F(UndoSessionTest, AFolderThatWasClosedBetweenTwoSortsComesBackClosed) {
  put("files/a", "a");
  fs::create_directory(folder / "empty");
  // The folder files holds something and the folder empty holds nothing, so only the list given to
  // remove_left_folders can bring the latter back. The second run must record the rights as they
  // are then, 0700, and not reuse those from the first.
  const auto empty_both = [&](const std::string& id) {
    LedgerRun run(*db, {.id = id, .folder = folder, .prompt = {}});
    run.move({.from = folder / "files/a", .to = folder / "x/a"});
    run.remove_left_folders({folder / "files", folder / "empty"});
    run.close();
    undo(id);
  };
  empty_both("first");
  for (const char* each : {"files", "empty"}) fs::permissions(folder / each, fs::perms(0700));
  empty_both("second");
  for (const char* each : {"files", "empty"})
    EXPECT_EQ(fs::status(folder / each).permissions(), fs::perms(0700)) << each;
}

// copy is where the person keeps a duplicate of the old text, made with fs::copy. The file in the
// sorted place is then replaced by a newly saved one and perhaps moved to then. The duplicate has
// the content that the run had moved, yet it must stay in each of the cases.
TEST_F(UndoSessionTest, ACopyThatThePersonHasKeptDoesNotGoHomeInPlaceOfTheSavedFile) {
  for (const char* copy : {"x/old notes.txt", "desk/notes.txt", "desk/old notes.txt"}) {
    for (const std::string then : {"x/notes.txt", "x/report.txt", "mine/notes.txt", "notes.txt"}) {
      // It may as well be a new download, and what is called a copy here the file itself.
      if (then == "notes.txt" && copy != std::string("desk/old notes.txt")) continue;
      SCOPED_TRACE(copy + (" " + then));
      begin_anew();
      for (const char* file : {"notes.txt", "desk/other.txt"}) put(file, file);
      std::this_thread::sleep_for(3 * kBirthTick);
      const std::string session = sort({{"notes.txt", "x/notes.txt"}});
      fs::copy(folder / "x/notes.txt", folder / copy);
      fs::rename(sandbox_.write("saved", "new"), folder / "x/notes.txt");
      if (then != "x/notes.txt") move_by_hand("x/notes.txt", then);
      undo(session);
      EXPECT_EQ(sandbox_.read((folder / copy).native()), "notes.txt");
      // The saved file goes home when it still lies in the sorted place. Once it was taken
      // elsewhere, nothing ties it firmly enough to the run: both files stay where they are and
      // the session remains open.
      const bool is_home = then == "x/notes.txt";
      EXPECT_EQ(sandbox_.read((folder / (is_home ? "notes.txt" : then)).native()), "new");
      EXPECT_EQ(get_session_status(db, session) == "undone", is_home);
    }
  }
}

TEST_F(UndoSessionTest, WhatAnEditorMayHaveSavedReplacesNothing) {
  for (const char* file : {"home/a", "home/b"}) put(file, "old");
  std::this_thread::sleep_for(3 * kBirthTick);
  const std::string session = sort({{"home/a", "x/a"}});
  fs::rename(sandbox_.write("saved", "newest"), folder / "x/a");
  // The person has carried the saved file home, and another one then took the sorted place. The
  // undo might take that one for a new version of the file. With kOverwrite it would replace the
  // newest text, which is why a guess of this kind must not replace anything.
  move_by_hand("x/a", "home/a");
  put("x/a", "another");
  undo(session, UndoAction::kOverwrite);
  EXPECT_EQ(sandbox_.read((folder / "home/a").native()), "newest");
}

TEST_F(UndoSessionTest, AFileThatARuleHadPutOutsideComesHomeThoughItWasRenamedThere) {
  for (const char* file : {"in/rent", "Papers/own"}) put(file, file);
  // The run works in "in" but files into Papers, which lies outside of it. The file is found there
  // under its new name and keeps it on the way home. The message that tells this comes with the
  // errors, although the file was restored.
  LedgerRun rule(*db, {.id = "rule", .folder = folder / "in", .prompt = {}});
  rule.move({.from = folder / "in/rent", .to = folder / "Papers/rent"});
  rule.close();
  move_by_hand("Papers/rent", "Papers/rent june");
  EXPECT_THAT(texts(undo("rule").errors), ElementsAre("rent keeps its new name: rent june"));
  EXPECT_THAT(tree(), ElementsAre("Papers/own: Papers/own", "in/rent june: in/rent"));
}

TEST_F(UndoSessionTest, AnOlderFileInThePlaceOfADeletedOneIsAnotherOneWhereverRunsMoveIt) {
  for (const char* file : {"a", "own"}) put(file, file);
  // The file own is made older than the sort and later lies at x/a, where the deleted one had
  // been. As it existed before the run, it can't be a new version of it. The later sort carries it
  // to y/a, and the first run must fail in both places: while it lies there, and after it is back
  // at x/a.
  let_grow_older(folder / "own");
  const std::string run = sort({{"a", "x/a"}});
  fs::remove(folder / "x/a");
  move_by_hand("own", "x/a");
  const std::string later = sort({{"x/a", "y/a"}});
  EXPECT_EQ(undo(run).files_failed, 1u);
  EXPECT_THAT(tree(), ElementsAre("y/a: own"));
  undo(later);
  EXPECT_EQ(undo(run).files_failed, 1u);
  EXPECT_THAT(tree(), ElementsAre("x/a: own"));
}

// As a download that comes again: the deleted one may still come back from the trash.
TEST_F(UndoSessionTest, ANewFileAtHomeIsNotTakenForTheDeletedOne) {
  put("scan.pdf", "old");
  const std::string session = sort({{"scan.pdf", "x/scan.pdf"}});
  fs::remove(folder / "x/scan.pdf");
  std::this_thread::sleep_for(3 * kBirthTick);
  put("scan.pdf", "new");
  undo(session);
  EXPECT_NE(get_session_status(db, session), "undone");
}

TEST_F(UndoSessionTest, ASavedFileGoesHomeFromWhereThePersonHasPutIt) {
  // In this loop, folder is the prefix of a path and hides the fixture's folder of the same name.
  for (const char* folder : {"Desk/", "x/", "y/"}) {  // The last two are of the run.
    for (const char* name : {"notes.txt", "draft.txt"}) {
      begin_anew();
      for (const char* file : {"notes.txt", "other"}) put(file, "old");
      const std::string session = sort({{"notes.txt", "x/notes.txt"}, {"other", "y/other"}});
      const std::string place = std::string(folder) + name;
      // The moved file becomes the copy in the new place, and a new one is written beside it. So
      // the sorted place is empty, and the pair has to be recognized by the names place and place~
      // wherever they lie.
      move_by_hand("x/notes.txt", place + "~");
      put(place, "new");
      undo(session);
      const std::vector<std::string> home = tree();
      EXPECT_THAT(home, UnorderedElementsAre(std::string(name) + ": new", place + "~: old", "other: old"));

      // Also when a later run had moved it on.
      for (const bool is_all_at_once : {false, true}) {
        begin_anew();
        for (const char* file : {"notes.txt", "other"}) put(file, "old");
        const std::string first = sort({{"notes.txt", "x/notes.txt"}, {"other", "y/other"}});
        move_by_hand("x/notes.txt", place + "~");
        put(place, "new");
        // This run takes the saved file on to Papers/notes.txt. Whether both runs are undone
        // singly or all is left to the sweep, the result must equal the tree from the simple case.
        // For draft.txt this means that it comes home as draft.txt, as the name from the later run
        // goes with that run.
        const std::string last = sort({{place, "Papers/notes.txt"}});
        if (!is_all_at_once) undo(last);
        if (!is_all_at_once) undo(first);
        UndoContext context = undo_search_roots({}, {});
        restore_everything_sweep(*db, {}, context);
        EXPECT_EQ(tree(), home) << place << is_all_at_once;
      }
    }
  }
}

TEST_F(UndoSessionTest, WhatHadComeBackBesideAnotherFileDoesSoAgainAfterASortOfBoth) {
  put("x", "one");
  const std::string first = sort({{"x", "D/x"}});
  put("x", "two");
  // Since x was taken, "one" now lies at "x (restored)". For a later sort this is the place it
  // starts from, suffix and all. The second list even exchanges the two names by way of t, and
  // undoing it has to give the same pair again and not add a second suffix or swap them.
  undo(first, UndoAction::kRename);
  const std::vector<std::string> before = tree();
  for (const Moves& names : {Moves{{"x", "old"}, {"x (restored)", "x"}},
                             Moves{{"x", "t"}, {"x (restored)", "x"}, {"t", "x (restored)"}}}) {
    undo(sort(names));
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(UndoSessionTest, ASavedFileGoesHomeThoughThePersonHasRenamedOrDraggedItSince) {
  for (const char* then : {"x/report.txt", "Desk/notes.txt", "Desk/report.txt"}) {
    begin_anew();
    for (const char* file : {"notes.txt", "other.txt"}) put(file, "old");
    std::this_thread::sleep_for(3 * kBirthTick);
    const std::string session = sort({{"notes.txt", "x/notes.txt"}});
    // The save happens within x, and then the new file is renamed, dragged to Desk, or both. It no
    // longer lies beside its copy under the matching name, but it was born after the sort and is
    // still the one to go home, with the name it has now.
    fs::rename(folder / "x/notes.txt", folder / "x/notes.txt~");
    put("x/notes.txt", "new");
    move_by_hand("x/notes.txt", then);
    undo(session);
    const std::string home = fs::path(then).filename();
    EXPECT_THAT(tree(), testing::IsSupersetOf({home + ": new", std::string("x/notes.txt~: old")})) << then;
  }
}

TEST_F(UndoSessionTest, APersonWhoRenamesAFileAndMakesAnotherHasSavedNothing) {
  // These names contain the old one, but not in a way in which editors mark a copy. So the renamed
  // file is still the person's own and goes home with its new name. The other file is just a
  // newcomer, even where it has the sorted name x/scan.pdf, and stays.
  for (const std::string name : {"2023 scan.pdf", "my scan.pdf", "scan 1.pdf", "scan of taxes.pdf"}) {
    for (const char* other : {"x/scan.pdf", "mine/scan.pdf", "mine/other.pdf"}) {
      begin_anew();
      put("scan.pdf", "one");
      const std::string session = sort({{"scan.pdf", "x/scan.pdf"}});
      move_by_hand("x/scan.pdf", "x/" + name);
      put(other, "two");
      undo(session);
      EXPECT_THAT(tree(), testing::IsSupersetOf({name + ": one", std::string(other) + ": two"}));
    }
  }
}

TEST_F(UndoSessionTest, AFileThatItsPersonCallsLikeACopyGoesHomeWhereNothingWasSaved) {
  for (const std::string name : {"tax.txt~", "tax.txt.bak", "tax.old"}) {
    begin_anew();
    // x/tax.txt lies there before the sort, and the sleep makes sure that this can be told from
    // its time. The moved file then gets a name that looks like a copy of it. Since the seeming
    // original is older than the run, nothing was saved, and the file itself goes home with the
    // name its person chose.
    for (const char* file : {"tax 2024.txt", "x/tax.txt"}) put(file, file);
    std::this_thread::sleep_for(3 * kBirthTick);
    const std::string session = sort({{"tax 2024.txt", "x/tax 2024.txt"}});
    move_by_hand("x/tax 2024.txt", "x/" + name);
    undo(session);
    EXPECT_THAT(tree(), UnorderedElementsAre(name + ": tax 2024.txt", "x/tax.txt: x/tax.txt"));
  }
}

// Such a name tells nothing of a file that had it before.
TEST_F(UndoSessionTest, AFileThatIsCalledLikeACopyGoesHomeItself) {
  put("notes.txt.bak", "old");
  const std::string session = sort({{"notes.txt.bak", "x/notes.txt.bak"}});
  move_by_hand("x/notes.txt.bak", "x/y/notes.txt.bak");
  put("x/y/notes.txt", "another");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("notes.txt.bak: old", "x/y/notes.txt: another"));
}

TEST_F(UndoSessionTest, AFolderIsNoFileThatAnEditorHasSaved) {
  put("notes", "old");
  const std::string session = sort({{"notes", "x/notes"}});
  move_by_hand("x/notes", "x/notes.old");
  // A directory now has the sorted name, and the moved file a name like a copy. A saved version
  // could only be a file, so the folder stays and notes.old goes home.
  put("x/notes/mine.txt", "mine");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("notes.old: old", "x/notes/mine.txt: mine"));
}

TEST_F(UndoSessionTest, AFileWithTwoNamesLeavesItsPlaceToAnotherOne) {
  // A hard link gives the file a second name, made either before the sort or after it. Both names
  // have the same identity, so this alone can't say which of them was moved. The one in A was, so
  // it goes home to B with its new name old, while link stays. The other file at A/a is left alone
  // by the undo and by the sweep after it.
  for (const bool had_two : {false, true}) {
    begin_anew();
    for (const char* file : {"B/a", "A/c"}) put(file, file);
    if (had_two) fs::create_hard_link(folder / "B/a", folder / "link");
    const std::string session = sort({{"B/a", "A/a"}});
    if (!had_two) fs::create_hard_link(folder / "A/a", folder / "link");
    move_by_hand("A/a", "A/old");
    put("A/a", "quite another");
    undo(session);
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_THAT(tree(), ElementsAre("A/a: quite another", "A/c: A/c", "B/old: B/a", "link: B/a")) << had_two;
  }
}

// The person had taken the first one home under another name.
TEST_F(UndoSessionTest, AnotherFileInItsPlaceGoesNowhereAfterItsOwnUndo) {
  for (const char* file : {"B/a", "A/c"}) put(file, file);
  sort({{"B/a", "A/a"}});
  move_by_hand("A/a", "B/old");
  put("A/a", "quite another");
  undo(sort({{"A/a", "D/a"}}));
  // The first run's file is already in B, so the place A/a has nothing more to give back, whatever
  // lies there. One sweep could change the ledger so that the next one moves the file; three of
  // them show that the state is at rest.
  for (int times = 0; times < 3; ++times) {
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_THAT(tree(), ElementsAre("A/a: quite another", "A/c: A/c", "B/old: B/a"));
  }
}

TEST_F(UndoSessionTest, TheSavedFileGoesHomeAlsoWhenALaterRunHasMovedTheCopyThatTheEditorKeeps) {
  for (const char* copy : {"notes.txt~", "notes.txt.bak", "notes.bak"}) {
    for (const bool newest_first : {false, true}) {
      begin_anew();
      put("notes.txt", "old");
      std::vector<std::string> runs = {sort({{"notes.txt", "x/notes.txt"}})};
      move_by_hand("x/notes.txt", std::string("x/") + copy);
      put("x/notes.txt", "new");
      // This run moves just the copy, which by its identity is the file of the first run.
      // Following it would bring the old text home. Whichever run is undone first, the new file
      // goes to notes.txt, and the copy goes back no further than to x, where the editor had made
      // it.
      runs.push_back(sort({{std::string("x/") + copy, std::string("y/") + copy}}));
      if (newest_first) std::ranges::reverse(runs);
      for (const std::string& run : runs) undo(run);
      EXPECT_THAT(tree(), UnorderedElementsAre("notes.txt: new", std::string("x/") + copy + ": old"));
      for (const std::string& run : runs) EXPECT_EQ(get_session_status(db, run), "undone");
    }
  }
}

// The person has put another file in the place of the first one before a later run.
TEST_F(UndoSessionTest, AFileGoesHomeThoughALaterRunHasTakenAnotherOneFromItsPlace) {
  // The file bill is moved aside to then, and another file takes the name C/bill. The later run
  // moves that other one. So two rows in a line, bill to C/bill and C/bill to D/bill, look like
  // one journey but belong to two files.
  for (const char* then : {"C/old", "C/in/bill", "Desk/bill"}) {
    for (const bool is_new : {false, true}) {
      for (const bool newest_first : {false, true}) {
        begin_anew();
        for (const char* file : {"bill", "C/other"}) put(file, file);
        std::vector<std::string> runs = {sort({{"bill", "C/bill"}})};
        move_by_hand("C/bill", then);
        // For a new file the old C/other is removed first and its text written to C/bill. So both
        // kinds, a new file and a moved one, end in the same tree and need one expectation.
        if (is_new) fs::remove(folder / "C/other");
        is_new ? put("C/bill", "C/other") : move_by_hand("C/other", "C/bill");
        runs.push_back(sort({{"C/bill", "D/bill"}}));
        if (newest_first) std::ranges::reverse(runs);
        for (const std::string& run : runs) undo(run);
        std::vector<std::string> files = tree();
        // Empty folders are left out, since which of them remain depends on the case, and the test
        // is about the files.
        std::erase_if(files, [](const std::string& each) { return each.ends_with('/'); });
        const std::string home = fs::path(then).filename();
        EXPECT_THAT(files, UnorderedElementsAre(home + ": bill", "C/bill: C/other")) << then;
        for (const std::string& run : runs) EXPECT_EQ(get_session_status(db, run), "undone");
      }
    }
  }
}

// Whenever it got the second one, whichever of them runs and the person have moved since.
TEST_F(UndoSessionTest, EachNameOfAFileGoesItsOwnWayHome) {
  const auto drag = [&](const char* from, const char* to) {
    // Not each round has the file that a drag speaks of. For kind = 100 just the link was moved,
    // so there is no y/a to rename, and the round goes on without it.
    if (!fs::exists(folder / from)) return;
    move_by_hand(from, to);
  };
  // There are 180 rounds. link says when the second name is made: 0 before both sorts, 1 between
  // them, 2 after them, and 3 after the person's moves. moves says whether the second sort takes
  // the first name, the second, or both. For kind = 100 this gives link 0, moves 1, by_hand 3 and
  // order 1.
  for (int kind = 0; kind < 4 * 3 * 5 * 3; ++kind) {
    const int link = kind % 4, moves = kind / 4 % 3, by_hand = kind / 12 % 5, order = kind / 60;
    SCOPED_TRACE(testing::Message() << "link " << link << " moves " << moves << " by hand " << by_hand
                                    << " order " << order);
    begin_anew();
    for (const char* file : {"home/a", "home/b", "own/c", "desk/d", "x/e"}) put(file, file);
    const auto add_link = [&](int when) {
      if (when == link) fs::create_hard_link(folder / (when ? "x/a" : "home/a"), folder / "own/link");
    };
    add_link(0);
    std::vector<std::string> runs = {sort({{"home/a", "x/a"}})};
    add_link(1);
    std::vector<std::pair<std::string, std::string>> both;
    if (moves != 1) both.emplace_back("x/a", "y/a");
    if (moves != 0 && link < 2) both.emplace_back("own/link", "y/link");
    // When the second sort is to move just the link and the link isn't there yet, it moves own/c
    // instead, so that there is a second run in each round.
    if (both.empty()) both.emplace_back("own/c", "y/c");
    runs.push_back(sort(both));
    if (link == 2) fs::create_hard_link(folder / (moves != 1 ? "y/a" : "x/a"), folder / "own/link");
    if (by_hand == 1) drag("y/a", "desk/a");
    if (by_hand == 2) drag("y/link", "desk/link");
    if (by_hand == 3) drag("y/a", "y/new a");
    if (by_hand == 4) drag("y/link", "y/new link");
    const fs::path now = moves == 1 ? "x/a" : by_hand == 1 ? "desk/a" : by_hand == 3 ? "y/new a" : "y/a";
    const std::string beside = now.parent_path() / "link";
    if (link == 3 && now.filename() != "a") continue;  // Nobody could tell which name was first.
    if (link == 3) fs::create_hard_link(folder / now, folder / beside);
    if (order == 1) std::ranges::reverse(runs);
    for (const std::string& run : runs) {
      if (order < 2 && get_session_status(db, run) != "undone") undo(run);
    }
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    std::vector<std::string> wanted = {"desk/d: desk/d", "home/b: home/b", "own/c: own/c", "x/e: x/e"};
    // A name that the person gave is kept on the way home, so y/new a becomes home/new a. A drag
    // to desk without a new name leaves no trace. The link goes back to own if a run had moved it,
    // and one made last stays beside the place where the file lay then.
    wanted.push_back(by_hand == 3 && moves != 1 ? "home/new a: home/a" : "home/a: home/a");
    wanted.push_back(by_hand == 4 && moves != 0 && link < 2 ? "own/new link: home/a"
                     : link == 3                            ? beside + ": home/a"
                                                            : "own/link: home/a");
    EXPECT_THAT(tree(), testing::UnorderedElementsAreArray(wanted));
  }
}

TEST_F(UndoSessionTest, AFileThatHasASecondNameByNowGoesHomeAlsoWhenALaterRunHasMovedIt) {
  for (const bool is_undone : {true, false}) {
    begin_anew();
    for (const char* file : {"a", "Own/b"}) put(file, file);
    const std::string first = sort({{"a", "x/a"}});
    // The second name lies in Own, and the person puts the first one there too. The later run then
    // takes both away. Undoing the first run has to bring just "a" home. The link stays at y/link
    // if the later run still stands, and the sweep then returns it to Own.
    fs::create_hard_link(folder / "x/a", folder / "Own/link");
    move_by_hand("x/a", "Own/a");
    const std::string second = sort({{"Own/a", "y/a"}, {"Own/link", "y/link"}});
    if (is_undone) undo(second);
    undo(first);
    const char* const link = is_undone ? "Own/link: a" : "y/link: a";
    EXPECT_THAT(tree(), UnorderedElementsAre("Own/b: Own/b", "a: a", link));
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(*db, {}, context);
    EXPECT_THAT(tree(), ElementsAre("Own/b: Own/b", "Own/link: a", "a: a"));
    EXPECT_EQ(get_session_status(db, second), "undone");
  }
}

TEST_F(UndoSessionTest, TwoNamesOfOneFileGoHomeEachForItself) {
  put("a", "a");
  // Both names exist before either sort and belong to the same file on the disk. Undoing the first
  // run must move the name it had moved, x/a, and must not take y/b for a later place of it.
  std::filesystem::create_hard_link(folder / "a", folder / "b");
  const std::string first = sort({{"a", "x/a"}});
  sort({{"b", "y/b"}});
  undo(first);
  EXPECT_THAT(tree(), ElementsAre("a: a", "y/b: a"));
}

TEST_F(UndoSessionTest, NothingGoesBackToADriveThatIsAway) {
  put("stick/a", "a");
  put("stick/b", "b");
  put("stick/twin", "b");
  const std::string session = sort({{"stick/a", "home/a"}});
  const std::string copies = sort({{"stick/twin", "stick/_Duplicates/twin"}}, "duplicate_move");
  // The drive is taken away by renaming its folder, and an empty one is left in its place. Its
  // path still exists, so a plain check for the folder would succeed and the file would be written
  // into the mount point. The setting tells which paths have been drives.
  fs::rename(folder / "stick", folder / "unplugged");
  fs::create_directory(folder / "stick");  // The empty mount point.
  write_setting(*db, "mount_points_seen", fmt::format(R"(["{}"])", (folder / "stick").native()));

  const std::string reason =
      "The drive of " + (folder / "stick").native() + " is not connected. Connect it, then try again.";
  EXPECT_THAT(texts(undo(session).errors), ElementsAre(reason));
  // The set-aside copy can't be found either, but it lies on the drive. Counting it as deleted
  // would close its row for good. The single revert and a new sort into that folder have to refuse
  // in the same way, which the next checks show.
  EXPECT_EQ(undo(copies).files_already_deleted, 0);
  EXPECT_THROW(execute_file_revert(*db, folder / "home/a", folder / "stick/a", {}, false, {}), Error);
  {
    LedgerRun run(*db, {.id = "another sort", .folder = folder, .prompt = {}});
    EXPECT_EQ(run.move({.from = folder / "home/a", .to = folder / "stick/Archive/a"}).state,
              LedgerMoveResult::State::kFailed);
  }
  EXPECT_THAT(tree(), ElementsAre("home/a: a", "stick/", "unplugged/_Duplicates/twin: b", "unplugged/b: b"));

  fs::remove(folder / "stick");
  fs::rename(folder / "unplugged", folder / "stick");
  // stick is a plain folder here and no real mount, so it would still pass for a drive that is
  // away. Emptying the list stands for the drive being connected, and both sessions can then be
  // undone in full.
  write_setting(*db, "mount_points_seen", "[]");
  undo(session);
  undo(copies);
  EXPECT_THAT(tree(), ElementsAre("stick/a: a", "stick/b: b", "stick/twin: b"));
}

TEST_F(UndoSessionTest, NeverBringsBackAnotherFile) {
  put("backup/a", "a");  // An equal file that nobody has moved.
  // The pause makes backup/a more than a second older than "a", so the two equal files can be told
  // apart by time even where times are kept in whole seconds.
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));
  put("a", "a");
  put("b", "b");
  put("c", "c");
  put("twin/c", "c");
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}});
  const std::string other = sort({{"twin/c", "y/c"}});
  put("new b", "another");  // Before they go, or it might get the number of one within the same tick.
  for (const char* file : {"x/a", "x/b", "x/c"}) fs::remove(folder / file);
  sort({{"new b", "x/b"}});

  const UndoResult result = undo(session);
  EXPECT_EQ(result.files_failed, 3);
  // Each missing file has an equal or a newer one that might pass for it: backup/a has the same
  // text, x/b is another file in the sorted place, and y/c is the twin that another run has moved.
  // None may be taken. Just x/b gets the longer message, since there something else lies in the
  // place itself.
  EXPECT_THAT(texts(result.errors),
              ElementsAre("File not found: " + (folder / "x/c").native(), not_found_but_other("x/b"),
                          "File not found: " + (folder / "x/a").native()));
  EXPECT_THAT(tree(), ElementsAre("backup/a: a", "twin/", "x/b: another", "y/c: c"));
  EXPECT_EQ(get_session_status(db, session), "completed");
  EXPECT_EQ(undo(other).files_restored, 1);
}

// However equal it is, and whenever it came.
TEST_F(UndoSessionTest, AFileThatOnlyAnotherRunHasMovedStaysInItsFolder) {
  put("a", "same");
  const std::string session = sort({{"a", "x/a"}});
  fs::remove(folder / "x/a");
  let_clock_come_after();
  put("other/a", "same");
  // The other file is equal and came after the first was deleted, but its own run says where it
  // started. It is no answer for the missing one, neither while it is sorted nor after its undo,
  // when no open row speaks for it any longer. So the second undo of the first session fails as
  // well.
  const std::string other = sort({{"other/a", "other/y/a"}});
  EXPECT_EQ(undo(session).files_failed, 1);
  EXPECT_THAT(tree(), ElementsAre("other/y/a: same"));
  undo(other);
  EXPECT_EQ(undo(session).files_failed, 1);
  EXPECT_THAT(tree(), ElementsAre("other/a: same"));
}

// A computer whose battery is empty begins in some other year, until it has found the right one.
TEST_F(UndoSessionTest, FilesComeHomeAlsoWhenTheClockWasQuiteWrongDuringOneOfTheSorts) {
  for (const char* year : {"2099", "2000"}) {
    for (const size_t wrong : {0, 1, 2}) {
      for (const bool is_everything : {true, false}) {
        SCOPED_TRACE(fmt::format("{} {} {}", year, wrong, is_everything));
        fs::remove_all(folder);
        for (const char* file : {"a/1", "a/2", "d/e"}) put(file, file);
        // Each of the twelve combinations gets a database of its own, so that rows with shifted
        // years from one round can't mislead the next.
        db = Database::open(sandbox_ / fmt::format("{}{}{}.db", year, wrong, is_everything), {});
        // The braces evaluate their elements from left to right, so the three sorts really run one
        // after another and the second finds b/1 in place. The last one returns a/1 to its first
        // path, which makes the true order of the runs matter.
        const std::vector<std::string> runs = {sort({{"a/1", "b/1"}, {"a/2", "b/2"}}),
                                               sort({{"b/1", "c/1"}, {"b/2", "c/2"}, {"d", "b/D"}}),
                                               sort({{"c/1", "a/1"}, {"c/2", "c/3"}})};
        for (const char* table : {"file_operations WHERE session_id", "sort_sessions WHERE id"}) {
          const std::string_view text = table;
          // The text is cut at its first space to place the SET part between table and condition.
          // The first one becomes "UPDATE file_operations SET created_at = ? || substr(created_at,
          // 5) WHERE session_id = ?". substr counts from 1, so the first four characters, the
          // year, are replaced and the rest is kept.
          const size_t end = text.find(' ');
          Connection(db).run(fmt::format("UPDATE {} SET created_at = ? || substr(created_at, 5){} = ?",
                                         text.substr(0, end), text.substr(end)),
                             year, runs[wrong]);
        }
        if (is_everything) {
          UndoContext context = undo_search_roots({}, {});
          restore_everything_sweep(*db, {}, context);
        } else {
          for (const std::string& run : runs | std::views::reverse) undo(run);
        }
        // Folders were born in the right year here, so some seem older than the sort that made them.
        EXPECT_THAT(tree(), testing::IsSupersetOf({"a/1: a/1", "a/2: a/2", "d/e: d/e"}));
      }
    }
  }
}

TEST_F(UndoSessionTest, AFileGoesBackThroughAllItsPlaces) {
  put("a", "a");
  const std::string first = sort({{"a", "b"}});
  const std::string second = sort({{"b", "c"}});
  put("b", "in its place");
  // The place b is taken, so the file stops at "b (restored)", a path that no sort ever wrote. The
  // first run must know it there, or it would take the stranger at b for its file.
  undo(second, UndoAction::kRevert);
  EXPECT_THAT(tree(), ElementsAre("b (restored): a", "b: in its place"));
  undo(first);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: in its place"));
}

TEST_F(UndoSessionTest, CopiesThatWereSetAsideComeBackOrAreGone) {
  put("a", "same");
  put("copy", "same");
  put("copy 2", "same");
  const std::string session =
      sort({{"copy", "_Duplicates/copy"}, {"copy 2", "_Duplicates/copy 2"}}, "duplicate_move");
  fs::remove(folder / "_Duplicates/copy");
  const UndoResult result = undo(session);
  // A copy that was set aside may be thrown away, that is what it was set aside for. So a missing
  // one counts as skipped, with the reason in brackets, and not as failed. The session is complete
  // without it and ends as "undone".
  EXPECT_EQ(
      result.status_message,
      "Undo complete: 1 file restored, 1 skipped (1 already deleted from _Duplicates), 0 failed, 1 empty "
      "directory removed");
  EXPECT_EQ(get_session_status(db, session), "undone");
  EXPECT_THAT(tree(), ElementsAre("a: same", "copy 2: same"));
}

TEST_F(UndoSessionTest, CopiesThatWereSetAsideComeHomeFromWhereThePersonHasPutThem) {
  put("a", "same");
  for (const char* copy : {"old/a", "old/deep/b", "c", "d"}) put(copy, "same");
  const std::string session = sort({{"old/a", "_Duplicates/old/a"},
                                    {"old/deep/b", "_Duplicates/old/deep/b"},
                                    {"c", "_Duplicates/c"},
                                    {"d", "_Duplicates/d"}},
                                   "duplicate_move");
  // One copy is moved within the folder, one out of it, and then the whole _Duplicates folder gets
  // another name. The three inside are found and go home. The one outside still exists, so it must
  // be reported and not counted among those already deleted.
  move_by_hand("_Duplicates/c", "Mine/c");
  move_by_hand("_Duplicates/d", "../far away");
  move_by_hand("_Duplicates", "Copies");
  const UndoResult result = undo(session);
  EXPECT_EQ(result.files_restored, 3);
  EXPECT_EQ(result.files_already_deleted, 0);
  EXPECT_THAT(texts(result.errors), ElementsAre(HasSubstr("outside the sorted folder")));
  EXPECT_THAT(tree(),
              ElementsAre("Copies/", "Mine/", "a: same", "c: same", "old/a: same", "old/deep/b: same"));
}

TEST_F(UndoSessionTest, OnlyTheFolderThatAPersonHasNamedStaysEmpty) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::string session = sort({{"a", "x/deep/a"}, {"b", "x/deep/er/b"}, {"c", "x/c"}});
  // The sort had made x, x/deep and x/deep/er. By renaming the outermost one, the person has made
  // it theirs, so it stays as an empty folder. The two inside have the names from the run and go.
  move_by_hand("x", "mine");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c", "mine/"));
}

TEST_F(UndoSessionTest, AFolderThatAPersonHasNamedStaysWhereARunHadFoundIt) {
  for (const char* file : {"a", "in/b"}) put(file, file);
  sort({{"a", "x/a"}});
  // This run moves the folder that the first had made, and the person renames it at its new place.
  // Taking both back moves it out of "in" again, and because of its new name it then stays as
  // mine, although no file is left in it.
  sort({{"x", "in/x"}});
  move_by_hand("in/x", "in/mine");
  UndoContext context = undo_search_roots({}, {});
  restore_everything_sweep(*db, {.folder = folder}, context);
  EXPECT_THAT(tree(), ElementsAre("a: a", "in/b: in/b", "mine/"));
}

TEST_F(UndoSessionTest, AFolderThatAPersonHasNamedStaysWhenOnlyThoseInItHadFiles) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string older = sort({{"a", "x/deep/a"}}), newer = sort({{"b", "x/deep/b"}});
  // x itself has held no file directly, just the folder deep, and two runs have used it. After the
  // first undo deep still has a file in it, so the outer folder must still be known as named by
  // the person when the second one empties it.
  move_by_hand("x", "mine");
  undo(older);
  undo(newer);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "mine/"));
}

// All else that only runs have made goes, in whatever order they are undone.
TEST_F(UndoSessionTest, OnlyWhatAPersonHasNamedStaysEmptyAfterSeveralSorts) {
  const Moves letters = {{"a", "Letters/a"}, {"b", "Letters/b"}}, archive = {{"Letters", "Archive/Letters"}},
              attic = {{"Archive", "Attic/Archive"}};
  const struct {
    // sorts run in their order, and by_hand is a rename that comes after the first "before" of
    // them. stays names the one folder that may be left empty. In the third row Attic moves into
    // own but keeps its name, and that is not naming: nothing stays.
    std::vector<Moves> sorts;
    size_t before;  // So many of them.
    std::pair<std::string, std::string> by_hand;
    std::string stays;  // If anything does.
  } cases[] = {
      {{letters, archive}, 2, {"Archive", "Old Things"}, "Old Things"},
      {{letters, {{"c", "Archive/c"}, {"Letters", "Archive/Letters"}}}, 2, {"Archive", "own/Old"}, "own/Old"},
      {{letters, archive, attic}, 3, {"Attic", "own/Attic"}, ""},
      {{letters, archive, attic}, 3, {"Attic/Archive", "Attic/Old"}, "Old"},
      {{letters, archive, {{"Old/Letters", "New/Letters"}}}, 2, {"Archive", "Old"}, "Old"},
      {{letters, archive, {{"c", "Old/Letters/c"}}}, 2, {"Archive", "Old"}, "Old"},
      {{letters, {{"Mine/a", "New/a"}, {"Mine/b", "New/b"}}}, 1, {"Letters", "Mine"}, "Mine"},
      {{letters, {{"Mine/a", "Mine/new"}}}, 1, {"Letters", "Mine"}, "Mine"},
      {{letters, {{"Mine", "New/Mine"}}}, 1, {"Letters", "Mine"}, "Mine"},
      {{letters, {{"own", "Mine/own"}}}, 1, {"Letters", "Mine"}, "Mine"},
  };
  for (const auto& [sorts, before, by_hand, stays] : cases) {
    std::vector<size_t> order(sorts.size());
    std::iota(order.begin(), order.end(), 0);
    // The first pass lets the sweep undo all at once, and the next ones undo the runs singly in
    // each order. For three sorts this makes 1 + 6 = 7 rounds. At the end of the loop
    // std::exchange returns true once, so next_permutation is not called then and the first order,
    // 0, 1, 2, is tried as well.
    bool is_all_at_once = true;
    do {
      SCOPED_TRACE(fmt::format("{} sorts, {} -> {}, undone: {}", sorts.size(), by_hand.first, by_hand.second,
                               is_all_at_once ? "all" : testing::PrintToString(order)));
      fs::remove_all(folder);
      for (const char* file : {"a", "b", "c", "own/keep"}) put(file, file);
      let_grow_older(folder / "own/keep");
      std::vector<std::string> wanted = tree();
      if (!stays.empty()) wanted.push_back(stays + "/");
      std::ranges::sort(wanted);
      std::vector<std::string> runs;
      for (size_t i = 0; i < sorts.size(); ++i) {
        if (i == before) move_by_hand(by_hand.first, by_hand.second);
        runs.push_back(sort(sorts[i]));
      }
      // When the rename comes after the last sort, the check at the head of the loop above does
      // not reach it, because i stops one short of sorts.size().
      if (before == sorts.size()) move_by_hand(by_hand.first, by_hand.second);

      UndoContext context = undo_search_roots({}, {});
      if (is_all_at_once) restore_everything_sweep(*db, {.folder = folder}, context);
      for (const size_t run : order) {  // One may have gone with another.
        if (get_session_status(db, runs[run]) != "undone") undo(runs[run]);
      }
      EXPECT_EQ(tree(), wanted);
    } while (std::exchange(is_all_at_once, false) || std::ranges::next_permutation(order).found);
  }
}

// Whichever run is undone first, and whenever it got its name.
TEST_F(UndoSessionTest, AFolderThatAPersonHasNamedStaysAfterTheLastOfTwoUndos) {
  enum class Named { kBetweenRuns, kAfterRuns, kBetweenUndos };
  for (const Named named : {Named::kBetweenRuns, Named::kAfterRuns, Named::kBetweenUndos}) {
    for (const bool is_older_first : {true, false}) {
      SCOPED_TRACE(fmt::format("{} {}", static_cast<int>(named), is_older_first));
      for (const char* file : {"a", "b"}) put(file, file);
      const std::string older = sort({{"a", "x/a"}});
      if (named == Named::kBetweenRuns) move_by_hand("x", "mine");
      // The newer sort has to aim at the folder under the name it has at that moment. With the
      // rename between the runs this is mine/b; otherwise x would be made a second time and the
      // two files would lie in different folders.
      const std::string newer = sort({{"b", named == Named::kBetweenRuns ? "mine/b" : "x/b"}});
      if (named == Named::kAfterRuns) move_by_hand("x", "mine");
      undo(is_older_first ? older : newer);
      if (named == Named::kBetweenUndos) move_by_hand("x", "mine");
      undo(is_older_first ? newer : older);
      EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "mine/"));
      // The folder that stays would still be there in the next round and would stand in the way
      // when x is renamed to it again.
      fs::remove(folder / "mine");
    }
  }
}

TEST_F(UndoSessionTest, AFolderThatAPersonHasNamedStaysThoughARunHadRemovedItMeanwhile) {
  put("a", "a");
  const std::string older = sort({{"a", "x/a"}});
  move_by_hand("x", "mine");
  fs::permissions(folder / "mine", fs::perms(0700));
  LedgerRun newer(*db, {.id = "newer", .folder = folder, .prompt = {}});
  newer.move({.from = folder / "mine/a", .to = folder / "y/a"});
  // The run removes the folder that the person had named and closed. Undoing it makes a new
  // directory, which has to inherit both facts: the rights 0700, and that its name came from the
  // person. Without the latter, the older undo would clear it away as soon as it is empty.
  newer.remove_left_folders({folder / "mine"});
  newer.close();
  undo("newer");
  undo(older);
  EXPECT_THAT(tree(), ElementsAre("a: a", "mine/"));
  EXPECT_EQ(fs::status(folder / "mine").permissions(), fs::perms(0700));
}

TEST_F(UndoSessionTest, AnEmptyFolderOfTheRunGoesThoughItsFilesShallStayWhereALaterRunHasPutThem) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "y/b"}});
  const std::string later = sort({{"x/a", "z/a"}});
  // With kSkip, a stays where the later run has put it, but b has not been moved on and goes home.
  // Both x and y are then empty and are removed, although the session has an open row. When a is
  // back in x through the other undo, the session can finish.
  undo(session, UndoAction::kSkip);
  EXPECT_THAT(tree(), ElementsAre("b: b", "z/a: a"));
  undo(later);
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b"));
}

TEST_F(UndoSessionTest, AFolderThatCameHomeStaysWhereAPersonHasPutItSince) {
  for (const char* file : {"A/B/a", "c"}) put(file, file);
  undo(sort({{"A/B", "x/B"}}));
  // The folder B came home by an undo, and afterwards its parent was moved by hand. The next sort
  // uses it in the new place. Undoing that one takes back c and nothing else: the old row about
  // A/B is settled and must not pull B back to its first path.
  move_by_hand("A", "mine/A");
  undo(sort({{"c", "mine/A/B/c"}}));
  EXPECT_THAT(tree(), ElementsAre("c: c", "mine/A/B/a: A/B/a"));
}

TEST_F(UndoSessionTest, AnUndoneRenameOfAFolderStaysUndoneThoughAnotherHasThatName) {
  put("Old/letter", "letter");
  put("b", "b");
  const std::string renamed = sort({{"Old", "A"}});
  undo(renamed);
  // This sort makes a new folder A, the name that the undone rename had given to Old. The rename
  // must not seem to stand again because of it, so undoing it throws. The letter's own undo makes
  // the deleted folder Old again.
  const std::string sorted = sort({{"Old/letter", "x/letter"}, {"b", "A/b"}});
  fs::remove(folder / "Old");
  EXPECT_THROW(undo(renamed), Error);
  undo(sorted);
  EXPECT_THAT(tree(), ElementsAre("Old/letter: letter", "b: b"));
}

TEST_F(UndoSessionTest, AKeptFileIsNotTakenForTheCopyThatWasSetAside) {
  put("in/a", "same");
  put("kept/a", "same");
  const std::string session = sort({{"in/a", "x/a"}});
  sort({{"x/a", "_Duplicates/x/a"}}, "duplicate_move");
  // The sorted file was set aside by a second run and then deleted for good. The equal file that
  // the person puts at x/a is another one. The undo must see that the last word about the first
  // file is its deletion from _Duplicates, and leave x/a alone.
  fs::remove_all(folder / "_Duplicates");
  move_by_hand("kept/a", "x/a");
  EXPECT_EQ(undo(session).files_already_deleted, 1);
  EXPECT_THAT(tree(), ElementsAre("in/", "kept/", "x/a: same"));
}

TEST_F(UndoSessionTest, ACopyThatCameBackIsItsOwnFileAgain) {
  put("a", "same");
  const std::string session = sort({{"a", "x/a"}});
  sort({{"x/a", "_Duplicates/x/a"}}, "duplicate_move");
  {
    // The copy is taken back singly. The run lives in a block of its own, so it is finished before
    // undo reads the ledger. After it the file is no set-aside copy any longer but an ordinary
    // sorted file, and undoing the first session brings it home.
    LedgerRun revert = LedgerRun::revert(*db, folder / "_Duplicates/x/a");
    revert.move({.from = folder / "_Duplicates/x/a", .to = folder / "x/a"});
  }
  EXPECT_EQ(undo(session).files_restored, 1);
  EXPECT_THAT(tree(), testing::Contains("a: same"));
}

TEST_F(UndoSessionTest, StopsBetweenTwoFiles) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  quorva::Run run;
  // The run is stopped before the undo starts, so the stop is seen before any file moves. The
  // result says that it was cancelled and counts nothing as restored, and the session stays open
  // for the rollback below, which then restores both.
  run.stop("enough");
  const UndoResult result = undo(session, {}, run);
  EXPECT_TRUE(result.cancelled);
  EXPECT_THAT(result.status_message, HasSubstr("Undo stopped: 0 files restored"));
  EXPECT_THAT(tree(), ElementsAre("x/a: a", "x/b: b"));
  EXPECT_EQ(rollback_session_via_undo(*db, session).files_restored, 2);
}

TEST_F(UndoSessionTest, AStopLeavesNoFileUnderANameInBetween) {
  for (const char* file : {"a", "taxes"}) put(file, file);
  // The file taxes must go into a folder of its own name, so it steps aside as "taxes (moving)"
  // first. The way back needs such a step as well. A stop at that moment would leave the file
  // under a name that nobody has chosen.
  const std::string session =
      sort({{"taxes", "taxes (moving)"}, {"taxes (moving)", "taxes/taxes"}, {"a", "x/a"}});
  FixedClock clock(wall_now());
  quorva::TaskList tasks;
  // The run is declared before the callback, which holds it by reference and stops it as soon as
  // "a" is home. The stop thus falls between the two files, and taxes has to be either fully home
  // or fully in its folder.
  quorva::Run run;
  run = tasks.start("undo", [&](std::string_view, std::string) {
    clock.advance(std::chrono::seconds(1));  // So each report comes.
    if (fs::exists(folder / "a")) run.stop("enough");
  });
  const UndoResult stopped = undo(session, {}, run);
  EXPECT_TRUE(stopped.cancelled);
  EXPECT_EQ(stopped.files_skipped, 0u) << "nobody has decided about it";
  EXPECT_THAT(tree(), ElementsAre("a: a", "taxes/taxes: taxes"));
  EXPECT_EQ(rollback_session_via_undo(*db, session).files_restored, 1);
  EXPECT_THAT(tree(), ElementsAre("a: a", "taxes: taxes"));
}

// Its own place is taken by what isn't of this run, or by a folder of the person.
TEST_F(UndoSessionTest, NoFileIsLeftHalfwayOfAnExchange) {
  // Three moves exchange two entries by way of a spare name. If an undo takes back one or two of
  // them and then can't go on, a file remains under "(moving)".
  const auto exchange = [&](const std::string& one, const std::string& other) {
    return sort({{one, one + " (moving)"}, {other, one}, {one + " (moving)", other}});
  };
  for (const char* file : {"a", "b", "c", "d/x"}) put(file, file);
  exchange("a", "c");
  const std::string second = exchange("b", "c");
  move_by_hand("a", "~");
  move_by_hand("c", "a");
  move_by_hand("~", "c");
  // At this point a holds "b", b holds "a" and c holds "c", since the person has exchanged a and c
  // after the second run. The file from b is to go back to c, where now a file lies that this run
  // has not moved. So the undo leaves all as it is, and above all does not park one of them.
  undo(second);
  EXPECT_THAT(tree(), ElementsAre("a: b", "b: a", "c: c", "d/x: d/x"));

  const std::string third = exchange("c", "d");
  EXPECT_THAT(tree(), ElementsAre("a: b", "b: a", "c/x: d/x", "d: c"));
  undo(third);
  EXPECT_THAT(tree(), ElementsAre("a: b", "b: a", "c: c", "d/x: d/x"));

  const std::string fourth = exchange("b", "c");
  // The person has put a folder in the place of b. The file that lies at c would have to go there
  // and can't, so it stays at c under its full name.
  fs::remove_all(folder / "b");
  put("b/new", "new");
  undo(fourth);
  EXPECT_THAT(tree(), ElementsAre("a: b", "b/new: new", "c: a", "d/x: d/x"));
}

TEST_F(UndoSessionTest, WhatAPersonHasPutIntoAFolderKeepsNoFileHalfway) {
  for (const std::string folder_of_new : {"a", "b"}) {
    SCOPED_TRACE(folder_of_new);
    fs::remove_all(folder);
    for (const char* file : {"a", "b"}) put(file, file);
    // The two files end in folders that have each other's names: a lies in b/a, and b in a/b. The
    // names at home are free only when both folders are gone, so both files need a spare name on
    // the way.
    const std::string session =
        sort({{"a", "a (moving)"}, {"b", "b (moving)"}, {"a (moving)", "b/a"}, {"b (moving)", "a/b"}});
    // One of the folders now holds something of the person and can't be removed. So one file does
    // not get its old name back. The test leaves open where it ends, but all three files must
    // exist, and none under a spare name.
    put(folder_of_new + "/new", "new");
    undo(session);
    EXPECT_THAT(tree(), testing::SizeIs(3));
    EXPECT_THAT(tree(), testing::Each(testing::Not(testing::HasSubstr("(moving)"))));
  }
}

TEST_F(UndoSessionTest, AFileThatIsToStayDoesNotGoHomeForAnother) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  // The second sort lays the files crosswise: a lies at b and b at a. The answer kSkip is given
  // for a alone. It stays at b, and as that is the home of the other file, b can't go there
  // either. Moving a out of the way would go against the answer, so both are skipped.
  sort({{"x/a", "b"}, {"x/b", "a"}});
  const std::string of_a = list_session_operations(db, session).front().id;
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(undo_session(*db, session, {{of_a, UndoAction::kSkip}}, context).files_skipped, 2);
  EXPECT_THAT(tree(), ElementsAre("a: b", "b: a"));
}

TEST_F(UndoSessionTest, AfterAFaultHistoryKnowsWhatIsBack) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  const std::string session = sort({{"a", "y/a"}, {"b", "x/b"}, {"c", "x/c"}});
  FixedClock clock(wall_now());
  bool has_failed = false;
  quorva::TaskList tasks;
  const quorva::Run run = tasks.start("undo", [&](std::string_view, std::string) {
    clock.advance(std::chrono::seconds(1));  // So each report comes.
    // The fault comes from the callback that reports progress, once "a" is home, and std::exchange
    // lets it happen a single time. The move has been made by then, so its row must be marked
    // although the undo ends by an exception. Otherwise the next undo would look for the file in
    // y.
    if (fs::exists(folder / "a") && !std::exchange(has_failed, true)) throw "a fault";
  });
  EXPECT_THROW(undo(session, {}, run), const char*);
  EXPECT_THAT(tree(), ElementsAre("a: a", "x/b: b", "x/c: c"));
  // Just the row of a may be marked as undone. The second undo then counts two files, which shows
  // that it starts from what was really done.
  for (const FileOperation& row : list_session_operations(db, session))
    EXPECT_EQ(row.undone, row.file_name == "a") << row.file_name;
  EXPECT_EQ(undo(session).files_restored, 2);
}

// The first ones move before the last ones have been looked for.
TEST_F(UndoSessionTest, VeryManyFilesComeHomeWhateverHasBecomeOfSome) {
  // The number exceeds the amount that a run handles at once by 300, so the undo needs more than
  // one batch. Each tenth file has the text "equal", so that these can't be told apart by their
  // content.
  constexpr int kFiles = LedgerRun::kMovesAtOnce + 300;
  Moves moves;
  for (int i = 0; i < kFiles; ++i) {
    const std::string name = std::to_string(i);
    put("in/" + name, i % 10 == 9 ? "equal" : name);
    moves.emplace_back("in/" + name, "x/" + name);
  }
  std::vector<std::string> home = tree();
  const std::string session = sort(moves);
  move_by_hand("x/10", "elsewhere/10");
  move_by_hand("x/19", "elsewhere/19");
  // This one lies 100 from the end and so belongs to a late batch, while 20 is in the first. After
  // the exchange, each of the two lies in the other's sorted place, and the early one must not be
  // moved before the late one is known.
  const std::string last = std::to_string(kFiles - 100);
  move_by_hand("x/" + last, "x/~");  // It changes names with one that goes home before it.
  move_by_hand("x/20", "x/" + last);
  move_by_hand("x/~", "x/20");
  put("x/30", "edited");
  put("in/40", "in its place");
  fs::remove(folder / "x/50");

  const UndoResult result = undo(session);
  // All but two come home: 40 finds its place taken and is skipped, and 50 was deleted and fails.
  // The replacements below keep the paths and change just the contents, so the list stays in its
  // order. The files 20 and last keep the names from the person, so their texts are swapped.
  EXPECT_EQ(result.files_restored, kFiles - 2);
  EXPECT_EQ(result.files_skipped, 1);
  EXPECT_EQ(result.files_failed, 1);
  std::ranges::replace(home, "in/20: 20", "in/20: " + last);
  std::ranges::replace(home, "in/" + last + ": " + last, "in/" + last + ": 20");
  std::ranges::replace(home, "in/30: 30", "in/30: edited");
  std::ranges::replace(home, "in/40: 40", "in/40: in its place");
  std::erase(home, "in/50: 50");
  home.insert(home.begin(), "elsewhere/");
  home.push_back("x/40: 40");
  EXPECT_EQ(tree(), home);
  for (const FileOperation& row : list_session_operations(db, session))
    EXPECT_EQ(row.undone, row.file_name != "40" && row.file_name != "50") << row.file_name;
}

TEST_F(UndoSessionTest, AnotherEmptyFileIsNotTakenForOneThatWasWrittenTo) {
  put("notes.txt", "");
  const std::string session = sort({{"notes.txt", "Notes/notes.txt"}});
  // The file was empty when it was sorted and has a text now, while the other one is empty. By
  // size and content, other.txt fits the record better than the file itself. It must stay, and the
  // written one goes home.
  put("Notes/notes.txt", "written since");
  put("Notes/other.txt", "");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("Notes/other.txt: ", "notes.txt: written since"));
}

TEST_F(UndoSessionTest, ANewFileInTheSortedPlaceOfOneThatIsHomeHasALineOfItsOwn) {
  put("scan.pdf", "first");
  const std::string first = sort({{"scan.pdf", "Scans/scan.pdf"}});
  move_by_hand("Scans/scan.pdf", "scan.pdf");
  // The first file is already home by hand, so this undo moves nothing and settles the row. A
  // second download then gets the same sorted place and is moved on. Its undo leads back to
  // Scans/scan.pdf, where its own story began, and not on to the place of the first one.
  undo(first);
  put("Scans/scan.pdf", "second");
  undo(sort({{"Scans/scan.pdf", "Scans/2026/scan.pdf"}}));
  EXPECT_THAT(tree(), ElementsAre("Scans/scan.pdf: second", "scan.pdf: first"));
}

TEST_F(UndoSessionTest, TwoDownloadsOfOneNameBothComeHome) {
  for (const char* place : {"Scans/scan.pdf", "Scans/scan (1).pdf"}) {  // In one entry, as a rule files them.
    put("scan.pdf", place);
    LedgerRun run(*db,
                  {.id = "both", .folder = folder, .prompt = {}, .continues = fs::exists(folder / "Scans")});
    run.move({.from = folder / "scan.pdf", .to = folder / place});
    run.close();
  }
  put("Scans/scan (1).pdf", "edited");
  EXPECT_EQ(undo("both").files_restored, 2);
  EXPECT_THAT(tree(), ElementsAre("scan (restored).pdf: Scans/scan.pdf", "scan.pdf: edited"));
  EXPECT_EQ(get_session_status(db, "both"), "undone");
}

TEST_F(UndoSessionTest, AFileThatIsHomeStaysThereThoughAnEarlierVersionLetItsLaterMoveStand) {
  put("a", "a");
  const std::string first = sort({{"a", "b/a"}});
  const std::string second = sort({{"b/a", "c/a"}});
  move_by_hand("c/a", "a");
  // The row of the first run is settled directly, while that of the second stays open. So the
  // ledger says that a later move still stands, though the file lies at home. Undoing that move
  // must not carry it off to b/a.
  settle_file_operations(*db, {list_session_operations(db, first).at(0).key()});
  undo(second);
  EXPECT_THAT(tree(), testing::Contains("a: a"));
}

TEST_F(UndoSessionTest, AFolderIsNotTakenForOneThatHadLainThere) {
  for (const char* file : {"a/x", "b/y"}) put(file, file);
  const std::string first = sort({{"a", "c"}});
  const std::string second = sort({{"b", "a"}});
  // The folder a was the former b and is deleted here. Undoing the first sort then brings the
  // original a back to that path. For the second undo something does lie where it had put its
  // folder, but it is another one, so it reports that and moves nothing.
  fs::remove_all(folder / "a");
  undo(first);
  EXPECT_THAT(texts(undo(second).errors), ElementsAre(not_found_but_other("a")));
  EXPECT_THAT(tree(), ElementsAre("a/x: a/x"));
}

TEST_F(UndoSessionTest, APersonsNewFolderIsNotTakenForTheEmptyOneThatTheyHaveDeleted) {
  put("a/x", "x");
  const std::string first = sort({{"a", "b"}});
  sort({{"b/x", "c/x"}});
  // The folder b had been emptied by the second run and was then deleted. The person's new b has
  // the same path but a file of their own in it. To move it to "a" would carry that file along, so
  // the undo of the folder move must fail.
  fs::remove(folder / "b");
  put("b/own", "own");
  EXPECT_THAT(texts(undo(first).errors), ElementsAre(not_found_but_other("b")));
  EXPECT_THAT(tree(), ElementsAre("b/own: own", "c/x: x"));
}

// The path d/new means two folders in turn. First the second run makes one there for a, and the
// merge empties and removes it; then the last run moves the folder new to the same path. On the
// way back, a passes through the first of them while the second lies there. That moved folder must
// not be cleared away as one that the run had made.
TEST_F(UndoSessionTest, AMovedFolderStaysWhereOneThatTheRunHadMadeWouldGo) {
  for (const char* file : {"a", "b", "c/x"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"b", "new/b"}});
  const std::string second = sort({{"a", "d/new/a"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "d/new/a", .to = folder / "c/a"});
  merge.remove_left_folders({folder / "d/new"});
  const std::string merged = merge.close().session_id;
  const std::string moved = sort({{"new", "d/new"}});
  for (const std::string& each : {merged, first, second, moved}) undo(each);
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(get_session_status(db, moved), "undone");
}

TEST_F(UndoSessionTest, AMergedFolderGoesBackPastTheOneThatLiesThereNow) {
  for (const char* file : {"a/x", "b/y", "c/z"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string moved = sort({{"a", "d"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "d/x", .to = folder / "b/x"});
  merge.remove_left_folders({folder / "d"});
  const std::string merged = merge.close().session_id;
  // The folder a had become d, was emptied by the merge and removed. Now c has become d. Undoing
  // the first move therefore finds nothing of its own to move and leaves the present d alone. The
  // merge then brings x straight to a/x, past the folder in between, since the first move no
  // longer stands.
  const std::string other = sort({{"c", "d"}});
  undo(moved);
  EXPECT_THAT(tree(), ElementsAre("b/x: a/x", "b/y: b/y", "d/z: c/z"));
  undo(merged);
  undo(other);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, ThePersonsEmptyFoldersAreBackAfterTheUndoOfAMerge) {
  for (const char* file : {"a/x", "b/y"}) put(file, file);
  for (const char* empty : {"a/for later/letters", "old a", "older a/1999"})
    fs::create_directories(folder / empty);
  fs::permissions(folder / "old a", fs::perms(0750));
  const std::vector<std::string> before = tree();
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "a/x", .to = folder / "b/x"});
  // The list names outer folders before those within them, and several that no file has left. No
  // move tells of these, so they come back just because their removal was recorded, with the
  // rights they had, as 0750 for "old a".
  merge.remove_left_folders({folder / "a", folder / "a/for later", folder / "a/for later/letters",
                             folder / "old a", folder / "older a", folder / "older a/1999"});
  const std::string merged = merge.close().session_id;
  EXPECT_THAT(tree(), ElementsAre("b/x: a/x", "b/y: b/y"));
  undo(merged);
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(fs::status(folder / "old a").permissions(), fs::perms(0750));
}

TEST_F(UndoSessionTest, AnEmptyFolderComesBackThoughAnotherRunHasMadeOneInItsPlaceSince) {
  for (const char* file : {"a/x", "b/y", "c"}) put(file, file);
  fs::create_directories(folder / "old a");
  const std::vector<std::string> before = tree();
  for (const bool merge_is_first : {false, true}) {
    // The ids are random, so a mistake that depends on how the runs sort by id would show up in
    // some rounds only. Five of them in each order make it unlikely to slip through.
    for (int i = 0; i < 5; ++i) {  // Whatever the ids of the runs are.
      LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
      merge.move({.from = folder / "a/x", .to = folder / "b/x"});
      merge.remove_left_folders({folder / "a", folder / "old a"});
      // The merge removes the empty folder, and the sort then makes one with the same name for c.
      // If the sort is undone last, it must not take the person's returned folder for its own and
      // remove it. The tree is the same after each round, so nothing has to be cleared.
      const std::string merged = merge.close().session_id, sorted = sort({{"c", "old a/c"}});
      undo(merge_is_first ? merged : sorted);
      undo(merge_is_first ? sorted : merged);
      EXPECT_EQ(tree(), before);
    }
  }
}

TEST_F(UndoSessionTest, AnEmptyFolderThatHasComeBackStaysThoughAFileOfItsRunIsMissing) {
  for (const char* file : {"a/x", "a/z", "b/y", "c"}) put(file, file);
  fs::create_directories(folder / "old a/1999");
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  for (const char* file : {"x", "z"}) merge.move({.from = folder / "a" / file, .to = folder / "b" / file});
  merge.remove_left_folders({folder / "a", folder / "old a", folder / "old a/1999"});
  const std::string merged = merge.close().session_id;
  fs::remove(folder / "b/z");
  const std::vector<std::string> then = {"a/x: a/x", "b/y: b/y", "c: c", "old a/1999/"};
  // One of the two files is gone, so the session can't be completed and stays open. The empty
  // folders are back all the same. While the run is still open they might look like leftovers that
  // a later undo may clear away, so an unrelated undo and a second try must both leave them.
  EXPECT_EQ(undo(merged).files_failed, 1);
  EXPECT_EQ(tree(), then);
  undo(sort({{"c", "new/c"}}));
  EXPECT_EQ(tree(), then);
  undo(merged);
  EXPECT_EQ(tree(), then);
}

TEST_F(UndoSessionTest, AFolderThatAPersonHasDeletedSinceItCameBackStaysAway) {
  for (const char* file : {"a/x", "b/y", "c"}) put(file, file);
  fs::create_directories(folder / "a/for later/letters");
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "a/x", .to = folder / "b/x"});
  merge.remove_left_folders({folder / "a", folder / "a/for later", folder / "a/for later/letters"});
  undo(merge.close().session_id);
  // The folders had come back with the undo, and then the person deletes them. Their removal by
  // the merge is settled by now. An undo of some other run must not read that old record again and
  // make them anew.
  fs::remove_all(folder / "a/for later");
  undo(sort({{"c", "new/c"}}));
  EXPECT_THAT(tree(), ElementsAre("a/x: a/x", "b/y: b/y", "c: c"));
}

TEST_F(UndoSessionTest, AnEmptyFolderThatAMergeRemovedGoesBackToo) {
  for (const char* file : {"a/x", "b/y", "c/z"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string moved = sort({{"c", "a/c"}});
  const std::string emptied = sort({{"a/c/z", "b/z"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "a/x", .to = folder / "b/x"});
  // The folder c had been moved into a and was emptied by another run before the merge removed it.
  // Three runs have each a part in its story: the move, the file that left, and the removal. The
  // one undone first finds no folder to move, and the tree must still be right after the third.
  merge.remove_left_folders({folder / "a", folder / "a/c"});
  const std::string merged = merge.close().session_id;
  undo(moved);
  undo(merged);
  undo(emptied);
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(get_session_status(db, moved), "undone");
}

TEST_F(UndoSessionTest, AFolderThatWasMadeAgainForAFileGoesHomeByItsOwnUndo) {
  for (const char* file : {"a/x", "a/y", "b/z", "c/z"}) put(file, file);
  fs::create_directories(folder / "b/e");
  const std::vector<std::string> before = tree();
  const std::string outer = sort({{"b/e", "c/e"}});
  const std::string inner = sort({{"a", "c/e/a"}});
  const std::string file = sort({{"c/e/a/y", "c/y"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "c/e/a/x", .to = folder / "d/x"});
  merge.remove_left_folders({folder / "c/e", folder / "c/e/a"});
  const std::string merged = merge.close().session_id;
  // This run had moved e, which the merge has removed since. With it undone, e belongs to b again.
  // So the file y, whose row says c/e/a/y, goes to b/e/a/y, because the folder a has not been
  // taken back yet. Undoing that inner move must then lift a out of the new e and leave e itself
  // as it was, empty.
  undo(outer);
  undo(file);
  EXPECT_THAT(tree(), ElementsAre("b/e/a/y: a/y", "b/z: b/z", "c/z: c/z", "d/x: a/x"));
  undo(inner);
  undo(merged);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AnEmptyFolderThatCameBackWithinAnotherOneGoesHomeToo) {
  for (const char* file : {"a/x", "c/y", "d/z"}) put(file, file);
  fs::create_directories(folder / "b/e");
  const std::vector<std::string> before = tree();
  const std::string moved = sort({{"b/e", "a/e"}});
  LedgerRun merge(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  merge.move({.from = folder / "a/x", .to = folder / "d/x"});
  merge.remove_left_folders({folder / "a", folder / "a/e"});
  const std::string merged = merge.close().session_id;
  // The folder a was removed together with the moved e in it, and c has now got its name. First
  // the merge is undone while another a lies there, then that one leaves. The empty e must not be
  // lost with it, and the last undo still has to find it and bring it to b.
  const std::string other = sort({{"c", "a"}});
  for (const std::string& run : {merged, other, moved}) undo(run);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AFolderThatAContinuedRunMadeInAnOldPlaceMakesRoom) {
  for (const char* file : {"a/x", "b", "c"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"b", "a/b"}});
  const std::string moved = sort({{"a", "d/a"}});
  // The first session goes on after its folder a has been moved to d/a, so it makes a second
  // folder at the old path. When its files are undone, this second one has to go. Otherwise the
  // moved folder would find its home taken.
  LedgerRun more(*db, {.id = first, .folder = folder, .prompt = {}, .continues = true});
  more.move({.from = folder / "c", .to = folder / "a/c"});
  more.close();
  undo(first);
  undo(moved);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AMovedFolderThatThePersonHasRenamedGoesHomeWhole) {
  for (const char* file : {"Clients/a", "Clients/b", "Clients/c"}) put(file, file);
  const std::string moved = sort({{"Clients", "Archive/Clients"}});
  const std::string sorted = sort({{"Archive/Clients/a", "Ann/a"}});
  move_by_hand("Archive/Clients", "Archive/Customers");
  const std::string later = sort({{"Archive/Customers/b", "Bob/b"}});
  undo(sorted);
  EXPECT_THAT(tree(), ElementsAre("Archive/Customers/a: Clients/a", "Archive/Customers/c: Clients/c",
                                  "Bob/b: Clients/b"));
  // The folder goes home with all that is in it and keeps the person's name Customers. The later
  // run still knows the path Archive/Customers, and its file b must follow the folder to where it
  // is now.
  undo(moved);
  undo(later);
  EXPECT_THAT(tree(),
              ElementsAre("Customers/a: Clients/a", "Customers/b: Clients/b", "Customers/c: Clients/c"));
}

TEST_F(UndoSessionTest, AMovedFolderIsFoundInOneThatThePersonHasRenamed) {
  for (const char* file : {"Clients/a", "Clients/b", "Clients/c"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string moved = sort({{"Clients", "Archive/Clients"}});
  const std::string sorted = sort({{"Archive/Clients/a", "Ann/a"}});
  // Here the parent has got a new name, not the moved folder. The paths in both rows are wrong,
  // though the folder itself still has its name. The file has to find it, and then the folder has
  // to leave the renamed parent, which belongs to the person by now and stays empty.
  move_by_hand("Archive", "Archive by hand");
  undo(sorted);
  EXPECT_THAT(tree(),
              ElementsAre("Archive by hand/Clients/a: Clients/a", "Archive by hand/Clients/b: Clients/b",
                          "Archive by hand/Clients/c: Clients/c"));
  undo(moved);
  fs::remove(folder / "Archive by hand");
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, ATwinThatNothingHasMovedStaysWhereItIs) {
  for (const char* file : {"x/scan", "y/scan"}) put(file, "the same");
  // The twin is made older than the sort and no row speaks of it. So when the sorted file is
  // deleted, equal content in another folder is no reason to move it.
  let_grow_older(folder / "y/scan");
  const std::string sorted = sort({{"x/scan", "Sorted/scan"}});
  fs::remove(folder / "Sorted/scan");
  undo(sorted);
  EXPECT_THAT(tree(), ElementsAre("x/", "y/scan: the same"));
}

TEST_F(UndoSessionTest, MovedFoldersGoHomeThoughThePersonHasExchangedTheirNames) {
  for (const char* file : {"X/x", "Y/y"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string one = sort({{"X", "A/X"}});
  const std::string other = sort({{"Y", "A/Y"}});
  // After these three moves A/X is the folder that came from Y, and the other way round. Each run
  // must take the one that it had moved. Here they even come home with their first names, so the
  // person's exchange is not carried over.
  move_by_hand("A/X", "A/aside");
  move_by_hand("A/Y", "A/X");
  move_by_hand("A/aside", "A/Y");
  undo(one);
  undo(other);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, ANewFolderWithTheOldNameOfARenamedOneGetsItsOwnFilesBack) {
  for (const char* file : {"X/x", "X/z"}) put(file, file);
  const std::string moved = sort({{"X", "A/X"}});
  const std::string sorted = sort({{"A/X/z", "B/z"}});
  move_by_hand("A/X", "A/Renamed");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // The times of files lag a little behind.
  // A new folder now has the path that the moved one had before its renaming. Rows about A/X from
  // before and after this moment mean different folders. The file new must return to the later
  // one, and z to the earlier one, even after that has gone home as Renamed.
  put("A/X/new", "new");
  undo(sort({{"A/X/new", "B/new"}}));
  EXPECT_THAT(tree(), ElementsAre("A/Renamed/x: X/x", "A/X/new: new", "B/z: X/z"));
  undo(moved);
  undo(sorted);
  EXPECT_THAT(tree(), ElementsAre("A/X/new: new", "Renamed/x: X/x", "Renamed/z: X/z"));
}

TEST_F(UndoSessionTest, AFileGoesHomeToItsRenamedFolderThoughTheNewOneWithItsOldNameWasSorted) {
  for (const char* file : {"X/x", "X/B/b"}) put(file, file);
  std::vector<std::string> runs = {sort({{"X", "A/X"}}), sort({{"A/X/B/b", "q/b"}})};
  move_by_hand("A/X", "A/Renamed");
  let_clock_come_after();
  put("A/X/B/new", "new");
  let_grow_older(folder / "A/X/B");
  // These two sorts work within the new folder B itself, so that folder is known to them as the
  // place of the run and not just as the home of a file. It has the path that the old B had before
  // its parent was renamed. The file b must still go home to the old one.
  runs.push_back(sort_in(folder / "A/X/B", *db, {{"new", "k/new"}}));
  runs.push_back(sort_in(folder / "A/X/B", *db, {{"k/new", "new 2"}}));
  for (const std::string& run : runs | std::views::reverse) undo(run);
  EXPECT_THAT(tree(), ElementsAre("A/X/B/new: new", "Renamed/B/b: X/B/b", "Renamed/x: X/x"));
}

TEST_F(UndoSessionTest, AFolderComesOutOfTheOneThatLiesInItsOldPlace) {
  put("a/x", "x");
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"a", "b"}});
  // This sort makes a new folder a and puts the former a, now called b, into it. To go home, that
  // folder needs the name of the very one in which it lies. It has to come out first, then the new
  // a can go, and then the name is free. The second run ends with it.
  const std::string second = sort({{"b", "a/b"}});
  undo(first);
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(get_session_status(db, second), "undone");
}

TEST_F(UndoSessionTest, AnEmptyFolderOfARunNeedsNoPlaceToGoBackTo) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  const std::string moved = sort({{"x", "y"}});
  // The person takes the name x again after the run's folder was moved to y. Once a is home, that
  // folder is empty and was made by a run, so it goes. Undoing its move then has nothing to bring
  // back and must end the run without a conflict over x.
  put("x/new", "new");
  undo(first);
  undo(moved);
  EXPECT_THAT(tree(), ElementsAre("a: a", "x/new: new"));
  EXPECT_EQ(get_session_status(db, moved), "undone");
}

TEST_F(UndoSessionTest, AFileThatCannotGoHomeDoesNotStopHalfway) {
  for (const char* file : {"a", "b"}) put(file, file);
  // After the sort, b lies at d and a at b. The place a is taken by a new file, so a stays at b,
  // and so b has no home to go to. It must remain at d: taking back just the last of its two moves
  // would leave it at c, where neither the person nor the result of the sort had it.
  const std::string session = sort({{"b", "c"}, {"c", "d"}, {"a", "b"}});
  put("a", "new");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("a: new", "b: a", "d: b"));
}

TEST_F(UndoSessionTest, AnEmptyFolderOfARunGoesWhenItsOwnMoveIsUndone) {
  put("a", "a");
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"a", "x/a"}});
  const std::string moved = sort({{"x", "y/x"}});
  undo(first);
  undo(moved);
  EXPECT_EQ(tree(), before);
}

// Whatever had that name long ago is another one.
TEST_F(UndoSessionTest, AFolderOfARunGoesThoughOneOfItsNameWasMovedAndUndoneBefore) {
  put("a", "a");
  put("O/keep", "keep");
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"a", "x/a"}}), moved = sort({{"x", "O/x"}});
  undo(moved);
  undo(first);
  // The earlier folders named x get an identity here that nothing on the disk should have. The
  // next x can't be taken for one of them by its number, and so the test sees whether the old rows
  // keep it by their paths alone.
  Connection(db).run("UPDATE file_operations SET identity = '1 1' WHERE target_path LIKE '%/x'");
  undo(sort({{"a", "x/a"}}));
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AFileThatItsRunHasTakenBackItselfIsNotMoved) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::vector<std::string> before = tree();
  // The same run moves a away and back again. The two moves cancel each other, so the undo has to
  // move just b, and its own session has a single row. Playing back both would move a file that
  // already lies at home.
  const UndoResult result = undo(sort({{"b", "x/b"}, {"a", "x/y/a"}, {"x/y/a", "a"}}));
  EXPECT_THAT(rows(result.undo_session_id), ElementsAre("x/b -> b"));
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AFolderOfARunGoesWithTheLastFileThatThePersonHasPutThere) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string first = sort({{"a", "x/a"}});
  const std::string second = sort({{"b", "y/b"}});
  // The file b leaves its own sorted folder for that of the other run. The folder x thus outlives
  // the undo of the run that had made it and has to go with the second one, which never moved
  // anything there itself.
  move_by_hand("y/b", "x/b");
  undo(first);
  undo(second);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, AFolderThatHasTheOldNameOfARenamedOneMovesByItself) {
  for (const char* file : {"X/x", "b"}) put(file, file);
  const std::string moved = sort({{"X", "A/X"}});
  move_by_hand("A/X", "A/Renamed");
  // The moved folder has become A/Renamed, so this sort makes a new A/X, and the next one moves
  // that to Y. Undoing the first run must take the renamed folder and not follow the later move
  // from A/X to Y, which belongs to the new one.
  const std::string sorted = sort({{"b", "A/X/b"}});
  const std::string later = sort({{"A/X", "Y"}});
  for (const std::string& each : {moved, later, sorted}) undo(each);
  EXPECT_THAT(tree(), ElementsAre("Renamed/x: X/x", "b: b"));
}

TEST_F(UndoSessionTest, AMovedFolderIsTheSameByEachNameThatThePersonHasGivenIt) {
  for (const char* file : {"Clients/a", "Clients/Ann/b"}) put(file, file);
  const std::string moved = sort({{"Clients", "Archive/Clients"}});
  move_by_hand("Archive/Clients", "Archive/Customers");
  const std::string sorted = sort({{"Archive/Customers/a", "x/a"}, {"Archive/Customers/Ann/b", "x/b"}});
  // The rows now know the same folder under two paths, Archive/Clients and Archive/Customers, and
  // it has a third name by now. Both runs must lead to the present one. The folder Ann in it is
  // found by way of its parent, as its own name has not changed.
  move_by_hand("Archive/Customers", "Archive/People");
  undo(sorted);
  EXPECT_THAT(tree(), ElementsAre("Archive/People/Ann/b: Clients/Ann/b", "Archive/People/a: Clients/a"));
  undo(moved);
  EXPECT_THAT(tree(), ElementsAre("People/Ann/b: Clients/Ann/b", "People/a: Clients/a"));
}

TEST_F(UndoSessionTest, AnotherFileInItsPlaceIsNotTakenForOneThatWasEdited) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}});
  undo(sort({{"b", "y/b"}}));
  // y/b is a path from a run that is undone, and its file was another one. The moved file is put
  // there by hand, while a new file takes the sorted place. So the undo has to look past the
  // paths: the file at x/a is no edited version but a stranger, and a is fetched from y/b.
  move_by_hand("x/a", "y/b");
  put("x/a", "another");
  EXPECT_EQ(undo(session).files_restored, 1);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "x/a: another", "y/"));
}

TEST_F(UndoSessionTest, ANewcomerUnderTheSortedNameOfADraggedFileStays) {
  put("older", "was there before");
  // This file is made older than the sort, so that it can't pass for a later version of gone when
  // it takes the sorted place below.
  let_grow_older(folder / "older");
  for (const char* file : {"scan", "notes", "draft", "gone"}) put(file, file);
  const std::string session = sort({{"scan", "Sorted/scan"},
                                    {"notes", "Sorted/notes"},
                                    {"draft", "Sorted/draft"},
                                    {"gone", "Sorted/gone"}});
  // Four cases in one undo. scan and draft were dragged to Desk and got newcomers in their old
  // places; they are followed, and draft comes home with its new text. notes was saved anew in
  // place while copies of the old text lie around, and the saved one goes home. gone was deleted,
  // and the old file that lies there now stays.
  move_by_hand("Sorted/scan", "Desk/the old scan");
  put("Sorted/scan", "a new scan");
  move_by_hand("Sorted/draft", "Desk/draft");
  put("Desk/draft", "written on");
  put("Sorted/draft", "a new draft");
  put("Backup/notes", "notes");  // Copies by the person, whose editor then saves a new file.
  put("Sorted/notes copy", "notes");
  fs::remove(folder / "Sorted/notes");
  put("Sorted/notes", "edited");
  fs::remove(folder / "Sorted/gone");
  move_by_hand("older", "Sorted/gone");

  EXPECT_THAT(texts(undo(session).errors),
              ElementsAre(not_found_but_other("Sorted/gone"), "scan keeps its new name: the old scan"));
  EXPECT_THAT(tree(), ElementsAre("Backup/notes: notes", "Desk/", "Sorted/draft: a new draft",
                                  "Sorted/gone: was there before", "Sorted/notes copy: notes",
                                  "Sorted/scan: a new scan", "draft: written on", "notes: edited",
                                  "the old scan: scan"));
}

TEST_F(UndoSessionTest, ACopyInOneOfItsPlacesIsNotTakenForTheFile) {
  const struct {
    const char *is, *copy;  // Where the person has put the folder "Sorted", and the copy.
    const char* then;       // Where the file itself lies after the undo.
  } cases[] = {
      {"Renamed", "Home/b", "Home/b (restored)"},   {"Renamed", "Sorted/b", "Home/b"},
      {"Renamed", "Sorted/b copy", "Home/b"},       {"Desk/deep", "Home/b", "Home/b (restored)"},
      {"../Elsewhere", "Home/b", "../Elsewhere/b"}, {"../Elsewhere", "Sorted/b", "../Elsewhere/b"},
  };
  for (const auto& [is, copy, then] : cases) {
    SCOPED_TRACE(fmt::format("{}, {}", is, copy));
    fs::remove_all(folder);
    fs::remove_all(sandbox_ / "Elsewhere");
    put("Home/b", "b");
    const std::string session = sort({{"Home/b", "Sorted/b"}});
    // The copy has the same text as the file, so tree() could not tell which of the two has moved.
    // The identity, taken before the folder is renamed, shows it at the end.
    const auto identity = identity_of(folder / "Sorted/b");
    move_by_hand("Sorted", is);
    put(copy, "b");
    // In the rows with the copy in Home, the file has to come beside it, hence "(restored)". In
    // those with Elsewhere it lies outside the sorted folder and is left there. The copy must not
    // be taken for it in any row, though it may lie in the first or in the sorted place.
    undo(session, UndoAction::kRename);
    EXPECT_EQ(identity_of(folder / then), identity);
    EXPECT_EQ(read(copy), "b");
  }
}

TEST_F(UndoSessionTest, FilesThatLieInEachOthersPlaceAllGoHome) {
  for (const char* file : {"a", "b", "c", "d"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string session = sort({{"a", "x/a"}, {"b", "a"}, {"c", "b"}, {"d", "x/d"}});
  // Now a lies at c, b at a and c at b, a ring in which no place is free. One of the three has to
  // step aside before the others can move. kRename must not be applied to them, since each place
  // is about to be freed, and just d, whose place has a new file, gets the suffix.
  move_by_hand("x/a", "c");
  put("d", "new");
  const UndoResult result = undo(session, UndoAction::kRename);
  EXPECT_EQ(result.files_restored, 4);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c", "d (restored): d", "d: new"));
}

TEST_F(UndoSessionTest, FilesChangePlacesThoughTheNameForTheWayIsTaken) {
  // The person owns files with the very names that an exchange would use for the step aside. The
  // sort has laid a and b crosswise, so the undo needs such a name and must find a free one
  // instead of replacing these.
  for (const char* file : {"a", "b", "a (moving)", "b (moving)"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  sort({{"x/a", "b"}, {"x/b", "a"}});
  EXPECT_EQ(undo(session).files_restored, 2);
  EXPECT_EQ(tree(), before);
}

TEST_F(UndoSessionTest, ARenamedFolderMayLieInOneThatHasItsOldName) {
  for (const bool by_hand : {false, true}) {
    fs::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    put("X/x", "x");
    const std::string moved = sort({{"X", "A"}});
    move_by_hand("A", "B");
    // The folder that was A and is called B gets moved into another A, either by the person or by
    // the later run. So its present path contains its own former name as that of its parent. A
    // lookup by path that replaced A with B here would go wrong.
    if (by_hand) move_by_hand("B", "A/B");
    const std::string later = by_hand ? sort({{"A/B", "C"}}) : sort({{"B", "A/B"}});
    undo(later);
    EXPECT_THAT(tree(), ElementsAre(by_hand ? "A/B/x: x" : "B/x: x"));
    undo(moved);
    // When the person has made the outer A, it stays empty after the undo and has to be removed
    // here before the trees can be compared. When the run had made it, it is gone already, and
    // fs::remove just returns false.
    fs::remove(folder / "A");  // The person's own.
    EXPECT_THAT(tree(), ElementsAre("B/x: x"));
  }
}

TEST_F(UndoSessionTest, ARunMayMakeAFolderWithTheOldNameOfOneThatItTakesFilesFrom) {
  for (const char* file : {"X/x", "X/y", "b"}) put(file, file);
  const std::string moved = sort({{"X", "A"}});
  move_by_hand("A", "B");
  // The first move makes a new folder A, the former name of B, and the second takes a file out of
  // B into it. In one run A is thus the target, while the older row calls the source folder by the
  // same name. After both undos x must lie in B again, with the name from the person.
  const std::string sorted = sort({{"b", "A/b"}, {"B/x", "A/x"}});
  undo(moved);
  EXPECT_EQ(undo(sorted).files_restored, 2);
  EXPECT_THAT(tree(), ElementsAre("B/x: X/x", "B/y: X/y", "b: b"));
}

TEST_F(UndoSessionTest, AFolderThatIsBackStaysWhenItsRunGoesOn) {
  for (const char* file : {"a", "b", "X/x", "X/y"}) put(file, file);
  // The run is continued without a call of close; it ends when more goes out of scope, before the
  // next undo reads the ledger.
  const auto go_on = [&](const std::string& run, const Moves& moves) {
    LedgerRun more(*db, {.id = run, .folder = folder, .prompt = {}, .continues = true});
    for (const auto& [from, to] : moves) more.move({.from = folder / from, .to = folder / to});
  };
  const std::string run = sort({{"X", "Y"}});
  go_on(run, {{"Y/x", "X/x"}});
  undo(run);
  // X is home again since the undo. The continued run and another one both put files into it. The
  // second undo has to take back just the file a: X must not be moved to Y or removed because
  // earlier rows of this run had once made a folder of that name.
  go_on(run, {{"a", "X/a"}});
  sort({{"b", "X/b"}});
  undo(run);
  EXPECT_THAT(tree(), ElementsAre("X/b: b", "X/x: X/x", "X/y: X/y", "a: a"));
}

// "Photos" becomes "Photos old", and what a run has made of it gets its name.
TEST_F(UndoSessionTest, TheFolderOfARunMayHaveTheNameOfTheOneAtHomeByNow) {
  constexpr int kFiles = 300;  // So that many rows are written before, and many after the folder was made.
  // In the first case the home folder becomes old and the run's folder gets the name a. In the
  // second, the two exchange names by way of t. So the files lie under the path they had come
  // from, but that is the wrong folder, and all 300 have to move to the real home.
  for (const Moves& by_hand : {Moves{{"a", "old"}, {"x", "a"}}, Moves{{"a", "t"}, {"x", "a"}, {"t", "x"}}}) {
    fs::remove_all(folder);
    Moves moves;
    for (int i = 0; i < kFiles; ++i) {
      put(fmt::format("a/{}", i), "a");
      moves.emplace_back(fmt::format("a/{}", i), fmt::format("x/{}", i));
    }
    const std::string session = sort(moves);
    for (const auto& [from, to] : by_hand) move_by_hand(from, to);
    EXPECT_EQ(undo(session).files_restored, kFiles);
    // Two moves mean the first case, where the home is now called old; with three it is x. The
    // files all have the same text, so they are counted there and not compared one by one.
    const fs::path home = folder / (by_hand.size() == 2 ? "old" : "x");
    EXPECT_EQ(std::distance(fs::directory_iterator(home), {}), kFiles);
  }
}

}  // namespace
}  // namespace quorva
