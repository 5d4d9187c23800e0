/*
 * Checks the order, depth and stopping of walk, which calls a visitor for the entries it meets and
 * obeys the step it returns. kOn goes on, kSkip keeps the walk out of that folder and kStop ends
 * it. The fixture's shown turns the visits into short lines, so a test can compare a whole walk as
 * one list.
 */
#include "files/read/walk.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <string>
#include <vector>

#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class WalkTest : public testing::Test {
 protected:
  // What is shown, as "2 f b/c.txt"; a folder with that name isn't entered.
  std::vector<std::string> shown(const WalkLimits& limits, std::string_view skipped = "") {
    std::vector<std::string> all;
    walk(sandbox_.path(), limits, [&](const WalkEntry& entry) {
      // The enum value picks the letter, so the order of the kinds must stay file, directory,
      // link, other.
      const char kind = entry.error ? '!' : "fdlo"[static_cast<int>(entry.kind)];
      all.push_back(std::to_string(entry.depth) + " " + kind + " " +
                    entry.path.lexically_relative(sandbox_.path()).native());
      return entry.name() == skipped ? WalkStep::kSkip : WalkStep::kOn;
    });
    return all;
  }

  Sandbox sandbox_;
};

TEST_F(WalkTest, ShowsEverythingInTheOrderOfNames) {
  sandbox_.write("b/c.txt", "");
  sandbox_.write("B", "");
  sandbox_.write("a\n\xff", "");  // Names are bytes.
  sandbox_.write("b/d/e", "");
  fs::create_directory_symlink(sandbox_.path(), sandbox_ / "b/round");  // Followed, it would never end.
  ASSERT_EQ(mkfifo((sandbox_ / "pipe").c_str(), 0600), 0);

  // Names sort by bytes, so "B" comes before "a", and what b holds follows it directly, before
  // pipe.
  EXPECT_THAT(shown({}), ElementsAre("1 f B", "1 f a\n\xff", "1 d b", "2 f b/c.txt", "2 d b/d", "3 f b/d/e",
                                     "2 l b/round", "1 o pipe"));
  EXPECT_THAT(shown({.max_depth = 1}), ElementsAre("1 f B", "1 f a\n\xff", "1 d b", "1 o pipe"));
  EXPECT_THAT(shown({}, "d"), ElementsAre("1 f B", "1 f a\n\xff", "1 d b", "2 f b/c.txt", "2 d b/d",
                                          "2 l b/round", "1 o pipe"));
}

TEST_F(WalkTest, EntersALinkOnlyWhereItBegins) {
  sandbox_.write("photos/a.jpg", "");
  fs::create_directory_symlink(sandbox_ / "photos", sandbox_ / "link");
  std::vector<fs::path> found;
  walk(sandbox_ / "link", {}, [&](const WalkEntry& entry) {
    found.push_back(entry.path);
    return WalkStep::kOn;
  });
  // Paths keep the name of the link the walk began at, not that of photos.
  EXPECT_THAT(found, ElementsAre(sandbox_ / "link/a.jpg"));
}

TEST_F(WalkTest, StopsAtOnce) {
  sandbox_.write("a/b/c", "");
  sandbox_.write("d", "");
  int count = 0;
  walk(sandbox_.path(), {}, [&](const WalkEntry& entry) {
    ++count;
    return entry.name() == "b" ? WalkStep::kStop : WalkStep::kOn;
  });
  // The two are a and a/b; neither a/b/c nor d is shown.
  EXPECT_EQ(count, 2);
}

TEST_F(WalkTest, TellsWhatCannotBeListed) {
  std::error_code error;
  walk(sandbox_ / "missing", {}, [&](const WalkEntry& entry) {
    error = entry.error;
    EXPECT_EQ(entry.path_within(sandbox_ / "missing"), "");
    return WalkStep::kOn;
  });
  // error starts out as success, so this also fails if the visitor was not called.
  EXPECT_EQ(error, std::errc::no_such_file_or_directory);
}

TEST_F(WalkTest, StaysOnOneVolume) {
  bool enters_proc = false;
  // /proc is a volume of its own, so it may be shown but its children may not. Skipping the other
  // folders at depth 1 keeps the walk short.
  walk("/", {.max_depth = 2, .one_volume = true}, [&](const WalkEntry& entry) {
    enters_proc |= entry.path.parent_path() == "/proc";
    return entry.depth == 1 && entry.name() != "proc" ? WalkStep::kSkip : WalkStep::kOn;
  });
  EXPECT_FALSE(enters_proc);
}

}  // namespace
}  // namespace quorva
