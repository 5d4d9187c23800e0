/*
 * Checks how many threads take up work, in what order, and what a fault does. Each test lets
 * Workers go out of scope before it looks at the results, since its destructor waits for all work
 * added.
 */
#include "base/workers.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <mutex>
#include <vector>

namespace quorva {
namespace {

constexpr size_t kNoLimit = 100000;

// 500 pieces wait for the one added last, so it needs a thread of its own while they all block. A
// smaller fixed number of threads would hang here.
TEST(Workers, WorkThatWaitsHoldsNobodyUp) {
  std::latch last_has_run(1);
  std::atomic<int> done = 0;
  {
    Workers workers("test", kNoLimit);
    for (int i = 0; i < 500; ++i) {
      workers.add([&] {
        last_has_run.wait();
        ++done;
      });
    }
    workers.add([&] { last_has_run.count_down(); });
  }
  EXPECT_EQ(done, 500);
}

TEST(Workers, OneThreadDoesItsWorkInOrder) {
  std::vector<int> order, expected;
  {
    Workers workers("test", 1);
    for (int i = 0; i < 1000; ++i) {
      expected.push_back(i);
      workers.add([&, i] { order.push_back(i); });
    }
  }
  EXPECT_EQ(order, expected);
}

// The first three wait for each other, which proves that three do run at once. The count shows
// that no fourth joins them. The lock is given back before that wait, or the others could not get
// in.
TEST(Workers, NoMoreThreadsThanAllowedWorkAtOnce) {
  std::mutex mutex;
  int now = 0, most = 0;
  std::latch three_at_once(3);
  {
    Workers workers("test", 3);
    for (int i = 0; i < 50; ++i) {
      workers.add([&, i] {
        {
          std::lock_guard lock(mutex);
          most = std::max(most, ++now);
        }
        if (i < 3) three_at_once.arrive_and_wait();
        std::lock_guard lock(mutex);
        --now;
      });
    }
  }
  EXPECT_EQ(most, 3);
}

TEST(Workers, AFaultInOnePieceOfWorkLeavesTheRest) {
  int done = 0;
  {
    Workers workers("test", 1);
    // An int is no std::exception, so catching that type alone would not be enough.
    workers.add([] { throw 7; });
    workers.add([&] { ++done; });
  }
  EXPECT_EQ(done, 1);
}

}  // namespace
}  // namespace quorva
