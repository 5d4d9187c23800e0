/*
 * Runs the duplicate search over files made in a test folder and checks the groups, the counts and
 * the refusals. groups() writes each group as one line of text, so that order and keeper are
 * compared along with the members. HOME points to the sandbox, which makes the sandbox the home
 * folder that the search refuses. The last two tests pass a run, through which the search reports
 * its progress and learns that it has to stop.
 */
#include "duplicates/scan.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>

#include "tests/history/folder_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

class DuplicateScan : public FolderTestBase {
 protected:
  DuplicateScan() { setenv("HOME", sandbox_.path().c_str(), 1); }

  DuplicateScanResult scan(uint32_t max_depth = 10, const quorva::Run& run = {}) {
    return scan_duplicate_files(folder, max_depth, run);
  }
  // Each group as "*a.pdf b.pdf"; the star marks the one that stays.
  static std::vector<std::string> groups(const DuplicateScanResult& scan) {
    std::vector<std::string> texts;
    for (const DuplicateGroup& group : scan.groups) {
      std::string& text = texts.emplace_back();
      for (size_t i = 0; i < group.files.size(); ++i) {
        text +=
            (i > 0 ? " " : "") + std::string(i == group.keeper_index ? "*" : "") + group.files[i].rel_path;
      }
    }
    return texts;
  }
};

TEST_F(DuplicateScan, FindsWhatIsEqualToTheLastByte) {
  const std::string long_text(300'000, 'x');
  std::string other_end = long_text;
  // The length stays the same, so size alone does not tell these files apart.
  other_end.back() = 'y';
  std::string other_start = long_text;
  other_start.front() = 'y';
  for (const char* file : {"long", "B/long", "a/b/long"}) put(file, long_text);
  for (const char* file : {"other end", "other end too"}) put(file, other_end);
  put("other start", other_start);
  for (const char* file : {"short", "Short", "s"}) put(file, "short");
  put("alone", "SHORT");
  for (const char* file : {"empty", "empty too"}) put(file, "");

  const DuplicateScanResult found = scan();
  // The group that frees most comes first: 600,000, 300,000 and 10 bytes, 900,010 together. Names
  // are sorted without regard to case, so B comes after a. The empty files form no group.
  EXPECT_THAT(groups(found),
              ElementsAre("*a/b/long B/long long", "*other end other end too", "*s Short short"));
  EXPECT_EQ(found.groups[2].id, 2);
  EXPECT_EQ(found.files_scanned, 12);
  EXPECT_EQ(found.duplicate_files, 5);
  EXPECT_EQ(found.bytes_reclaimable, 900'010);
  EXPECT_FALSE(found.cancelled);
  // Depth 1 sees only the folder itself, where long has no copy left.
  EXPECT_THAT(groups(scan(1)), ElementsAre("*other end other end too", "*s Short short"));
}

TEST_F(DuplicateScan, ManyCopiesAreOneGroup) {
  for (int i = 0; i < 40; ++i) put(std::to_string(i), std::string(70'000, 'x'));
  const DuplicateScanResult found = scan();
  ASSERT_EQ(found.groups.size(), 1);
  EXPECT_EQ(found.duplicate_files, 39);
}

TEST_F(DuplicateScan, LeavesAloneWhatIsNobodysCopy) {
  // The files below that hold this same byte would form a group with it if the search did not skip
  // them.
  put("a", "a");
  // Silently:
  for (const char* file : {".a", "Thumbs.db", "a.part", ".hidden/a", "node_modules/a", "_duplicates/a"})
    put(file, "a");
  fs::create_symlink("a", folder / "link");
  mkfifo((folder / "pipe").c_str(), 0600);
  // As parts of something whole:
  for (const char* file : {"x.app/a", "repository/a", "SteamLibrary/a", "engine.so", "Photos.lrcat"})
    put(file, "a");
  put("repository/.git/HEAD", "");
  // In a cloud:
  std::ofstream(folder / "cloud").close();
  // Gives the file a size of 1 byte without writing any, so it looks like one whose content is not
  // on this disk.
  ASSERT_EQ(truncate((folder / "cloud").c_str(), 1), 0);

  const DuplicateScanResult found = scan();
  EXPECT_THAT(groups(found), IsEmpty());
  EXPECT_EQ(found.files_scanned, 1);
  // These are x.app, repository, SteamLibrary, engine.so and Photos.lrcat; repository counts
  // because of the .git in it.
  EXPECT_EQ(found.skipped_packages, 5);
  EXPECT_EQ(found.skipped_cloud_only, 1);
}

TEST_F(DuplicateScan, EditsThatAreEqualByChanceAreNoCopies) {
  for (const char* photo : {"a/1.jpg", "b/1.jpg", "a/2.jpg", "b/2.jpg", "a/3.jpg", "b/3.png"})
    put(photo, fs::path(photo).stem().native() + (std::string(photo).ends_with("3.png") ? "other" : ""));
  for (const char* edits : {"a/1.xmp", "b/1.xmp", "a/2.jpg.xmp", "b/2.jpg.xmp", "a/3.xmp", "b/3.xmp"})
    put(edits, "bright");
  for (const char* alone : {"Film.srt", "Film (1).srt"}) put(alone, "bright");
  // All eight edits and subtitles are equal. Those of photos 1 and 2 pair up because their photos
  // do; a/3.jpg and b/3.png differ, so their edits stay out. The subtitles have no film beside
  // them and pair up by content alone.
  EXPECT_THAT(groups(scan()),
              testing::UnorderedElementsAre("*a/1.jpg b/1.jpg", "*a/2.jpg b/2.jpg", "*a/1.xmp b/1.xmp",
                                            "*a/2.jpg.xmp b/2.jpg.xmp", "Film (1).srt *Film.srt"));
}

TEST_F(DuplicateScan, AFileWithTwoNamesIsNoCopy) {
  put("a", "a");
  // Both names lead to the same data, so setting one aside would free nothing.
  fs::create_hard_link(folder / "a", folder / "b");
  EXPECT_THAT(groups(scan()), IsEmpty());
  put("c", "a");
  const DuplicateScanResult found = scan();
  EXPECT_THAT(groups(found), ElementsAre("*a c"));
  EXPECT_EQ(found.hard_links_ignored, 1);
}

TEST_F(DuplicateScan, RefusesFoldersThatMustStayAsTheyAre) {
  put("x.app/in/a", "a");
  put("_Duplicates/a", "a");
  // The link's own name does not look like a package, so the search has to see where it leads.
  fs::create_directory_symlink(folder / "x.app", sandbox_ / "link");
  const std::pair<fs::path, const char*> cases[] = {
      {folder / "gone", "duplicates_error:not_found"},
      {folder / "_Duplicates/a", "duplicates_error:not_found"},
      {sandbox_ / "link", "duplicates_error:protected:a package or library folder"},
      {sandbox_.path(), "duplicates_error:protected:your home folder"},
      {folder / "x.app/in", "duplicates_error:protected:a package or library folder"},
      {folder / "_Duplicates", "duplicates_error:inside_duplicates"},
  };
  for (const auto& [place, text] : cases) {
    try {
      scan_duplicate_files(place, 10, {});
      ADD_FAILURE() << place;
    } catch (const Error& error) {
      EXPECT_STREQ(error.what(), text);
    }
  }
}

TEST_F(DuplicateScan, TellsHowFarItIsUntilTheBarIsFull) {
  put("a", std::string(100'000, 'a'));
  put("b", std::string(100'000, 'a'));
  put("c", std::string(100'000, 'c'));
  // No other file has this size, so it is walked but not compared: 4 files, then 3.
  put("d", "alone");
  std::vector<std::string> reports;
  TaskList tasks;
  const quorva::Run run =
      tasks.start("task", [&](std::string_view, std::string payload) { reports.push_back(payload); });
  scan(10, run);
  // Other reports may come in between. bytesTotal is above the 300,000 bytes of a, b and c, so it
  // is not simply the size of the files.
  EXPECT_THAT(
      reports,
      testing::IsSupersetOf(
          {R"({"taskId":"task","phase":"walking","processed":4,"total":0,"bytesProcessed":0,"bytesTotal":0})",
           R"({"taskId":"task","phase":"comparing","processed":3,"total":3,"bytesProcessed":496608,"bytesTotal":496608})"}));
}

TEST_F(DuplicateScan, AStopFindsNothing) {
  for (const char* file : {"a", "b"}) put(file, "a");
  const quorva::Run run;
  // Stopped before the search starts, though a and b would be a group.
  run.stop("user");
  const DuplicateScanResult found = scan(10, run);
  EXPECT_TRUE(found.cancelled);
  EXPECT_THAT(found.groups, IsEmpty());
}

}  // namespace
}  // namespace quorva
