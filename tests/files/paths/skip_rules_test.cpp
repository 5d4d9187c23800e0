/*
 * Pins the rules that decide which folders and files a search leaves alone. Some tests look at a
 * single name, some at the parts of a path, and check_scan_root and classify_walk_folder at real
 * folders in a sandbox. The first of these two judges the folder a search starts from and throws a
 * refusal; the second judges a folder met on the way and returns what to do with it.
 */
#include "files/paths/skip_rules.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

struct NameTest {
  const char* title;
  bool (*is_it)(std::string_view);
  std::vector<std::string_view> yes;
  std::vector<std::string_view> no;
};

TEST(FolderTestsTest, Names) {
  // Case is ignored, while a leading space or " (1)" makes "_Duplicates" another name. Extensions
  // need something before the dot, so ".app" is no package and ".part" no unfinished download. The
  // last extension counts, so "libz.so.1" is no library.
  const NameTest tests[] = {
      {"duplicates",
       is_duplicates_folder_name,
       {"_Duplicates", "_DUPLICATES"},
       {" _Duplicates", "_Duplicates (1)", "Duplicates", ""}},
      {"package",
       is_package_extension,
       {"Photos.photoslibrary", "Tool.APP", "a.b.key"},
       {"ann@example.app", "app", ".app", "Tool.app ", "x.application"}},
      {"system",
       is_protected_system_folder,
       {"node_modules", "BUILD", "$Recycle.Bin", "System Volume Information"},
       {"builds", "Recovery 2"}},
      {"program", is_program_folder_name, {"SteamApps", "Program Files (x86)", "venv"}, {"Games", "steam"}},
      {"set aside", is_set_aside_folder_name, {"_Old Files", "_large files"}, {"Old files", "_Old Files 2"}},
      {"junk",
       is_system_junk_file,
       {"Thumbs.db", "desktop.INI", "dumpstack.log.TMP", "~$budget.xlsx", "~$"},
       {"", "~", "thumbs.db.txt"}},
      {"unfinished",
       is_hidden_or_junk_name,
       {"film.mp4.part", "a.CrDownload", "x.tmp"},
       {".tmp", ".part", "part", "tmp.txt"}},
      {"library", is_program_library_file, {"engine.DLL", "libz.so"}, {"dll", ".so", "libz.so.1"}},
      {"catalog", is_catalog_database_file, {"Trip.lrcat", "Trip.LRCAT-wal"}, {"lrcat", "a.cat"}},
  };
  for (const NameTest& test : tests) {
    for (const auto name : test.yes) EXPECT_TRUE(test.is_it(name)) << test.title << ": " << name;
    for (const auto name : test.no) EXPECT_FALSE(test.is_it(name)) << test.title << ": " << name;
  }
}

TEST(FolderTestsTest, PathsInReservedFolders) {
  for (const char* inside : {"/a/_Duplicates/b.jpg", "/a/_duplicates", R"(C:\Photos\_DUPLICATES\a.jpg)",
                             "_Duplicates", "/a/quorva uploaded/2027-01-01/b.pdf"}) {
    EXPECT_TRUE(path_is_in_reserved_folder(inside)) << inside;
  }
  // A part must match as a whole, so "My_Duplicates" does not count. In a path that begins with
  // "/" a backslash is an ordinary character, which makes "a\_Duplicates\b" a single name.
  for (const char* outside : {"", "/", "/a/_Duplicates (1)/b", "/a/My_Duplicates/b", R"(/a\_Duplicates\b)",
                              R"(\\server\_Duplicates\a.jpg)"}) {
    EXPECT_FALSE(path_is_in_reserved_folder(outside)) << outside;
  }
}

TEST(FolderTestsTest, LibrariesOfAppsReachDown) {
  // The package need not be the last part: a folder two levels below it belongs to it too.
  EXPECT_TRUE(is_app_library_folder("/home/ann/Photos.photoslibrary/originals/1"));
  EXPECT_TRUE(is_app_library_folder("/media/disk/backups.backupdb"));
  EXPECT_FALSE(is_app_library_folder("/home/ann/Photos"));
}

TEST(FolderTestsTest, FoldersThatCannotBeSearched) {
  Sandbox sandbox;
  sandbox.write("file", "x");
  fs::create_directories(sandbox / "_Duplicates/Photos");
  fs::create_directories(sandbox / "Mail.mbox/Inbox");
  for (const char* name : {"Photos", "Quorva Uploaded"}) fs::create_directories(sandbox / name);
  fs::create_directory_symlink(sandbox / "Photos", sandbox / "link");
  fs::create_directory_symlink(sandbox / "_Duplicates", sandbox / "aside");
  fs::create_directory_symlink("/usr", sandbox / "programs");
  // HOME makes the sandbox itself the home folder, which is refused, while an ordinary folder
  // inside it, such as Photos, stays allowed.
  setenv("HOME", sandbox.path().c_str(), 1);

  // Links are resolved before judging: "aside/Photos" leads into _Duplicates and "programs/share"
  // into /usr, while "link" leads to an ordinary folder. A file counts as not found, like a
  // missing folder.
  const std::pair<fs::path, const char*> cases[] = {
      {sandbox / "Photos", ""},
      {sandbox / "Quorva Uploaded", ""},
      {sandbox / "missing", "not_found"},
      {sandbox / "file", "not_found"},
      {sandbox / "link", ""},
      {sandbox / "link/", ""},
      {sandbox.path(), "protected:your home folder"},
      {sandbox / "programs/share", "protected:a protected system folder"},
      {sandbox / "_Duplicates", "inside_duplicates"},
      {sandbox / "aside/Photos", "inside_duplicates"},
      {sandbox / "Mail.mbox/Inbox", "protected:a package or library folder"},
  };
  constexpr ScanRefusals kRefusals{
      {"x.not_found", "not_found"}, {"x.protected", "protected:{reason}"}, {"x.inside", "inside_duplicates"}};
  // An empty string stands for no refusal, which works because each text in kRefusals is
  // non-empty. Exceptions of other types escape and fail the test.
  const auto refusal_of = [&](const fs::path& folder) -> std::string {
    try {
      check_scan_root(folder, kRefusals);
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  };
  for (const auto& [folder, refusal] : cases) EXPECT_EQ(refusal_of(folder), refusal) << folder;
}

TEST(FolderTestsTest, FoldersThatASearchMeets) {
  Sandbox sandbox;
  // A .git file is enough to make Project a package. The loop's create_directories leaves the
  // folder and this file as they are.
  sandbox.write("Project/.git", "gitdir: elsewhere");
  const std::pair<const char*, WalkFolder> cases[] = {
      {"Photos", WalkFolder::kEnter},        {".hidden", WalkFolder::kSkip},
      {"Node_Modules", WalkFolder::kSkip},   {"film.part", WalkFolder::kSkip},
      {"_duplicates", WalkFolder::kSkip},    {"Song.band", WalkFolder::kSkipPackage},
      {"Project", WalkFolder::kSkipPackage}, {"Photo Booth Library", WalkFolder::kSkipPackage},
  };
  for (const auto& [name, expected] : cases) {
    fs::create_directories(sandbox / name);
    EXPECT_EQ(classify_walk_folder(sandbox / name), expected) << name;
  }
  EXPECT_EQ(classify_walk_folder("/usr"), WalkFolder::kSkipPackage);
}

}  // namespace
}  // namespace quorva
