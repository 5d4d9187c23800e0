// What the views of the knowledge graph answer, and how their rows become these records.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct EntityRecord {
  std::string id;
  std::string name;
  std::string kind;
  json::Value properties;
  std::optional<std::string> source_file_path;
  std::optional<int64_t> mention_count;  // Files that mention it, where they were counted.
  static const json::Record record;
};

struct EntityBrief {
  std::string name;
  std::string kind;
  json::Value properties;
  static const json::Record record;
};

struct GraphFileHit {
  std::string file_path;
  std::string file_name;
  double score = 0;  // Higher is better; the scale is that of the search that found it.
  std::vector<EntityBrief> matched_entities;
  static const json::Record record;
};

struct KgSourceFile {
  std::string path;
  std::string name;
  static const json::Record record;
};

struct TopEntity {
  std::string id;
  std::string name;
  std::string kind;
  int64_t file_count = 0;
  static const json::Record record;
};

EntityRecord read_entity_record(const Row& row);  // id, name, kind, properties, source file, mention count
EntityBrief read_entity_brief(const Row& row);    // name, kind, properties
TopEntity read_top_entity(const Row& row);        // id, name, kind, file count
GraphFileHit file_hit(std::string path, double score);

// `limit` times `factor` for a LIMIT clause, without overflow: the database takes a negative one for none.
int64_t row_limit(uint64_t limit, uint64_t factor = 1);

}  // namespace quorva
