/*
 * Searches a folder for files that may be set aside by age, size or kind, and checks the picked
 * ones again before anything is done with them. The fixture writes files of a given size and time,
 * and found() and refusal() reduce a scan to its paths or its error. The tests fix the exact
 * limits of the criteria, what is passed over as a program, package or hidden file, and which
 * folders are refused.
 */
#include "sort/tidy/set_aside.h"

#include <gmock/gmock.h>

#include "sort/tidy/program_folders.h"
#include "tests/history/folder_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

class SetAside : public FolderTestBase {
 protected:
  // Makes the sandbox the home folder, which a later test expects to be refused.
  SetAside() { setenv("HOME", sandbox_.path().c_str(), 1); }

  // Hides the put() of the base class: here the second argument is a size, and the time is in
  // seconds, while the criteria count milliseconds.
  void put(std::string_view file, size_t size, int64_t modified_s = 1000) {
    FolderTestBase::put(file, std::string(size, 'x'));
    const auto time =
        std::chrono::file_clock::from_sys(std::chrono::sys_seconds(std::chrono::seconds(modified_s)));
    fs::last_write_time(folder / file, time);
  }
  std::vector<std::string> found(const SetAsideCriteria& criteria) {
    std::vector<std::string> paths;
    for (const SetAsideMatch& match : scan_set_aside(folder, criteria, {}).matches)
      paths.push_back(match.rel_path);
    return paths;
  }
  std::string refusal(const fs::path& folder, const SetAsideCriteria& criteria = {}) {
    try {
      scan_set_aside(folder, criteria, {});
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  }
};

TEST_F(SetAside, FindsWhatIsOldLargeOrOfAKind) {
  put("a.pdf", 1000, 300);
  put("b.JPG", 1001, 200);
  put("c", 5000, 100);
  put("in/d.pdf", 2000, 50);
  // The largest comes first, and in/d.pdf is missing since subfolders have to be asked for.
  EXPECT_THAT(found({}), ElementsAre("c", "b.JPG", "a.pdf"));
  // The limit itself does not count: a.pdf has exactly 1000 bytes and is left out, b.JPG has 1001.
  EXPECT_THAT(found({.larger_than_bytes = 1000, .include_subfolders = true}),
              ElementsAre("c", "in/d.pdf", "b.JPG"));
  // 200'000 ms are the 200 s of b.JPG, which is therefore not before the limit. Only c, at 100 s,
  // is.
  EXPECT_THAT(found({.modified_before_ms = 200'000}), ElementsAre("c"));
  // Spaces, leading dots and case make no difference to an extension.
  EXPECT_THAT(found({.extensions = {{" .pdf", "..jpg"}}}), ElementsAre("b.JPG", "a.pdf"));
  // A list without entries matches nothing, unlike no list at all, which matches any kind.
  EXPECT_THAT(found({.extensions = {{}}}), IsEmpty());
  // All criteria have to hold at once: a.pdf is too young at 300 s, and c has no extension.
  EXPECT_THAT(found({.modified_before_ms = 250'000, .larger_than_bytes = 1000, .extensions = {{"jpg"}}}),
              ElementsAre("b.JPG"));
}

TEST_F(SetAside, LeavesProgramsAndWhatWasSetAsideAlone) {
  for (const char* file :
       {"a", "x/y/z/b", "x/c", ".hidden", "Icon\r", "~$a.doc", "film.part",    //
        "_Old Files/1", "old stuff/1", "Old Stuff 2/1", "x/_old files/1",      // Only right in the folder.
        "Games/save", "Games/Tool/engine.so", "Steam Library/1", "setup.dll",  //
        "x.app/1", "repository/.git/HEAD", "Photos.lrcat", "node_modules/1"}) {
    put(file, 10);
  }
  // The target's name is trimmed and compared without regard to case, so "old stuff/1" counts as
  // set aside already, but "Old Stuff 2/1" does not.
  const SetAsideScanResult result = scan_set_aside(
      folder, {.extensions = {}, .include_subfolders = true, .into_folder = " Old Stuff "}, {});
  std::vector<std::string> paths, folders;
  for (const SetAsideMatch& match : result.matches) paths.push_back(match.rel_path);
  for (const SetAsideFolder& row : result.folders)
    folders.push_back(row.rel_dir + ": " + std::to_string(row.files));
  // All have 10 bytes, so the path decides the order.
  EXPECT_THAT(paths, ElementsAre("Old Stuff 2/1", "a", "x/_old files/1", "x/c", "x/y/z/b"));
  // A row counts what lies below it too: x has 3, from c, _old files/1 and y/z/b.
  EXPECT_THAT(folders, ElementsAre(": 5", "Old Stuff 2: 1", "x: 3", "x/_old files: 1", "x/y: 1", "x/y/z: 1"));
  EXPECT_EQ(result.files_scanned, 5);
  EXPECT_EQ(result.files_in_subfolders, 4);
  EXPECT_EQ(result.total_bytes, 50);
  EXPECT_EQ(result.skipped_programs, 3);
  EXPECT_EQ(result.root_libraries, 1);
  EXPECT_EQ(result.skipped_packages, 3);

  const ProgramFolderScanResult programs = scan_program_folders(folder, 3, {});
  EXPECT_THAT(programs.folders, ElementsAre("Games", "Steam Library"));
  EXPECT_EQ(programs.root_libraries, 1);
  // With depth 0 the library in Games/Tool is out of reach. Steam Library holds just a plain file
  // and is known by its name.
  EXPECT_THAT(scan_program_folders(folder, 0, {}).folders, ElementsAre("Steam Library"));
}

TEST_F(SetAside, RefusesFoldersThatItMayNotSearch) {
  put("Program Files/x/1", 1);
  put("_Duplicates/1", 1);
  EXPECT_EQ(refusal(folder / "gone"), "set_aside_error:not_found");
  EXPECT_EQ(refusal(folder / "_Duplicates"), "set_aside_error:inside_duplicates");
  // The chosen folder looks harmless in itself, so the folders above it have to be considered.
  EXPECT_EQ(refusal(folder / "Program Files/x"), "set_aside_error:program_folder");
  EXPECT_EQ(refusal(sandbox_.path()), "set_aside_error:protected:your home folder");
  for (const char* name : {"", " ", "..", ".x", "a/b", "a\\b"}) {
    EXPECT_EQ(refusal(folder, {.into_folder = name}), "set_aside_error:bad_folder_name") << name;
  }
}

TEST_F(SetAside, ChecksAgainWhatThePersonPicked) {
  put("a.pdf", 10);
  put("b.pdf", 1);
  put(".c.pdf", 10);
  put("in/d.pdf", 10);
  FolderTestBase::put("../outside.pdf", std::string(10, 'x'));
  fs::create_symlink("a.pdf", folder / "link.pdf");
  std::vector<std::string> paths;
  for (const char* file : {"in/d.pdf", "a.pdf", "b.pdf", ".c.pdf", "in", "", "link.pdf", "gone.pdf",
                           "../outside.pdf", "a.pdf"}) {
    paths.push_back(folder / file);
  }
  // The order and the repeated a.pdf are kept as given, and in/d.pdf passes although subfolders
  // were not asked for. b.pdf has 1 byte against the limit of 5. The others are hidden, a folder,
  // a link, missing or outside.
  EXPECT_THAT(recheck_set_aside(folder, {.larger_than_bytes = 5, .extensions = {{"pdf"}}}, paths),
              ElementsAre(folder / "in/d.pdf", folder / "a.pdf", folder / "a.pdf"));
}

}  // namespace
}  // namespace quorva
