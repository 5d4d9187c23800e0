#include "base/clock.h"

#include <fmt/format.h>

#include <algorithm>
#include <mutex>

#include "base/timer.h"

namespace quorva {
namespace {

using std::chrono::nanoseconds;

struct Fixed {
  WallTime wall;
  SteadyTime steady;
};

std::mutex lock;
std::optional<Fixed> fixed;
WallTime last_stored = WallTime::min();

// Takes the digits at the front of `text` as a number; exactly `count` of them.
std::optional<int> take_number(std::string_view& text, size_t count) {
  if (text.size() < count) return std::nullopt;
  int number = 0;
  for (char digit : text.substr(0, count)) {
    if (digit < '0' || digit > '9') return std::nullopt;
    number = number * 10 + (digit - '0');
  }
  text.remove_prefix(count);
  return number;
}

bool take(std::string_view& text, std::string_view one_of) {
  if (text.empty() || one_of.find(text.front()) == std::string_view::npos) return false;
  text.remove_prefix(1);
  return true;
}

// The digits after the point; what is finer than a nanosecond is dropped.
std::optional<nanoseconds> take_fraction(std::string_view& text) {
  int64_t value = 0;
  size_t digits = 0;
  for (; !text.empty() && text.front() >= '0' && text.front() <= '9'; text.remove_prefix(1), ++digits) {
    if (digits < 9) value = value * 10 + (text.front() - '0');
  }
  if (digits == 0) return std::nullopt;
  for (size_t i = digits; i < 9; ++i) value *= 10;
  return nanoseconds(value);
}

std::optional<std::chrono::minutes> take_offset(std::string_view& text) {
  if (take(text, "Zz")) return std::chrono::minutes{0};
  const bool west = !text.empty() && text.front() == '-';
  if (!take(text, "+-")) return std::nullopt;
  const auto hours = take_number(text, 2);
  if (!hours || *hours > 23 || !take(text, ":")) return std::nullopt;
  const auto minutes = take_number(text, 2);
  if (!minutes || *minutes > 59) return std::nullopt;
  const std::chrono::minutes offset(*hours * 60 + *minutes);
  return west ? -offset : offset;
}

}  // namespace

WallTime wall_now() {
  std::lock_guard hold(lock);
  return fixed ? fixed->wall : std::chrono::time_point_cast<nanoseconds>(std::chrono::system_clock::now());
}

SteadyTime steady_now() {
  std::lock_guard hold(lock);
  return fixed ? fixed->steady : std::chrono::steady_clock::now();
}

int64_t unix_seconds() {
  return std::chrono::floor<std::chrono::seconds>(wall_now()).time_since_epoch().count();
}

int64_t unix_millis(WallTime time) {
  return std::chrono::floor<std::chrono::milliseconds>(time).time_since_epoch().count();
}

int64_t millis_since(SteadyTime begin) {
  return std::chrono::floor<std::chrono::milliseconds>(steady_now() - begin).count();
}

std::string time_text(WallTime time) {
  const auto day = std::chrono::floor<std::chrono::days>(time);
  const std::chrono::year_month_day date(day);
  const std::chrono::hh_mm_ss<nanoseconds> clock(time - day);
  std::string text = fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", int(date.year()),
                                 unsigned(date.month()), unsigned(date.day()), clock.hours().count(),
                                 clock.minutes().count(), clock.seconds().count());
  if (const int64_t fraction = clock.subseconds().count(); fraction % 1000 != 0) {
    text += fmt::format(".{:09}", fraction);
  } else if (fraction % 1'000'000 != 0) {
    text += fmt::format(".{:06}", fraction / 1000);
  } else if (fraction != 0) {
    text += fmt::format(".{:03}", fraction / 1'000'000);
  }
  return text + "+00:00";
}

std::string stored_now() {
  WallTime now = wall_now();
  std::lock_guard hold(lock);
  if (now <= last_stored) now = last_stored + nanoseconds(1);
  last_stored = now;
  return time_text(now);
}

void continue_stored_times(WallTime last) {
  std::lock_guard hold(lock);
  last_stored = std::max(last_stored, last);
}

std::optional<WallTime> parse_time(std::string_view text) {
  const auto year = take_number(text, 4);
  if (!year || !take(text, "-")) return std::nullopt;
  const auto month = take_number(text, 2);
  if (!month || !take(text, "-")) return std::nullopt;
  const auto day = take_number(text, 2);
  if (!day || !take(text, "Tt ")) return std::nullopt;
  const auto hour = take_number(text, 2);
  if (!hour || *hour > 23 || !take(text, ":")) return std::nullopt;
  const auto minute = take_number(text, 2);
  if (!minute || *minute > 59 || !take(text, ":")) return std::nullopt;
  const auto second = take_number(text, 2);
  if (!second || *second > 60) return std::nullopt;  // 60 is a leap second.
  nanoseconds fraction{0};
  if (take(text, ".")) {
    const auto digits = take_fraction(text);
    if (!digits) return std::nullopt;
    fraction = *digits;
  }
  const auto offset = take_offset(text);
  if (!offset || !text.empty()) return std::nullopt;

  const std::chrono::year_month_day date{std::chrono::year(*year), std::chrono::month(unsigned(*month)),
                                         std::chrono::day(unsigned(*day))};
  // Nanoseconds since 1970 hold no more than these years.
  if (!date.ok() || *year < 1678 || *year > 2261) return std::nullopt;
  return WallTime(std::chrono::sys_days(date)) + std::chrono::hours(*hour) + std::chrono::minutes(*minute) +
         std::chrono::seconds(*second) + fraction - *offset;
}

FixedClock::FixedClock(WallTime now) {
  std::lock_guard hold(lock);
  fixed = Fixed{now, std::chrono::steady_clock::now()};
  last_stored = WallTime::min();
}

FixedClock::~FixedClock() {
  std::lock_guard hold(lock);
  fixed.reset();
  last_stored = WallTime::min();
}

void FixedClock::advance(nanoseconds time) {
  {
    std::lock_guard hold(lock);
    fixed->wall += time;
    fixed->steady += std::chrono::duration_cast<SteadyTime::duration>(time);
  }
  look_at_clock();
}

void FixedClock::set_wall(WallTime now) {
  std::lock_guard hold(lock);
  fixed->wall = now;
}

}  // namespace quorva
