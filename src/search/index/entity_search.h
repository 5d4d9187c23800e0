// People, topics and whatever else a model has found in files, by the words of their names.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "knowledge/graph/records.h"
#include "search/index/query_words.h"

namespace quorva::search {

// What finds an entity with all of these words (FTS5); a date however it is written.
std::string entity_expression(const std::vector<SearchWord>& words);

// Best first. "Ann Lee OR Bob" finds either. A colleague's entity has no file here, and is found. One whose
// files are all gone is not: see seen_graph.h.
std::vector<EntityRecord> search_entities(Database& database, std::string_view query, uint64_t limit);

}  // namespace quorva::search
