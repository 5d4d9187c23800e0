/*
 * Reads, tests and fills placeholders in folder paths, one name between slashes at a time. A name
 * is a date placeholder, a named one in braces, or plain text, and this decides how it is compared
 * and rewritten. FoldersThere keeps the paths that exist, and its part_to_make splits a path into
 * a head that is copied untouched and a tail in which placeholders count. The matching functions
 * instead lay a folder beside a pattern, name by name, and don't ask what exists.
 */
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

// A plain name must be equal to the letter. A named placeholder takes whatever is not blank,
// except "." and "..", which would lead elsewhere, and another placeholder: "{Client}" takes
// "Smith" but not "{Name}".
bool fits(std::string_view name, std::string_view segment) {
  if (is_template_segment(segment)) return fits_date(name, segment);
  if (!is_named_placeholder(segment)) return name == segment;
  const std::string_view value = trim(name);
  return !value.empty() && value != "." && value != ".." && !is_placeholder(value);
}

std::string normalize_segment(std::string_view segment) {
  if (is_template_segment(segment)) return normalize_date_segment(segment);
  const std::string_view name = trim(segment);
  const bool has_brackets =
      (name.starts_with('<') && name.ends_with('>')) || (name.starts_with('[') && name.ends_with(']'));
  // With both brackets found the name has at least two characters, so the subtraction cannot wrap.
  // "<>" leaves nothing inside and stays as written.
  const std::string_view inside = has_brackets ? trim(name.substr(1, name.size() - 2)) : std::string_view();
  return inside.empty() ? std::string(segment) : fmt::format("{{{}}}", inside);
}

}  // namespace

FoldersThere::FoldersThere(std::span<const std::string> folders) {
  for (std::string& path : folder_paths_with_ancestors(folders)) paths_.insert(std::move(path));
}

// Goes down from the top and stops at the first path that isn't there, which is why the set needs
// the ancestors, too. The result is always a tail of `folder` itself, so callers get the head by
// subtracting the sizes.
std::string_view FoldersThere::part_to_make(std::string_view folder) const {
  size_t begin = 0;
  while (begin < folder.size()) {
    const size_t end = std::min(folder.find('/', begin), folder.size());
    if (!paths_.contains(folder.substr(0, end))) break;
    // Steps over the slash, but not past the end, where substr would throw.
    begin = std::min(end + 1, folder.size());
  }
  return folder.substr(begin);
}

bool is_named_placeholder(std::string_view segment) {
  segment = trim(segment);
  // "{}" is too short and "{ }" has only a blank inside, so neither is a placeholder.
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
    // "YEAR" counts, having more than two letters and no small one. A bracket settles it for
    // "[Month]", whatever its letters.
    return is_placeholder(segment) && !may_be_name;
  });
}

std::string normalize_folder_template(std::string_view folder, const FoldersThere& there) {
  const std::string_view to_make = there.part_to_make(folder);
  std::vector<std::string> segments;
  for (const std::string_view segment : split(to_make, '/')) segments.push_back(normalize_segment(segment));
  // The head still ends with its slash: with "Clients" there, "Clients/<Client>" is "Clients/" and
  // "{Client}".
  return fmt::format("{}{}", folder.substr(0, folder.size() - to_make.size()), fmt::join(segments, "/"));
}

std::optional<std::string> with_dates(std::string_view folder, const FoldersThere& there,
                                      std::string_view date) {
  const std::string_view to_make = there.part_to_make(folder);
  std::string path(folder.substr(0, folder.size() - to_make.size()));
  for (const std::string_view name : split(to_make, '/')) {
    // The names are views into `to_make`, so only the first begins at its address. It gets no
    // slash, because the head brings one.
    if (name.data() != to_make.data()) path += '/';
    // Named placeholders pass through: "{Client}/{YYYY}" becomes "{Client}/2024".
    const auto dated = is_template_segment(name) ? with_date(name, date) : std::string(name);
    if (!dated) return std::nullopt;
    path += *dated;
  }
  return path;
}

size_t max_named_placeholders(std::span<const std::string> folders) {
  size_t most = 0;
  for (const std::string& folder : folders) {
    // The type is spelled out because count_if gives a signed number.
    most = std::max<size_t>(most, std::ranges::count_if(split(folder, '/'), is_named_placeholder));
  }
  return most;
}

// The names are views into the caller's text, which has to outlive them.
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
    // Searched from the back, so `up_to_last` is the position of the last placeholder, counted
    // from 1. For "{Client}/{YYYY}/Letters/Old" it is 2: "Smith/2024/Letters" may pass with three
    // names, "Smith/2024" may not.
    const auto last = std::find_if(segments.rbegin(), segments.rend(), is_placeholder);
    const size_t up_to_last = segments.rend() - last;  // 0 without a placeholder.
    if (up_to_last == 0 || names.size() <= up_to_last) return false;
  }
  // What a longer folder has below the pattern is not compared.
  const size_t count = std::min(names.size(), segments.size());
  return std::equal(names.begin(), names.begin() + count, segments.begin(), fits);
}

// Works in two passes: the first checks the names and gathers what they tell of the date, the
// second writes the date names anew. They can't be one, since a name may tell more than its own
// place asks: "2024-03" at "{YYYY}" also gives the month for a missing "{MM}".
std::optional<std::string> dated_as_in(std::string_view pattern, std::string_view folder,
                                       std::string_view date) {
  const std::vector<std::string_view> segments = folder_segments(pattern);
  const std::vector<std::string_view> names = folder_segments(folder);
  std::vector<std::string> dated(names.begin(), names.end());
  dated.resize(std::max(names.size(), segments.size()));
  ToldDate told;
  for (size_t i = 0; i < segments.size(); ++i) {
    const bool is_missing = i >= names.size();
    // A plain name that differs only in letter case takes the pattern's spelling, and so passes
    // the exact comparison below.
    if (!is_placeholder(segments[i]) && to_lower(dated[i]) == to_lower(segments[i])) dated[i] = segments[i];
    // A missing name is fine only where the pattern has a date. Asking `is_missing` first also
    // keeps names[i] within its bounds.
    const bool is_meant = is_template_segment(segments[i]) ? is_missing || told.add(names[i], segments[i])
                                                           : !is_missing && fits(dated[i], segments[i]);
    if (!is_meant) return std::nullopt;
  }
  const std::string day = told.completed_by(date);
  for (size_t i = 0; i < segments.size(); ++i) {
    if (!is_template_segment(segments[i])) continue;
    auto name = with_date(segments[i], day);
    if (!name) return std::nullopt;
    // Names beyond the pattern stay: "2024/March/Trip" becomes "2024/03/Trip".
    dated[i] = *std::move(name);
  }
  return fmt::format("{}", fmt::join(dated, "/"));
}

}  // namespace quorva
