// A search for entities in this device's graph and in the team's at once.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"
#include "sync/line/service_line.h"

namespace quorva::sync {

enum class EntitySource { kLocal, kTeam, kBoth };

struct FederatedEntity {
  std::string id;
  std::string name;
  std::string kind;
  json::Value properties;
  std::optional<std::string> source_file_path;
  EntitySource source = EntitySource::kLocal;
  static const json::Record record;
};

struct FederatedSearchResult {
  std::vector<FederatedEntity> local_results;
  std::vector<FederatedEntity> team_results;
  std::vector<FederatedEntity> merged;  // Local ones first. One with the same id or name in both stands once.
  static const json::Record record;
};

// Up to `limit` of each. When the team cannot be asked, the local ones are still answered.
FederatedSearchResult federated_search(Database& database, const ServiceLine& line, const std::string& query,
                                       uint64_t limit);

}  // namespace quorva::sync

namespace quorva {

template <>
inline constexpr auto json::names_of<sync::EntitySource> =
    json::names<sync::EntitySource>({{sync::EntitySource::kLocal, "local"},
                                     {sync::EntitySource::kTeam, "team"},
                                     {sync::EntitySource::kBoth, "both"}});

}  // namespace quorva
