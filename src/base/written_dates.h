// Dates as people, documents and models write them, in the languages of the pages: "15.7.2023", "2023-07-15",
// "July 15, 2023", "15 de julio de 2023", "2023年7月15日", "Juli 2023", "20230715".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

struct WrittenDate {
  int year = 0;   // 0 when none is written: "3 July".
  int month = 0;  // 0 for a whole year.
  int day = 0;    // 0 for a whole month.
  bool operator==(const WrittenDate&) const = default;
};

// What the whole text says: a day, a month with its year, or a year. Of "3/7/2023" the month is the first
// number, of "3.7.2023" the second. Nothing for other texts, and for days that never were.
std::optional<WrittenDate> read_date(std::string_view text);

struct FoundDate {
  std::string_view text;
  std::vector<WrittenDate> readings;  // Two when day and month could be either: "3.7."
};
// The dates in a text, in their order: days and months, also without a year.
std::vector<FoundDate> find_dates(std::string_view text);

// "2025-01-05" for what read_date() reads; a month gives its first day, a year alone nothing.
std::optional<std::string> to_iso_date(std::string_view text);
bool is_iso_date(std::string_view text);  // "2025-1-5", too, but nothing else.

// In all languages, "jan" beside "january"; in lower case without accents.
std::vector<std::string> names_of_month(int month);

}  // namespace quorva
