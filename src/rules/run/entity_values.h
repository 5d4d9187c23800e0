// The names, dates and amounts that were found in files, for "{entity.organization}" and the like.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "db/engine/database.h"
#include "rules/language/filled_template.h"

namespace quorva::rules {

// By path; a file that mentions nothing has no entry. Throws DatabaseError: taken for "nothing known", a
// failure would send every file to the folder of the fallback.
using FileEntityValues = std::unordered_map<std::string, EntityValues>;
FileEntityValues entity_values_for_files(Database& db, const std::vector<std::string>& files);

}  // namespace quorva::rules
