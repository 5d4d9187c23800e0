/*
 * Checks which dates are found in running text in several languages, and how a text becomes one
 * ISO date. found_in writes all finds as one line, so each case is a pair of strings. A part that
 * the text does not give is 0.
 */
#include "base/written_dates.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace quorva {
namespace {

// "2023-7-15" for each reading of each date, and the text that it was read from.
std::string found_in(std::string_view text) {
  std::string found;
  for (const FoundDate& date : find_dates(text)) {
    for (const auto& [year, month, day] : date.readings) found += fmt::format("{}-{}-{} ", year, month, day);
    found += fmt::format("({}) ", date.text);
  }
  return found;
}

// A date that can be read two ways gives both readings, the likelier first: with dots "3.7." is 3
// July before 7 March, with slashes "3/7/23" is 7 March before 3 July. February has no 31st, so
// "31.2.2023" leaves "2.2023", a month without a day. A number alone is no date, not even 2023.
TEST(WrittenDates, AreFoundInWhatPeopleType) {
  const std::pair<const char*, const char*> cases[] = {
      {"telefon 15.07.2023", "2023-7-15 (15.07.2023) "},
      {"bill of July 15th, 2023 paid", "2023-7-15 (July 15th, 2023) "},
      {"the 1er juillet", "0-7-1 (1er juillet) "},
      {"july 14th", "0-7-14 (july 14th) "},
      {"factura del 15 de julio de 2023", "2023-7-15 (15 de julio de 2023) "},
      {"facture août 2023", "2023-8-0 (août 2023) "},
      {"2023年7月15日电费", "2023-7-15 (2023年7月15日) "},
      {"2023년 7월 전기요금", "2023-7-0 (2023년 7월) "},
      {"IMG_20230715_1200", "2023-7-15 (20230715) "},
      {"3.7.", "0-7-3 0-3-7 (3.7) "},
      {"3/7/23", "2023-3-7 2023-7-3 (3/7/23) "},
      {"7월 3일", "0-7-3 (7월 3일) "},
      {"from 2023-07 to 2023-09", "2023-7-0 (2023-07) 2023-9-0 (2023-09) "},
      {"invoice 4471 of 2023, 1.450,00 in march", "0-3-0 (march) "},
      {"7월 전화요금", "0-7-0 (7월) "},
      {"31.2.2023 W-2", "2023-2-0 (2.2023) "},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(found_in(text), expected) << text;
}

// One answer is needed here, so "01/05/2025" is taken as month first, and a missing day becomes
// the 1st. A year alone is too little.
TEST(WrittenDates, GiveAnIsoDate) {
  const std::pair<const char*, const char*> cases[] = {
      {"5. Januar 2025", "2025-01-05"},
      {"01/05/2025", "2025-01-05"},
      {"mars 2024", "2024-03-01"},
      {"2025/1/5", "2025-01-05"},
      {"2024", "none"},
      {"Tax Year 2023", "none"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(to_iso_date(text).value_or("none"), expected) << text;
  // Leading zeros are not needed, but the day must exist in the calendar, so 30 February is
  // refused.
  EXPECT_TRUE(is_iso_date("2024-1-5"));
  for (const char* text : {"2024/01/05", "2024-01", "5 Jan 2024", "2024-02-30", ""})
    EXPECT_FALSE(is_iso_date(text));
}

}  // namespace
}  // namespace quorva
