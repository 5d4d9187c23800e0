// Questions to the full-text index of files. A word weighs ten times in the name and four times in the
// excerpt of what it weighs in the path (BM25).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/graph/records.h"

namespace quorva::search {

// The best matches of an FTS5 expression. Throws Error when the index cannot be asked.
std::vector<GraphFileHit> best_file_matches(const Connection& db, const std::string& expression,
                                            int64_t limit);

// The files that have all the typed words; the last word may be unfinished. Fast enough for every keystroke,
// because of very many matches only some are ranked: first those that have the words in their name.
std::vector<GraphFileHit> typeahead_files(Database& database, std::string_view query, uint64_t limit);

// The index may be older than the disk. Call this without the database's lock: a disk can be slow.
void drop_missing_files(std::vector<GraphFileHit>& hits);

}  // namespace quorva::search
