/*
 * Sorts small files through the ledger, changes the disk or the history in between, and then sends
 * one file back to an earlier place. The tests compare the resulting files, the status of the
 * earlier runs and the wording of refusals with what is expected. Most go through the fixture's
 * helpers, while preflight_file_revert is called directly to check that the forecast agrees with
 * what the revert then does. Each test builds its own history, and the order of its sorts, moves
 * and removals decides which places count as known.
 */
#include "history/undo/file_revert.h"

#include <gmock/gmock.h>

#include "db/ledger/session_history.h"
#include "json/sentence.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class FileRevertTest : public UndoTestBase {
 protected:
  // Both paths are relative to the sandbox folder. An empty resolution means that nobody has
  // chosen what to do about a taken place.
  FileRevertResult revert(const fs::path& from, const fs::path& to, std::optional<UndoAction> resolution = {},
                          bool require_unchanged = false) {
    return execute_file_revert(*db, folder / from, folder / to, resolution, require_unchanged);
  }
  // Turns either outcome into text, so that a file moved against expectation shows its new place
  // in the failure message instead of passing unnoticed.
  std::string refusal(const fs::path& from, const fs::path& to, bool require_unchanged = false) {
    try {
      return "moved to " + *revert(from, to, {}, require_unchanged).restored_to;
    } catch (const Error& error) {
      return error.what();
    }
  }
};

TEST_F(FileRevertTest, AFileGoesBackAndHistoryShowsIt) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  const std::string second = sort({{"x/a", "y/a"}});
  const std::string third = sort({{"y/a", "z/a"}});
  EXPECT_EQ(revert("z/a", "x/a").restored_to, folder / "x/a");
  // The newest session comes first, so entry 0 is the revert itself. It is listed like a sort,
  // with the file's former place as its folder_path.
  const SortSession shown = list_sort_history(db, {}).at(0).session;
  EXPECT_EQ(shown.session_type, "revert");
  EXPECT_EQ(shown.status, "completed");
  EXPECT_EQ(shown.file_count, 1);
  EXPECT_EQ(shown.folder_path, folder / "z/a");
  EXPECT_THAT(rows(shown.id), ElementsAre("z/a -> x/a"));

  const auto standing = [&] {
    std::string standing;
    for (const std::string& run : {first, second, third}) standing += *get_session_status(db, run) + " ";
    return standing;
  };
  // Going from z/a to x/a cancels the moves x to y and y to z, so the second and third runs count
  // as undone while the first still stands.
  EXPECT_EQ(standing(), "completed undone undone ");
  revert("x/a", "y/a");  // What had led there stands again.
  EXPECT_EQ(standing(), "completed completed undone ");
  // The first run had only moved a to x/a, yet undoing it now fetches the file from y/a, and the
  // second run, which had just been reinstated, becomes undone as well.
  EXPECT_EQ(undo(first).files_restored, 1);
  EXPECT_EQ(standing(), "undone undone undone ");
  EXPECT_EQ(read("a"), "a");
}

TEST_F(FileRevertTest, AFileComesBackToThePlaceThatThePersonHadChosen) {
  for (const std::string chosen : {"x/a", "mine/a"}) {  // Where a run had put it, or they themselves.
    put("a", "a");
    sort({{"a", "x/a"}});
    move_by_hand("x/a", "mine/a");
    sort({{"mine/a", "y/a"}});
    revert("y/a", chosen);
    // A further sort starts from the chosen place, so its undo must end there and not at a or at
    // another stop on the way.
    undo(sort({{chosen, "z/a"}}));
    EXPECT_EQ(read(chosen), "a");
    // Clears the place, so that the next pass starts again with a single file at a.
    fs::remove(folder / chosen);
  }
}

TEST_F(FileRevertTest, APrivateFolderComesBackAsOne) {
  put("secret/team/a", "a");
  fs::permissions(folder / "secret", fs::perms(0700));
  fs::permissions(folder / "secret/team", fs::perms(0750));
  sort({{"secret/team/a", "x/a"}});
  // The folders are gone from disk by now, so their modes, 0700 and 0750, can only come from what
  // was recorded.
  fs::remove_all(folder / "secret");
  revert("x/a", "secret/team/a");
  EXPECT_EQ(fs::status(folder / "secret").permissions(), fs::perms(0700));
  EXPECT_EQ(fs::status(folder / "secret/team").permissions(), fs::perms(0750));

  // Also one that a run had made and another one has removed.
  put("b", "b");
  sort({{"b", "new/b"}});
  // The mode changes after the run has made the folder, so the one to bring back is the mode it
  // had when the next run removed it.
  fs::permissions(folder / "new", fs::perms(0700));
  LedgerRun last(*db, {.id = "last", .folder = folder, .prompt = {}});
  last.move({.from = folder / "new/b", .to = folder / "y/b"});
  last.remove_left_folders({folder / "new"});
  last.close();
  revert("y/b", "new/b");
  EXPECT_EQ(fs::status(folder / "new").permissions(), fs::perms(0700));
}

TEST_F(FileRevertTest, APrivateFolderComesBackAsOneThoughARunHadMadeAnotherThereMeanwhile) {
  for (const char* file : {"secret/a", "secret/b", "c"}) put(file, file);
  fs::permissions(folder / "secret", fs::perms(0700));
  const auto move_and_tidy = [&](const std::string& id, const Moves& moves) {
    LedgerRun run(*db, {.id = id, .folder = folder, .prompt = {}});
    for (const auto& [from, to] : moves) run.move({.from = folder / from, .to = folder / to});
    run.remove_left_folders({folder / "secret"});
    run.close();
  };
  move_and_tidy("first", {{"secret/a", "x/a"}, {"secret/b", "x/b"}});
  // This sort makes a second folder called secret, which the last run removes again. The most
  // recent removal of that path is therefore not the one whose mode counts for x/a, which left the
  // 0700 folder.
  sort({{"c", "secret/c"}});
  move_and_tidy("last", {{"secret/c", "y/c"}});
  revert("x/a", "secret/a");
  EXPECT_EQ(fs::status(folder / "secret").permissions(), fs::perms(0700));
}

TEST_F(FileRevertTest, AFolderThatOnlyRunsHadMadeStaysGone) {
  put("a", "a");
  const std::vector<std::string> before = tree();
  sort({{"a", "x/a"}});
  LedgerRun out(*db, {.id = "out", .folder = folder, .prompt = {}});
  out.move({.from = folder / "x/a", .to = folder / "y/a"});
  out.remove_left_folders({folder / "x"});
  out.close();
  // Two folders must not be left over: y, which held the file until now, and x, which lay on the
  // file's way but had been made by a run.
  revert("y/a", "a");
  EXPECT_EQ(tree(), before);
}

TEST_F(FileRevertTest, ANewFolderGoesThoughThePersonHadTakenAnotherOneFromThere) {
  for (const char* file : {"docs/trip/a", "b", "old/c"}) put(file, file);
  sort({{"docs/trip", "trip"}});
  // The path trip now has two histories: the person's folder, which came from docs/trip and lives
  // on as old/journey, and a new one that the next sort makes for b. Only the latter is emptied by
  // the revert, and it must go.
  move_by_hand("trip", "old/journey");
  sort({{"b", "trip/b"}});
  revert("trip/b", "b");
  EXPECT_FALSE(fs::exists(folder / "trip"));
}

TEST_F(FileRevertTest, OnlyAPlaceWhereTheFileHasLainIsTaken) {
  put("a", "a");
  put("b", "b");
  sort({{"a", "x/a"}, {"b", "y/b"}});
  EXPECT_THAT(refusal("x/a", ".ssh/a"), HasSubstr("stays where it is"));
  // A file did lie at b, but another one. Places are known per file, so that history does not help
  // x/a.
  EXPECT_THAT(refusal("x/a", "b"), HasSubstr("stays where it is"));
  EXPECT_FALSE(preflight_file_revert(*db, folder / "x/a", folder / "b", false).can_proceed);
}

TEST_F(FileRevertTest, AFileFollowsItsFolder) {
  put("docs/a", "a");
  // Keeps docs from being empty once a has left, so there is a folder with content to move.
  put("docs/b", "b");
  sort({{"docs/a", "x/a"}});
  sort({{"docs", "old/docs"}});
  EXPECT_THAT(
      texts(preflight_file_revert(*db, folder / "x/a", folder / "docs/a", false).warnings),
      ElementsAre("Its old folder has been moved, so it goes to " + (folder / "old/docs/a").native() + "."));
  EXPECT_EQ(revert("x/a", "docs/a").restored_to, folder / "old/docs/a");
}

TEST_F(FileRevertTest, AFileThatLiesThereAlreadyStaysAndThePersonIsTold) {
  for (const char* file : {"docs/a", "docs/b"}) put(file, file);
  sort({{"docs", "old/docs"}});
  sort({{"old/docs/a", "x/a"}});
  // Asking for docs/a puts the file into old/docs, because its folder has moved there. From then
  // on, docs/a and the file's current place mean the same spot.
  revert("x/a", "docs/a");
  const FileRevertPreflight check =
      preflight_file_revert(*db, folder / "old/docs/a", folder / "docs/a", false);
  EXPECT_FALSE(check.can_proceed);
  // The file found at the destination is the one to be moved, so there is nothing to overwrite or
  // rename and no conflict to offer a choice about.
  EXPECT_FALSE(check.destination_conflict);
  EXPECT_THAT(texts(check.warnings), testing::Contains("It lies there already."));
  EXPECT_THAT(refusal("old/docs/a", "docs/a"), "It lies there already.");
  // Source and destination still resolve to the same path, but without a file there the check must
  // not claim that it lies there.
  fs::remove(folder / "old/docs/a");
  EXPECT_THAT(texts(preflight_file_revert(*db, folder / "old/docs/a", folder / "docs/a", false).warnings),
              testing::Not(testing::Contains("It lies there already.")));
}

TEST_F(FileRevertTest, AFileGoesHomeToItsSortedFolderWhereverThePersonHasPutIt) {
  setenv("HOME", "/nowhere", 1);
  // The callback names the sandbox as the one watched folder, and the moved folder in lies two
  // levels below it, in old/2024.
  const WatchedFolders spaces{[this] { return std::vector<WatchedFolder>{{folder, "All"}}; }};
  for (const char* file : {"in/a", "old/b"}) put(file, file);
  sort_in(folder / "in", *db, {{"a", "x/a"}});
  move_by_hand("in", "old/2024/in");
  const fs::path now = folder / "old/2024/in";
  EXPECT_EQ(preflight_file_revert(*db, now / "x/a", folder / "in/a", false, spaces).warnings.size(), 1u);
  EXPECT_EQ(execute_file_revert(*db, now / "x/a", folder / "in/a", {}, false, spaces).restored_to, now / "a");
}

TEST_F(FileRevertTest, APlaceWhereTheFileHasLainWithItsFolderIsKnown) {
  put("docs/a", "a");
  sort({{"docs", "old/docs"}});
  // The file's own move starts at old/docs/a. That it once lay at docs/a follows only from the
  // earlier move of the whole folder.
  sort({{"old/docs/a", "x/a"}});
  move_by_hand("old/docs", "old/papers");
  EXPECT_EQ(revert("x/a", "docs/a").restored_to, folder / "old/papers/a");
}

TEST_F(FileRevertTest, ATakenPlaceIsLeftUnlessThePersonSaysOtherwise) {
  // No choice gives the same result as kRename: both files survive, and the returning one gets the
  // suffix before its extension. Only kOverwrite gives up the file that is there.
  const struct {
    std::optional<UndoAction> resolution;
    std::vector<std::string> tree;
  } cases[] = {{{}, {"a (restored).txt: mine", "a.txt: new"}},
               {UndoAction::kRename, {"a (restored).txt: mine", "a.txt: new"}},
               {UndoAction::kSkip, {"a.txt: new", "x/a.txt: mine"}},
               {UndoAction::kOverwrite, {"a.txt: mine"}}};
  for (const auto& [resolution, expected] : cases) {
    // Only the files start afresh; the ledger keeps the entries of the earlier passes for the same
    // paths.
    fs::remove_all(folder);
    put("a.txt", "mine");
    sort({{"a.txt", "x/a.txt"}});
    put("a.txt", "new");
    // Skipping is reported as an unsuccessful result and not thrown as an error, so revert returns
    // in all four cases.
    EXPECT_EQ(revert("x/a.txt", "a.txt", resolution).success, resolution != UndoAction::kSkip);
    std::error_code is_not_empty;
    // The overload with an error code does not throw when x still holds the file, as it does after
    // kSkip.
    fs::remove(folder / "x", is_not_empty);
    EXPECT_EQ(tree(), expected);
  }
}

TEST_F(FileRevertTest, WhatBelongsToAFileGoesBackWithIt) {
  for (const bool is_taken : {false, true}) {
    fs::remove_all(folder);
    put("a.jpg", "photo");
    put("a.xmp", "edits");
    const std::string run = sort({{"a.jpg", "x/b.jpg"}, {"a.xmp", "x/b.xmp"}});
    // Only the place of the edits is taken, while a.jpg stays free. Both files still get the
    // suffix, since a.jpg beside a (restored).xmp would no longer share a name with its edits.
    if (is_taken) put("a.xmp", "others");
    const std::string name = is_taken ? "a (restored)" : "a";
    EXPECT_EQ(preflight_file_revert(*db, folder / "x/b.jpg", folder / "a.jpg", false).destination_conflict,
              is_taken);
    EXPECT_THROW(revert("x/b.xmp", "a.xmp"), Error) << "without its photo";
    EXPECT_EQ(revert("x/b.jpg", "a.jpg").restored_to, folder / (name + ".jpg"));
    EXPECT_EQ(read(name + ".xmp"), "edits");
    EXPECT_EQ(get_session_status(db, run), "undone");
  }
}

// With kOverwrite, the returning photo would end up beside edits made for another picture. Both
// photos are therefore renamed despite the choice: a together with its own edits, b alone because
// it has none.
TEST_F(FileRevertTest, APhotoThatReplacesAnotherNeverGetsItsEdits) {
  for (const char* photo : {"a.jpg", "b.jpg"}) put(photo, "photo");
  put("a.xmp", "edits");
  sort({{"a.jpg", "x/a.jpg"}, {"a.xmp", "x/a.xmp"}, {"b.jpg", "x/b.jpg"}});
  for (const char* photo : {"a.jpg", "b.jpg"}) put(photo, "other photo");
  for (const char* edits : {"a.xmp", "b.xmp"}) put(edits, "other edits");
  for (const char* photo : {"a.jpg", "b.jpg"})
    revert(std::string("x/") + photo, photo, UndoAction::kOverwrite);
  EXPECT_THAT(tree(), ElementsAre("a (restored).jpg: photo", "a (restored).xmp: edits", "a.jpg: other photo",
                                  "a.xmp: other edits", "b (restored).jpg: photo", "b.jpg: other photo",
                                  "b.xmp: other edits"));
}

TEST_F(FileRevertTest, AFileThatCannotMoveStaysAndLeavesNoEntry) {
  put("a", "a");
  put("b", "b");
  sort({{"a", "x/a"}, {"b", "x/b"}});
  put("x/a", "longer");
  // Same size as before, one byte, so only a comparison of the contents can tell the difference.
  // The file x/a is caught by its size already.
  put("x/b", "B");
  put("file/deep/c", "c");
  sort({{"file/deep/c", "x/c"}});
  fs::remove_all(folder / "file");
  // A plain file now has the name of the needed folder, so file/deep cannot be created.
  put("file", "");
  EXPECT_THAT(refusal("x/a", "a", true), HasSubstr("it was 1 bytes then and is 6 bytes now"));
  EXPECT_THAT(refusal("x/b", "b", true), HasSubstr("its contents have changed since"));
  EXPECT_EQ(refusal("x/gone", "a"), "File does not exist at the current path");
  EXPECT_THAT(refusal("x/c", "file/deep/c"), HasSubstr("Failed to create directory"));
  const int64_t entries = count_finished_sessions(db);
  {
    // Held until the end of the block: while a sort is under way, a revert is refused before it
    // touches anything.
    const auto sorting = begin_file_operation(*db, FileOperationKind::kSort);
    EXPECT_THAT(refusal("x/a", "a"), HasSubstr("Nothing was changed."));
  }
  // Makes each new session row fail. The refusal with the file still in place shows that the entry
  // is written before the move, so no move can go unrecorded.
  Connection(db).batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON sort_sessions BEGIN SELECT RAISE(ABORT, 'no room'); END");
  EXPECT_EQ(refusal("x/a", "a"), "Could not record this in History, so nothing was moved: no room");
  Connection(db).batch("DROP TRIGGER refuse");
  // The namespace is needed because testing::Test has a member called Run, which hides the type
  // inside a test body.
  const quorva::Run stopped;
  stopped.stop("stop");
  // The stop is requested before the call, and it arrives as Stopped, not as one of the refusals
  // that carry a message for the person.
  EXPECT_THROW(execute_file_revert(*db, folder / "x/a", folder / "a", {}, false, {}, stopped), Stopped);
  EXPECT_THAT(tree(), ElementsAre("file: ", "x/a: longer", "x/b: B", "x/c: c"));
  EXPECT_EQ(count_finished_sessions(db), entries);
}

// The same refusals as structured data: a code with its facts, where a cause can be nested as a
// phrase of its own.
TEST_F(FileRevertTest, ARefusalArrivesWithItsKindAndFacts) {
  for (const char* file : {"a", "b", "file/deep/c"}) put(file, file);
  sort({{"a", "x/a"}, {"b", "x/b"}, {"file/deep/c", "x/c"}});
  put("x/a", "longer");
  put("x/b", "B");
  fs::remove_all(folder / "file");
  put("file", "");
  const struct {
    const char* from;
    const char* to;
    std::string phrase;
  } cases[] = {
      {"x/a", "a", R"({"code":"revert.other_size","facts":{"before":1,"now":6}})"},
      {"x/b", "b", R"({"code":"revert.other_contents","facts":{}})"},
      {"x/gone", "a", R"({"code":"revert.file_gone","facts":{}})"},
      {"x/c", "file/deep/c",
       R"({"code":"revert.folder_not_made","facts":{"cause":{"code":"system.not_a_folder","facts":{}},"folder":")" +
           (folder / "file/deep").native() + "\"}}"},
  };
  for (const auto& [from, to, phrase] : cases) {
    try {
      // Requires an unchanged file, without which the first two cases would not be refused for
      // their size or contents.
      revert(from, to, {}, true);
      ADD_FAILURE() << from << " was moved";
    } catch (const Error& error) {
      EXPECT_EQ(json::to_json_string(json::phrase_value(error.sentence())), phrase);
    }
  }
}

TEST_F(FileRevertTest, TheCheckBeforehandTellsWhatWouldHappen) {
  put("a", "a");
  put("new/b", "b");
  sort({{"a", "x/a"}, {"new/b", "x/b"}});
  fs::remove(folder / "new");
  const auto check = [&](const char* from, const char* to) {
    return preflight_file_revert(*db, folder / from, folder / to, true);
  };
  const FileRevertPreflight fine = check("x/b", "new/b");
  EXPECT_TRUE(fine.can_proceed);
  // The missing folder is a warning only, since the revert can make it; can_proceed stays true.
  EXPECT_THAT(texts(fine.warnings),
              ElementsAre("Directory " + (folder / "new").native() + " will be created"));

  EXPECT_THAT(texts(check("x/b", "never/b").warnings), ElementsAre(HasSubstr("stays where it is")));

  put("a", "new");
  put("x/a", "longer");
  const FileRevertPreflight changed = check("x/a", "a");
  EXPECT_FALSE(changed.can_proceed);
  // The 3 bytes are those of the new file at a, not of the one to be moved.
  EXPECT_EQ(changed.conflict_detail->existing_file_size, 3u);
  // With 6 bytes now against 1 recorded, the size alone shows the change, and contentChanged stays
  // false.
  EXPECT_EQ(json::to_json_string(changed.change_detail),
            R"({"contentChanged":false,"currentSize":6,"recordedSize":1})");
  // A missing source is the only thing reported, although the destination is also a place where
  // this file has never lain.
  EXPECT_THAT(texts(check("gone", "x/b").warnings), ElementsAre("File does not exist at the current path"));
}

}  // namespace
}  // namespace quorva
