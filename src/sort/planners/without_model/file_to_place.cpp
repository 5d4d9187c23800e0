#include "sort/planners/without_model/file_to_place.h"

#include <algorithm>

#include "base/text.h"
#include "sort/planners/file_dates.h"

namespace quorva::without_model {

FileToPlace::FileToPlace(const InputFile& file)
    : path(file.path()),
      name(path.substr(path.rfind('/') + 1)),
      dir(file.relative_dir()),
      kind(kind_of_file(name)),
      taken(date_taken(file)),
      date(file_date(file)) {}

}  // namespace quorva::without_model
