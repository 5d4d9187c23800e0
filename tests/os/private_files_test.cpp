#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/error.h"
#include "os/file_store.h"
#include "os/private_dir.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

int rights(const fs::path& item) {
  struct stat facts {};
  return lstat(item.c_str(), &facts) == 0 ? static_cast<int>(facts.st_mode & 0777) : -1;
}

size_t count_items(const fs::path& folder) {
  return static_cast<size_t>(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
}

TEST(FileStore, ReplacesAFileWholeAndKeepsItPrivate) {
  Sandbox home;
  const fs::path file = home / ".quorva/account/auth.json";
  EXPECT_EQ(read_file(file), std::nullopt);

  write_file(file, "first, and longer than the next");
  write_file(file, "second");

  EXPECT_EQ(read_file(file), "second");
  EXPECT_EQ(rights(file), 0600);
  EXPECT_EQ(rights(home / ".quorva"), 0700);
  EXPECT_EQ(rights(home / ".quorva/account"), 0700);
  EXPECT_EQ(count_items(file.parent_path()), 1u);
}

TEST(FileStore, LeavesNothingBehindWhenItFails) {
  Sandbox home;
  fs::create_directories(home / "data/queue.json/in the way");
  EXPECT_THROW(write_file(home / "data/queue.json", "new"), Error);
  EXPECT_EQ(count_items(home / "data"), 1u);
  EXPECT_THROW(read_file(home / "data/queue.json"), Error);
}

TEST(FileStore, KeepsEveryUnreadableFile) {
  Sandbox home;
  const fs::path file = home.write("spaces.json", "{broken");
  const fs::path first = keep_aside(file);
  home.write("spaces.json", "[also broken");
  const fs::path second = keep_aside(file);

  EXPECT_FALSE(fs::exists(file));
  EXPECT_EQ(read_file(first), "{broken");
  EXPECT_EQ(read_file(second), "[also broken");
  EXPECT_THROW(keep_aside(file), Error);
  EXPECT_EQ(count_items(home.path()), 2u);
}

TEST(PrivateDir, ClosesWhatWasOpenToOthersAndCountsIt) {
  Sandbox home;
  const fs::path outside = home.write("outside.txt", "not ours");
  const fs::path token = home.write(".quorva/deep/token", "secret");
  const fs::path closed = home.write(".quorva/closed", "secret");
  const fs::path copy = home.write(".quorva/copies/photo", "of the person");
  fs::create_symlink(outside, home / ".quorva/link");
  for (const fs::path& open : {outside, token, copy}) chmod(open.c_str(), 0644);
  for (const char* folder : {".quorva", ".quorva/deep", ".quorva/copies"}) {
    chmod((home / folder).c_str(), 0755);
  }
  chmod(closed.c_str(), 0600);

  EXPECT_EQ(harden_private_dir(home / ".quorva", home / ".quorva/copies"), 4);

  EXPECT_EQ(rights(home / ".quorva"), 0700);
  EXPECT_EQ(rights(home / ".quorva/copies"), 0700);
  EXPECT_EQ(rights(copy), 0644);
  EXPECT_EQ(rights(token), 0600);
  EXPECT_EQ(rights(outside), 0644);
  EXPECT_EQ(harden_private_dir(home / ".quorva", home / ".quorva/copies"), 0);
  EXPECT_EQ(harden_private_dir(home / "missing"), 0);
}

}  // namespace
}  // namespace quorva
