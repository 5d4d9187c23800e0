/*
 * Turns a written date into its first and last second.
 */
#include "search/query/date_words.h"

#include <chrono>

#include "base/written_dates.h"

namespace quorva::search {

std::optional<DateRange> parse_date_words(std::string_view text) {
  namespace calendar = std::chrono;
  const auto date = read_date(text);
  if (!date) return std::nullopt;
  const calendar::year year(date->year);
  const calendar::year_month_day first = year / std::max(date->month, 1) / std::max(date->day, 1);
  calendar::sys_days last = first;
  // A missing part is filled with its first value above and its last here: "February 2024" ends on
  // the 29th, "2024" on 31 December.
  if (!date->day) last = year / (date->month ? date->month : 12) / calendar::last;
  const auto seconds = [](calendar::sys_seconds time) { return time.time_since_epoch().count(); };
  return DateRange{seconds(calendar::sys_days(first)), seconds(last + calendar::days(1)) - 1};
}

}  // namespace quorva::search
