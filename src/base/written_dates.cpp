/*
 * Reads dates in two steps. parts_of() cuts a text into numbers and names of months and notes what
 * stands before each; readings_of() then tries the orders of year, month and day on neighbouring
 * parts and keeps those that the calendar has. read_date() wants the parts to cover its whole text
 * and takes the first reading, while find_dates() looks for the longest date from each part on and
 * keeps every reading. Parts and found dates are views into the caller's text, which has to
 * outlive them.
 */
#include "base/written_dates.h"

#include <fmt/format.h>
#include <unicode/dtfmtsym.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <set>
#include <span>

#include "base/patterns.h"
#include "base/text.h"

namespace quorva {
namespace {

constexpr const char* kLanguages[] = {"en", "de", "es", "fr", "ko", "zh-CN", "zh-TW"};

// A number, perhaps with its ending ("15th") or with the word that some languages put behind a year, a month
// or a day; or a word.
const FixedPattern kPiece(
    R"(([0-9]+)(?:(?:st|nd|rd|th|er)(?!\p{L})|\s?([年년月월日일號号]))?|[\p{L}\p{M}]+)");
// What may stand between two parts of a date: signs, and these words.
const FixedPattern kGap(R"(^[\s,]*[./-]?[\s,]*$)");
constexpr std::string_view kSmallWords[] = {"de", "del", "of"};

// The name is folded as parts_of() folds a word: lower case, no accents, no closing point.
struct MonthName {
  std::string name;
  int month = 0;
};

const std::vector<MonthName>& month_names() {
  using Symbols = icu::DateFormatSymbols;
  // Built at the first call, and once even when several threads come together. Where languages
  // share a name, the search in parts_of() takes the first in this list.
  static const auto kNames = [] {
    std::vector<MonthName> names;
    for (const char* language : kLanguages) {
      UErrorCode error = U_ZERO_ERROR;
      const Symbols symbols(icu::Locale(language), error);
      for (const auto width : {Symbols::WIDE, Symbols::ABBREVIATED}) {
        int32_t count = 0;
        const icu::UnicodeString* first = symbols.getMonths(count, Symbols::FORMAT, width);
        if (U_FAILURE(error)) continue;
        int month = 0;
        for (const icu::UnicodeString& written : std::span(first, count)) {
          ++month;
          std::string name;
          name = without_accents(to_lower(written.toUTF8String(name)));
          if (name.ends_with('.')) name.pop_back();
          // Names of files have "sep" for "september".
          for (const size_t length : {name.size(), size_t{3}}) {
            // A name of three letters, such as "may", goes in twice. The search doesn't mind, and
            // names_of_month() drops doubles.
            const bool is_name = static_cast<unsigned char>(name.front()) > '9';  // "7月" is a number.
            if (is_name) names.push_back({std::string(first_characters(name, length)), month});
          }
        }
      }
    }
    return names;
  }();
  return kNames;
}

// A number or the name of a month.
struct Part {
  std::string_view text{};
  std::string_view unit{};  // Behind a number.
  int number = 0;
  size_t digits = 0;
  int month = 0;          // Of a name.
  bool is_near = false;   // Nothing but signs and small words stands between it and the part before.
  bool has_sign = false;  // One of them is no gap: "7.2023", "2023年7".

  // What it says as a 'y'ear, 'm'onth or 'd'ay; 0 when it can't be that.
  int as(char role) const {
    // Each entry begins with the role that its units stand for, so the 7 of "7月" can be a month
    // and is 0 as a year or a day.
    constexpr std::string_view kUnits[] = {"y年년", "m月월", "d日일號号"};
    const auto is_own = [&](std::string_view units) { return units.find(unit) != units.npos; };
    if (!unit.empty() && std::ranges::find_if(kUnits, is_own)->front() != role) return 0;
    if (role == 'm' && month) return month;
    // A year has four digits, from 1000 to 2999; a month or a day has two at most. Whether there
    // is a 13th month or a 31 June is left to the calendar check in readings_of().
    if (month || (role == 'y' ? digits != 4 || number < 1000 || number > 2999 : digits > 2)) return 0;
    return number;
  }
};

// `next` gathers what is known of the coming part, over skipped words too, and starts afresh only
// when a part is pushed. In "15 de julio" the "de" leaves "julio" near; any word that is neither a
// month nor small would part them for good.
std::vector<Part> parts_of(std::string_view text) {
  std::vector<Part> parts;
  Part next{.is_near = true};
  size_t end = 0;
  for (const PatternMatch& match : kPiece->find_all(text)) {
    const std::string_view gap = text.substr(end, match.begin - end);
    end = match.end;
    next.is_near &= kGap->matches(gap);
    next.has_sign |= gap.find_first_of("./-") != gap.npos;
    next.text = match.groups[0];
    if (const std::string_view digits = match.groups[1]; !digits.empty()) {
      next.digits = digits.size();
      // A number too large for an int stays 0, but keeps its count of digits, which fits no role.
      std::from_chars(digits.data(), digits.data() + digits.size(), next.number);
      next.unit = match.groups[2];
    } else {
      const std::string word = without_accents(to_lower(next.text));
      const auto name = std::ranges::find(month_names(), word, &MonthName::name);
      if (name == month_names().end()) {
        next.is_near &= std::ranges::find(kSmallWords, word) != std::end(kSmallWords);
        continue;
      }
      next.month = name->month;
    }
    parts.push_back(next);
    // A unit separates as well as a sign does: in "2023年7" the 7 counts as having one.
    next = {.is_near = true, .has_sign = !next.unit.empty()};
  }
  return parts;
}

// Guards the places where a bare number is taken for a year on little evidence.
bool is_likely(int year) {
  return year >= 1900 && year <= 2200;
}

// What the parts say together, whatever stands around them.
std::vector<WrittenDate> readings_of(std::span<const Part> parts) {
  std::vector<WrittenDate> readings;
  const auto add = [&](WrittenDate date) {
    const int year = date.year ? date.year : 2024;  // Which has a 29 February.
    // Day 0, a whole month, is tried as the 1st. "5.5." fits as day and month both ways round and
    // is kept once.
    const bool is_possible = (std::chrono::year(year) / date.month / std::max(date.day, 1)).ok();
    if (is_possible && std::ranges::find(readings, date) == readings.end()) readings.push_back(date);
  };
  if (parts.size() == 1) {
    // 20230715 gives 2023, then 202307 % 100 = 7, then 15. With 12345678 the year would be 1234,
    // which is not likely, so it stays a number.
    const int number = parts[0].digits == 8 ? parts[0].number : 0;
    if (is_likely(number / 10'000)) add({number / 10'000, number / 100 % 100, number % 100});
    // "July" and "7월" are months by themselves. "15日" gives month 0 here, which the calendar check
    // drops.
    if (parts[0].month || !parts[0].unit.empty()) add({0, parts[0].as('m'), 0});
    return readings;
  }

  const bool has_name = std::ranges::any_of(parts, [](const Part& part) { return part.month > 0; });
  const auto has_sign = [](const Part& part) { return part.has_sign; };
  // Bare numbers need a sign or a unit between them, or "3 7" would be a date. The sign before the
  // first part says nothing about this date.
  if (!has_name && !std::ranges::all_of(parts.subspan(1), has_sign)) return {};
  using Orders = std::vector<std::string_view>;
  // Another part follows here, so the character behind the first one is still inside the text.
  const bool month_leads = parts[0].text.data()[parts[0].text.size()] == '/';
  // The order of trying is the order of preference. "3/7/2023" is 7 March first and 3 July second;
  // "15/7/2023" has only the second, as there is no month 15.
  for (const std::string_view order : parts.size() == 2 ? Orders{"my", "ym", "dm", "md"}
                                      : month_leads     ? Orders{"ymd", "mdy", "dmy"}
                                                        : Orders{"ymd", "dmy", "mdy"}) {
    WrittenDate date;
    bool fits = true;
    for (size_t place = 0; place < order.size(); ++place) {
      const char role = order[place];
      int& value = role == 'y' ? date.year : role == 'm' ? date.month : date.day;
      value = parts[place].as(role);
      // Two digits make a year only in the third place: "15.7.23" is 2023.
      if (role == 'y' && place == 2 && parts[place].digits == 2) value = 2000 + parts[place].number;
      // With two bare numbers the year must be likely: "7.1850" is no date, but "July 1850" is.
      fits = fits && value > 0 && (role != 'y' || has_name || order.size() == 3 || is_likely(value));
    }
    if (fits) add(date);
  }
  return readings;
}

// Spans everything from the first part to the last, gaps included, so the parts must come from one
// text.
std::string_view text_of(std::span<const Part> parts) {
  return {parts.front().text.data(), parts.back().text.data() + parts.back().text.size()};
}

}  // namespace

std::optional<WrittenDate> read_date(std::string_view text) {
  text = trim(text);
  while (text.ends_with('.')) text.remove_suffix(1);
  // Otherwise the hours and minutes of "2023-07-15T10:30" would be further parts.
  if (text.size() > 10 && text[4] == '-' && text[10] == 'T') text = text.substr(0, 10);  // A time follows.
  const std::vector<Part> parts = parts_of(text);
  // Words before the first part or behind the last show up only in the comparison of the texts;
  // those in between make a part not near.
  const bool is_all = !parts.empty() && text_of(parts) == text && std::ranges::all_of(parts, &Part::is_near);
  if (!is_all) return std::nullopt;
  // A year alone is read here and not in readings_of(), so find_dates() doesn't report every
  // "2023" in a text.
  if (parts.size() == 1 && parts[0].digits == 4 && is_likely(parts[0].number))
    return WrittenDate{parts[0].number};
  const std::vector<WrittenDate> readings = readings_of(parts);
  return readings.empty() || readings[0].year == 0 ? std::nullopt : std::optional(readings[0]);
}

std::vector<FoundDate> find_dates(std::string_view text) {
  const std::vector<Part> parts = parts_of(text);
  const std::span<const Part> all = parts;
  std::vector<FoundDate> dates;
  for (size_t begin = 0; begin < all.size();) {
    size_t reach = 1;
    while (reach < 3 && begin + reach < all.size() && all[begin + reach].is_near) ++reach;
    for (; reach > 0; --reach) {
      const auto together = all.subspan(begin, reach);
      std::vector<WrittenDate> readings = readings_of(together);
      if (readings.empty()) continue;
      dates.push_back({text_of(together), std::move(readings)});
      break;
    }
    // After a date, goes on behind it; after none, by one part. In "7 15.7.2023" nothing begins at
    // the 7, and the date is found from the 15 on.
    begin += std::max<size_t>(reach, 1);
  }
  return dates;
}

std::optional<std::string> to_iso_date(std::string_view text) {
  const auto date = read_date(text);
  if (!date || !date->month) return std::nullopt;
  return fmt::format("{:04}-{:02}-{:02}", date->year, date->month, std::max(date->day, 1));
}

bool is_iso_date(std::string_view text) {
  const auto date = read_date(text);
  // These turn away other spellings that read_date() takes: "20230715" has no hyphen, "15-7-2023"
  // has it too early, and "2025-01-05." has a point.
  return date && date->day && text.size() <= 10 && text.find('-') == 4 &&
         text.find_first_not_of("0123456789-") == text.npos;
}

std::vector<std::string> names_of_month(int month) {
  std::set<std::string> names;
  for (const MonthName& name : month_names()) {
    if (name.month == month) names.insert(name.name);
  }
  return {names.begin(), names.end()};
}

}  // namespace quorva
