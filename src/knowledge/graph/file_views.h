// The knowledge graph as seen from one file, or from a folder with all that lies below it. A path that the
// graph does not know gives empty lists. A failure of the database is thrown.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/graph/records.h"

namespace quorva {

std::vector<EntityRecord> file_entities(const Connection& db, std::string_view path);  // By kind, then name.
// The files that share most entities with this one; their score is that number.
std::vector<GraphFileHit> related_files(const Connection& db, std::string_view path, uint64_t limit);

// A file whose reading brought new entities.
struct ActivityItem {
  std::string file_path;
  std::string file_name;
  std::string activity_type;
  std::string detail;
  std::string timestamp;
  std::vector<EntityBrief> entities;  // The newest three.
  static const json::Record record;
};
std::vector<ActivityItem> recent_activity(const Connection& db, uint64_t limit);  // Newest first.

struct SpaceKgStats {
  int64_t file_count = 0;
  int64_t entity_count = 0;
  int64_t without_card = 0;  // Only their words were read.
  static const json::Record record;
};
SpaceKgStats space_stats(const Connection& db, std::string_view folder);
std::vector<EntityRecord> space_entities(const Connection& db, std::string_view folder);
std::vector<TopEntity> space_top_entities(const Connection& db, std::string_view folder, uint64_t limit);
std::vector<ActivityItem> space_recent_activity(const Connection& db, std::string_view folder,
                                                uint64_t limit);

}  // namespace quorva
