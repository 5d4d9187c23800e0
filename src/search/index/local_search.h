// The search by words, without a model: files that mention an entity of that name, and files that have any of
// the words in their name, excerpt or path.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "knowledge/graph/records.h"

namespace quorva::search {

// Best first, only files that still exist. No query is refused; throws Error when the index of files fails.
std::vector<GraphFileHit> search_graph_and_files(Database& database, std::string_view query, uint64_t limit);

}  // namespace quorva::search
