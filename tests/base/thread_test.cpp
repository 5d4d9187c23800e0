/*
 * Checks that a thread bears its name, that a fault in it stays inside, and that shared work is
 * done once for each index.
 */
#include "base/thread.h"

#include <gtest/gtest.h>
#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <stdexcept>
#include <vector>

namespace quorva {
namespace {

TEST(ThreadTest, CarriesItsNameAndOutlivesNoFault) {
  // Linux allows 15 letters and a closing zero. join() comes before the name is read.
  char name[16] = "";
  start_thread("fifteen-letters", [&] {
    pthread_getname_np(pthread_self(), name, sizeof name);
    throw std::runtime_error("fault");
  }).join();
  EXPECT_STREQ(name, "fifteen-letters");
}

TEST(ThreadTest, RefusesANameThatTheSystemWouldCut) {
  EXPECT_THROW(start_thread("sixteen-letters!", [] {}).join(), std::invalid_argument);
}

// A count of zero must not call the work at all.
TEST(ThreadTest, SharesWork) {
  std::vector<std::atomic<int>> done(1000);
  share_work("many", done.size(), [&](size_t i) { ++done[i]; });
  EXPECT_TRUE(std::ranges::all_of(done, [](int times) { return times == 1; }));
  share_work("none", 0, [](size_t) { FAIL(); });
}

}  // namespace
}  // namespace quorva
