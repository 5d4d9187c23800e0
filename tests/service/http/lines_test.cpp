/*
 * Tests that waiting work gets its turns by the time each line has used, not by who came first.
 * The starter given to Lines only keeps the work, and do_turns runs it on the test's own thread,
 * so the order is the same on each run. Time passes only when a piece of work moves the clock.
 */
#include "service/http/lines.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/clock.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// Work is done by hand, one turn after another, and takes as long as it says.
struct ByHand {
  void add(const std::string& line, const std::string& name, std::chrono::milliseconds time, int steps = 1) {
    lines.add(line, [this, name, time, steps]() mutable {
      clock.advance(time);
      turns.push_back(name);
      return --steps == 0;
    });
  }
  // Takes the whole list out before running its first entry, because that work may start more.
  // This counts on one start being open at a time.
  std::vector<std::string> do_turns(size_t most = SIZE_MAX) {
    while (turns.size() < most && !started.empty()) std::exchange(started, {}).front()();
    return std::exchange(turns, {});
  }

  FixedClock clock{WallTime(0s)};
  std::vector<std::string> turns;
  std::vector<std::function<void()>> started;
  Lines lines{1, 1, [this](std::function<void()> work) { started.push_back(std::move(work)); }};
};

TEST(LinesTest, NextComesWhoHasUsedTheLeastTime) {
  ByHand work;
  for (const char* name : {"e1", "e2", "e3"}) work.add("Eve", name, 30ms);
  for (const char* name : {"a1", "a2", "a3", "a4"}) work.add("Ann", name, 10ms);
  // Ann has used 10 ms after a1 and Eve 30 ms after e1, so a2 and a3 follow. At 30 ms each, as at
  // the start, Ann goes first.
  EXPECT_THAT(work.do_turns(), ElementsAre("a1", "e1", "a2", "a3", "a4", "e2", "e3"));
}

TEST(LinesTest, WhoComesLaterIsNextAndThenTakesTurns) {
  ByHand work;
  for (int i = 0; i < 50; ++i) work.add("Eve", "e", 100ms);
  work.do_turns(20);
  for (int i = 0; i < 50; ++i) work.add("Zoe", "z", 100ms);
  // Eve has used 2,000 ms by now, yet Zoe does not get twenty turns in a row to catch up.
  EXPECT_THAT(work.do_turns(5), ElementsAre("z", "e", "z", "e", "z"));
}

TEST(LinesTest, BetweenTwoStepsOthersHaveTheirTurnButNotTheSameLine) {
  ByHand work;
  work.add("Eve", "long", 10ms, 3);
  work.add("Eve", "after", 10ms);
  work.add("Fay", "short", 10ms);
  EXPECT_THAT(work.do_turns(), ElementsAre("long", "short", "long", "long", "after"));
}

}  // namespace
}  // namespace quorva::service
