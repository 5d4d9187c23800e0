// The time of day and the time that only goes forward. All code asks here, so that tests can set both.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace quorva {

using WallTime = std::chrono::sys_time<std::chrono::nanoseconds>;
using SteadyTime = std::chrono::steady_clock::time_point;

WallTime wall_now();
SteadyTime steady_now();
int64_t unix_seconds();              // wall_now() as most services count time.
int64_t unix_millis(WallTime time);  // As pages do.
int64_t millis_since(SteadyTime begin);

// The one form in which times are stored: "2026-03-01T09:30:00.250+00:00". Always UTC and "+00:00", with no
// fraction or with 3, 6 or 9 digits of it, the fewest that hold it. So these texts compare like the times.
std::string time_text(WallTime time);

// The present time for a row that is stored. No two calls give the same time, and later calls give later
// ones, also when the system's clock is set back meanwhile.
std::string stored_now();
// From now on they are also later than this one, which an earlier run of the program stored.
void continue_stored_times(WallTime last);

// Reads RFC 3339 text with any offset; a space may stand for the "T". Nothing when it is no such time.
std::optional<WallTime> parse_time(std::string_view text);

// For tests: while it lives, time stands still and moves only by `advance`. All waits and time limits of the
// program go by it.
class FixedClock {
 public:
  explicit FixedClock(WallTime now);
  ~FixedClock();
  FixedClock(const FixedClock&) = delete;
  FixedClock& operator=(const FixedClock&) = delete;

  void advance(std::chrono::nanoseconds time);
  void set_wall(WallTime now);  // The wall clock alone, as when the user sets it.
};

}  // namespace quorva
