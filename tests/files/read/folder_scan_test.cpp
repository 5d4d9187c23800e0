/*
 * Checks which files a folder search yields, which starting folders it refuses and how it reports
 * folders it cannot read. found runs scan_folder and compares the number of files with
 * count_files_fast, so both must apply the same rules. refusal and the test with closed folders
 * use count_files_fast by itself. Walk errors are collected apart from the files, so a closed
 * folder does not end the search.
 */
#include "files/read/folder_scan.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <string>
#include <vector>

#include "base/error.h"
#include "tests/another_user.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class FolderScanTest : public testing::Test {
 protected:
  std::vector<std::string> found(const ScanOptions& options, std::string_view folder = "in") {
    std::vector<std::string> files;
    scan_folder(sandbox_ / folder, options, errors_, [&](const WalkEntry& file) {
      files.push_back(file.path.lexically_relative(sandbox_ / folder).native());
    });
    EXPECT_EQ(count_files_fast(sandbox_ / folder, options).total, files.size());
    return files;
  }

  // Gives the text of the thrown Error, or an empty string when the folder is accepted.
  std::string refusal(const fs::path& folder) {
    try {
      count_files_fast(folder, {});
    } catch (const Error& error) {
      return error.what();
    }
    return "";
  }

  Sandbox sandbox_;
  WalkErrorSummary errors_;
};

TEST_F(FolderScanTest, FindsWhatAPersonMayWantSorted) {
  // The second name holds a quote, a line break and a byte that is not UTF-8, and must come back
  // unchanged.
  for (const char* name : {"b.txt",          "a\"\n\xff.txt",
                           ".hidden",        "report.pdf.crdownload",
                           "film.mp4.part",  "a.tmp",
                           "~$budget.xlsx",  "Thumbs.db",
                           "desktop.INI",    "tmp.txt",
                           "docs/c.txt",     "docs/deep/d.txt",
                           "Node_Modules/e", "BUILD/e",
                           "_duplicates/e",  "Quorva Uploaded/2027-01-01/e",
                           "x.app/e",        "Photo Booth Library/e",
                           "tmpfiles/f",     ".config/.tmp",
                           "x.download/e"}) {
    sandbox_.write(std::string("in/") + name, "");
  }
  sandbox_.write("elsewhere/g", "");
  fs::create_symlink(sandbox_ / "in/b.txt", sandbox_ / "in/link");
  fs::create_directory_symlink(sandbox_ / "elsewhere", sandbox_ / "in/linked folder");
  ASSERT_EQ(mkfifo((sandbox_ / "in/pipe").c_str(), 0600), 0);

  EXPECT_THAT(found({}), ElementsAre("a\"\n\xff.txt", "b.txt", "tmp.txt"));
  EXPECT_THAT(found({.max_depth = 0}), ElementsAre());
  // Depth counts from the chosen folder: docs/c.txt is at 2, while docs/deep/d.txt is at 3 and so
  // left out.
  EXPECT_THAT(found({.max_depth = 2}),
              ElementsAre("a\"\n\xff.txt", "b.txt", "docs/c.txt", "tmp.txt", "tmpfiles/f"));
  // Patterns match parts of folder names: "tmp" drops tmpfiles and "eep" drops docs/deep, while
  // the files tmp.txt and .config/.tmp stay.
  EXPECT_THAT(found({.max_depth = 9, .exclude_patterns = {{"tmp", "eep"}}, .include_hidden = true}),
              ElementsAre(".config/.tmp", ".hidden", "a\"\n\xff.txt", "b.txt", "docs/c.txt", "tmp.txt"));
  // What is skipped by a rule must not be counted as an error.
  EXPECT_EQ(errors_.count, 0);
}

TEST_F(FolderScanTest, ACheckoutStaysWholeUnlessItIsTheChosenFolder) {
  // In a linked worktree ".git" is a file.
  for (const char* name : {"git/.git/HEAD", "git/src/a.c", "git/README", "worktree/.git", "worktree/b.c",
                           "old/hg/.hg/store", "old/hg/c.c", "svn/.svn/wc.db", "svn/d.c", "old/letter.txt"}) {
    sandbox_.write(std::string("in/") + name, "");
  }
  EXPECT_THAT(found({.max_depth = 10}), ElementsAre("old/letter.txt"));
  EXPECT_THAT(found({.max_depth = 10}, "in/git"), ElementsAre("README", "src/a.c"));
}

TEST_F(FolderScanTest, TheChosenFolderMayHaveANameThatIsSkippedBelowIt) {
  // Hidden names and exclude patterns apply to the chosen folder too, hence the zeros for ".x" and
  // "my tmp". The other four names do not stop a search that starts at them.
  const struct {
    const char* folder;
    size_t files;
  } rows[] = {{"build", 1},  {"Recovery", 1},    {".x", 0},
              {"my tmp", 0}, {"_Duplicates", 1}, {"Quorva Uploaded", 1}};
  for (const auto& row : rows) {
    sandbox_.write(std::string(row.folder) + "/a.txt", "");
    EXPECT_EQ(found({.exclude_patterns = {{"tmp"}}}, row.folder).size(), row.files) << row.folder;
  }
}

TEST_F(FolderScanTest, RefusesWhatMustStayAsItIs) {
  fs::create_directories(sandbox_ / "Photo Booth Library/Pictures");
  fs::create_directory_symlink(sandbox_ / "Photo Booth Library/Pictures", sandbox_ / "pictures");
  fs::create_directory_symlink("/usr/share", sandbox_ / "share");
  const std::string file = sandbox_.write("file", "");

  EXPECT_EQ(refusal(sandbox_ / "none"), "Directory does not exist: " + (sandbox_ / "none").native());
  EXPECT_EQ(refusal(file), "Path is not a directory: " + file);
  // The link is resolved to find the library, yet the message must show the path that was given.
  const std::string package = sandbox_ / "pictures";
  EXPECT_EQ(
      refusal(package),
      "Refusing to organize " + package +
          " — it is a package or library that an app keeps as a single item (such as a Photos library), or "
          "inside one. Choose a regular folder like Downloads, Documents, or a project folder.");
  EXPECT_THAT(refusal(sandbox_ / "share"), testing::StartsWith("Refusing to organize "));
}

TEST_F(FolderScanTest, TellsWhichFoldersCannotBeRead) {
  // Seven closed folders are two more than the samples kept, which shows that count goes on after
  // the samples are full.
  for (int i = 0; i < 7; ++i) {
    sandbox_.write("in/" + std::to_string(i) + "/file", "");
    fs::permissions(sandbox_ / "in" / std::to_string(i), fs::perms::none);
  }
  sandbox_.write("in/a.txt", "");
  // The other user has to pass through the sandbox folder to reach "in".
  fs::permissions(sandbox_.path(), fs::perms(0755));

  // Root may list folders whatever their permissions, so the count runs as another user.
  const FileCountResult result =
      as_another_user([&] { return count_files_fast(sandbox_ / "in", {.max_depth = 3}); });
  // Access comes back before the checks, since a failing ASSERT_EQ leaves the test at once.
  for (int i = 0; i < 7; ++i) fs::permissions(sandbox_ / "in" / std::to_string(i), fs::perms(0755));
  EXPECT_EQ(result.total, 1);
  EXPECT_EQ(result.walk_errors.count, 7);
  ASSERT_EQ(result.walk_errors.samples.size(), 5);
  const WalkError& first = result.walk_errors.samples.front();
  EXPECT_EQ(first.path, (sandbox_ / "in/0").native());
  EXPECT_EQ(first.os_error, EACCES);
  EXPECT_TRUE(first.permission_denied);
}

TEST(ScanOptionsTest, TheModeLimitsTheNumberOfFiles) {
  EXPECT_EQ(ScanOptions().cap(), 8'000);
  // A cap of 0 gives the same 8,000 as no cap. Below, 100 is kept, while 60,000 is lowered to
  // 50,000.
  EXPECT_EQ((ScanOptions{.file_cap = 0}).cap(), 8'000);
  EXPECT_EQ((ScanOptions{.mode = ScanMode::kAutomation, .file_cap = 100}).cap(), 100);
  EXPECT_EQ((ScanOptions{.mode = ScanMode::kAiLocal, .file_cap = 60'000}).cap(), 50'000);
}

}  // namespace
}  // namespace quorva
