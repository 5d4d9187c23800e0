/*
 * Reads names of folders that stand for a date, fills them in from a file's date and checks
 * whether a name fits them. form_of turns a name into its form: the fixed text, with one control
 * character for each year or month. with_date, fits_date and text_beside_date all work on that
 * form, and an empty one means that the name is no placeholder. ToldDate goes the other way and
 * gathers a date from the names of several folders.
 */
#include "sort/plan/date_placeholders.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "base/number_text.h"
#include "base/text.h"
#include "base/written_dates.h"

namespace quorva {
namespace {

// In a form these stand for the digits: "{YYYY}-{MM}" has a year, "-" and a month.
constexpr char kYear = '\1', kMonth = '\2';
constexpr std::string_view kOnlyYear = "\1";

bool is_one_of(const std::string& word, const auto& known) {
  return std::ranges::find(known, word) != std::end(known);
}

// Of "YYYY-MM". Empty for what is no date. A person writes it in any language of the pages, but only brackets
// tell "{Jahre}" from a folder for all years.
std::string form_of_word(std::string_view word, bool has_brackets) {
  // "yy" and "date" count as a year like the others, so with_date puts all four digits for "{YY}",
  // too.
  constexpr std::string_view kYears[] = {"yy", "yyyy", "year", "years", "date"};
  constexpr std::string_view kMonths[] = {"mm", "month", "months"};
  constexpr std::string_view kYearsInBrackets[] = {"jahr", "jahre", "año",  "años", "année", "années",
                                                   "년",   "년도",  "연도", "年",   "年份",  "年度"};
  constexpr std::string_view kMonthsInBrackets[] = {"monat", "monate", "mes", "meses",
                                                    "mois",  "월",     "月",  "月份"};
  std::string form;
  while (true) {
    // Each round takes one part up to a separator: "YYYY-MM" gives the year, "-" and then the
    // month. After a separator at the end, the next part is empty and matches no word, so "YYYY-"
    // is no date.
    const size_t end = std::min(word.find_first_of("-_. "), word.size());
    const std::string part = to_lower(word.substr(0, end));
    const bool is_year = is_one_of(part, kYears) || (has_brackets && is_one_of(part, kYearsInBrackets));
    const bool is_month = is_one_of(part, kMonths) || (has_brackets && is_one_of(part, kMonthsInBrackets));
    if (!is_year && !is_month) return "";
    form += is_year ? kYear : kMonth;
    if (end == word.size()) return form;
    form += word[end];
    word.remove_prefix(end + 1);
  }
}

// They need not match.
std::string_view without_brackets(std::string_view segment) {
  segment = trim(segment);
  const size_t begin = segment.find_first_not_of("[{(<");
  if (begin == std::string_view::npos) return {};
  // For "{}" the two searches pass each other: begin is 1 and the end is 0 + 1, so the length is 0
  // and the result is empty.
  return trim(segment.substr(begin, segment.find_last_not_of("]})>") + 1 - begin));
}

std::string form_of_whole(std::string_view segment) {
  const std::string_view word = without_brackets(segment);
  return form_of_word(word, word != trim(segment));
}

// Empty when the name stands for no date, or for something else, too.
std::string form_of(std::string_view segment) {
  // This takes "YEAR" and "[Month]". "{YYYY}-{MM}" fails here, because only its outer brackets are
  // removed and "yyyy}" is no known word, so the loop below reads it brace by brace.
  if (std::string form = form_of_whole(segment); !form.empty()) return form;
  segment = trim(segment);
  std::string form;
  bool has_date = false;
  while (!segment.empty()) {
    const size_t open = std::min(segment.find('{'), segment.size());
    form += segment.substr(0, open);
    segment.remove_prefix(open);
    if (segment.empty()) break;
    const size_t close = segment.find('}');
    if (close == std::string_view::npos) return "";
    const std::string word = form_of_word(trim(segment.substr(1, close - 1)), true);
    // One unknown word spoils the whole name: "{Client} {Year}" doesn't stand for a date alone.
    if (word.empty()) return "";
    form += word;
    has_date = true;
    segment.remove_prefix(close + 1);
  }
  // The form of a plain name like "Reports" is its own text, so `has_date` has to tell it from a
  // placeholder.
  return has_date ? form : "";
}

bool are_digits(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, is_ascii_digit);
}

bool is_month(std::string_view text) {
  // Both sides have two digits, so comparing them as text gives the same order as comparing
  // numbers.
  return text.size() == 2 && are_digits(text) && text >= "01" && text <= "12";
}

bool has_form(std::string_view name, std::string_view form) {
  for (const char c : form) {
    // A year takes four characters of the name, a month two and fixed text one at a time.
    const size_t length = c == kYear ? 4 : c == kMonth ? 2 : 1;
    const std::string_view part = name.substr(0, length);
    if (part.size() < length) return false;
    if (c == kYear ? !are_digits(part) : c == kMonth ? !is_month(part) : part[0] != c) return false;
    name.remove_prefix(length);
  }
  // Nothing may be left over: "2024-03b" doesn't fit "{YYYY}-{MM}".
  return name.empty();
}

// "3", "03", "March" and "mars" give "03".
std::string month_of(std::string_view word) {
  const std::string name = to_lower(without_accents(word));
  for (int month = 1; month <= 12; ++month) {
    const std::vector<std::string> names = names_of_month(month);
    if (word == std::to_string(month) || word == fmt::format("{:02}", month) ||
        std::ranges::find(names, name) != names.end())
      return fmt::format("{:02}", month);
  }
  // Empty means that the word is no month, which ToldDate::add relies on.
  return "";
}

}  // namespace

bool is_template_segment(std::string_view segment) {
  return !form_of(segment).empty();
}

std::optional<std::string> with_date(std::string_view segment, std::string_view date) {
  std::string name;
  for (const char c : form_of(segment)) {
    // A month needs the first seven characters, "2024-03". With "2024" alone, "{YYYY}" can be
    // filled in but "{YYYY}-{MM}" can't. A segment that is no placeholder has an empty form and
    // gives an empty name, not nothing.
    if (date.size() < (c == kMonth ? 7 : 4)) return std::nullopt;
    if (c == kYear)
      name += date.substr(0, 4);
    else if (c == kMonth)
      name += date.substr(5, 2);
    else
      name += c;
  }
  return name;
}

bool fits_date(std::string_view name, std::string_view segment) {
  name = trim(name);
  // With no words beside the date, "2024-03" fits "YEAR" as well. Whether the segment is a
  // placeholder at all has to be asked first, since an empty form has no words beside it either.
  const bool is_year_or_month = has_form(name, "\1") || has_form(name, "\1-\2") || has_form(name, "\1_\2");
  return has_form(to_lower(name), to_lower(form_of(segment))) ||
         (is_year_or_month && words(text_beside_date(segment)).empty());
}

std::string normalize_date_segment(std::string_view segment) {
  const std::string form = form_of_whole(segment);
  if (form == kOnlyYear) return "YEAR";
  // "[Month]" becomes "{Month}". "Tax {Year}" comes back unchanged, because only a name that is a
  // date as a whole has a form here.
  return form.empty() ? std::string(segment) : fmt::format("{{{}}}", without_brackets(segment));
}

std::string text_beside_date(std::string_view segment) {
  std::string text = form_of(segment);
  // Separators stay: "{YYYY}-{MM}" leaves "-", which callers pass to words to see whether it says
  // anything.
  std::erase_if(text, [](char c) { return c == kYear || c == kMonth; });
  return text;
}

bool ToldDate::add(std::string_view name, std::string_view segment) {
  const std::string text = to_lower(text_beside_date(segment)), own = to_lower(name);
  const std::vector<std::string_view> beside = words(text);
  bool has_date = false;
  for (const std::string_view word : words(own)) {
    // For "Tax 2024" and "Tax {Year}", "tax" belongs to the placeholder and is skipped, and "2024"
    // is taken as the year.
    if (std::ranges::find(beside, word) != beside.end()) continue;
    const bool is_year = word.size() == 4 && are_digits(word);
    std::string& known = is_year ? year_ : month_;
    std::string told = is_year ? std::string(word) : month_of(word);
    // A word that is no month, or that contradicts an earlier folder, ends the call. What was told
    // before that word stays stored.
    if (told.empty() || (!known.empty() && known != told)) return false;
    known = std::move(told);
    has_date = true;
  }
  return has_date;
}

std::string ToldDate::completed_by(std::string_view date) const {
  // Told "2024" and "March", a file of "2024-03-09" keeps its full date, and one of "2023-05-01"
  // gets "2024-03". When only a month was told and the file's is another, the result is empty, as
  // a month without its year is no date.
  const bool is_same = (year_.empty() || date.starts_with(year_)) &&
                       (month_.empty() || (date.size() >= 7 && date.substr(5, 2) == month_));
  if (is_same) return std::string(date);
  return year_.empty() || month_.empty() ? year_ : fmt::format("{}-{}", year_, month_);
}

}  // namespace quorva
