// A request for files in structured form, as a model makes it of a person's words. Five constraints are hard
// and leave files out: ext, space, width, height and media_type. The others only raise or lower a file's
// rank.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva::search {

struct FileQuery {
  std::vector<std::string> text;           // Words to look for.
  std::vector<std::string> exclude_terms;  // In a name they mark the wrong version.
  std::vector<std::string> ext;
  std::optional<std::string> space;
  std::optional<std::string> modified_after;  // Dates are texts for parse_date_words().
  std::optional<std::string> modified_before;
  std::optional<std::string> created_after;
  std::optional<std::string> created_before;
  std::optional<std::string> content_date_after;  // A date that the document bears.
  std::optional<std::string> content_date_before;
  std::optional<uint64_t> min_size_bytes;
  std::optional<uint64_t> max_size_bytes;
  std::optional<uint32_t> width;
  std::optional<uint32_t> height;
  std::optional<uint32_t> min_width;
  std::optional<uint32_t> min_height;
  std::vector<std::string> entities;          // Names that it mentions.
  std::optional<std::string> authored_after;  // When its content was made.
  std::optional<std::string> authored_before;
  std::optional<std::string> camera;
  std::optional<bool> has_location;
  std::optional<int64_t> min_pages;
  std::optional<int64_t> max_pages;
  std::optional<int64_t> min_words;
  std::optional<int64_t> max_words;
  std::optional<std::string> author;
  std::optional<std::string> media_type;
  std::optional<bool> has_sensitive;
  std::optional<bool> is_scanned;
  std::optional<std::string> download_host;
  static const json::Record record;
};

// The keys of what the query sets, in alphabetical order; never "text". False, 0 and "" count as set.
enum class QueryKeys { kAll, kHard };
std::vector<std::string> listed_query_keys(const FileQuery& query, QueryKeys which);

// Whether it asks for more than words and names.
bool file_query_has_filters(const FileQuery& query);

}  // namespace quorva::search
