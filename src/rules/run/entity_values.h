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

// For a file in which no model has found a date: the first one in its text that isn't to come. Of
// "03/04/2026" only the year is certain.
void add_date_in_text(std::string_view text, EntityValues& values);

}  // namespace quorva::rules
