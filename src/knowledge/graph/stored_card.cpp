/*
 * Rebuilds a file's card from three queries: type and summary from the index, entities from the
 * file's mentions, and relationships with the names of both ends looked up by id. A file that the
 * database doesn't know gives an empty card, not an error.
 */
#include "knowledge/graph/stored_card.h"

#include "base/paths.h"

namespace quorva {

ExtractionCard stored_card(const Connection& db, std::string_view path) {
  ExtractionCard card;
  db.each(
      "SELECT COALESCE(doc_type, ''), COALESCE(summary, '') FROM file_index WHERE file_path = ?",
      [&](const Row& row) {
        card.doc_type = row.text(0);
        card.summary = row.text(1);
      },
      path);
  // The index is asked with the path as given, but the graph's tables hold it as
  // write_card_to_graph() stores it, in the form of kg_path::key. With the plain path, mentions
  // and relationships might not be found.
  const std::string key = kg_path::key(path);
  db.each(
      "SELECT name, kind, properties FROM entity_mentions JOIN entities ON id = entity_id"
      " WHERE entity_mentions.source_file_path = ? AND tombstone = 0",
      [&](const Row& row) {
        ExtractedEntity& entity = card.entities.emplace_back();
        entity.name = row.text(0);
        entity.kind = row.text(1);
        entity.properties = json::parse_if_json(row.maybe_text(2).value_or("")).value_or(nullptr);
      },
      key);
  // Both joins are inner ones: a relationship shows only if the rows of both its entities exist.
  db.each(
      "SELECT source.name, target.name, r.kind, r.properties FROM relationships r"
      " JOIN entities source ON source.id = source_entity_id JOIN entities target ON target.id = "
      "target_entity_id"
      " WHERE r.source_file_path = ?",
      [&](const Row& row) {
        ExtractedRelationship& relationship = card.relationships.emplace_back();
        relationship.source = row.text(0);
        relationship.target = row.text(1);
        relationship.kind = row.text(2);
        relationship.properties = json::parse_if_json(row.maybe_text(3).value_or("")).value_or(nullptr);
      },
      key);
  return card;
}

}  // namespace quorva
