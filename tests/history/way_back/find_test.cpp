/*
 * Sorts real files, changes them as a person or a later run would, puts them back and compares the
 * tree on disk with the expected one. Moves through sort or a LedgerRun leave entries in the
 * database, while put, the calls to fs and move_by_hand change just the disk, so the way back has
 * to be found from both. Births matter as well: where a thing has to be older or younger than an
 * entry, the test waits before it goes on. Most tests undo a single session, and others put back
 * several at once.
 */
#include "history/way_back/find.h"

#include <gmock/gmock.h>

#include <functional>

#include "history/undo/restore_everything.h"
#include "tests/documents/facts/photo.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class FindingTest : public UndoTestBase {
 protected:
  // The ledger of the undo is opened here and closed by undo_decided. No action is given, so
  // nothing is answered on behalf of a person.
  void put_back_all(const std::string& session) {
    LedgerRun ledger = LedgerRun::undo(*db, session);
    undo_decided({session}, ledger);
  }
};

// Each time "a" was sorted to "x/a" before.
TEST_F(FindingTest, KnowsWhatThePersonHasDoneMeanwhile) {
  // The change happens between the sort and its undo. The tree is what is on disk afterwards:
  // files with their contents, and folders that are empty with a slash at the end.
  const struct {
    const char* what;
    std::function<void()> happens;
    std::vector<std::string> tree;
  } cases[] = {
      {"nothing", [] {}, {"a: a"}},
      {"an edit", [&] { put("x/a", "edited"); }, {"a: edited"}},
      {"another file has its place", [&] { put("a", "new"); }, {"a: new", "x/a: a"}},
      {"a folder has its place", [&] { put("a/b", "new"); }, {"a/b: new", "x/a: a"}},
      {"a new file lies beside it", [&] { put("x/.hidden", "new"); }, {"a: a", "x/.hidden: new"}},
      {"an editor has saved a new file in its place",
       [&] {
         fs::create_directory(folder / "now");  // The new file is younger than the row of the sort.
         let_grow_older(folder / "now");
         fs::remove(folder / "now");
         put("x/new", "new");
         // The rename replaces "x/a", so another file now has the path that the sort noted. It
         // still has to go home as "a", with the new contents.
         fs::rename(folder / "x/new", folder / "x/a");
       },
       {"a: new"}},
      {"a later run has moved it on",
       [&] {
         // Only the first session is undone, yet the file is fetched from where the later one has
         // put it. "y/z", which the later run had made, is empty then and goes, too.
         sort({{"x/a", "y/z/a"}});
       },
       {"a: a"}},
      {"its folder has moved",
       [&] {
         // The entry says "x/a", but the file lies in "y/x/a" now. It goes home from there, and
         // the folder stays where the later run has moved it.
         sort({{"x", "y/x"}});
       },
       {"a: a", "y/x/"}},
      {"a person has renamed a moved folder",
       [&] {
         sort({{"x", "y"}});
         // No run knows of "z": the entries lead as far as "y", and from there the folder has to
         // be recognized on disk.
         move_by_hand("y", "z");
       },
       {"a: a", "z/"}},
  };
  for (const auto& [what, happens, expected] : cases) {
    SCOPED_TRACE(what);
    // Clears the disk but not the database. Entries of earlier cases remain, which does no harm to
    // the undo, as each sort has its own session.
    fs::remove_all(folder);
    put("a", "a");
    const std::string session = sort({{"a", "x/a"}});
    happens();
    put_back_all(session);
    EXPECT_EQ(tree(), expected);
  }
}

TEST_F(FindingTest, AFolderThatAMergeHadRemovedComesBackWithItsRights) {
  put("x/a", "a");
  fs::create_directory(folder / "x/empty");
  fs::permissions(folder / "x/empty", fs::perms(0700));
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "x/a", .to = folder / "y/a"});
  // The inner folder comes first, since "x" isn't empty before "x/empty" is gone.
  merge.remove_left_folders({folder / "x/empty", folder / "x"});
  merge.close();
  sort({{"y/a", "x/empty/a"}});  // Which makes it anew.
  put_back_all("merge");
  EXPECT_THAT(tree(), ElementsAre("x/a: a", "x/empty/"));
  // The folder on disk was made by the later sort, without the rights of the old one. They have to
  // come from what the merge has noted.
  EXPECT_EQ(fs::status(folder / "x/empty").permissions(), fs::perms(0700));
}

// The person's new "x" is moved to "z" by a run and then removed, and move_by_hand makes yet
// another "z". So the "z" that holds the file isn't the one that the run knows.
TEST_F(FindingTest, AFileIsFoundInAFolderThatThePersonHasMadeAnew) {
  put("x/a", "a");
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "x/a", .to = folder / "y/a"});
  merge.remove_left_folders({folder / "x"});
  merge.close();
  fs::create_directory(folder / "x");
  sort({{"x", "z"}});
  fs::remove(folder / "z");
  fs::create_directory(folder / "other");  // Or it would get the number of the last one.
  move_by_hand("y/a", "z/b");
  put_back_all("merge");
  // The file goes back into "x", but keeps the name "b" that the person has given it. The person's
  // "z" stays, though it is empty.
  EXPECT_THAT(tree(), ElementsAre("other/", "x/b: a", "z/"));
}

// A run had removed the one of that name.
TEST_F(FindingTest, APrivateFolderStaysPrivateWhateverItIsCalled) {
  // The private folder takes the name of "new", which the merge had removed, and a run then moves
  // it to "z/new". In the end "a" and "b" lie in one folder "new", and that has to have the rights
  // of the private one, or "b" would be open to others.
  for (const char* file : {"new/a", "private/b", "z/c"}) put(file, file);
  fs::permissions(folder / "private", fs::perms(0700));
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "new/a", .to = folder / "y/a"});
  merge.remove_left_folders({folder / "new"});
  merge.close();
  move_by_hand("private", "new");
  sort({{"new", "z/new"}}, "folder_move");
  UndoContext context = undo_search_roots({}, {});
  // Puts back both the merge and the move of the folder, where put_back_all would take just one
  // session.
  restore_everything_sweep(*db, {}, context);
  EXPECT_THAT(tree(), ElementsAre("new/a: new/a", "new/b: private/b", "z/c: z/c"));
  EXPECT_EQ(fs::status(folder / "new").permissions(), fs::perms(0700));
}

// Also where a run had made another one, which stays for what the person has put into it.
TEST_F(FindingTest, AFolderOfARunThatStandsInForAPrivateOneIsPrivate) {
  for (const char* file : {"a/s", "b/1", "y"}) put(file, file);
  fs::permissions(folder / "a", fs::perms(0700));
  sort({{"a", "b/a"}}, "folder_move");
  // The private "a" lies in "b" by now, so this run makes a second "a", without its rights.
  sort({{"y", "a/y"}});
  put("a/mine", "mine");
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "b/a/s", .to = folder / "all/s"});
  // From here on the private folder is no longer on disk. What it allowed can only be known from
  // the ledger.
  merge.remove_left_folders({folder / "b/a"});
  merge.close();
  UndoContext context = undo_search_roots({}, {});
  restore_everything_sweep(*db, {}, context);
  EXPECT_THAT(tree(), ElementsAre("a/mine: mine", "a/s: a/s", "b/1: b/1", "y: y"));
  EXPECT_EQ(fs::status(folder / "a").permissions(), fs::perms(0700));
}

// Two cameras have counted alike, and only one wrote raw files.
TEST_F(FindingTest, TheImagesOfOneShotComeHomeUnderOneName) {
  for (const char* file : {"1.jpg", "1.nef"}) put(file, "first");
  const std::string session = sort({{"1.jpg", "x/1.jpg"}, {"1.nef", "x/1.nef"}});
  put("1.jpg", "second");
  // Continues the session of the first sort, so that both photos that were called "1.jpg" come
  // home in a single undo.
  LedgerRun later(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
  later.move({.from = folder / "1.jpg", .to = folder / "x/1 (1).jpg"});
  later.close();
  put_back_all(session);
  // The second photo left last and gets the plain name. "1.nef" would be free, but the raw file
  // takes the "(restored)" of its photo, or it would seem to belong to the second one.
  EXPECT_THAT(tree(), ElementsAre("1 (restored).jpg: first", "1 (restored).nef: first", "1.jpg: second"));
}

TEST_F(FindingTest, PhotosOfTwoCamerasHaveOneNameAgainIfTheyHadItBefore) {
  for (const char* file : {"1.jpg", "1.nef"}) {
    Exif exif = holiday_exif();
    // Years apart, so that the two can't pass for images of one shot. The string makes this
    // compare the letters and not the pointers.
    exif.photo[Exif::kTaken] = file == std::string("1.jpg") ? "2024:06:11 10:00:00" : "2021:02:03 10:00:00";
    put(file, file == std::string("1.jpg") ? exif.jpeg() : exif.tiff());
    let_grow_older(folder / file);
  }
  const std::vector<std::string> before = tree();
  // The first round takes both away to different folders, the second just renames one while the
  // other stays. The second starts from the files that the first has put back.
  for (const Moves& moves :
       {Moves{{"1.jpg", "x/1.jpg"}, {"1.nef", "y/1.nef"}}, Moves{{"1.nef", "2021.nef"}}}) {
    put_back_all(sort(moves));
    EXPECT_EQ(tree(), before);
  }
}

// Its entry still names "x/empty" as a folder that it has made.
TEST_F(FindingTest, ThePersonsOwnFolderStaysThoughARunHadMadeAnotherOneInItsPlace) {
  for (const char* file : {"a", "b", "x/c"}) put(file, file);
  fs::create_directory(folder / "x/empty");
  // The person's folder has to be older than the entries of the runs, as one would expect of a
  // folder that was there before.
  let_grow_older(folder / "x/empty");
  const std::vector<std::string> before = tree();
  const std::string session = sort({{"x", "y/x"}});
  // The first round makes a new "x/empty", as the person's own lies in "y/x" by then, and the undo
  // brings that one home. In the second round the same session still names the path, but the
  // folder there is now the person's and has to stay, though it is empty.
  for (const auto& [from, to] : Moves{{"a", "x/empty/a"}, {"b", "z/b"}}) {
    LedgerRun run(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
    run.move({.from = folder / from, .to = folder / to});
    run.close();
    put_back_all(session);
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(FindingTest, ThePersonsEmptyFolderComesHomeThoughARunHadMadeOneOfItsName) {
  for (const char* file : {"a", "b", "x/c"}) put(file, file);
  fs::create_directory(folder / "empty");
  let_grow_older(folder / "empty");
  const std::vector<std::string> before = tree();
  // The file goes into the person's own folder, which the second session then moves away.
  const std::string session = sort({{"a", "empty/a"}}), moved = sort({{"empty", "x/empty"}});
  put_back_all(session);
  LedgerRun run(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
  // The person's folder is still in "x", so this makes another one called "empty", which has to
  // make room when the first comes home.
  run.move({.from = folder / "b", .to = folder / "empty/b"});
  run.close();
  // An undo ledger is opened for one session. Here two are put back together, so that both folders
  // of that name meet in one decision.
  LedgerRun ledger = LedgerRun::restore(*db, folder, 2);
  undo_decided({session, moved}, ledger);
  EXPECT_EQ(tree(), before);
}

}  // namespace
}  // namespace quorva
