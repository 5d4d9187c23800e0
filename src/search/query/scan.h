// The files that meet a FileQuery by what the file index knows of them, whatever words they have.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "search/query/file_query.h"

namespace quorva::search {

// All that meet the hard constraints and one of the others, if there are any. Those that meet most of these
// come first, among equals the newest modification; empty after a failure.
std::vector<std::string> files_that_meet(const Connection& db, const FileQuery& query, size_t limit);

}  // namespace quorva::search
