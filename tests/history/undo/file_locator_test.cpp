/*
 * Fills a FileLocator from folders in a sandbox and asks it for files by exact name, or by name
 * and size minus those that a callback calls known. What earlier look_into calls found stays in
 * the locator, so the order of calls within a test matters. A separate table checks the folder
 * that volume_top_folder picks for sample paths.
 */
#include "history/undo/file_locator.h"

#include <gmock/gmock.h>

#include "history/undo/moved_file_trace.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(FileLocatorTest, LeavesOutWhatSystemsAndToolsKeepForThemselves) {
  Sandbox home;
  for (const char* folder : {"a", "library", ".git", "node_modules", "Library", "Trip.photoslibrary",
                             "Movies/TV", "TV", "Music/iTunes"}) {
    home.write(std::string(folder) + "/x", "x");
  }
  home.write("a/X", "x");
  // Following the link would list a/x a second time, as link/x.
  fs::create_symlink("a", home / "link");
  FileLocator locator;
  locator.look_into(home.path(), {});
  EXPECT_THAT(locator.files_named("x"), ElementsAre(home / "TV/x", home / "a/x", home / "library/x"));
  EXPECT_THAT(locator.files_named("X"), ElementsAre(home / "a/X"));
  EXPECT_THAT(locator.files_named("y"), IsEmpty());

  locator.look_into(home / "a/", {});  // Known already.
  EXPECT_EQ(locator.files_named("x").size(), 3u);
  locator.look_into(home / ".git", {});  // Whoever sorts it wants it searched.
  // The fourth is .git/x: the exclusion holds for folders met on the way down, not for the one
  // handed in.
  EXPECT_EQ(locator.files_named("x").size(), 4u);
}

TEST(FileLocatorTest, AsksOnlyOnceWhichFilesOfANameAreKnown) {
  Sandbox home;
  for (const char* folder : {"a", "b", "c"}) home.write(std::string(folder) + "/scan", folder);
  home.write("d/scan", "longer");
  FileLocator locator;
  int asked = 0;
  const auto is_known = [&](const fs::path& path) { return ++asked, path == home / "b/scan"; };
  locator.look_into(home / "a", {});
  EXPECT_THAT(locator.files_like("scan", 1, is_known), ElementsAre(home / "a/scan"));
  locator.look_into(home.path(), {});
  for (int round = 0; round < 2; ++round)
    EXPECT_THAT(locator.files_like("scan", 1, is_known), ElementsAre(home / "a/scan", home / "c/scan"));
  // Asking afresh in each round would take at least 1 + 3 + 3 = 7 calls.
  EXPECT_EQ(asked, 4);
}

TEST(FileLocatorTest, AVolumeIsSearchedFromTheFolderBelowItsRoot) {
  // The last component is the file and never part of the answer, so /mnt/disk/a falls back to
  // /mnt/disk itself.
  const std::pair<const char*, std::optional<fs::path>> cases[] = {
      {"/srv/photos/2020/a", "/srv"},
      {"/mnt/disk/photos/2020/a", "/mnt/disk/photos"},
      {"/mnt/disk/a", "/mnt/disk"},
      {"/mnt/a", std::nullopt},
      {"/media/ann/stick/photos/2020/a", "/media/ann/stick/photos"},
      {"/run/media/ann/stick/a", "/run/media/ann/stick"},
      {"/home/ben/x/a", "/home/ben"},
      {"relative/a", std::nullopt},
  };
  for (const auto& [path, folder] : cases) EXPECT_EQ(volume_top_folder(path), folder) << path;
}

}  // namespace
}  // namespace quorva
