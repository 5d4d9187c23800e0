#include "os/folder_listings.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <stdio.h>

#include <functional>

#include "tests/sandbox.h"

namespace quorva {
namespace {
namespace fs = std::filesystem;
using testing::UnorderedElementsAreArray;

TEST(FolderListingsTest, ALargeFolderIsKnownAsItIsAfterEachChange) {
  const Sandbox disk;
  for (int n = 0; n < 1000; ++n) disk.write("in/other " + std::to_string(n), "");
  const auto exchange = [&](const char* one, const char* other) {
    EXPECT_EQ(renameat2(AT_FDCWD, (disk / one).c_str(), AT_FDCWD, (disk / other).c_str(), RENAME_EXCHANGE),
              0);
  };
  const auto write_often = [&] {  // More than the system remembers.
    size_t room = 0;
    std::ifstream("/proc/sys/fs/inotify/max_queued_events") >> room;
    for (size_t n = 0; n <= room; n += 2) fs::remove(disk.write("in/brief", ""));
  };
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"nothing", [] {}},
      {"comes", [&] { disk.write("in/a.jpg", ""); }},
      {"others come",
       [&] { disk.write("in/a", ""), disk.write("in/a.en.srt", ""), disk.write("in/a 1.jpg", ""); }},
      {"is renamed", [&] { fs::rename(disk / "in/a.jpg", disk / "in/b.jpg"); }},
      {"replaces another", [&] { fs::rename(disk / "in/a 1.jpg", disk / "in/b.jpg"); }},
      {"change places with a folder",
       [&] { fs::create_directory(disk / "in/b.x"), exchange("in/b.jpg", "in/b.x"); }},
      {"change places", [&] { exchange("in/a", "in/b.x"); }},
      {"gets a second name", [&] { fs::create_hard_link(disk / "in/a", disk / "in/b.link"); }},
      {"a link", [&] { fs::create_symlink("a", disk / "in/a.link"); }},
      {"leaves", [&] { fs::rename(disk / "in/a", disk / "a"); }},
      {"is deleted", [&] { fs::remove(disk / "in/a.en.srt"); }},
      {"comes and leaves, and comes", [&] { fs::remove(disk.write("in/a", "")), disk.write("in/a", ""); }},
      {"too much at once", [&] { write_often(), disk.write("in/a.late", ""); }},
      {"after that", [&] { disk.write("in/a.later", ""); }},
      {"another folder", [&] { exchange("in", "there"), disk.write("in/a.new", ""); }},
      {"and back", [&] { exchange("in", "there"), fs::remove(disk / "in/a"); }},
      {"the folder is gone", [&] { fs::rename(disk / "in", disk / "elsewhere"); }},
  };
  disk.write("there/a.else", "");
  FolderListings listings;
  for (const auto& [what, change] : changes) {
    change();
    for (const std::string name : {"a", "b"}) {
      const auto is_called_so = [&](std::string_view file) { return file.substr(0, file.find('.')) == name; };
      EXPECT_THAT(listings.files_called(disk / "in", name),
                  UnorderedElementsAreArray(files_in(disk / "in", is_called_so)))
          << what << ", " << name;
    }
  }
}

}  // namespace
}  // namespace quorva
