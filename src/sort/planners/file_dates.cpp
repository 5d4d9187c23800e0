/*
 * Dates a file from three sources, tried in the order camera, name, file system, where an empty
 * string means that a source tells nothing. file_date asks for the camera's day first and then
 * weighs the date in the name against the earlier of the creation and modification days. A name is
 * searched for a full date, then for a month, and last for a lone year. Results are compared as
 * text, which works because the year stands first.
 */
#include "sort/planners/file_dates.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/local_date.h"
#include "base/patterns.h"
#include "base/text.h"
#include "base/written_dates.h"
#include "files/paths/file_names.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {

// Cameras write "2023:05:17 14:02:11", or "0000:00:00 00:00:00" when their clock was never set.
std::string date_taken(const InputFile& file) {
  const std::string_view text = text_of(file.facts(), "exifDatetimeOriginal");
  // For "2023:05:17" alone the search finds nothing and gives npos, which is also at least 10, so
  // a text without a time passes.
  const bool is_date =
      text.size() >= 10 && (text[0] == '1' || text[0] == '2') && text.find_first_not_of("0123456789:-") >= 10;
  return is_date ? replace_each(text.substr(0, 10), ':', '-') : std::string();
}

namespace {

constinit const FixedPattern kCountedName(
    R"((?i)^(?:_?dsc[fn]?|_?mg|img|image|cimg|dji|gopr|hpim|mov|mvi|p|photo|pict?|pxl|sam|scan|scn|vid)(?:[ _-]?\d+)+(?: ?\(\d+\))?$)");
constinit const FixedPattern kYear(R"((?<!\d)(?:19[89]|20\d)\d(?!\d))");
constinit const FixedPattern kWord(R"(\p{L}{2})");

// "Tax 2023.pdf"; but 2019 is no year in "IMG_2019.jpg", nor is any in "2019-2024".
std::string year_in_name(std::string_view name) {
  const std::string_view stem = name_stem(name);
  const std::vector<PatternMatch> years = kYear->find_all(stem);
  const bool is_one = years.size() == 1 && kWord->find(stem) && !is_counted_name(name);
  const std::string_view year = is_one ? years.front().groups[0] : std::string_view();
  // Text order drops years to come: "2031" sorts behind "2025-06-01", while "2025" is its
  // beginning and sorts before it.
  return year <= local_date_today() ? std::string(year) : "";
}

// "IMG-20220714-WA0003.jpg", "2022-07-14 Invoice.pdf", "Rent May 2023.pdf"
std::string date_in_name(std::string_view name) {
  std::string month;
  for (const FoundDate& found : find_dates(name)) {
    const WrittenDate& date = found.readings.front();
    if (date.year && date.day) return fmt::format("{:04}-{:02}-{:02}", date.year, date.month, date.day);
    if (date.year && month.empty()) month = fmt::format("{:04}-{:02}", date.year, date.month);
  }
  return month.empty() ? year_in_name(name) : month;
}

}  // namespace

std::string date_made(const InputFile& file) {
  const auto created = unix_secs_to_date(text_of(file.facts(), "createdAt"));
  const auto modified = unix_secs_to_date(file.modified_at());
  if (created && modified) return std::min(*created, *modified);
  return created ? *created : modified.value_or("");
}

std::string file_date(const InputFile& file) {
  if (std::string taken = date_taken(file); !taken.empty()) return taken;
  std::string named = date_in_name(file.name()), made = date_made(file);
  // An empty name date begins every text, so the made date wins then. "2022-07" gives way to a
  // made date of "2022-07-14", which is finer, but "2021" stands against it.
  return made.starts_with(named) ? made : named;
}

bool is_counted_name(std::string_view name) {
  return kCountedName->matches(name_stem(name));
}

}  // namespace quorva
