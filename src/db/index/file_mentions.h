// What the knowledge graph says about files: the people, dates and things that they mention. Where it isn't
// said otherwise, a failure counts as nothing known.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

bool file_has_live_mentions(const Connection& db, std::string_view path);
// The names of all that the file mentions, and its summary, which may be in another language.
std::vector<std::string> texts_of_mentions(const Connection& db, std::string_view path);
std::vector<std::string> date_values_of_file(const Connection& db, std::string_view path);

struct EntityTag {
  std::string name;
  std::string kind;
  static const json::Record record;
};
// By the keys of the files that lie directly in the folder. Throws when the question fails.
std::map<std::string, std::vector<EntityTag>> mentions_in_folder(const Connection& db,
                                                                 std::string_view folder);

}  // namespace quorva
