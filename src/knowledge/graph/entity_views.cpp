/*
 * Answers questions about entities with single SELECT statements and turns the rows into records.
 * The column order is a contract with the reader functions: the statements read by
 * read_entity_record give id, name, kind, properties, a file or NULL, and a count of mentions. A
 * change to one of them has to keep that order.
 */
#include "knowledge/graph/entity_views.h"

#include "base/paths.h"

namespace quorva {

const json::Record KgStats::record{
    "KgStats",
    json::field("entityCount", &KgStats::entity_count),
    json::field("relationshipCount", &KgStats::relationship_count),
    json::field("fileCount", &KgStats::file_count),
};

namespace {

KgSourceFile read_source_file(const Row& row) {
  const std::string path = row.text(0);
  return {path, std::string(search_name(path))};
}

}  // namespace

KgStats kg_stats(const Connection& db) {
  // A SELECT of three subqueries without a FROM gives exactly one row, even on empty tables, so
  // the result is dereferenced unchecked. A relationship counts only while it and the entities at
  // both its ends are live.
  return *db.first(
      R"sql(
        SELECT (SELECT COUNT(*) FROM entities WHERE tombstone = 0),
               (SELECT COUNT(*) FROM relationships r JOIN entities source ON source.id = source_entity_id
                  JOIN entities target ON target.id = target_entity_id
                WHERE r.tombstone + source.tombstone + target.tombstone = 0
                  AND r.kind NOT IN ('mentions', 'contains')),
               (SELECT COUNT(DISTINCT source_file_path) FROM entity_mentions))sql",
      [](const Row& row) {
        return KgStats{row.integer(0), row.integer(1), row.integer(2)};
      });
}

// Unlike all_entities, this also finds an entity that no file mentions, with a count of 0 and no
// file. Of several files, LIMIT 1 without an order takes whichever comes first, so callers can't
// count on a certain one.
EntityRecord get_entity(const Connection& db, std::string_view id) {
  try {
    const auto entity = db.first(
        R"sql(
          SELECT id, name, kind, properties,
                 (SELECT source_file_path FROM entity_mentions WHERE entity_id = ?1 LIMIT 1),
                 (SELECT COUNT(*) FROM entity_mentions WHERE entity_id = ?1)
          FROM entities WHERE id = ?1 AND tombstone = 0)sql",
        read_entity_record, id);
    if (entity) return *entity;
  } catch (const DatabaseError&) {
    // One that cannot be read is not found either.
  }
  throw Error(kEntityNotFound);
}

std::vector<EntityRecord> all_entities(const Connection& db, uint64_t limit) {
  return db.all(
      R"sql(
        SELECT e.id, e.name, e.kind, e.properties, NULL, COUNT(*) AS files
        FROM entities e JOIN entity_mentions m ON m.entity_id = e.id
        WHERE e.tombstone = 0 GROUP BY e.id ORDER BY files DESC, e.kind, LOWER(e.name) LIMIT ?)sql",
      read_entity_record, row_limit(limit));
}

std::vector<TopEntity> top_entities(const Connection& db, uint64_t limit) {
  return db.all(
      R"sql(
        SELECT e.id, e.name, e.kind, COUNT(*) AS files
        FROM entities e JOIN entity_mentions m ON m.entity_id = e.id
        WHERE e.tombstone = 0 AND e.kind NOT IN ('date', 'financial')
        GROUP BY e.id ORDER BY files DESC LIMIT ?)sql",
      read_top_entity, row_limit(limit));
}

std::vector<KgSourceFile> entity_files(const Connection& db, std::string_view id) {
  return db.all("SELECT source_file_path FROM entity_mentions WHERE entity_id = ? ORDER BY 1",
                read_source_file, id);
}

std::vector<KgSourceFile> kg_source_files(const Connection& db) {
  return db.all("SELECT DISTINCT source_file_path FROM entity_mentions ORDER BY 1", read_source_file);
}

}  // namespace quorva
