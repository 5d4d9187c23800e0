/*
 * Turns a date as written in a document into ISO form by trying a fixed list of forms in order.
 * Each form pairs a pattern with the numbers of its brackets, so one reader, read_as, serves them
 * all. A text that fits a form but names no real day, such as "02/30/2025", counts as not fitting,
 * and the search goes on. The ISO check uses the first form alone.
 */
#include "knowledge/cards/card_dates.h"

#include <fmt/format.h>

#include <chrono>

#include "base/patterns.h"
#include "base/text.h"

namespace quorva {
namespace {

struct DateForm {
  FixedPattern pattern;
  // Which bracket holds what. Without a day it is 0.
  size_t year;
  size_t month;
  size_t day;
};
constinit const DateForm kForms[] = {
    {FixedPattern("^([0-9]{4})-([0-9]{1,2})-([0-9]{1,2})$"), 1, 2, 3},
    {FixedPattern("^([0-9]{1,2})/([0-9]{1,2})/([0-9]{4})$"), 3, 1, 2},
    {FixedPattern("^([0-9]{4})/([0-9]{1,2})/([0-9]{1,2})$"), 1, 2, 3},
    {FixedPattern("^([A-Za-z]{3,9}) +([0-9]{1,2}), *([0-9]{4})$"), 3, 1, 2},
    {FixedPattern("^([0-9]{1,2}) +([A-Za-z]{3,9}) +([0-9]{4})$"), 3, 2, 1},
    {FixedPattern("^([A-Za-z]{3,9}) +([0-9]{4})$"), 2, 1, 0},
};

constexpr std::string_view kMonths[] = {"january",   "february", "march",    "april",
                                        "may",       "june",     "july",     "august",
                                        "september", "october",  "november", "december"};

int number_of(std::string_view digits) {
  return std::stoi(std::string(digits));
}

// 0 when it is none.
int month_of(std::string_view text) {
  // The patterns let only digits or letters through to here, and never an empty text; in ASCII the
  // digits stand before the letters.
  if (text.front() <= '9') return number_of(text);
  const std::string name = to_lower(text);
  for (int month = 0; month < 12; ++month) {
    // "Jan" and "January" both give 1. "Sept" is neither and gives 0, which the calendar check in
    // read_as refuses.
    if (name == kMonths[month] || name == kMonths[month].substr(0, 3)) return month + 1;
  }
  return 0;
}

std::optional<std::string> read_as(const DateForm& form, std::string_view text) {
  const auto found = form.pattern->find(text);
  if (!found) return std::nullopt;
  const int year = number_of(found->groups[form.year]);
  const int month = month_of(found->groups[form.month]);
  const int day = form.day ? number_of(found->groups[form.day]) : 1;
  if (!(std::chrono::year(year) / month / day).ok()) return std::nullopt;
  return fmt::format("{:04}-{:02}-{:02}", year, month, day);
}

}  // namespace

bool is_iso_date(std::string_view text) {
  return read_as(kForms[0], text).has_value();
}

std::optional<std::string> to_iso_date(std::string_view text) {
  for (const DateForm& form : kForms) {
    if (auto date = read_as(form, text)) return date;
  }
  return std::nullopt;
}

}  // namespace quorva
