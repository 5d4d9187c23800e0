/*
 * Checks the table that stops a file which keeps coming back to a watched folder. A check gives
 * the verdict and a record counts a pass, and the times are passed in, so hours go by without
 * waiting.
 */
#include "spaces/on_change/loop_table.h"

#include <gtest/gtest.h>

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

const SteadyTime kStart = SteadyTime() + 100h;

PlacedFileIdentity file(int number) {
  return {"/in/a", 10, std::to_string(number), std::nullopt};
}

TEST(LoopTable, TheFourthArrivalWithinAnHourIsStoppedForGood) {
  AutomationLoopTable table;
  for (uint32_t pass = 1; pass <= 3; ++pass) {
    EXPECT_FALSE(table.automation_loop_check(file(1), kStart).stop);
    EXPECT_EQ(table.automation_pass_record(file(1), kStart), pass);
  }
  // Exactly one hour still falls in the window. The second flag is true just for the verdict that
  // first stops the file.
  EXPECT_EQ(table.automation_loop_check(file(1), kStart + 1h), (LoopVerdict{true, true, 3}));
  EXPECT_EQ(table.automation_loop_check(file(1), kStart + 24h), (LoopVerdict{true, false, 3}));
  EXPECT_FALSE(table.automation_loop_check(file(2), kStart).stop);
}

TEST(LoopTable, PassesOfAnEarlierHourDoNotCount) {
  AutomationLoopTable table;
  for (int pass = 0; pass < 3; ++pass) {
    table.automation_pass_record(file(1), kStart);
    table.automation_pass_record(file(2), kStart);
  }
  EXPECT_FALSE(table.automation_loop_check(file(1), kStart + 3601s).stop);
  EXPECT_EQ(table.automation_pass_record(file(2), kStart + 3601s), 1);
}

TEST(LoopTable, AFullTableLosesOldWindowsButNoStoppedFile) {
  AutomationLoopTable table;
  for (int pass = 0; pass < 3; ++pass) table.automation_pass_record(file(0), kStart);
  table.automation_loop_check(file(0), kStart);
  for (int n = 1; n <= 10'000; ++n)
    table.automation_pass_record(file(n), n <= 3000 ? kStart : kStart + 30min);

  // File 0 and 10,000 others make 10,001 entries. At 61 minutes the 3,000 windows from kStart have
  // run out, while those from 30 minutes have not: 10,001 - 3,000 + 1 new = 7,002.
  table.automation_pass_record(file(-1), kStart + 61min);
  EXPECT_EQ(table.size(), 7002);
  EXPECT_TRUE(table.automation_loop_check(file(0), kStart + 61min).stop);
}

}  // namespace
}  // namespace quorva::spaces
