/*
 * Reads one JSON entry of a sort into views and derives from them the file's name, kind, sorted
 * folder and day.
 */
#include "service/built_in/file_to_place.h"

#include <algorithm>
#include <vector>

#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"

namespace quorva::service {
namespace {

// Empty for what is none, such as the "0000-00-00" of a camera whose clock was never set.
std::string_view date_in(const json::Value& entry, std::string_view key) {
  const std::string_view text = text_of(entry, key);
  // "2019-06-21T08:15:00Z" gives "2019-06-21". The size is checked first, so the indexes are in
  // range.
  const bool is_date = text.size() >= 10 && (text[0] == '1' || text[0] == '2') && text[4] == '-' &&
                       text.find_first_not_of("0123456789-") >= 10;
  return is_date ? text.substr(0, 10) : std::string_view();
}

std::string_view earlier(std::string_view one, std::string_view other) {
  // An empty text sorts before any other, so max picks the known date. Two dates in this form
  // compare as text just as they do in time.
  return one.empty() || other.empty() ? std::max(one, other) : std::min(one, other);
}

std::string_view name_of_sorted_folder(std::string_view path, std::string_view dir) {
  const std::vector<std::string_view> above = folders_of(path);
  // With home, me, Downloads, Bills above the file and "Bills" as dir, the index is 4 - 1 - 1 = 2:
  // Downloads.
  const size_t below = dir.empty() ? 0 : folder_segments(dir).size();
  return above.size() > below ? above[above.size() - 1 - below] : std::string_view();
}

}  // namespace

// Members are set in the order of their declaration, and later ones read earlier ones, so that
// order must stay. Without a slash, rfind gives npos, npos + 1 is 0, and the whole id is the name.
FileToPlace::FileToPlace(const json::Value& entry)
    : id(text_of(entry, "fileId")),
      path(text_of(entry, "path")),
      name(id.substr(id.rfind('/') + 1)),
      dir(text_of(entry, "relativeDir")),
      sorted_folder(name_of_sorted_folder(path, dir)),
      kind(kind_of_file(name)),
      taken(date_in(entry, "exifDatetimeOriginal")),
      date(!taken.empty() ? taken : earlier(date_in(entry, "createdAt"), date_in(entry, "modifiedAt"))) {}

}  // namespace quorva::service
