#include "search/smart_search.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "db/index/search_index.h"
#include "json/sentence.h"
#include "knowledge/graph/file_views.h"
#include "search/index/failures.h"
#include "search/index/file_matches.h"
#include "search/index/index_keeper.h"
#include "search/index/local_search.h"
#include "search/index/query_words.h"
#include "search/query/run_query.h"
#include "search/query/translation.h"
#include "search/rank/candidates.h"

namespace quorva::search {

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
    for (EntityRecord& entity : file_entities(database, path)) {
      if (hit.matched_entities.size() == kMostEntities) break;
      hit.matched_entities.push_back({entity.name, entity.kind, std::move(entity.properties)});
    }
  } catch (const DatabaseError&) {
    // The file is found all the same.
  }
  return hit;
}

SmartSearchResponse explain_file_query(Database& database, const FileQuery& query, FileQueryResult found) {
  SmartSearchResponse response{{}, query, {}};
  for (FileQueryHit& hit : found.hits) {
    response.results.push_back({hit_with_entities(database, hit.path, hit.score), std::move(hit.reasons)});
  }
  if (found.relaxed) response.relaxed_constraints = listed_query_keys(query, QueryKeys::kHard);
  return response;
}

// Without a word from the model, some file would be found for any request that mentions a frequent word. So
// one of the person's own must be in the index.
bool index_knows_request(Database& database, std::string_view request) {
  if (drop_stopwords(unique_query_tokens(request)).empty()) return true;
  try {
    return index_has_word_of(database, request);
  } catch (const DatabaseError& error) {
    throw Error(kIndexUnavailable, {{"cause", error.sentence()}});
  }
}

// Whatever else the model thinks of, a file that is called as the person said comes first.
template <class Hit>
void put_named_files_first(Database& database, std::string_view request, std::vector<Hit>& hits,
                           std::string Hit::*path) {
  FileMatches typed = match_files(database, request, hits.size());
  typed.hits.resize(typed.by_name);
  std::ranges::stable_partition(hits, [&](const Hit& hit) {
    return std::ranges::find(typed.hits, hit.*path, &GraphFileHit::file_path) != typed.hits.end();
  });
}

std::vector<GraphFileHit> smart_search_ranked(Database& database, std::string_view request,
                                              std::optional<HandoffFacets> facets, size_t limit) {
  probe_search_index(database);
  const bool has_models_words = facets && (facets->doc_type || !facets->doc_type_terms.empty());
  if (!has_models_words && !index_knows_request(database, request)) {
    log_info("[smart_search] none of the words are in the index, returning empty");
    return {};
  }
  HandoffContext context;
  context.context = request;
  context.facets = std::move(facets);
  std::vector<GraphFileHit> hits;
  for (const HandoffCandidate& file : rank_handoff_candidates(database, context, limit)) {
    hits.push_back(hit_with_entities(database, file.path, file.score));
  }
  put_named_files_first(database, request, hits, &GraphFileHit::file_path);
  if (!hits.empty()) return hits;
  hits = search_graph_and_files(database, request, limit);
  log_info("[smart_search] ranker empty, lexical fallback returned {}", hits.size());
  return hits;
}

// A Space is meant by the name that the person gave it, which its folder need not have.
FileQuery with_folder_of_space(FileQuery query, const WatchedFolders& spaces) {
  if (!query.space) return query;
  const std::string wanted = to_lower(trim(*query.space));
  for (const WatchedFolder& space : spaces.list()) {
    if (to_lower(trim(space.name)) == wanted) query.space = space.path.native();
  }
  return query;
}

}  // namespace

SmartSearchResponse smart_search_explained(Database& database, const AskModel& ask, std::string_view request,
                                           std::optional<uint64_t> limit, const WatchedFolders& spaces) {
  const size_t most = std::clamp<uint64_t>(limit.value_or(10), 1, 100);
  request = trim(request);
  if (request.empty()) return {};
  probe_search_index(database);

  SmartSearchResponse response;
  // After a question in vain, the next one would only take time.
  const AskModel ask_while_it_answers = [&](std::string instructions, std::string text) {
    auto reply = response.is_model_silent ? std::nullopt : ask(std::move(instructions), std::move(text));
    response.is_model_silent = !reply;
    return reply;
  };
  const auto query = translate_search_request(ask_while_it_answers, request);
  if (query && file_query_has_filters(*query)) {
    FileQueryResult found = run_file_query(database, with_folder_of_space(*query, spaces), request, most);
    put_named_files_first(database, request, found.hits, &FileQueryHit::path);
    if (!found.hits.empty()) return explain_file_query(database, *query, std::move(found));
    response.interpreted_query = query;
    response.relaxed_constraints = listed_query_keys(*query, QueryKeys::kAll);
  }
  auto facets = handoff_facets_cached(database, ask_while_it_answers, request, RequestSource::kSearchBox);
  if (query && !query->text.empty()) {
    if (!facets) facets.emplace();
    std::ranges::copy(query->text, std::back_inserter(facets->doc_type_terms));
  }
  for (GraphFileHit& hit : smart_search_ranked(database, request, facets, most)) {
    response.results.push_back({std::move(hit), {}});
  }
  return response;
}

std::vector<GraphFileHit> smart_search(Database& database, const AskModel& ask, std::string_view request,
                                       std::optional<uint64_t> limit, const WatchedFolders& spaces) {
  SmartSearchResponse response = smart_search_explained(database, ask, request, limit, spaces);
  std::vector<GraphFileHit> hits;
  for (SmartSearchHit& hit : response.results) hits.push_back(std::move(hit.file));
  return hits;
}

}  // namespace quorva::search
