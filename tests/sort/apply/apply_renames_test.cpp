/*
 * Renames real files and folders in a sandbox folder and checks names, contents, messages and
 * undo. Requests go to run_apply_renames, which settles all new names of a run together, so chains
 * and swaps work whatever their order in the list. Files mostly contain their first path, so
 * "b.txt: a.txt" shows that a.txt is now called b.txt. The last test makes the disk fail at one
 * step after another and expects either the new name or the old one.
 */
#include "sort/apply/apply_renames.h"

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

class ApplyRenamesTest : public UndoTestBase {
 protected:
  // The third field of a request stays at its default, with which folders are refused as "not a
  // file".
  RenameResult rename(const Moves& names, const quorva::Run& run = {}) {
    std::vector<RenameRequest> requests;
    for (const auto& [file, name] : names) requests.push_back({folder / file, name});
    return run_apply_renames(*db, spaces, folder, requests, {}, run);
  }

  WatchedFolders spaces;
};

TEST_F(ApplyRenamesTest, FoldersGetNewNamesUnlessTheyAreWatched) {
  for (const char* file : {"Band/a", "Band/deep/b", "Trip 2.0/c", "watched/in/d", "e.txt"}) put(file, file);
  const std::vector<std::string> before = tree();
  spaces.list = [&] { return std::vector<WatchedFolder>{{folder / "watched/in", "Inbox"}}; };
  std::vector<RenameRequest> requests;
  // The colon becomes a dash, and ".0" of "Trip 2.0" is no ending to be kept, unlike ".txt" of the
  // file. Band/deep is named by its old path although Band is renamed in the same run. Both new
  // "Trip" folders are allowed, as they have different parents.
  for (const auto& [item, name] : Moves{{"Band", "Cellar: light"},
                                        {"Trip 2.0", "Trip"},
                                        {"watched", "x"},
                                        {"e.txt", "f"},
                                        {"Band/deep", "Trip"}})
    requests.push_back({folder / item, name, true});
  const RenameResult result = run_apply_renames(*db, spaces, folder, requests, {}, {});
  EXPECT_THAT(tree(), ElementsAre("Cellar- light/Trip/b: Band/deep/b", "Cellar- light/a: Band/a",
                                  "Trip/c: Trip 2.0/c", "f.txt: e.txt", "watched/in/d: watched/in/d"));
  EXPECT_THAT(texts(result.errors), ElementsAre(HasSubstr("Quorva watches a folder inside it")));
  undo(*result.session_id);
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyRenamesTest, FilesGetNewNamesAndTheirOldOnesBack) {
  for (const char* file : {"a.txt", "b.txt", "in/scan.pdf"}) put(file, file);
  const std::vector<std::string> before = tree();
  // The name b.txt is free for a.txt only because b.txt becomes c.txt in the same run. Endings
  // left out are added, and blanks around the name are cut.
  const RenameResult result = rename({{"a.txt", "b"}, {"b.txt", "c"}, {"in/scan.pdf", " Invoice 2021 "}});
  EXPECT_THAT(tree(), ElementsAre("b.txt: a.txt", "c.txt: b.txt", "in/Invoice 2021.pdf: in/scan.pdf"));
  EXPECT_EQ(result.renamed_files, 3);
  EXPECT_THAT(texts(result.errors), IsEmpty());
  EXPECT_EQ(list_sort_history(db, {}).at(0).session.prompt, "Rename files");

  undo(*result.session_id);
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyRenamesTest, SomeSwapTheirNames) {
  for (const char* file : {"a.txt", "b.txt", "c.txt", "d.txt"}) put(file, file);
  const std::vector<std::string> before = tree();
  // Here a, b and c pass their names round in a ring, and d.txt wants one of them too. Though
  // d.txt is listed first, it has to lose: if it took b.txt, a.txt would stay, then c.txt and
  // b.txt couldn't move either, and b.txt would never become free.
  const RenameResult result = rename({{"d.txt", "b"}, {"a.txt", "b"}, {"b.txt", "c"}, {"c.txt", "a"}});
  EXPECT_THAT(tree(), ElementsAre("a.txt: c.txt", "b.txt: a.txt", "c.txt: b.txt", "d.txt: d.txt"));
  EXPECT_THAT(texts(result.errors), ElementsAre(HasSubstr(R"("b.txt" already exists)")));
  undo(*result.session_id);
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplyRenamesTest, PhotosTakeTheirEditsAlongWhenTheySwapTheirNames) {
  for (const char* file : {"1.jpg", "1.xmp", "2.jpg", "2.xmp"}) put(file, file);
  const std::vector<std::string> before = tree();
  // An .xmp file follows its photo without being listed. Listing it as well must change neither
  // the result nor the count of 4. The undo at the end gives the second round the same start.
  for (const bool lists_edits : {false, true}) {
    std::vector<std::pair<std::string, std::string>> names = {{"1.jpg", "2"}, {"2.jpg", "1"}};
    if (lists_edits) names.insert(names.end(), {{"1.xmp", "2"}, {"2.xmp", "1"}});
    const RenameResult result = rename(names);
    EXPECT_THAT(tree(), ElementsAre("1.jpg: 2.jpg", "1.xmp: 2.xmp", "2.jpg: 1.jpg", "2.xmp: 1.xmp"));
    EXPECT_EQ(result.renamed_files, 4);
    EXPECT_THAT(texts(result.errors), IsEmpty());
    undo(*result.session_id);
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(ApplyRenamesTest, ANewNameIsPlainAndKeepsTheKindOfTheFile) {
  const struct {
    const char* wish;
    std::string gives;  // Or why not.
  } cases[] = {
      {"Invoice 2021.PDF", "Invoice 2021.PDF"},
      {"Budget.xlsx", "Budget.xlsx"},
      {"Minutes 12.30", "Minutes 12.30.pdf"},
      {"CON", "_CON.pdf"},
      {"Notes: March", "Notes- March.pdf"},
      {"  ", "the new name is empty."},
      {"a/b", R"("a/b" is not a plain file name.)"},
      {"a\\b", R"("a\b" is not a plain file name.)"},
      {"a:b", R"("a:b" is not a plain file name.)"},
      {"..", R"(".." is not a plain file name.)"},
      {"...", R"("..." is not a usable file name.)"},
      {".hidden", R"(".hidden.pdf" starts with a dot, which would hide the file.)"},
      {"taken", R"("taken.pdf" already exists in that folder.)"},
      {"twin", R"("twin.pdf" already exists in that folder.)"},
  };
  for (const auto& [wish, gives] : cases) {
    SCOPED_TRACE(wish);
    fs::remove_all(folder);
    put("scan.pdf", "scan");
    put("taken.pdf", "taken");
    // Two names of one and the same file. A check by file identity alone would take twin.pdf for
    // scan.pdf itself and not see that the name is taken.
    fs::create_hard_link(folder / "scan.pdf", folder / "twin.pdf");
    const RenameResult result = rename({{"scan.pdf", wish}});
    // On success "gives" is the new name, otherwise the end of the message; the content must be
    // found in either case.
    EXPECT_EQ(read(result.renamed_files ? gives : "scan.pdf"), "scan");
    if (!result.renamed_files) {
      EXPECT_THAT(texts(result.errors), ElementsAre("\"scan.pdf\" was not renamed: " + gives));
    }
  }
}

TEST_F(ApplyRenamesTest, OnlyFilesOfTheFolderAreRenamed) {
  for (const char* file : {"a", ".b", "docs/x", "Lib.app/x", "_Duplicates/x", "../out"}) put(file, file);
  fs::create_symlink("a", folder / "link");
  const std::vector<std::string> before = tree();
  const struct {
    const char* file;
    const char* error;
  } cases[] = {
      {"gone", "it is no longer there."},
      {"link", "it is a link to another file, not the file itself."},
      {"docs", "it is not a file."},
      {"../out", "it is not inside"},
      {"_Duplicates/x", "it belongs to what Quorva has set aside."},
      {"Lib.app/x", "a single item (such as a Photos library)."},
  };
  for (const auto& [file, error] : cases) {
    EXPECT_THAT(texts(rename({{file, "new"}}).errors), ElementsAre(HasSubstr(error))) << file;
  }
  // A file that already has the wished name is neither an error nor an entry in the history.
  EXPECT_THAT(texts(rename({{"a", "a"}}).errors), IsEmpty());
  EXPECT_EQ(tree(), before);
  EXPECT_THAT(list_sort_history(db, {}), IsEmpty());
  // A file that is hidden already may get another hidden name. Of two wishes for one file the
  // first counts.
  EXPECT_EQ(rename({{".b", ".c"}, {".b", "d"}}).renamed_files, 1);
  EXPECT_EQ(read(".c"), ".b");
}

TEST_F(ApplyRenamesTest, OnlyTheLetterCaseChanges) {
  // On such a disk photo.jpg seems to exist already, because it is photo.JPG itself; that must not
  // count as a taken name.
  const DiskKind disk{.ignores_letter_case = true};
  put("photo.JPG", "photo");
  bool came = true;
  for (int step = 1; came; ++step) {
    SCOPED_TRACE(step);
    std::optional<RenameResult> result;
    {
      // The trouble lasts only for this block, so that the undo and the checks below meet a disk
      // that works.
      DiskTrouble trouble(disk, step, EIO);
      try {
        result = rename({{"photo.JPG", "photo.jpg"}});
      } catch (const Error&) {
      }
      came = trouble.came();
    }
    if (result && result->renamed_files == 1) {
      EXPECT_THAT(tree(), ElementsAre("photo.jpg: photo"));
      // The undo changes only the letter case too, so it needs the same kind of disk, but without
      // a failure.
      DiskTrouble none(disk);
      undo(*result->session_id);
    }
    // Holds after an undo as well as after a failed rename: the file never stays under an interim
    // name.
    EXPECT_THAT(tree(), ElementsAre("photo.JPG: photo"));
    EXPECT_TRUE(came || result->renamed_files == 1);
  }
}

}  // namespace
}  // namespace quorva
