#include "documents/text/number_formats.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string>

namespace quorva {
namespace {

constexpr size_t kMostStyles = 65'536;  // Excel allows fewer.
constexpr int64_t kSecondsOfDay = 86'400;

std::string time_of_day(int64_t seconds) {
  const std::string minutes = fmt::format("{:02}:{:02}", seconds / 3600, seconds / 60 % 60);
  return seconds % 60 == 0 ? minutes : fmt::format("{}:{:02}", minutes, seconds % 60);
}

// Day 60 is the 29th of February 1900, which never was; from then on all days count one too many.
std::string date_of(int64_t day) {
  using namespace std::chrono;
  if (day == 60) return "1900-02-29";
  const year_month_day date(sys_days(1899y / December / (day < 60 ? 31 : 30)) + days(day));
  return fmt::format("{:04}-{:02}-{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

}  // namespace

void NumberFormats::add_format(uint32_t id, std::string_view code) {
  if (formats_.size() < kMostStyles) formats_.insert_or_assign(id, form_of(code));
}

void NumberFormats::add_style(uint32_t format_id) {
  if (styles_.size() < kMostStyles) styles_.push_back(format_id);
}

void NumberFormats::write(double number, size_t style, SheetText& text) const {
  constexpr double kYear10000 = 2'958'466;
  const Form form = form_of_style(style);
  if (form == Form::kNumber || !(number >= 0 && number < kYear10000)) return text.add_number(number);
  const int64_t seconds = std::llround(number * kSecondsOfDay);
  const int64_t day = seconds / kSecondsOfDay;
  if (form == Form::kDuration || day == 0) return text.add_cell(time_of_day(seconds));
  const std::string date = date_of(day + (counts_from_1904_ ? 1462 : 0));
  const int64_t time = seconds % kSecondsOfDay;
  text.add_cell(time == 0 ? date : date + " " + time_of_day(time));
}

// A date has letters for its parts. Those in quotes, in brackets, and behind a sign that takes the next
// character as it is, say something else; "[h]" counts the hours on beyond a day.
NumberFormats::Form NumberFormats::form_of(std::string_view code) {
  constexpr std::string_view kPartsOfDates = "dmyhsDMYHS";
  Form form = Form::kNumber;
  for (size_t i = 0; i < code.size(); ++i) {
    const char c = code[i];
    if (c == '\\' || c == '_' || c == '*') {
      ++i;
    } else if (c == '"') {
      i = std::min(code.find('"', i + 1), code.size());
    } else if (c == '[') {
      const size_t end = std::min(code.find(']', i), code.size());
      if (code.substr(i + 1, end - i - 1).find_first_not_of("hmsHMS") == code.npos) return Form::kDuration;
      i = end;
    } else if (kPartsOfDates.find(c) != kPartsOfDates.npos) {
      form = Form::kDate;
    }
  }
  return form;
}

// Files don't tell the codes of formats that Excel knows by itself. Those from 27 and 50 on are dates in
// Chinese, Japanese and Korean.
NumberFormats::Form NumberFormats::usual_form(uint32_t format_id) {
  if (format_id == 46) return Form::kDuration;
  const auto is_in = [&](uint32_t first, uint32_t last) { return format_id >= first && format_id <= last; };
  return is_in(14, 22) || is_in(27, 36) || is_in(45, 47) || is_in(50, 58) ? Form::kDate : Form::kNumber;
}

NumberFormats::Form NumberFormats::form_of_style(size_t style) const {
  if (style >= styles_.size()) return Form::kNumber;
  const auto told = formats_.find(styles_[style]);
  return told != formats_.end() ? told->second : usual_form(styles_[style]);
}

}  // namespace quorva
