// The search in plain language. The model turns the request into a FileQuery: words that the file may have,
// which count beside the typed ones, and filters. Hits come with reasons. A model that is missing, slow or
// talks nonsense only makes the search plainer.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "files/paths/watched_folders.h"
#include "knowledge/graph/records.h"
#include "search/model/brief_question.h"
#include "search/query/file_query.h"

namespace quorva::search {

struct SmartSearchHit {
  GraphFileHit file;
  std::vector<Sentence> match_reasons;
  static const json::Record record;
};

struct SmartSearchResponse {
  std::vector<SmartSearchHit> results;
  std::optional<FileQuery> interpreted_query;
  // The keys of that query which the results do not go by: the hard ones when it found files only without
  // them, all when it found none.
  std::vector<std::string> relaxed_constraints;
  bool is_model_silent =
      false;  // It has failed or was too slow, so only the words themselves were looked for.
  static const json::Record record;
};

// Both throw Error when the index cannot be asked.
SmartSearchResponse smart_search_explained(Database& database, const AskModel& ask, std::string_view request,
                                           std::optional<uint64_t> limit, const WatchedFolders& spaces);
std::vector<GraphFileHit> smart_search(Database& database, const AskModel& ask, std::string_view request,
                                       std::optional<uint64_t> limit, const WatchedFolders& spaces);

}  // namespace quorva::search
