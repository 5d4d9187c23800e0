/*
 * Checks that parse_date_words turns a year, a month or a day into a range from the first second
 * of its first day to the last second of its last, and returns nothing for other text.
 */
#include "search/query/date_words.h"

#include <gtest/gtest.h>

#include "base/clock.h"

namespace quorva::search {
namespace {

TEST(DateWords, NameAYearAMonthOrADay) {
  const auto text_of = [](int64_t seconds) {
    return time_text(WallTime(std::chrono::seconds(seconds))).substr(0, 19);
  };
  const struct {
    const char* text;
    std::string first_day, last_day;
  } cases[] = {
      {"2024", "2024-01-01", "2024-12-31"},
      {" 2024-02 ", "2024-02-01", "2024-02-29"},
      {"2024-03-15T10:00:00Z", "2024-03-15", "2024-03-15"},
      {"2/3/24", "2024-02-03", "2024-02-03"},
      {"Sept 2024.", "2024-09-01", "2024-09-30"},
      {"Mar 15,2024", "2024-03-15", "2024-03-15"},
  };
  for (const auto& [text, first_day, last_day] : cases) {
    // A text that does not parse falls back to a default range here, so its row fails on the dates
    // below and no empty optional is read.
    const DateRange range = parse_date_words(text).value_or(DateRange{});
    EXPECT_EQ(text_of(range.start), first_day + "T00:00:00") << text;
    EXPECT_EQ(text_of(range.end), last_day + "T23:59:59") << text;
  }
  // 2023 has no 29 February, while 2024-02 above must end on the 29th.
  for (const char* text : {"", "...", "1850", "2024-13", "2024-", "2023-02-29", "2024-01-00", "1/257/24",
                           "March", "march 5", "last week", "\xff 2024"}) {
    EXPECT_FALSE(parse_date_words(text)) << text;
  }
}

}  // namespace
}  // namespace quorva::search
