/*
 * Checks that turns for one key exclude each other, that other keys are free, and that a stop ends
 * the wait.
 */
#include "base/turns.h"

#include <gtest/gtest.h>

#include <thread>

namespace quorva {
namespace {

TEST(Turns, OnlyWhoWantsTheSameWaits) {
  Turns turns;
  int inside = 0;  // No lock of its own: the turn is one.
  const auto work = [&] {
    for (int i = 0; i < 1000; ++i) {
      const auto turn = turns.take("a", {});
      ++inside;
    }
  };
  // Held until the test ends, so both threads would hang if "b" stood in the way of "a".
  const auto other = turns.take("b", {});
  std::thread one(work), another(work);
  one.join(), another.join();
  EXPECT_EQ(inside, 2000);
}

TEST(Turns, AStopEndsTheWait) {
  Turns turns;
  const auto turn = turns.take("a", {});
  const quorva::Run run;
  // The turn is not given back before the join, so take() can end only by throwing.
  std::thread waits([&] { EXPECT_THROW(std::ignore = turns.take("a", run), Stopped); });
  run.stop("user");
  waits.join();
}

}  // namespace
}  // namespace quorva
