/*
 * Checks how a file gets its new place: which name is free, whether two paths mean one file, when
 * a move may replace something, and how contents are compared. The tests work on real files in a
 * sandbox, because much depends on links, folders and the system's own rename. A name is claimed
 * first and the move comes after; the move refuses a taken place by itself, and only the replacing
 * call may overwrite. Error codes are tested as booleans, so EXPECT_FALSE stands for success.
 */
#include "files/move/move.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "base/error.h"
#include "files/move/placed_paths.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "files/read/fingerprint.h"
#include "os/file_descriptor.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

class MoveTest : public testing::Test {
 protected:
  // Gives only the last part of the name, or an empty one when no name could be claimed.
  fs::path claimed(std::string_view wanted) {
    return claim_destination_name(sandbox_ / "source", sandbox_ / wanted).value_or("").filename();
  }

  Sandbox sandbox_;
};

TEST_F(MoveTest, ATakenNameGetsANumber) {
  sandbox_.write("source", "");
  // The names already taken. "a (1).txt" is among them, so "a.txt" must go on to 2.
  for (const char* name : {"a.txt", "a (1).txt", "notes", ".hidden", "a.tar.gz"}) sandbox_.write(name, "");
  EXPECT_EQ(claimed("free.txt"), "free.txt");
  EXPECT_EQ(claimed("a.txt"), "a (2).txt");
  EXPECT_EQ(claimed("notes"), "notes (1)");
  // A leading dot doesn't begin an extension, so the number goes to the end; with "a.tar.gz" it
  // goes before both extensions.
  EXPECT_EQ(claimed(".hidden"), ".hidden (1)");
  EXPECT_EQ(claimed("a.tar.gz"), "a (1).tar.gz");

  const std::string longest = std::string(251, 'x') + ".txt";
  sandbox_.write(longest, "");
  // 251 + 4 = 255 bytes is the longest name that common file systems take. The number needs 4
  // more, so the stem shrinks to 247: 247 + 4 + 4 = 255.
  EXPECT_EQ(claimed(longest), std::string(247, 'x') + " (1).txt");

  // The name is free on the disk but promised to another file, so it must count as taken.
  const auto promised = [&](const fs::path& path) { return path == sandbox_ / "free.txt"; };
  EXPECT_EQ(claim_destination_name(sandbox_ / "source", sandbox_ / "free.txt", promised),
            sandbox_ / "free (1).txt");
}

// Scanners give thousands of files one name.
TEST_F(MoveTest, ANumberIsFreeAboveTenThousandNames) {
  sandbox_.write("source", "");
  sandbox_.write("scan.pdf", "");
  int looks = 0;
  // Pretends that the numbers up to 12,345 are taken, without making the files, and counts how
  // often it is asked.
  const auto up_to_12345 = [&](const fs::path& path) {
    ++looks;
    int number = 0;
    return sscanf(path.filename().c_str(), "scan (%d).pdf", &number) == 1 && number <= 12'345;
  };
  EXPECT_EQ(claim_destination_name(sandbox_ / "source", sandbox_ / "scan.pdf", up_to_12345),
            sandbox_ / "scan (12346).pdf");
  // Trying one number after the other would take more than 12,000 looks.
  EXPECT_LT(looks, 50);

  int last = 12'345;
  // Goes in as the last number used and comes out as the one now given, so the next file with this
  // name can start from there.
  claim_destination_name(sandbox_ / "source", sandbox_ / "scan.pdf", up_to_12345, &last);
  EXPECT_EQ(last, 12'346);
}

TEST_F(MoveTest, OneFileUnderTwoPaths) {
  const fs::path file = sandbox_.write("folder/a", "text");
  fs::create_directory_symlink(sandbox_ / "folder", sandbox_ / "linked");
  fs::create_hard_link(file, sandbox_ / "folder/b");
  EXPECT_TRUE(same_file_path(file, sandbox_ / "folder//a"));
  // The folder on the way is a link, and both paths lead to the same entry.
  EXPECT_TRUE(same_file_path(file, sandbox_ / "linked/a"));
  EXPECT_FALSE(same_file_path(file, sandbox_ / "folder/b")) << "two hard links are two files";
  EXPECT_FALSE(same_file_path(file, sandbox_ / "folder/A"));
  // The wanted place is the file itself, so there is no name to claim, not even one with a number.
  EXPECT_FALSE(claim_destination_name(file, sandbox_ / "linked/a"));
}

TEST_F(MoveTest, WhereAPathLies) {
  fs::create_directories(sandbox_ / "_Duplicates/photos/_duplicates");
  const fs::path photos = sandbox_ / "_Duplicates/photos";
  fs::create_directory_symlink(photos, sandbox_ / "link");
  EXPECT_EQ(relative_path_under(photos / "a/b", sandbox_ / "_Duplicates/"), "photos/a/b");
  // An empty path means the folder itself, while nullopt means that the path lies outside.
  EXPECT_EQ(relative_path_under(photos, photos), "");
  EXPECT_EQ(relative_path_under(sandbox_ / "link/a", photos), "a");
  // "photos2" begins with the same letters but is another folder, so comparing the text alone
  // would be wrong.
  EXPECT_EQ(relative_path_under(photos.native() + "2/a", photos), std::nullopt);
  EXPECT_EQ(relative_path_under(photos / "../a", photos), std::nullopt);

  EXPECT_FALSE(lies_in_reserved_folder(photos / "a", photos)) << "the sorted folder itself doesn't count";
  // The case of the letters doesn't matter for a reserved name.
  EXPECT_TRUE(lies_in_reserved_folder(photos / "_duplicates/a", photos));
  // Seen from another sorted folder, the "_Duplicates" above the file does count.
  EXPECT_TRUE(lies_in_reserved_folder(photos / "a", sandbox_ / "elsewhere"));
  EXPECT_FALSE(lies_in_reserved_folder(sandbox_ / "_Duplicates", sandbox_.path())) << "a file of that name";
}

TEST_F(MoveTest, NothingIsReplaced) {
  const fs::path file = sandbox_.write("a", "mine");
  const fs::path other = sandbox_.write("b", "yours");
  const fs::path folder = sandbox_ / "folder";
  const fs::path empty = sandbox_ / "empty";
  fs::create_directory(folder);
  fs::create_directory(empty);
  fs::create_hard_link(file, sandbox_ / "same");
  EXPECT_EQ(move_file_with_retry(file, other), std::errc::file_exists);
  // Both names are one file, for which the system's rename would report success and do nothing.
  EXPECT_EQ(move_file_with_retry(file, sandbox_ / "same"), std::errc::file_exists);
  // A plain rename would replace an empty folder without an error.
  EXPECT_EQ(move_file_with_retry(folder, empty), std::errc::file_exists);
  EXPECT_EQ(sandbox_.read("a"), "mine");
  EXPECT_EQ(sandbox_.read("b"), "yours");
  // A refused move must not leave the other file marked as placed by the app.
  EXPECT_FALSE(was_placed_by_app(other));

  EXPECT_FALSE(move_file_with_retry(file, sandbox_ / "folder/a"));
  EXPECT_EQ(sandbox_.read("folder/a"), "mine");
  EXPECT_FALSE(fs::exists(file));
  EXPECT_TRUE(was_placed_by_app(sandbox_ / "folder/a"));
}

TEST_F(MoveTest, ReplacesOnlyWhenAsked) {
  const fs::path file = sandbox_.write("a", "new");
  const fs::path other = sandbox_.write("b", "old");
  EXPECT_FALSE(replace_file_with_retry(file, other));
  EXPECT_EQ(sandbox_.read("b"), "new");
  EXPECT_FALSE(fs::exists(file));

  // Two names of one file: the replacing call must still remove the old name.
  fs::create_hard_link(other, sandbox_ / "twin");
  EXPECT_FALSE(replace_file_with_retry(sandbox_ / "twin", other));
  EXPECT_EQ(sandbox_.read("b"), "new");
  EXPECT_FALSE(fs::exists(sandbox_ / "twin")) << "The system's rename leaves both.";

  fs::create_directory(sandbox_ / "folder");
  EXPECT_EQ(replace_file_with_retry(other, sandbox_ / "folder"), std::errc::is_a_directory);
  EXPECT_EQ(sandbox_.read("b"), "new");
}

TEST_F(MoveTest, ALinkIsReplacedByItsFileAndNeverLostToItself) {
  const fs::path link = sandbox_ / "folder/link";
  fs::create_directory(link.parent_path());
  // A second way to the same folder, so "other way/link" is the very link that is to be moved.
  fs::create_directory_symlink("folder", sandbox_ / "other way");
  const fs::path file = sandbox_.write("a", "a");
  fs::create_symlink(file, link);
  for (const fs::path& same : {link, sandbox_ / "other way/link"}) {
    // Reports success but changes nothing: deleting the destination first would delete the link
    // itself.
    EXPECT_FALSE(replace_file_with_retry(link, same));
    EXPECT_TRUE(fs::is_symlink(link));
  }
  // The link points to the file being moved. The link itself must give way; following it would
  // make source and destination the same.
  EXPECT_FALSE(replace_file_with_retry(file, link));
  EXPECT_FALSE(fs::is_symlink(link));
  EXPECT_EQ(sandbox_.read("folder/link"), "a");
}

TEST_F(MoveTest, AFingerprintCoversTheBeginning) {
  const std::string start(64 * 1024, 'a');
  const auto one = file_content_fingerprint(sandbox_.write("one", start + "b"));
  // Same size and same first 65,536 bytes, so the differing last byte goes unnoticed. "three" is
  // one byte longer, and the size does count.
  EXPECT_EQ(one, file_content_fingerprint(sandbox_.write("two", start + "c")));
  EXPECT_NE(one, file_content_fingerprint(sandbox_.write("three", start + "bb")));
  // Equal fingerprints are only a hint; this full comparison tells the two apart.
  EXPECT_FALSE(have_equal_content(sandbox_ / "one", sandbox_ / "two"));
  EXPECT_EQ(file_content_fingerprint(sandbox_.write("empty", ""))->hash, "ef46db3751d8e999");

  ASSERT_EQ(mkfifo((sandbox_ / "pipe").c_str(), 0600), 0);
  // Opening a pipe that nobody writes to normally blocks, so a fingerprint that simply opened it
  // would hang here.
  EXPECT_FALSE(file_content_fingerprint(sandbox_ / "pipe"));
  EXPECT_FALSE(file_content_fingerprint(sandbox_.path()));
}

}  // namespace
}  // namespace quorva
