// The entities of the knowledge graph, listed, counted and looked up. Deleted ones are never among them.
// A failure of the database is thrown.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/phrase.h"
#include "knowledge/graph/records.h"

namespace quorva {

inline constexpr Phrase kEntityNotFound{"entity.not_found", "Entity not found"};

struct KgStats {
  int64_t entity_count = 0;
  int64_t relationship_count = 0;
  int64_t file_count = 0;  // Files that mention anything.
  static const json::Record record;
};
KgStats kg_stats(const Connection& db);

// Throws kEntityNotFound, whatever the cause.
EntityRecord get_entity(const Connection& db, std::string_view id);
// Those that a file mentions, the most mentioned first.
std::vector<EntityRecord> all_entities(const Connection& db, uint64_t limit);
std::vector<TopEntity> top_entities(const Connection& db, uint64_t limit);  // Without dates and amounts.

std::vector<KgSourceFile> entity_files(const Connection& db, std::string_view id);
std::vector<KgSourceFile> kg_source_files(const Connection& db);

}  // namespace quorva
