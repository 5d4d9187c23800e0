/*
 * Ties the fields of a structured file request to their JSON keys, and tells from the written JSON
 * which of them are set. Both questions about a query go through listed_query_keys(), so a new
 * field in the record is counted without further code.
 */
#include "search/query/file_query.h"

#include <algorithm>

namespace quorva::search {

// The functions below compare these keys as text. Whoever renames "ext", "mediaType" or "entities"
// here must do so there, too.
const json::Record FileQuery::record{
    "FileQuery",
    json::field("text", &FileQuery::text).defaulted().null_as_empty(),
    json::field("excludeTerms", &FileQuery::exclude_terms).defaulted().null_as_empty(),
    json::field("ext", &FileQuery::ext).defaulted().null_as_empty(),
    json::field("space", &FileQuery::space).defaulted(),
    json::field("modifiedAfter", &FileQuery::modified_after).defaulted(),
    json::field("modifiedBefore", &FileQuery::modified_before).defaulted(),
    json::field("createdAfter", &FileQuery::created_after).defaulted(),
    json::field("createdBefore", &FileQuery::created_before).defaulted(),
    json::field("contentDateAfter", &FileQuery::content_date_after).defaulted(),
    json::field("contentDateBefore", &FileQuery::content_date_before).defaulted(),
    json::field("minSizeBytes", &FileQuery::min_size_bytes).defaulted(),
    json::field("maxSizeBytes", &FileQuery::max_size_bytes).defaulted(),
    json::field("width", &FileQuery::width).defaulted(),
    json::field("height", &FileQuery::height).defaulted(),
    json::field("minWidth", &FileQuery::min_width).defaulted(),
    json::field("minHeight", &FileQuery::min_height).defaulted(),
    json::field("entities", &FileQuery::entities).defaulted().null_as_empty(),
    json::field("authoredAfter", &FileQuery::authored_after).defaulted(),
    json::field("authoredBefore", &FileQuery::authored_before).defaulted(),
    json::field("camera", &FileQuery::camera).defaulted(),
    json::field("hasLocation", &FileQuery::has_location).defaulted(),
    json::field("minPages", &FileQuery::min_pages).defaulted(),
    json::field("maxPages", &FileQuery::max_pages).defaulted(),
    json::field("minWords", &FileQuery::min_words).defaulted(),
    json::field("maxWords", &FileQuery::max_words).defaulted(),
    json::field("author", &FileQuery::author).defaulted(),
    json::field("mediaType", &FileQuery::media_type).defaulted(),
    json::field("hasSensitive", &FileQuery::has_sensitive).defaulted(),
    json::field("isScanned", &FileQuery::is_scanned).defaulted(),
    json::field("downloadHost", &FileQuery::download_host).defaulted(),
};

std::vector<std::string> listed_query_keys(const FileQuery& query, QueryKeys which) {
  // These are JSON keys, not names of members: "mediaType", not "media_type".
  constexpr std::string_view kHardKeys[] = {"ext", "space", "width", "height", "mediaType"};
  const json::Value written = json::to_json_value(query);
  std::vector<std::string> keys;
  for (const auto& [key, value] : *written.get<json::Value::Object>()) {
    // What is unset shows as null or as an empty list. A query with ext "pdf" and isScanned false
    // gives "ext" and "isScanned", but of the hard keys only "ext".
    if (key == "text" || value.is_null() || value == json::Value(json::Value::Array{})) continue;
    // The keys are not sorted here; their order is that in which the JSON object is walked.
    if (which == QueryKeys::kAll || std::ranges::count(kHardKeys, key)) keys.push_back(key);
  }
  return keys;
}

// A query with only text, excludeTerms and entities has none. One more key, such as "minPages", is
// enough.
bool file_query_has_filters(const FileQuery& query) {
  return std::ranges::any_of(listed_query_keys(query, QueryKeys::kAll), [](const std::string& key) {
    return key != "excludeTerms" && key != "entities";
  });
}

}  // namespace quorva::search
