// File extensions in the one form in which searches compare them: in lower case, without a dot.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva::search {

inline std::string extension_of(std::string_view path) {
  return to_lower(name_extension(search_name(path)));
}

// Of one that somebody asks for: "pdf" for ".PDF".
inline std::string plain_extension(std::string_view wanted) {
  return to_lower(wanted.substr(std::min(wanted.find_first_not_of('.'), wanted.size())));
}

}  // namespace quorva::search
