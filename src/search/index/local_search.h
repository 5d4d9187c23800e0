// The search by words, without a model: files that have the words, in the order that file_matches.h tells,
// and files that mention an entity of that name.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "search/index/file_matches.h"

namespace quorva::search {

// Best first, only files that still exist. No query is refused; throws Error when the index of files fails.
// `models_words`: see match_files().
std::vector<GraphFileHit> search_graph_and_files(Database& database, std::string_view query, uint64_t limit,
                                                 const std::vector<std::string>& models_words = {});
// The same when match_files() has found these.
std::vector<GraphFileHit> with_mentions(Database& database, std::string_view query, uint64_t limit,
                                        const FileMatches& files);

// Files that were found by their words get those of their entities that one piece of the query names: the
// amounts for "rent €", the dates for "lease 2027".
void add_named_entities(const Connection& db, std::string_view query, std::vector<GraphFileHit>& hits);

}  // namespace quorva::search
