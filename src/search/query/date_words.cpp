#include "search/query/date_words.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <string>
#include <vector>

#include "base/patterns.h"
#include "base/text.h"

namespace quorva::search {
namespace {

using Pieces = std::vector<std::string_view>;
namespace calendar = std::chrono;

std::optional<int> number_in(std::string_view text, int least, int most) {
  if (text.starts_with('+')) text.remove_prefix(1);
  int number = 0;
  const char* const end = text.data() + text.size();
  const auto [read, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc() || read != end || number < least || number > most) return std::nullopt;
  return number;
}

std::optional<int> likely_year(std::string_view text) {
  return number_in(text, 1900, 2200);
}

DateRange days_from_to(calendar::sys_days first, calendar::sys_days last) {
  const auto seconds = [](calendar::sys_seconds time) { return time.time_since_epoch().count(); };
  return {seconds(first), seconds(last + calendar::days(1)) - 1};
}

std::optional<DateRange> day_or_month(int year, int month, std::optional<int> day) {
  const calendar::year_month whole = calendar::year(year) / month;
  if (!day) return days_from_to(whole / 1, whole / calendar::last);
  const calendar::year_month_day date = whole / *day;
  return date.ok() ? std::optional(days_from_to(date, date)) : std::nullopt;
}

// A time may follow the day.
std::optional<DateRange> dashed(int year, const Pieces& pieces) {
  const auto month = number_in(pieces[1], 1, 12);
  if (!month) return std::nullopt;
  return day_or_month(year, *month,
                      pieces.size() > 2 ? number_in(pieces[2].substr(0, 2), 0, 99) : std::nullopt);
}

std::optional<DateRange> slashed(const Pieces& pieces) {
  if (pieces.size() != 3) return std::nullopt;
  const auto month = number_in(pieces[0], 1, 12);
  const auto day = number_in(pieces[1], 1, 31);
  const auto year = number_in(pieces[2], 0, 9999);
  if (!month || !day || !year) return std::nullopt;
  return day_or_month(*year < 100 ? *year + 2000 : *year, *month, day);
}

std::optional<DateRange> with_month_name(std::string_view text) {
  constexpr std::string_view kMonths[] = {"jan", "feb", "mar", "apr", "may", "jun",
                                          "jul", "aug", "sep", "oct", "nov", "dec"};
  static const FixedPattern kWord(R"([^\s,]+)");
  const std::vector<PatternMatch> found = kWord->find_all(text);
  if (found.empty()) return std::nullopt;
  const auto month = std::ranges::find(kMonths, to_lower(found[0].groups[0]).substr(0, 3));
  std::optional<int> year;
  std::optional<int> day;
  for (size_t place = 1; place < found.size(); ++place) {
    const std::string_view word = found[place].groups[0];
    if (const auto later = likely_year(word)) year = later;
    if (!day) day = number_in(word, 1, 31);
  }
  if (month == std::end(kMonths) || !year) return std::nullopt;
  return day_or_month(*year, static_cast<int>(month - kMonths) + 1, day);
}

}  // namespace

std::optional<DateRange> parse_date_words(std::string_view text) {
  text = trim(text);
  while (text.ends_with('.')) text.remove_suffix(1);

  if (const Pieces pieces = split(text, '-'); pieces.size() > 1 && pieces[0].size() == 4) {
    if (const auto year = number_in(pieces[0], 0, 9999)) return dashed(*year, pieces);
  }
  if (text.find('/') != text.npos) return slashed(split(text, '/'));
  if (const auto year = likely_year(text); year && text.size() == 4) {
    return days_from_to(calendar::year(*year) / 1 / 1, calendar::year(*year) / 12 / 31);
  }
  return with_month_name(text);
}

}  // namespace quorva::search
