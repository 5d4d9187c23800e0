#include "app/removal.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/clock.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

class RemovalTest : public testing::Test {
 protected:
  ~RemovalTest() override {
    run_.stop("end");
    watch_.join();
  }

  // The next look, and a moment for what follows from it.
  void look() {
    std::this_thread::sleep_for(50ms);
    clock_.advance(10s);
    std::this_thread::sleep_for(50ms);
  }

  FixedClock clock_{WallTime(1'700'000'000s)};
  Sandbox home_;
  const std::filesystem::path program_ = home_.write("bin/quorva", "");
  const std::filesystem::path data_ = home_.write("data/quorva.db", "").parent_path();
  std::atomic<bool> has_quit_ = false;
  const quorva::Run run_;  // testing::Test has a Run of its own.
  std::thread watch_{[this] { quit_when_removed(program_, data_, run_, [this] { has_quit_ = true; }); }};
};

TEST_F(RemovalTest, AnUpgradeIsNoRemoval) {
  std::filesystem::remove(program_);
  look();
  home_.write("bin/quorva", "newer");
  look();
  std::filesystem::remove(program_);
  look();
  EXPECT_FALSE(has_quit_);
  look();
  EXPECT_TRUE(has_quit_);
}

TEST_F(RemovalTest, WithoutItsDataItEnds) {
  look();
  std::filesystem::remove_all(data_);
  home_.write("data/pages/localstorage", "");  // The web views go on writing.
  look();
  EXPECT_FALSE(has_quit_);
  look();
  EXPECT_TRUE(has_quit_);
}

}  // namespace
}  // namespace quorva
