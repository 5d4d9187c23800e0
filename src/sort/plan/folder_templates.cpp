#include "sort/plan/folder_templates.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_paths.h"

namespace quorva {
namespace {

bool is_placeholder(std::string_view segment) {
  return is_template_segment(segment) || is_named_placeholder(segment);
}

template <class Test>
bool any_segment(std::string_view folder, Test test) {
  return std::ranges::any_of(split(folder, '/'), test);
}

bool are_digits(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

// "2024", "2024-03" or "2024_03"
bool is_year_or_month(std::string_view name) {
  if (name.size() == 4) return are_digits(name);
  return name.size() == 7 && are_digits(name.substr(0, 4)) && (name[4] == '-' || name[4] == '_') &&
         are_digits(name.substr(5));
}

bool fits(std::string_view name, std::string_view segment) {
  if (is_template_segment(segment)) return is_year_or_month(trim(name));
  if (!is_named_placeholder(segment)) return name == segment;
  const std::string_view value = trim(name);
  return !value.empty() && value != "." && value != ".." && !is_placeholder(value);
}

std::string normalize_segment(std::string_view segment) {
  if (is_template_segment(segment)) return "YEAR";
  const std::string_view name = trim(segment);
  const bool has_brackets =
      (name.starts_with('<') && name.ends_with('>')) || (name.starts_with('[') && name.ends_with(']'));
  const std::string_view inside = has_brackets ? trim(name.substr(1, name.size() - 2)) : std::string_view();
  return inside.empty() ? std::string(segment) : fmt::format("{{{}}}", inside);
}

}  // namespace

FoldersThere::FoldersThere(std::span<const std::string> folders) {
  for (std::string& path : folder_paths_with_ancestors(folders)) paths_.insert(std::move(path));
}

std::string_view FoldersThere::part_to_make(std::string_view folder) const {
  size_t begin = 0;
  while (begin < folder.size()) {
    const size_t end = std::min(folder.find('/', begin), folder.size());
    if (!paths_.contains(folder.substr(0, end))) break;
    begin = std::min(end + 1, folder.size());
  }
  return folder.substr(begin);
}

bool is_template_segment(std::string_view segment) {
  constexpr std::string_view kWords[] = {"yy",    "mm",    "year",   "yyyy",    "date",
                                         "years", "month", "months", "yyyy-mm", "yyyy_mm"};
  segment = trim(segment);
  const size_t begin = segment.find_first_not_of("[{(<");
  if (begin == std::string_view::npos) return false;
  const std::string_view word = trim(segment.substr(begin, segment.find_last_not_of("]})>") + 1 - begin));
  return std::ranges::any_of(kWords,
                             [&](std::string_view known) { return equal_but_ascii_case(word, known); });
}

bool is_named_placeholder(std::string_view segment) {
  segment = trim(segment);
  return segment.size() >= 3 && segment.front() == '{' && segment.back() == '}' &&
         !trim(segment.substr(1, segment.size() - 2)).empty() && !is_template_segment(segment);
}

bool path_has_template_segment(std::string_view folder) {
  return any_segment(folder, is_template_segment);
}

bool path_has_brace_segment(std::string_view folder) {
  return any_segment(folder, is_named_placeholder);
}

bool path_has_placeholder(std::string_view folder) {
  return any_segment(folder, is_placeholder);
}

bool path_has_blank(std::string_view folder) {
  const auto is_lower = [](char c) { return c >= 'a' && c <= 'z'; };
  return any_segment(folder, [&](std::string_view segment) {
    // "Date" and "MM" may well be names.
    const bool is_plain = segment.find_first_of("[{(<") == std::string_view::npos;
    const bool may_be_name = is_plain && (segment.size() <= 2 || std::ranges::any_of(segment, is_lower));
    return is_placeholder(segment) && !may_be_name;
  });
}

std::string normalize_folder_template(std::string_view folder, const FoldersThere& there) {
  const std::string_view to_make = there.part_to_make(folder);
  std::vector<std::string> segments;
  for (const std::string_view segment : split(to_make, '/')) segments.push_back(normalize_segment(segment));
  return fmt::format("{}{}", folder.substr(0, folder.size() - to_make.size()), fmt::join(segments, "/"));
}

size_t max_named_placeholders(std::span<const std::string> folders) {
  size_t most = 0;
  for (const std::string& folder : folders) {
    most = std::max<size_t>(most, std::ranges::count_if(split(folder, '/'), is_named_placeholder));
  }
  return most;
}

std::vector<std::string_view> folder_segments(std::string_view folder) {
  return split(without_outer_slashes(folder), '/');
}

std::string join_segments(std::span<const std::string_view> segments) {
  return fmt::format("{}", fmt::join(segments, "/"));
}

bool folder_matches_pattern(std::string_view folder, std::string_view pattern) {
  const std::vector<std::string_view> names = folder_segments(folder);
  const std::vector<std::string_view> segments = folder_segments(pattern);
  if (names.size() < segments.size()) {
    const auto last = std::find_if(segments.rbegin(), segments.rend(), is_placeholder);
    const size_t up_to_last = segments.rend() - last;  // 0 without a placeholder.
    if (up_to_last == 0 || names.size() <= up_to_last) return false;
  }
  const size_t count = std::min(names.size(), segments.size());
  return std::equal(names.begin(), names.begin() + count, segments.begin(), fits);
}

}  // namespace quorva
