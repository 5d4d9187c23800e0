// Runs a FileQuery against the local index.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "search/query/file_query.h"
#include "search/query/query_score.h"

namespace quorva::search {

struct FileQueryResult {
  std::vector<FileQueryHit> hits;  // Best first.
  bool relaxed = false;            // No file met the hard constraints, so the words were tried without them.
};

// `request` is what the person typed. A file that has all of its words is found even if the model has none of
// them in the query, as when it answers in another language. Throws Error when the index cannot be asked.
FileQueryResult run_file_query(Database& database, const FileQuery& query, std::string_view request,
                               size_t limit);

}  // namespace quorva::search
