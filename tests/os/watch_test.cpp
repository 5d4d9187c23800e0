#include "os/watch.h"

#include <gmock/gmock.h>

#include <condition_variable>
#include <fstream>
#include <mutex>
#include <set>

#include "tests/sandbox.h"

namespace quorva {
namespace {
namespace fs = std::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;

class TreeWatchTest : public testing::Test {
 protected:
  TreeWatchTest() { fs::create_directory(disk_ / "in"); }

  // What is done between this and start() waits in the kernel, as for a reader that lags.
  void open() {
    const TreeChoice choice{[](std::string_view name) { return !name.starts_with('.'); },
                            [](std::string_view name) { return name == ".git"; }};
    watch_.emplace(disk_ / "in/", choice);
  }

  void start() {
    watch_->start([this](const TreeEvent& event) {
      constexpr const char* kNames[] = {"created ", "arrived ",      "written ",     "removed ",
                                        "moved ",   "folder moved ", "folder came ", "folder left ",
                                        "overflow", "limit",         "gone"};
      const size_t root = (disk_ / "in/").native().size();
      std::string line = kNames[static_cast<int>(event.kind)];
      if (!event.from.empty()) line += event.from.substr(root) + " ";
      if (!event.path.empty()) line += event.path.substr(root);
      const std::lock_guard lock(mutex_);
      heard_.push_back(line);
      changed_.notify_all();
    });
  }

  // All that was told since the last call. Folders are listed in the order in which they come, so when the
  // bottom of a new one is reached that is deeper than all others, they are all watched.
  std::vector<std::string> heard() {
    const std::string mark = "mark" + std::to_string(++marks_);
    const std::string bottom = mark + "/1/2/3/4/5/" + mark;
    disk_.write("in/" + bottom, "");
    std::unique_lock lock(mutex_);
    wait_for(lock, bottom);
    std::erase_if(heard_, [](const std::string& line) { return line.find("mark") != line.npos; });
    return std::exchange(heard_, {});
  }

  void wait_for(std::unique_lock<std::mutex>& lock, const std::string& ending) {
    const auto is_told = [&] {
      return std::ranges::any_of(heard_, [&](const std::string& line) { return line.ends_with(ending); });
    };
    ASSERT_TRUE(changed_.wait_for(lock, std::chrono::minutes(2), is_told)) << ending;
  }

  void move(const char* from, const char* to) { fs::rename(disk_ / from, disk_ / to); }

  // Files are stamped by a clock that ticks only every few milliseconds.
  static void let_file_time_pass() { std::this_thread::sleep_for(std::chrono::milliseconds(30)); }

  Sandbox disk_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> heard_;
  int marks_ = 0;
  std::optional<TreeWatch> watch_;
};

TEST_F(TreeWatchTest, TellsWhatHappensToFilesAndNothingElse) {
  disk_.write("in/a/b/old", "old");
  disk_.write("in/.hidden/x", "");
  disk_.write("in/code/.git/HEAD", "");
  disk_.write("outside", "x");
  fs::create_directory_symlink(disk_.path(), disk_ / "in/link");
  open();
  start();
  EXPECT_THAT(heard(), IsEmpty());

  disk_.read("in/a/b/old");
  fs::permissions(disk_ / "in/a/b/old", fs::perms::owner_all);
  for (const char* file : {"in/.hidden/y", "in/code/main.c", "beside"}) disk_.write(file, "x");
  disk_.write("in/a/b/new", "x");
  move("in/a/b/old", "in/older");
  move("outside", "in/a/inside");
  move("in/older", "away");
  fs::create_hard_link(disk_ / "away", disk_ / "in/older");
  fs::remove(disk_ / "in/a/inside");
  EXPECT_THAT(heard(), ElementsAre("created a/b/new", "written a/b/new", "moved a/b/old older",
                                   "arrived a/inside", "removed older", "created older", "removed a/inside"));
}

TEST_F(TreeWatchTest, FilesOfANewFolderArriveAndThoseOfAMovedOneDoNot) {
  open();
  for (const char* file : {"project/src/a", "inner/b", "claimed/c"}) disk_.write(file, "x");
  let_file_time_pass();
  disk_.write("in/new/deep/d", "x");
  move("project", "in/project");
  move("inner", "in/new/inner");
  fs::create_directory(disk_ / "in/claimed");
  move("claimed", "in/claimed");
  start();
  EXPECT_THAT(heard(), ElementsAre("folder came project", "folder came claimed", "folder came new/inner",
                                   "arrived new/deep/d"));

  for (const char* file : {"in/project/src/e", "in/new/inner/f", "in/claimed/g"}) disk_.write(file, "");
  EXPECT_THAT(heard(), ElementsAre("created project/src/e", "created new/inner/f", "created claimed/g"));
}

TEST_F(TreeWatchTest, WatchesFollowARenamedFolderAndEndWhenItLeaves) {
  for (const char* file : {"in/a/b/x", "in/out/b/x", "in/hide/x", "in/code/x"}) disk_.write(file, "");
  open();
  start();
  heard();

  move("in/a", "in/c");
  move("in/out", "out");
  move("in/hide", "in/.hide");
  fs::create_directory(disk_ / "in/code/.git");
  for (const char* file : {"in/c/b/y", "out/b/y", "in/.hide/y", "in/code/y"}) disk_.write(file, "");
  EXPECT_THAT(heard(),
              ElementsAre("folder moved a c", "folder left out", "folder left hide", "created c/b/y"));

  move("in", "trash");
  std::unique_lock lock(mutex_);
  wait_for(lock, "gone");
}

TEST_F(TreeWatchTest, ItsEndComesAfterAllThatHasHappenedBefore) {
  disk_.write("in/old/x", "x");
  let_file_time_pass();
  open();
  for (const char* file : {"in/a", "in/new/deep/b"}) disk_.write(file, "");
  start();
  watch_.reset();
  disk_.write("in/late", "");
  EXPECT_THAT(heard_, ElementsAre("created a", "arrived new/deep/b"));
}

TEST_F(TreeWatchTest, AfterAnOverflowNewFilesAreFoundAndOldOnesStay) {
  disk_.write("in/old", "x");
  disk_.write("in/sub/old", "x");
  let_file_time_pass();
  open();
  size_t room = 0;
  std::ifstream("/proc/sys/fs/inotify/max_queued_events") >> room;
  std::ofstream two[] = {std::ofstream(disk_ / "in/a"), std::ofstream(disk_ / "in/b")};
  for (size_t n = 0; n <= room; ++n) two[n % 2] << 'x' << std::flush;  // Equal events in a row are one.
  disk_.write("in/lost", "x");
  disk_.write("in/sub/new/lost", "x");
  start();

  const std::vector<std::string> lines = heard();
  const std::set<std::string> told(lines.begin(), lines.end());
  EXPECT_THAT(told, IsSupersetOf({"overflow", "arrived lost", "arrived sub/new/lost"}));
  EXPECT_THAT(told, Not(Contains(testing::EndsWith("old"))));
}

}  // namespace
}  // namespace quorva
