/*
 * Answers a request in plain words: the model translates it into a FileQuery, the index is
 * searched with that and the typed words, and each hit gets its entities. When the query's filters
 * leave nothing, a second search goes by the words alone. The response tells which filters were
 * dropped and whether the model answered.
 */
#include "search/smart_search.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "json/sentence.h"
#include "knowledge/graph/file_views.h"
#include "search/index/index_keeper.h"
#include "search/query/run_query.h"
#include "search/query/translation.h"

namespace quorva::search {

// The reasons go out twice from one member, under "matchReasons" and as phrases, while the file's
// own fields lie flat beside them.
const json::Record SmartSearchHit::record{
    "SmartSearchHit",
    json::flat(&SmartSearchHit::file),
    json::field("matchReasons", &SmartSearchHit::match_reasons),
    json::phrase_field("matchReasonPhrases", &SmartSearchHit::match_reasons),
};
const json::Record SmartSearchResponse::record{
    "SmartSearchResponse",
    json::field("results", &SmartSearchResponse::results),
    json::field("interpretedQuery", &SmartSearchResponse::interpreted_query),
    json::field("relaxedConstraints", &SmartSearchResponse::relaxed_constraints),
    json::field("isModelSilent", &SmartSearchResponse::is_model_silent),
};

namespace {

constexpr size_t kMostEntities = 6;

GraphFileHit hit_with_entities(Database& database, const std::string& path, double score) {
  GraphFileHit hit = file_hit(path, score);
  try {
    // Entities gathered before a database error stay in the hit, and its path and score don't
    // depend on them.
    for (EntityRecord& entity : file_entities(database, path)) {
      if (hit.matched_entities.size() == kMostEntities) break;
      hit.matched_entities.push_back({entity.name, entity.kind, std::move(entity.properties)});
    }
  } catch (const DatabaseError&) {
    // The file is found all the same.
  }
  return hit;
}

// A Space is meant by the name that the person gave it, which its folder need not have.
FileQuery with_folder_of_space(FileQuery query, const WatchedFolders& spaces) {
  if (!query.space) return query;
  const std::string wanted = to_lower(trim(*query.space));
  // Names are compared without case or outer blanks. If two Spaces share a name, the last one
  // listed wins; if none fits, the query keeps what it had.
  for (const WatchedFolder& space : spaces.list()) {
    if (to_lower(trim(space.name)) == wanted) query.space = space.path.native();
  }
  return query;
}

}  // namespace

SmartSearchResponse smart_search_explained(Database& database, const AskModel& ask, std::string_view request,
                                           std::optional<uint64_t> limit, const WatchedFolders& spaces) {
  // No limit means 10; 0 becomes 1 and 500 becomes 100.
  const size_t most = std::clamp<uint64_t>(limit.value_or(10), 1, 100);
  request = trim(request);
  // Neither index nor model is asked for a blank request, and is_model_silent stays false.
  if (request.empty()) return {};
  probe_search_index(database);
  // The first folder is yet to come: nobody needs to ask a model.
  if (!Connection(database).exists("SELECT 1 FROM file_search LIMIT 1")) return {};

  SmartSearchResponse response;
  const auto ask_and_note = [&](std::string instructions, std::string text) {
    auto reply = ask(std::move(instructions), std::move(text));
    // Each call overwrites the note, so if the translation asks more than once, the last answer
    // counts.
    response.is_model_silent = !reply;
    return reply;
  };
  const auto query = translate_search_request(ask_and_note, request);
  // Without a translation an empty query is run, which leaves the typed words to do the finding.
  FileQueryResult found =
      run_file_query(database, with_folder_of_space(query.value_or(FileQuery()), spaces), request, most);
  // A query that holds only extra words has shaped the search, but isn't reported as an
  // interpretation.
  if (query && file_query_has_filters(*query)) {
    response.interpreted_query = query;
    if (found.relaxed) response.relaxed_constraints = listed_query_keys(*query, QueryKeys::kHard);
    // Replaces the hard keys that may have been listed just above: the new search uses no part of
    // the query, so all its keys are named.
    if (found.hits.empty()) {
      response.relaxed_constraints = listed_query_keys(*query, QueryKeys::kAll);
      found = run_file_query(database, {}, request, most);
    }
  }
  for (FileQueryHit& hit : found.hits)
    response.results.push_back({hit_with_entities(database, hit.path, hit.score), std::move(hit.reasons)});
  return response;
}

// Keeps the order of the hits, but drops reasons, interpretation and the note about the model.
std::vector<GraphFileHit> smart_search(Database& database, const AskModel& ask, std::string_view request,
                                       std::optional<uint64_t> limit, const WatchedFolders& spaces) {
  SmartSearchResponse response = smart_search_explained(database, ask, request, limit, spaces);
  std::vector<GraphFileHit> hits;
  for (SmartSearchHit& hit : response.results) hits.push_back(std::move(hit.file));
  return hits;
}

}  // namespace quorva::search
