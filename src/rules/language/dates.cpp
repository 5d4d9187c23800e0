/*
 * Converts between the texts in which dates, periods and ages are written and LocalTime, which
 * counts seconds on the wall clock. A Unix time or a text that parse_time reads passes through
 * to_local, while a plain date and clock are taken as they stand. parse_numbers and first_day
 * check the numbers for both parse_rule_date and parse_period. What fails a check comes back as
 * nothing.
 */
#include "rules/language/dates.h"

#include <fmt/format.h>
#include <time.h>

#include <algorithm>
#include <vector>

#include "base/number_text.h"
#include "base/text.h"
#include "rules/language/values.h"

namespace quorva::rules {
namespace {

using namespace std::chrono;

constexpr int64_t kFirstYear = 1000;  // "24" may be a year, or a day.
constexpr int64_t kLastYear = 9999;
constexpr int64_t kLastSecond = 253'402'200'000;  // Near the end of that year, in every time zone.

// Empty when one of them is no number from 0 to `most`.
std::vector<int> parse_numbers(std::string_view text, char separator, int64_t most) {
  // One bad part spoils the whole text. The limit is checked before the cast, so the int holds the
  // number unchanged.
  std::vector<int> numbers;
  for (const std::string_view part : split(text, separator)) {
    const auto number = parse_number<int64_t>(trim(part));
    if (!number || *number < 0 || *number > most) return {};
    numbers.push_back(static_cast<int>(*number));
  }
  return numbers;
}

LocalTime to_local(int64_t unix_time) {
  // The offset is the one in force at that moment, daylight saving included. With an offset of
  // 3600 seconds, Unix time 0 becomes 01:00 on 1970-01-01.
  const time_t time = unix_time;
  tm parts{};
  localtime_r(&time, &parts);
  return LocalTime(seconds(unix_time + parts.tm_gmtoff));
}

// Of a year, a year and a month, or all three.
std::optional<year_month_day> first_day(const std::vector<int>& numbers) {
  if (numbers.empty() || numbers.size() > 3 || numbers[0] < kFirstYear) return std::nullopt;
  const unsigned m = numbers.size() > 1 ? numbers[1] : 1;
  const unsigned d = numbers.size() > 2 ? numbers[2] : 1;
  const year_month_day date{year(numbers[0]), month(m), day(d)};
  // The month and day of chrono hold just small numbers, so 257 could turn into a valid 1; hence
  // the checks on m and d themselves. ok() then refuses zeros and days such as February 30.
  return m <= 12 && d <= 31 && date.ok() ? std::optional(date) : std::nullopt;
}

std::optional<LocalTime> parse_as_written(std::string_view text) {
  const size_t space = text.find(' ');
  const bool has_clock = space != std::string_view::npos;
  std::vector<int> numbers = parse_numbers(text.substr(0, space), '-', kLastYear);
  if (numbers.size() != 3 && has_clock) numbers = parse_numbers(text.substr(0, space), ':', kLastYear);
  const auto date = numbers.size() == 3 ? first_day(numbers) : std::nullopt;
  // Hours share the limit of 59 here and get their own below. A day alone means midnight, but a
  // clock without seconds, "08:15", is refused.
  const std::vector<int> clock =
      has_clock ? parse_numbers(text.substr(space + 1), ':', 59) : std::vector{0, 0, 0};
  if (!date || clock.size() != 3 || clock[0] > 23) return std::nullopt;
  return local_days(*date) + hours(clock[0]) + minutes(clock[1]) + seconds(clock[2]);
}

}  // namespace

LocalTime local_now() {
  tzset();  // The person may have travelled since the last run.
  return to_local(unix_seconds());
}

std::optional<LocalTime> parse_rule_date(std::string_view text) {
  // A plain number is not a year here: "2024" is 2024 seconds after the start of 1970.
  // parse_period sorts out the years before it calls this.
  if (const auto unix_time = parse_number<int64_t>(trim(text))) {
    return *unix_time >= 1 && *unix_time <= kLastSecond ? std::optional(to_local(*unix_time)) : std::nullopt;
  }
  if (const auto time = parse_as_written(trim(text))) return time;
  const auto time = parse_time(trim(text));
  return time ? std::optional(to_local(floor<seconds>(*time).time_since_epoch().count())) : std::nullopt;
}

std::string date_text(LocalTime time, DatePart part) {
  const year_month_day date(floor<days>(time));
  if (part == DatePart::kYear) return fmt::format("{:04}", int(date.year()));
  if (part == DatePart::kMonth) return fmt::format("{:02}", unsigned(date.month()));
  if (part == DatePart::kDay) return fmt::format("{:02}", unsigned(date.day()));
  return fmt::format("{:04}-{:02}-{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

std::optional<Period> parse_period(std::string_view written) {
  constexpr int64_t kFirstUnixTime = 100'000;  // Smaller numbers are years.
  constexpr size_t kLongestDay = 10;
  const std::string text = replace_each(trim(written), '/', '-');
  const auto whole = parse_number<int64_t>(trim(text));
  // "2024" and "2024-06-09", which has exactly ten characters, go on as calendar dates. Larger
  // numbers and longer texts are moments, whose begin and end are equal.
  if (whole ? *whole >= kFirstUnixTime : text.size() > kLongestDay) {
    const auto moment = parse_rule_date(text);
    return moment ? std::optional(Period{*moment, *moment}) : std::nullopt;
  }
  const std::vector<int> numbers = parse_numbers(text, '-', kLastYear);
  const auto first = first_day(numbers);
  if (!first) return std::nullopt;
  const local_days begin(*first);
  if (numbers.size() == 3) return Period{begin, begin + days(1)};
  // The day is 1 here, so adding months can't give a date that does not exist. "2024-12" runs from
  // 2024-12-01 to 2025-01-01.
  return Period{begin, local_days(*first + months(numbers.size() == 2 ? 1 : 12))};
}

std::optional<seconds> parse_age(std::string_view text) {
  constexpr double kHour = 3600, kDay = 24 * kHour, kWeek = 7 * kDay, kMonth = 30 * kDay, kYear = 365 * kDay;
  // In all languages of the pages, since a person writes them.
  static constexpr std::pair<double, std::string_view> kUnits[] = {
      {kHour, " h hr hrs hour hours stunde stunden hora horas heure heures 시간 小时 小時 "},
      {kDay, " d day days tag tage tagen día días dia dias jour jours 일 天 日 "},
      {kWeek, " w wk wks week weeks woche wochen semana semanas semaine semaines 주 周 週 "},
      {kMonth, " m mo mos month months monat monate monaten mes meses mois 개월 月 个月 個月 "},
      {kYear, " y yr yrs year years jahr jahre jahren año años an ans année années 년 年 "}};
  const auto age = parse_quantity(text);
  if (!age) return std::nullopt;
  // The spaces make find match whole words: " mo " is not found inside " month ". "6m" is 6 * 30
  // days, or 15,552,000 seconds.
  const std::string unit = fmt::format(" {} ", age->unit.empty() ? "d" : age->unit);
  const auto* known =
      std::ranges::find_if(kUnits, [&](const auto& one) { return one.second.find(unit) != one.second.npos; });
  if (known == std::end(kUnits)) return std::nullopt;
  const double length = age->number * known->first;
  // A double too large for int64_t must not be cast. The bound also turns away NaN, which compares
  // false.
  return length < 1e18 ? std::optional(seconds(static_cast<int64_t>(length))) : std::nullopt;
}

bool date_text_matches(std::string_view day, std::string_view item) {
  const std::string front = replace_each(trim(item), '/', '-');
  // The added dash keeps the match to whole parts: "2024-06" takes "2024-06-09", "2024-0" does
  // not.
  return !front.empty() && (day == front || day.starts_with(front + "-"));
}

}  // namespace quorva::rules
