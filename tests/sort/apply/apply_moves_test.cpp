/*
 * Moves real files in a sandbox folder and compares the tree before and after, often after an undo
 * as well. Requests go to run_apply_moves with a database that keeps the history and a list of
 * watched folders that can hold an item back. Files are mostly filled with the path they started
 * from, so "Old/y: docs/deep/y" tells both where a file is and where it came from; a path with a
 * slash at its end is an empty folder. The last tests stop the run or make the disk fail, one step
 * later in each round.
 */
#include "sort/apply/apply_moves.h"

#include <gmock/gmock.h>

#include "db/ledger/session_history.h"
#include "sort/apply/apply_error.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

class ApplyMovesTest : public UndoTestBase {
 protected:
  MoveResult move(const Moves& moves, const quorva::Run& run = {}) { return move_in(folder, moves, run); }
  // Items are joined to the chosen folder, but targets stay plain text, so odd spellings reach the
  // code under test unchanged. The third field of a request keeps its default here.
  MoveResult move_in(const fs::path& chosen, const Moves& moves, const quorva::Run& run = {}) {
    std::vector<MoveRequest> requests;
    for (const auto& [item, target] : moves) requests.push_back({chosen / item, target});
    return run_apply_moves(*db, spaces, chosen, requests, "Tidy up", run);
  }
  void add_rule(const std::string& name, const std::string& scope) {
    Connection(db).run(
        "INSERT INTO rules (id, name, scope_folder_path, conditions, actions, created_at, updated_at)"
        " VALUES (?, ?, ?, '', '', '', '')",
        name, name, scope);
  }

  WatchedFolders spaces;
};

TEST_F(ApplyMovesTest, FilesAndFoldersGoToTheirNewPlacesAndBack) {
  for (const char* file : {"a", "docs/x", "docs/deep/y"}) put(file, file);
  const std::vector<std::string> before = tree();
  // Backslashes part folders as slashes do, blanks around a name go, and "." counts for nothing: "
  // Old / . /Letters" becomes Old/Letters. The file docs/deep/y has its own target although docs
  // moves too, so it ends as Old/y and docs/deep travels along empty.
  const MoveResult result =
      move({{"docs", "Old\\Papers"}, {"docs/deep/y", "Old"}, {"a", " Old / . /Letters"}});
  EXPECT_THAT(tree(), ElementsAre("Old/Letters/a: a", "Old/Papers/docs/deep/", "Old/Papers/docs/x: docs/x",
                                  "Old/y: docs/deep/y"));
  EXPECT_EQ(result.moved_items, 3);
  EXPECT_THAT(texts(result.errors), IsEmpty());
  EXPECT_EQ(list_sort_history(db, {}).at(0).session.prompt, "Move: Tidy up");

  undo(*result.session_id);
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyMovesTest, SeveralOfOneNameGetNumbers) {
  for (const char* file : {"a/may.pdf", "b/may.pdf", "c/may.pdf", "d/may.pdf", "Bills/may (1).pdf"})
    put(file, file);
  const std::vector<std::string> before = tree();
  // The first in the list, b/may.pdf, keeps its name. Number 1 is taken on disk, so a/may.pdf gets
  // 2 and c/may.pdf gets 3. These requests don't ask for numbers; they get them because the moved
  // items clash among themselves. The file d/may.pdf is already in its target and causes no error.
  const MoveResult result =
      move({{"b/may.pdf", "Bills"}, {"a/may.pdf", "Bills"}, {"c/may.pdf", "Bills"}, {"d/may.pdf", "d"}});
  EXPECT_THAT(texts(result.errors), IsEmpty());
  EXPECT_THAT(tree(), ElementsAre("Bills/may (1).pdf: Bills/may (1).pdf", "Bills/may (2).pdf: a/may.pdf",
                                  "Bills/may (3).pdf: c/may.pdf", "Bills/may.pdf: b/may.pdf", "a/", "b/",
                                  "c/", "d/may.pdf: d/may.pdf"));
  undo(*result.session_id);
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyMovesTest, AFolderFromAMacGetsNoTwin) {
  for (const char* file : {"a", "A\u0308rzte/b"}) put(file, "x");
  // The folder on disk is spelled with an A and a combining mark, the target with one composed
  // letter. Compared byte by byte they differ, and a second folder of the same look would appear.
  EXPECT_EQ(move({{"a", "Ärzte"}}).moved_items, 1);
  EXPECT_THAT(tree(), ElementsAre("A\u0308rzte/a: x", "A\u0308rzte/b: x"));
}

TEST_F(ApplyMovesTest, AFolderWithAnOddNameGetsNoTwin) {
  for (const char* file : {"a", "b", "Films /x", "Rome: 2020/Day? /y"}) put(file, "x");
  // Blanks at the end of a target are otherwise cut. A folder that exists under exactly that name
  // has to win, or "Films" would be made beside "Films ".
  EXPECT_EQ(move({{"a", "Films "}, {"b", "Rome: 2020/Day? "}}).moved_items, 2);
  EXPECT_THAT(tree(),
              ElementsAre("Films /a: x", "Films /x: x", "Rome: 2020/Day? /b: x", "Rome: 2020/Day? /y: x"));
}

TEST_F(ApplyMovesTest, AFileMayGetANumberWhereItsNameIsTaken) {
  for (const char* file : {"a/x", "b/x", "c/x", "docs/y", "Old/x", "Old/docs/z"}) put(file, file);
  std::vector<MoveRequest> moves;
  for (const char* item : {"a/x", "b/x", "docs", "Old/x"})
    moves.push_back({folder / item, item == std::string_view("Old/x") ? "c" : "Old", true});
  const MoveResult result = run_apply_moves(*db, spaces, folder, moves, std::nullopt, {});
  EXPECT_THAT(tree(), ElementsAre("Old/docs/z: Old/docs/z", "Old/x (1): b/x", "Old/x: a/x", "a/", "b/",
                                  "c/x (1): Old/x", "c/x: c/x", "docs/y: docs/y"));
  EXPECT_THAT(texts(result.errors),
              ElementsAre(R"("docs" was not moved: "Old" already has an item named "docs".)"));
}

TEST_F(ApplyMovesTest, TheChosenFolderMayBeALinkToAnotherDisk) {
  for (const char* file : {"a", "docs/x"}) put(file, file);
  const std::vector<std::string> before = tree();
  fs::create_directory_symlink(folder, sandbox_ / "Documents");

  // A link on the way to the chosen folder is fine, unlike one inside it, such as "door" in
  // WhatStaysAndWhy.
  const MoveResult result = move_in(sandbox_ / "Documents", {{"a", "Old"}, {"docs", "Old"}});
  EXPECT_THAT(texts(result.errors), IsEmpty());
  EXPECT_THAT(tree(), ElementsAre("Old/a: a", "Old/docs/x: docs/x"));
  undo(result.session_id.value());
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyMovesTest, OneWaitsForTheOtherToMakeRoom) {
  for (const char* file : {"a/x", "b/x", "way"}) put(file, file);
  // The list starts with a/x, but its new name is free only after b/x has gone to c.
  EXPECT_EQ(move({{"a/x", "b"}, {"b/x", "c"}}).moved_items, 2);
  EXPECT_THAT(tree(), ElementsAre("a/", "b/x: a/x", "c/x: b/x", "way: way"));

  put("deep/er/z", "z");  // Goes first, but into a folder whose name a file still has.
  EXPECT_EQ(move({{"way", "d"}, {"deep/er/z", "way"}}).moved_items, 2);
  EXPECT_THAT(tree(), testing::IsSupersetOf({"d/way: way", "way/z: z"}));

  const std::vector<std::string> before = tree();
  // Neither file can go first, as each holds the name the other needs. From the first round b/x
  // contains "a/x" and c/x contains "b/x", so after the swap the contents stand the other way
  // round.
  const MoveResult swap = move({{"b/x", "c"}, {"c/x", "b"}});
  EXPECT_EQ(swap.moved_items, 2);
  EXPECT_THAT(tree(), testing::IsSupersetOf({"b/x: b/x", "c/x: a/x"}));
  undo(swap.session_id.value());
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyMovesTest, WhatStaysAndWhy) {
  for (const char* file : {"a", "docs/x", "taken/a", "Lib.photoslibrary/x", "_Duplicates/x", "space/in/x",
                           "ruled/x", "../out/x"}) {
    put(file, file);
  }
  fs::create_symlink("a", folder / "link");
  // Leads to a folder beside the chosen one: door/x looks as if it were inside, but isn't.
  fs::create_directory_symlink("../out", folder / "door");
  spaces.list = [&] { return std::vector<WatchedFolder>{{folder / "space/in", "Inbox"}}; };
  add_rule("Bills", folder / "ruled");
  // This rule has "space" itself as its scope, yet the reason expected below for "space" is the
  // Space inside it.
  add_rule("All", folder / "space");
  const std::vector<std::string> before = tree();

  const std::string here = folder;
  const struct {
    const char* item;
    const char* target;
    std::string error;
  } cases[] = {
      {"gone", "x", R"("gone" was not moved: it is no longer there.)"},
      {"link", "x", R"("link" was not moved: it is a link, not the item itself.)"},
      {".", "x", "\"" + here + "/.\" was not moved: it is not inside " + here + "."},
      {"door/x", "y", "\"" + here + "/door/x\" was not moved: it is not inside " + here + "."},
      {"Lib.photoslibrary/x", "y", "a single item (such as a Photos library)."},
      {"_Duplicates", "y", "it belongs to what Quorva has set aside."},
      {"space", "y", R"(watches a folder inside it ("Inbox") as a Space. Move it from Folders instead.)"},
      {"space/in", "y", "Quorva watches this folder as a Space. Move it from Folders instead."},
      {"ruled", "y", R"(the automation "Bills" watches this folder. Change the automation first.)"},
      {"a", " ", "no folder to move it to was given."},
      {"a", "/x", R"("/x" is not a folder inside the one being organized.)"},
      {"a", "C:x", R"("C:x" is not a folder inside the one being organized.)"},
      {"a", "x\\ ..", R"("x\ .." is not a folder inside the one being organized.)"},
      {"a", "x/...", R"("..." is not a usable folder name.)"},
      {"a", ".x", R"(".x" starts with a dot, which would hide what goes in it.)"},
      {"a", "x/_duplicates", R"(the folder "x/_duplicates" is only for what Quorva itself sets aside.)"},
      {"a", "Lib.photoslibrary", "is inside a package or library that an app keeps as a single item."},
      {"docs", "docs/deep", R"(the folder "docs/deep" is inside the folder being moved.)"},
      {"a", "taken", R"("a" was not moved: "taken" already has an item named "a".)"},
      {"a", "taken/a/b", R"(a file named "a" is in the way of the folder "taken/a/b".)"},
      {"a", "door/b", R"(a link named "door" is in the way of the folder "door/b".)"},
  };
  // The cases share one tree, which works only because none of them moves anything; the comparison
  // after the loop proves it for all of them.
  for (const auto& [item, target, error] : cases) {
    SCOPED_TRACE(std::string(item) + " -> " + target);
    const MoveResult result = move({{item, target}});
    EXPECT_THAT(texts(result.errors), ElementsAre(HasSubstr(error)));
    EXPECT_EQ(result.skipped_items, 1);
  }
  EXPECT_EQ(move({{"taken/a", "taken"}}).skipped_items, 1);  // It is there.
  EXPECT_EQ(tree(), before);
  // Runs that moved nothing leave no session, so the history offers no undo without effect.
  EXPECT_THAT(list_sort_history(db, {}), IsEmpty());

  const MoveResult twice = move({{"a", "x"}, {"a", "y"}});
  EXPECT_THAT(texts(twice.errors),
              ElementsAre("\"a\" is listed more than once; only its first target folder was used."));
  EXPECT_EQ(read("x/a"), "a");
}

TEST_F(ApplyMovesTest, AStopAtAnyMomentPutsEverythingBack) {
  const Moves moves{{"a", "x"}, {"docs", "y"}, {"docs/b", "z"}};
  // Each round stops the run one step later than the last. The loop ends with the first round in
  // which the stop comes too late to cancel anything.
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"a", "docs/b", "docs/c"}) put(file, file);
    const std::vector<std::string> before = tree();
    // A new Run for each round, so that an earlier stop doesn't carry over.
    const quorva::Run run;
    DiskTrouble trouble(step, [&] { run.stop("user"); });
    const MoveResult result = move(moves, run);
    if (!result.cancelled) {
      EXPECT_EQ(result.moved_items, 3);
      break;
    }
    // A cancelled run has to look as if it had never begun, also for docs/b, which has a target
    // apart from its folder's.
    EXPECT_EQ(tree(), before);
    EXPECT_EQ(result.moved_items, 0);
    EXPECT_THAT(texts(result.errors), IsEmpty());
  }
}

TEST_F(ApplyMovesTest, AStopTellsWhatItCouldNotPutBack) {
  bool is_taken = false;
  for (int step = 1; !is_taken; ++step) {
    fs::remove_all(folder);
    for (const char* file : {"a", "b", "c"}) put(file, file);
    const quorva::Run run;
    DiskTrouble trouble(step, [&] {
      // Before x/a exists there is nothing to put back, so the round runs on without a stop and
      // the next one tries a later step.
      if (!fs::exists(folder / "x/a")) return;
      put("a", "new");
      run.stop("user");
      is_taken = true;
    });
    const MoveResult result = move({{"a", "x"}, {"b", "x"}, {"c", "x"}}, run);
    if (!is_taken) continue;
    // The new file holds the old place of "a", and putting x/a back would overwrite it. So x/a
    // stays and counts as moved, while the others are in their old places.
    EXPECT_THAT(tree(), ElementsAre("a: new", "b: b", "c: c", "x/a: a"));
    EXPECT_EQ(result.moved_items, 1);
    EXPECT_THAT(texts(result.errors),
                ElementsAre("Stopped. 1 item stayed in its new folder; Undo in History puts it back."));
  }
}

TEST_F(ApplyMovesTest, WhoMayMoveNothingHearsWhere) {
  for (int step = 1;; ++step) {
    fs::remove_all(folder);
    for (const char* file : {"a", "b"}) put(file, file);
    // One disk operation per round fails for lack of permission, a later one each time, until a
    // round ends without it.
    DiskTrouble trouble({}, step, EACCES);
    try {
      const MoveResult result = move({{"a", "x"}, {"b", "x"}});
      if (!trouble.came()) break;
      // The count must match the disk even after a failure halfway: 0, 1 or 2 files in x.
      EXPECT_EQ(fs::exists(folder / "x/a") + fs::exists(folder / "x/b"), result.moved_items);
    } catch (const RecordError& error) {
      // When the session can't be recorded, no file may have moved, since no undo would know of
      // it.
      EXPECT_THAT(tree(), ElementsAre("a: a", "b: b"));
    }
  }
}

}  // namespace
}  // namespace quorva
