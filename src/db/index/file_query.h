// The first stage of a structured file query: what the columns of the file index can decide. The search
// tests each path that comes out in detail.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

// Both ends belong to the range.
struct Range {
  std::optional<int64_t> from;
  std::optional<int64_t> to;
};

struct FileQueryFilter {
  std::optional<std::string> space;     // As for is_indexed_in_space().
  std::vector<std::string> extensions;  // One of these: "pdf", ".PDF".
  Range created;                        // Of the content. Times are epochs in seconds.
  Range modified;
  Range size;
};

// Newest modification first; empty after a failure.
std::vector<std::string> file_query_candidates(const Connection& db, const FileQueryFilter& filter,
                                               size_t limit);

}  // namespace quorva
