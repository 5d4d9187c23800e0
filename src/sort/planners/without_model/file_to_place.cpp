/*
 * Takes from an input file what its place can depend on, and words the reason for a place given by
 * type. The kind is told from the name and the name is cut from the path, so the fields must be
 * declared in that order.
 */
#include "sort/planners/without_model/file_to_place.h"

#include <algorithm>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/reasons.h"
#include "sort/planners/file_dates.h"

namespace quorva::without_model {

// Without a slash rfind gives npos, npos + 1 wraps around to 0, and the whole path is the name.
FileToPlace::FileToPlace(const InputFile& file)
    : path(file.path()),
      name(path.substr(path.rfind('/') + 1)),
      dir(file.relative_dir()),
      kind(kind_of_file(name)),
      taken(date_taken(file)),
      date(file_date(file)) {}

Sentence why_by_type(std::string_view file_name, std::string_view year) {
  std::string type(name_extension(file_name));
  // Only a to z are raised; the bytes of other letters stay as they are.
  std::ranges::transform(type, type.begin(), [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; });
  if (type.empty()) return kTypeIsUnknown;
  if (year.empty()) return {kTypeSaysSo, {{"type", type}}};
  return {kTypeAndYearSaySo, {{"type", type}, {"year", year}}};
}

}  // namespace quorva::without_model
