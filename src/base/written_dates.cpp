#include "base/written_dates.h"

#include <fmt/format.h>
#include <unicode/dtfmtsym.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <span>

#include "base/characters.h"
#include "base/text.h"

namespace quorva {
namespace {

constexpr const char* kLanguages[] = {"en", "de", "es", "fr", "ko", "zh-CN", "zh-TW"};

// What may stand between the parts of a date, beside signs.
constexpr std::string_view kBetween[] = {"de", "del", "of", "st", "nd", "rd", "th", "er"};
// Follow a year, a month or a day. Each is a word of its own: "2023年7月电费".
constexpr std::string_view kYears[] = {"年", "년"};
constexpr std::string_view kMonths[] = {"月", "월"};
constexpr std::string_view kDays[] = {"日", "일", "號", "号"};

bool is_one_of(std::string_view word, std::span<const std::string_view> list) {
  return std::ranges::find(list, word) != list.end();
}
bool is_unit(std::string_view word) {
  return is_one_of(word, kYears) || is_one_of(word, kMonths) || is_one_of(word, kDays);
}

struct MonthName {
  std::string name;
  int month = 0;
  std::string_view language;
};

const std::vector<MonthName>& month_names() {
  using Symbols = icu::DateFormatSymbols;
  static const auto kNames = [] {
    std::vector<MonthName> names;
    const auto add = [&](std::string name, int month, std::string_view language) {
      while (name.ends_with('.')) name.pop_back();
      const auto is_same = [&](const MonthName& known) {
        return known.name == name && known.language == language;
      };
      if (is_letter(name.front()) || static_cast<signed char>(name.front()) < 0) {
        if (std::ranges::none_of(names, is_same)) names.push_back({std::move(name), month, language});
      }
    };
    for (const char* language : kLanguages) {
      UErrorCode error = U_ZERO_ERROR;
      const Symbols symbols(icu::Locale(language), error);
      for (const auto context : {Symbols::FORMAT, Symbols::STANDALONE}) {
        for (const auto width : {Symbols::WIDE, Symbols::ABBREVIATED}) {
          int32_t count = 0;
          const icu::UnicodeString* months = symbols.getMonths(count, context, width);
          for (int32_t month = 0; U_SUCCESS(error) && month < count; ++month) {
            std::string name;
            name = without_accents(to_lower(months[month].toUTF8String(name)));
            add(name, month + 1, language);
            // "sep" for "september", as in names of files.
            if (name.front() > 0) add(std::string(first_characters(name, 3)), month + 1, language);
          }
        }
      }
    }
    return names;
  }();
  return kNames;
}

// A number or the name of a month, and what stands before it.
struct Part {
  int number = 0;  // 0 for a name.
  size_t digits = 0;
  int month = 0;  // Of a name.
  std::string_view text;
  bool is_near = false;     // Only signs and small words stand between it and the part before.
  bool has_sign = false;    // Among them one that is no gap: "7.2023", "2023年7"
  std::string_view unit{};  // Behind it.

  bool is_year() const { return digits == 4 && number >= 1000 && number < 3000; }
  bool is_likely_year() const { return is_year() && number >= 1900 && number <= 2200; }
  bool is_small() const { return digits == 1 || digits == 2; }
};

struct Parts {
  std::vector<Part> all;
  std::string_view rest;    // Behind the last.
  bool has_others = false;  // Words that belong to no date.
};

Parts parts_of(std::string_view text) {
  Parts parts;
  bool is_near = true;
  bool has_sign = false;
  const auto add = [&](Part part) {
    part.is_near = is_near;
    part.has_sign = has_sign;
    is_near = true;
    has_sign = false;
    parts.all.push_back(std::move(part));
  };
  while (!text.empty()) {
    const std::string_view from_here = text;
    const auto taken = [&] { return from_here.substr(0, from_here.size() - text.size()); };
    const auto take_while = [&](auto test) {
      while (!text.empty()) {
        std::string_view after = text;
        if (!test(take_character(after))) return;
        text = after;
      }
    };
    const auto is_digit = [](UChar32 character) { return character >= '0' && character <= '9'; };
    const UChar32 first = take_character(text);
    if (is_digit(first)) {
      take_while(is_digit);
      Part part;
      part.text = taken();
      part.digits = part.text.size();
      std::from_chars(part.text.data(), part.text.data() + part.text.size(), part.number);
      std::string_view after = text;
      while (after.starts_with(' ')) after.remove_prefix(1);
      const std::string_view unit = first_characters(after, 1);
      add(part);
      if (!is_unit(unit)) continue;
      parts.all.back().unit = unit;
      text = after.substr(unit.size());
      parts.all.back().text = taken();
      has_sign = true;
    } else if (is_letter(first)) {
      take_while(is_letter);
      const std::string word = without_accents(to_lower(taken()));
      const auto name = std::ranges::find(month_names(), word, &MonthName::name);
      if (name != month_names().end()) {
        add({.month = name->month, .text = taken()});
      } else if (!is_one_of(word, kBetween)) {
        is_near = false;
        parts.has_others = true;
      }
    } else if (first == '.' || first == '/' || first == '-') {
      if (has_sign) is_near = false;  // "3--7"
      has_sign = true;
    } else if (first != ',' && !is_white_space(first)) {
      is_near = false;
    }
  }
  return parts;
}

bool is_possible(const WrittenDate& date) {
  if (date.month < 1 || date.month > 12) return false;
  if (date.day == 0) return date.year > 0;
  const int year = date.year ? date.year : 2024;  // Which has a 29 February.
  return (std::chrono::year(year) / date.month / date.day).ok();
}

// What the parts say together, whatever stands around them.
std::vector<WrittenDate> readings_of(std::span<const Part> parts) {
  std::vector<WrittenDate> readings;
  const auto add = [&](int year, int month, int day) {
    const WrittenDate date{year, month, day};
    if (is_possible(date) && std::ranges::find(readings, date) == readings.end()) readings.push_back(date);
  };
  const auto is_named = [](const Part& part) { return part.month > 0; };
  const auto name = std::ranges::find_if(parts, is_named);
  const auto year_of = [](const Part& part) {
    return part.is_year() ? part.number : part.digits == 2 ? 2000 + part.number : 0;
  };

  if (parts.size() == 1 && parts[0].digits == 8) {
    const int number = parts[0].number;
    if (number / 10'000 >= 1900 && number / 10'000 <= 2200)
      add(number / 10'000, number / 100 % 100, number % 100);
  } else if (name != parts.end()) {
    if (std::ranges::count_if(parts, is_named) > 1) return {};
    std::vector<Part> numbers;
    for (const Part& part : parts) {
      if (!is_named(part)) numbers.push_back(part);
    }
    if (numbers.size() == 2) {
      if (numbers[0].is_year()) std::swap(numbers[0], numbers[1]);
      if (numbers[0].is_small() && year_of(numbers[1]))
        add(year_of(numbers[1]), name->month, numbers[0].number);
    } else if (numbers.size() == 1) {
      if (numbers[0].is_year()) add(numbers[0].number, name->month, 0);
      if (numbers[0].is_small() && numbers[0].number) add(0, name->month, numbers[0].number);
    }
  } else if (parts.size() == 3 && parts[1].has_sign && parts[2].has_sign) {
    const Part& first = parts[0];
    const Part& second = parts[1];
    const Part& third = parts[2];
    if (first.is_year() && second.is_small() && third.is_small() && third.number) {
      add(first.number, second.number, third.number);
    } else if (first.is_small() && second.is_small() && first.number && second.number && year_of(third)) {
      const bool month_leads = first.text.data()[first.text.size()] == '/';
      if (month_leads) add(year_of(third), first.number, second.number);
      add(year_of(third), second.number, first.number);
      add(year_of(third), first.number, second.number);
    }
  } else if (parts.size() == 2 && parts[1].has_sign) {
    const Part& first = parts[0];
    const Part& second = parts[1];
    if (first.is_likely_year() && second.is_small()) add(first.number, second.number, 0);
    if (second.is_likely_year() && first.is_small()) add(second.number, first.number, 0);
    if (first.is_small() && second.is_small() && first.number && second.number) {
      if (!is_one_of(first.unit, kMonths)) add(0, second.number, first.number);
      add(0, first.number, second.number);
    }
  }
  return readings;
}

std::string_view text_of(std::span<const Part> parts) {
  return {parts.front().text.data(), parts.back().text.data() + parts.back().text.size()};
}

}  // namespace

std::optional<WrittenDate> read_date(std::string_view text) {
  text = trim(text);
  while (text.ends_with('.')) text.remove_suffix(1);
  if (text.size() > 10 && text[4] == '-' && text[10] == 'T') text = text.substr(0, 10);  // A time follows.
  const Parts parts = parts_of(text);
  if (parts.all.empty() || parts.has_others || text_of(parts.all) != text) return std::nullopt;
  if (std::ranges::any_of(parts.all, [](const Part& part) { return !part.is_near; })) return std::nullopt;
  if (parts.all.size() == 1 && parts.all[0].is_likely_year()) return WrittenDate{parts.all[0].number};
  const std::vector<WrittenDate> readings = readings_of(parts.all);
  return readings.empty() || readings[0].year == 0 ? std::nullopt : std::optional(readings[0]);
}

std::vector<FoundDate> find_dates(std::string_view text) {
  const Parts parts = parts_of(text);
  const std::span<const Part> all = parts.all;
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
  return date && date->day && text.size() <= 10 && text.find('-') == 4 &&
         text.find_first_not_of("0123456789-") == text.npos;
}

std::vector<std::string> other_names_of_month(std::string_view name) {
  std::vector<std::string> names;
  for (const MonthName& typed : month_names()) {
    if (typed.name != name) continue;
    for (const MonthName& other : month_names()) {
      if (other.month == typed.month && other.language == typed.language && other.name != name &&
          std::ranges::find(names, other.name) == names.end())
        names.push_back(other.name);
    }
  }
  return names;
}

std::vector<std::string> names_of_month(int month) {
  std::vector<std::string> names;
  for (const MonthName& name : month_names()) {
    if (name.month == month && std::ranges::find(names, name.name) == names.end()) names.push_back(name.name);
  }
  return names;
}

}  // namespace quorva
