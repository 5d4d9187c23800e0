/*
 * Lays out small trees under "in", lists them with a cap and an order, and checks which files come
 * back and what is told about the rest. The fixture sets the times by hand, so that order by age
 * doesn't depend on how fast the test runs. Besides the listed files, the result carries totals,
 * folders that will keep something, unfinished downloads and errors of the walk.
 */
#include "documents/facts/sortable_files.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <string>
#include <vector>

#include "tests/another_user.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class SortableFilesTest : public testing::Test {
 protected:
  // The file holds its own name as content, so its size is the length of the name as passed. The
  // times are set after writing, which would change them; the first is the access time, 5 seconds
  // after 1970.
  fs::path write(const std::string& name, time_t modified) {
    const fs::path file = sandbox_.write("in/" + name, name);
    const timespec times[] = {{5, 0}, {modified, 0}};
    EXPECT_EQ(utimensat(AT_FDCWD, file.c_str(), times, 0), 0);
    return file;
  }

  FileScanResult list(uint64_t cap, FileOrder order) {
    return get_files_for_sorting(sandbox_ / "in", {.max_depth = 5, .file_cap = cap}, order);
  }

  static std::vector<std::string> names(const FileScanResult& result) {
    std::vector<std::string> names;
    for (const FileMetadata& file : result.files) names.push_back(file.name);
    return names;
  }

  Sandbox sandbox_;
};

TEST_F(SortableFilesTest, StopsListingAtTheCapButCountsOn) {
  write("d.txt", 10);
  write("a.txt", 30);
  write("b/c.txt", 20);
  write("e.txt", 20);

  const FileScanResult first = list(2, FileOrder::kByName);
  EXPECT_THAT(names(first), ElementsAre("a.txt", "c.txt"));
  EXPECT_EQ(first.total_scanned, 4);
  EXPECT_TRUE(first.truncated);

  const FileScanResult newest = list(2, FileOrder::kNewestFirst);
  EXPECT_THAT(names(newest), ElementsAre("a.txt", "c.txt"));  // "e.txt" is no newer than "c.txt".
  EXPECT_TRUE(newest.truncated);

  // A cap equal to the number of files cuts nothing off.
  const FileScanResult all = list(4, FileOrder::kNewestFirst);
  EXPECT_EQ(all.files.size(), 4);
  EXPECT_EQ(all.files.back().name, "d.txt");
  EXPECT_FALSE(all.truncated);
}

// A photo and its .xmp file count as one group, as new as the newer of the two: 40 for a, 30 for
// b.
TEST_F(SortableFilesTest, TakesPhotosWithTheirEditsOrNotAtAll) {
  write("a.jpg", 1);
  write("a.xmp", 40);
  write("b.jpg", 2);
  write("b.xmp", 30);
  write("c.txt", 20);
  EXPECT_THAT(names(list(2, FileOrder::kNewestFirst)), ElementsAre("a.jpg", "a.xmp"));
  // After the pair of a one place is left. The pair of b doesn't fit, so the older c.txt gets it.
  EXPECT_THAT(names(list(3, FileOrder::kNewestFirst)), ElementsAre("a.jpg", "a.xmp", "c.txt"));
  // In order of name, c.txt doesn't take the place that b leaves free.
  EXPECT_THAT(names(list(3, FileOrder::kByName)), ElementsAre("a.jpg", "a.xmp"));
}

TEST_F(SortableFilesTest, NamesTheFoldersThatHoldMoreThanItLists) {
  for (const char* name : {".top", "a/.hidden", "a/1.txt", "a/b/2.txt", "c/3.txt", "d/code/.git/x"})
    write(name, 1);
  // "a" keeps its hidden file and "d" the project with .git, which isn't listed. The hidden file
  // at the top names no folder, because "in" itself isn't reported.
  EXPECT_THAT(list(9, FileOrder::kByName).never_empty, ElementsAre(sandbox_ / "in/a", sandbox_ / "in/d"));
  // Now six files can be listed. By name 1 to 4 fit; 5.txt and f.txt don't, but f.txt lies in no
  // subfolder, which leaves 1. By age the three of time 9 and one of time 1 fit, so one file of
  // "a" and c/3.txt remain, which makes 2.
  write("c/3.txt", 0);
  write("e/4.txt", 9);
  write("e/5.txt", 9);
  write("f.txt", 9);
  for (const FileOrder order : {FileOrder::kByName, FileOrder::kNewestFirst}) {  // Not all files of "e".
    const FileScanResult some = list(4, order);
    const bool is_by_name = order == FileOrder::kByName;
    EXPECT_EQ(some.beyond_cap_in_folders, is_by_name ? 1 : 2);
    EXPECT_THAT(some.never_empty, testing::Contains(sandbox_ / (is_by_name ? "in/e" : "in/c")));
  }
}

TEST_F(SortableFilesTest, CountsTheDownloadsThatArentFinished) {
  for (const char* name : {"film.mp4.part", "song.MP3.crdownload", "a/b.tmp", ".hidden.part", "whole.txt"})
    write(name, 1);
  const FileScanResult found = list(9, FileOrder::kByName);
  EXPECT_THAT(names(found), ElementsAre("whole.txt"));
  // The hidden one isn't counted.
  EXPECT_EQ(found.unfinished, 3);
}

TEST_F(SortableFilesTest, TellsWhatIsKnownWithoutOpeningThem) {
  // The content is no PDF, so the type comes from the extension, whatever its case.
  const fs::path file = write("Report.PDF", 1'700'000'000);
  write("raw\xff", -5);
  // A test can't set the time of birth, so it is asked for; where none is known, 0 is expected.
  const auto created = birth_epoch(file);

  const FileScanResult result = list(9, FileOrder::kByName);
  EXPECT_EQ(json::to_json_string(result.files.front()),
            R"({"name":"Report.PDF","extension":".PDF","size":10,"path":")" + file.native() +
                R"(","createdAt":")" + std::to_string(created.value_or(0)) +
                R"(","modifiedAt":"1700000000","accessedAt":"5","mimeType":"application/pdf"})");
  // A name that isn't UTF-8 is kept byte for byte, and a time before 1970 becomes 0.
  EXPECT_EQ(result.files.back().name, "raw\xff");
  EXPECT_EQ(result.files.back().modified_at, "0");
}

TEST_F(SortableFilesTest, NamesFilesThatTellNothing) {
  write("closed/a.txt", 1);
  write("b.txt", 1);
  fs::permissions(sandbox_ / "in/closed", fs::perms(0444));  // Its list can be read, but nothing in it.
  // The other user has to get through the sandbox's own folder to reach "in".
  fs::permissions(sandbox_.path(), fs::perms(0755));

  for (const FileOrder order : {FileOrder::kByName, FileOrder::kNewestFirst}) {
    // Root could read it all, so the listing runs as someone else.
    const FileScanResult result = as_another_user([&] { return list(2, order); });
    EXPECT_THAT(names(result), ElementsAre("b.txt"));
    // The unreadable file is counted as scanned, but it doesn't make the list truncated.
    EXPECT_EQ(result.total_scanned, 2);
    EXPECT_FALSE(result.truncated);
    // Must stop the test here, since front() needs an element.
    ASSERT_EQ(result.walk_errors.count, 1);
    EXPECT_EQ(json::to_json_string(result.walk_errors.samples.front()),
              R"({"path":")" + (sandbox_ / "in/closed/a.txt").native() +
                  R"(","message":"Permission denied","os_error":null,"permission_denied":false})");
  }
  fs::permissions(sandbox_ / "in/closed", fs::perms(0755));  // Or it would stay for ever.
}

}  // namespace
}  // namespace quorva
