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
  bool relaxed = false;            // No file met the hard constraints, so they were dropped.
};

// `request` is what the person typed. Its words and those of the query find the files; a query without words,
// but with filters, has said all that the request does. Throws Error when the index cannot be asked.
FileQueryResult run_file_query(Database& database, const FileQuery& query, std::string_view request,
                               size_t limit);

}  // namespace quorva::search
