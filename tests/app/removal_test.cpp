/*
 * Checks when the watch holds the program for removed. A missing program counts only when two
 * looks in a row miss it, since an upgrade replaces the file; a missing database counts as well,
 * even if its folder has been made again.
 */
#include "app/removal.h"

#include <gtest/gtest.h>

#include <future>

#include "base/clock.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

class RemovalTest : public testing::Test {
 protected:
  Sandbox home_;
  const std::filesystem::path program_ = home_.write("bin/quorva", "");
  const std::filesystem::path data_ = home_.write("data/quorva.db", "").parent_path();
  RemovalWatch watch_{program_, data_};
};

TEST_F(RemovalTest, AnUpgradeIsNoRemoval) {
  std::filesystem::remove(program_);
  EXPECT_FALSE(watch_.look());
  home_.write("bin/quorva", "newer");
  EXPECT_FALSE(watch_.look());
  // The look that found the newer program started the count afresh, so two misses are needed
  // again.
  std::filesystem::remove(program_);
  EXPECT_FALSE(watch_.look());
  EXPECT_TRUE(watch_.look());
}

TEST_F(RemovalTest, WithoutItsDataItEnds) {
  EXPECT_FALSE(watch_.look());
  std::filesystem::remove_all(data_);
  home_.write("data/pages/localstorage", "");  // The web views go on writing.
  EXPECT_FALSE(watch_.look());

  FixedClock clock(wall_now());
  auto has_quit = std::async(std::launch::async, [&] {
    bool has_quit = false;
    quit_when_removed(std::move(watch_), {}, [&] { has_quit = true; });
    return has_quit;
  });
  while (has_quit.wait_for(1ms) != std::future_status::ready) clock.advance(10s);
  EXPECT_TRUE(has_quit.get());
}

}  // namespace
}  // namespace quorva
