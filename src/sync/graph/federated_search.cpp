/*
 * Searches this device's graph first, then asks the team's service, and joins both answers. Each
 * side is brought to one entity type that carries its source, so that merge() can compare them. A
 * failed call to the service leaves the team's side empty, while an error of the local search goes
 * on to the caller.
 */
#include "sync/graph/federated_search.h"

#include "base/log.h"
#include "base/text.h"
#include "knowledge/cards/entity_names.h"
#include "search/index/entity_search.h"
#include "sync/protocol/graph_records.h"

namespace quorva::sync {
namespace {

using Entities = std::vector<FederatedEntity>;

// Works for both kinds of results as long as they have these field names. The values are given by
// position, so their order must stay that of FederatedEntity.
template <class Entity>
Entities from_source(const std::vector<Entity>& found, EntitySource source) {
  Entities entities;
  for (const Entity& entity : found) {
    entities.push_back(
        {entity.id, entity.name, entity.kind, entity.properties, entity.source_file_path, source});
  }
  return entities;
}

Entities search_team(const ServiceLine& line, const std::string& query, uint64_t limit) {
  constexpr CallTexts kTexts{"Remote search request failed: {why}", "Remote search returned {status}: {why}",
                             "Remote search request failed: {why}"};
  // The team id is encoded because it stands inside the path, where a slash in it would make
  // another address.
  const std::string path = fmt::format("/api/v2/teams/{}/search/?{}", encode_query_value(line.team_id),
                                       write_query({{"q", query}, {"limit", std::to_string(limit)}}));
  try {
    return from_source(line.get<RemoteSearchResponse>(path, kTexts).entities, EntitySource::kTeam);
  } catch (const Error& error) {
    log_warn("{}", error.what());
    return {};
  }
}

// An equal id counts before an equal name, and a local entity that is met again keeps its fields
// and changes only its source. Local id1 "Acme" and id2 "Bob" with team id9 "Acme" and id7 "Cy"
// give three: Acme from both, Bob local, Cy from the team.
Entities merge(const Entities& local, const Entities& team) {
  Entities merged = local;
  std::map<std::string, size_t> by_id, by_name;
  for (size_t place = 0; place < local.size(); ++place) {
    // The places found in `local` are also right in `merged`, which starts as its copy and grows
    // only at the end. Of local entities with the same normalized name, the last is the one found
    // by name.
    by_id[local[place].id] = by_name[normalized_name(local[place].name)] = place;
  }
  for (const FederatedEntity& entity : team) {
    if (const auto same = by_id.find(entity.id); same != by_id.end()) {
      merged[same->second].source = EntitySource::kBoth;
    } else if (const auto alike = by_name.find(normalized_name(entity.name)); alike != by_name.end()) {
      merged[alike->second].source = EntitySource::kBoth;
    } else {
      merged.push_back(entity);
    }
  }
  return merged;
}

}  // namespace

FederatedSearchResult federated_search(Database& database, const ServiceLine& line, const std::string& query,
                                       uint64_t limit) {
  const Entities local = from_source(search::search_entities(database, query, limit), EntitySource::kLocal);
  const Entities team = search_team(line, query, limit);
  return {local, team, merge(local, team)};
}

const json::Record FederatedEntity::record{
    "FederatedEntity",
    json::field("id", &FederatedEntity::id),
    json::field("name", &FederatedEntity::name),
    json::field("kind", &FederatedEntity::kind),
    json::field("properties", &FederatedEntity::properties),
    json::field("sourceFilePath", &FederatedEntity::source_file_path),
    json::field("source", &FederatedEntity::source),
};

const json::Record FederatedSearchResult::record{
    "FederatedSearchResult",
    json::field("localResults", &FederatedSearchResult::local_results),
    json::field("teamResults", &FederatedSearchResult::team_results),
    json::field("merged", &FederatedSearchResult::merged),
};

}  // namespace quorva::sync
