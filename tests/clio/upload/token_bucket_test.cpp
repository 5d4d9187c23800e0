/*
 * Drives the bucket with a fixed clock: try_acquire answers 0 ms when it took a token, otherwise
 * how long to wait.
 */
#include "clio/upload/token_bucket.h"

#include <gtest/gtest.h>

namespace quorva::clio {
namespace {

using namespace std::chrono_literals;

int take_all(TokenBucket& bucket) {
  int taken = 0;
  while (bucket.try_acquire() == 0ms) ++taken;
  return taken;
}

TEST(TokenBucketTest, FortyFiveStartAtOnceAndThenOneEveryFourThirdsOfASecond) {
  FixedClock clock(wall_now());
  TokenBucket bucket;
  EXPECT_EQ(take_all(bucket), 45);
  // A token needs 1333.3 ms, rounded up so that one is there after the wait; 500 ms later 833.3
  // becomes 834.
  EXPECT_EQ(bucket.try_acquire(), 1334ms);
  clock.advance(500ms);
  EXPECT_EQ(bucket.try_acquire(), 834ms);
  clock.advance(834ms);
  EXPECT_EQ(take_all(bucket), 1);
  // An hour is time for 2700 tokens, but no more than 45 are kept.
  clock.advance(1h);
  EXPECT_EQ(take_all(bucket), 45);

  const quorva::Run run;
  run.stop("end");
  EXPECT_THROW(bucket.acquire(run), Stopped);
}

}  // namespace
}  // namespace quorva::clio
