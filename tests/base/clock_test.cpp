#include "base/clock.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <thread>
#include <vector>

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr WallTime kNoon = std::chrono::sys_days(std::chrono::year(2026) / 2 / 28) + 12h;

TEST(ClockTest, StoredTimesHaveTheFewestDigitsAndComeBack) {
  const struct {
    WallTime time;
    const char* text;
  } cases[] = {
      {kNoon, "2026-02-28T12:00:00+00:00"},
      {kNoon + 250ms, "2026-02-28T12:00:00.250+00:00"},
      {kNoon + 1us, "2026-02-28T12:00:00.000001+00:00"},
      {kNoon + 1ns, "2026-02-28T12:00:00.000000001+00:00"},
      {WallTime(-1ns), "1969-12-31T23:59:59.999999999+00:00"},
  };
  for (const auto& [time, text] : cases) {
    EXPECT_EQ(time_text(time), text);
    EXPECT_EQ(parse_time(text), time) << text;
  }
}

TEST(ClockTest, StoredTimesCompareAsText) {
  std::vector<std::string> texts;
  for (const auto step : {0ns, 1ns, 999ns, 1000ns, 1001ns, 999'999ns, 1'000'000ns, 1'000'001ns, 999'999'999ns,
                          1'000'000'000ns}) {
    texts.push_back(time_text(kNoon + step));
  }
  EXPECT_TRUE(std::is_sorted(texts.begin(), texts.end()));
}

TEST(ClockTest, ReadsTimesOfOthers) {
  for (const char* text : {"2026-02-28T12:00:00Z", "2026-02-28 12:00:00z", "2026-02-28T14:30:00.0+02:30",
                           "2026-02-28T04:00:00.0000000000001-08:00"}) {
    EXPECT_EQ(parse_time(text), kNoon) << text;
  }
  for (const char* text :
       {"", "2026-02-28", "2026-02-28T12:00:00", "2026-02-30T12:00:00Z", "2026-02-28T24:00:00Z",
        "2026-02-28T12:00:00.Z", "2026-02-28T12:00:00Zz", "2026-02-28T12:00:00+0200", "9999-12-31T23:59:59Z",
        " 2026-02-28T12:00:00Z", "2026-+2-28T12:00:00Z"}) {
    EXPECT_EQ(parse_time(text), std::nullopt) << text;
  }
}

TEST(ClockTest, NoTwoRowsGetTheSameTime) {
  std::vector<std::vector<std::string>> given(4);
  std::vector<std::thread> writers;
  for (auto& texts : given) {
    writers.emplace_back([&texts] {
      for (int i = 0; i < 2000; ++i) texts.push_back(stored_now());
    });
  }
  for (auto& writer : writers) writer.join();
  std::set<std::string> all;
  for (const auto& texts : given) {
    EXPECT_TRUE(std::is_sorted(texts.begin(), texts.end()));
    all.insert(texts.begin(), texts.end());
  }
  EXPECT_EQ(all.size(), 8000u);
}

TEST(ClockTest, ATestSetsBothClocks) {
  FixedClock clock(kNoon);
  const SteadyTime begin = steady_now();
  EXPECT_EQ(stored_now(), "2026-02-28T12:00:00+00:00");
  EXPECT_EQ(stored_now(), "2026-02-28T12:00:00.000000001+00:00");
  clock.advance(90s);
  EXPECT_EQ(wall_now(), kNoon + 90s);
  EXPECT_EQ(steady_now() - begin, 90s);

  clock.set_wall(kNoon);  // The user sets the clock back: rows written now still come after the others.
  EXPECT_EQ(wall_now(), kNoon);
  EXPECT_EQ(steady_now() - begin, 90s);
  EXPECT_GT(stored_now(), "2026-02-28T12:00:00.000000001+00:00");
}

}  // namespace
}  // namespace quorva
