// What the knowledge graph says about one file: the people, dates
// and things that it mentions. A failure counts as nothing known.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "db/database.h"

namespace quorva {

bool file_has_live_mentions(const Connection& db, std::string_view path);
// Whether something that the file mentions has the term in its name; "%" and "_" are wildcards.
bool file_mentions_term(const Connection& db, std::string_view path, std::string_view term);
std::vector<std::string> date_values_of_file(const Connection& db, std::string_view path);

}  // namespace quorva
