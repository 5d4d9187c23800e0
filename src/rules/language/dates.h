// Dates as rules mean them: by the calendar and the clock on the person's wall.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {

using LocalTime = std::chrono::local_seconds;

LocalTime local_now();

// Seconds since 1970, "2024-06-09 08:15:00" (also with the colons of cameras), "2024-06-09" or RFC 3339.
std::optional<LocalTime> parse_rule_date(std::string_view text);
std::string date_text(LocalTime time, DatePart part = DatePart::kDate);  // "2024-06-09", "2024", "06", "09"

struct Period {
  LocalTime begin;
  LocalTime end;  // The first moment after it.
};
std::optional<Period> parse_period(std::string_view text);  // A year, a month, a day or one moment.

std::optional<std::chrono::seconds> parse_age(std::string_view text);  // "30" are days, "6m" months.

// Whether a day, "2024-06-09", is or lies in "2024/06".
bool date_text_matches(std::string_view day, std::string_view item);

}  // namespace quorva::rules
