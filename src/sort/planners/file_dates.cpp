#include "sort/planners/file_dates.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "base/written_dates.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {

// Cameras write "2023:05:17 14:02:11", or "0000:00:00 00:00:00" when their clock was never set.
std::string date_taken(const InputFile& file) {
  const std::string_view text = text_of(file.facts(), "exifDatetimeOriginal");
  const bool is_date =
      text.size() >= 10 && (text[0] == '1' || text[0] == '2') && text.find_first_not_of("0123456789:-") >= 10;
  return is_date ? replace_each(text.substr(0, 10), ':', '-') : std::string();
}

namespace {

// "IMG-20220714-WA0003.jpg", "2022-07-14 Invoice.pdf"
std::string date_in_name(std::string_view name) {
  for (const FoundDate& found : find_dates(name)) {
    const WrittenDate& date = found.readings.front();
    if (date.year && date.day) return fmt::format("{:04}-{:02}-{:02}", date.year, date.month, date.day);
  }
  return {};
}

std::string date_made(const InputFile& file) {
  const auto created = unix_secs_to_date(text_of(file.facts(), "createdAt"));
  const auto modified = unix_secs_to_date(file.modified_at());
  if (created && modified) return std::min(*created, *modified);
  return created ? *created : modified.value_or("");
}

}  // namespace

std::string file_date(const InputFile& file) {
  if (std::string taken = date_taken(file); !taken.empty()) return taken;
  const std::string named = date_in_name(file.name());
  return named.empty() ? date_made(file) : named;
}

}  // namespace quorva
