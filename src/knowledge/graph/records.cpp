/*
 * Turns rows of the graph's queries into records, and gives each record the field names under
 * which it goes out as JSON. The readers take columns by position, so a query must select them in
 * the order that its reader expects. Properties that can't be parsed become null instead of
 * failing the row.
 */
#include "knowledge/graph/records.h"

#include <limits>
#include <utility>

#include "base/paths.h"

namespace quorva {

// A row without a mention count leaves `mentionCount` out of the JSON altogether.
const json::Record EntityRecord::record{
    "EntityRecord",
    json::field("id", &EntityRecord::id),
    json::field("name", &EntityRecord::name),
    json::field("kind", &EntityRecord::kind),
    json::field("properties", &EntityRecord::properties),
    json::field("sourceFilePath", &EntityRecord::source_file_path),
    json::field("mentionCount", &EntityRecord::mention_count).omit_empty(),
};
const json::Record EntityBrief::record{
    "EntityBrief",
    json::field("name", &EntityBrief::name),
    json::field("kind", &EntityBrief::kind),
    json::field("properties", &EntityBrief::properties),
};
const json::Record GraphFileHit::record{
    "GraphFileHit",
    json::field("filePath", &GraphFileHit::file_path),
    json::field("fileName", &GraphFileHit::file_name),
    json::field("score", &GraphFileHit::score),
    json::field("matchedEntities", &GraphFileHit::matched_entities),
};
const json::Record KgSourceFile::record{
    "KgSourceFile",
    json::field("path", &KgSourceFile::path),
    json::field("name", &KgSourceFile::name),
};
const json::Record TopEntity::record{
    "TopEntity",
    json::field("id", &TopEntity::id),
    json::field("name", &TopEntity::name),
    json::field("kind", &TopEntity::kind),
    json::field("fileCount", &TopEntity::file_count),
};

namespace {

// Null where they are no JSON text: the entity is worth showing without them.
json::Value read_properties(const Row& row, int column) {
  try {
    return json::parse_if_json(row.maybe_text(column).value_or("")).value_or(nullptr);
  } catch (const UnreadableValue&) {
    // One damaged row would otherwise fail the whole list that it is in.
    return nullptr;
  }
}

}  // namespace

EntityRecord read_entity_record(const Row& row) {
  return {row.text(0),       row.text(1),         row.text(2), read_properties(row, 3),
          row.maybe_text(4), row.maybe_integer(5)};
}

EntityBrief read_entity_brief(const Row& row) {
  return {row.text(0), row.text(1), read_properties(row, 2)};
}

TopEntity read_top_entity(const Row& row) {
  return {row.text(0), row.text(1), row.text(2), row.integer(3)};
}

GraphFileHit file_hit(std::string path, double score) {
  // Taken before `path` is moved away in the next line. The matched entities start empty, for the
  // caller to fill.
  std::string name(search_name(path));
  return {std::move(path), std::move(name), score, {}};
}

int64_t row_limit(uint64_t limit, uint64_t factor) {
  constexpr uint64_t kMost = std::numeric_limits<int64_t>::max();
  // Divides instead of multiplying, so that the check itself can't overflow: 60 times 3 gives 180,
  // but 2^63 times 2 is over the bound and gives the largest int64_t. `factor` must not be 0.
  return static_cast<int64_t>(limit > kMost / factor ? kMost : limit * factor);
}

}  // namespace quorva
