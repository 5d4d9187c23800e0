// The first stage of a structured file query: what the columns of the file index can decide. The search
// weighs each path that comes out in detail.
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
  // These leave files out.
  std::optional<std::string> space;     // As for is_indexed_in_space().
  std::vector<std::string> extensions;  // One of these: "pdf", ".PDF".
  std::optional<std::string> media_type;
  std::optional<int64_t> width;
  std::optional<int64_t> height;
  // Of these a file must meet one. Times are epochs in seconds.
  Range authored;  // Its content.
  Range modified;
  Range created;  // On the disk.
  Range size;
  Range pages;
  Range words;
  Range widths;
  Range heights;
  std::optional<std::string> camera;
  std::optional<std::string> author;
  std::optional<std::string> host;
  bool has_location = false;
  bool has_sensitive = false;
  bool is_scanned = false;
  std::optional<std::string> first_day;  // It mentions one between these: "2024-03-01".
  std::optional<std::string> last_day;
};

// Those that meet most come first, among equals the newest modification; empty after a failure.
std::vector<std::string> file_query_candidates(const Connection& db, const FileQueryFilter& filter,
                                               size_t limit);

}  // namespace quorva
