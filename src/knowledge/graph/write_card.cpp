/*
 * Replaces what the graph holds from one file with the file's new card, in one transaction. The
 * old mentions and relationships go first, then the card's entities are matched by name or
 * inserted, and then its relationships are tied to the ids found on the way. Only at the end are
 * the entities looked at that the file mentioned before, since by then it is clear which of them
 * it still mentions. Rows belong to the file by its path key.
 */
#include "knowledge/graph/write_card.h"

#include <map>

#include "base/bytes.h"
#include "base/paths.h"
#include "db/index/file_graph.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/entity_text_row.h"
#include "knowledge/graph/properties.h"

namespace quorva {
namespace {

// What a name in the card led to. `user_edited` keeps mention() from overwriting what a person has
// said.
struct KnownEntity {
  std::string id;
  bool user_edited = false;
  std::string properties;
};

std::string as_text(json::Value properties) {
  return json::to_json_string(properties);
}

class CardWriter {
 public:
  CardWriter(const Connection& db, std::string_view path, const EditStamp& stamp)
      : db_(db), path_(kg_path::key(path)), stamp_(stamp) {}

  void write(const ExtractionCard& card) {
    // These ids must be kept from the deletion: afterwards nothing tells which entities the file
    // had mentioned.
    const std::vector<std::string> mentioned_before = forget_file();
    for (const ExtractedEntity& entity : card.entities) mention(entity);
    // Needs `ids_`, which the loop above fills, so entities come first.
    for (const ExtractedRelationship& relationship : card.relationships) relate(relationship);
    // Before the new mentions are in, an entity that the card still names would look orphaned, and
    // would be lost with its id.
    for (const std::string& id : mentioned_before) forget_orphaned_entity(db_, id, stamp_.now);
    // An entity that a person has edited stays. It would get its mention back from this.
    db_.run(
        "UPDATE entities SET source_file_path = NULL WHERE source_file_path = ?1"
        " AND id NOT IN (SELECT entity_id FROM entity_mentions WHERE source_file_path = ?1)",
        path_);
  }

 private:
  std::vector<std::string> forget_file() {
    db_.run("DELETE FROM relationships WHERE source_file_path = ?", path_);
    return db_.all(
        "DELETE FROM entity_mentions WHERE source_file_path = ? RETURNING entity_id",
        [](const Row& row) { return row.text(0); }, path_);
  }

  // Finds or makes the entity and records that this file mentions it. An entity that a person has
  // edited gets the mention but keeps its kind and properties.
  void mention(const ExtractedEntity& entity) {
    const std::string written = normalized_name(entity.name);
    const std::string name = corrected_name(written);
    const std::optional<KnownEntity> known = find_known(name);
    if (known && !known->user_edited) update(*known, entity);
    // Filed under the name as the file writes it, not the corrected one, because the card's
    // relationships use the file's names. If "jon" was corrected to "john", ids_["jon"] holds the
    // id of "john".
    const std::string& id = ids_[written] = known ? known->id : insert(entity, name);
    db_.run(
        "INSERT OR IGNORE INTO entity_mentions (entity_id, source_file_path, source_file_id, created_at, "
        "read_name, confidence) VALUES (?, ?, ?, ?, ?, ?)",
        id, path_, file_id_, stamp_.now, written, entity.confidence);
  }

  // Files go on saying the name that a person has corrected.
  std::string corrected_name(const std::string& written) const {
    // The correction applies only while no live entity bears the written name itself. If "jon"
    // became "john" and there is now another live "jon", the file means that one.
    const auto corrected = db_.first(
        R"sql(
          SELECT e.normalized_name FROM entity_former_names former JOIN entities e ON e.id = former.entity_id
          WHERE former.normalized_name = ?1 AND e.normalized_name IS NOT NULL
            AND NOT EXISTS (SELECT 1 FROM entities WHERE normalized_name = ?1 AND tombstone = 0))sql",
        [](const Row& row) { return row.text(0); }, written);
    return corrected.value_or(written);
  }

  // What a person has deleted stays so, and has its files when a colleague brings it back.
  std::optional<KnownEntity> find_known(const std::string& name) const {
    // A live entity comes before a deleted one, then an edited one before an unedited one, then
    // the oldest. A deleted one counts only if a person has edited it, so mention() never updates
    // it. One that was joined to another answers with that other's id, and the mention goes there.
    return db_.first(
        "SELECT COALESCE(joined_to, id), user_edited, properties FROM entities"
        " WHERE normalized_name = ? AND (tombstone = 0 OR user_edited = 1)"
        " ORDER BY tombstone, user_edited DESC, created_at LIMIT 1",
        [](const Row& row) {
          return KnownEntity{row.text(0), row.flag(1), row.maybe_text(2).value_or("{}")};
        },
        name);
  }

  void update(const KnownEntity& known, const ExtractedEntity& entity) {
    // Adds to the stored properties instead of replacing them, since other files may have
    // contributed some.
    const std::string merged = as_text(merge_entity_properties(known.properties, entity_properties(entity)));
    const auto store = [&] {
      db_.run("UPDATE entities SET kind = ?, properties = ?, updated_at = ?, hlc = ? WHERE id = ?",
              entity.kind, merged, stamp_.now, stamp_.hlc, known.id);
    };
    // Most mentions add nothing, and the full-text index is the slow part.
    merged == known.properties ? store() : swap_entity_text_row(db_, known.id, store);
  }

  std::string insert(const ExtractedEntity& entity, const std::string& name) {
    const std::string id = random_uuid();
    swap_entity_text_row(db_, id, [&] {
      db_.run(
          R"sql(
            INSERT INTO entities (id, kind, name, normalized_name, properties, source_file_id,
              source_file_path, created_by, created_at, updated_at, hlc)
            VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?9, ?10))sql",
          id, entity.kind, entity.name, name, as_text(entity_properties(entity)), file_id_, path_,
          stamp_.node_id, stamp_.now, stamp_.hlc);
    });
    return id;
  }

  void relate(const ExtractedRelationship& relationship) {
    const auto source = ids_.find(normalized_name(relationship.source));
    const auto target = ids_.find(normalized_name(relationship.target));
    // A relationship needs both ends among the card's own entities. One that names something else
    // is dropped without an error, even if the graph knows that name.
    if (source == ids_.end() || target == ids_.end()) return;
    db_.run(
        R"sql(
          INSERT OR IGNORE INTO relationships (id, source_entity_id, target_entity_id, kind, properties,
            source_file_id, source_file_path, created_by, created_at, hlc)
          VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?))sql",
        random_uuid(), source->second, target->second, relationship.kind,
        as_text(relationship_properties(relationship)), file_id_, path_, stamp_.node_id, stamp_.now,
        stamp_.hlc);
  }

  const Connection& db_;
  const std::string path_;
  const EditStamp& stamp_;
  // One id for all rows of this write, and a new one for the next. Don't look for a file's earlier
  // rows by it: that is what `path_` is for.
  const std::string file_id_ = random_uuid();
  std::map<std::string, std::string> ids_;  // Of the card's entities, by their normalized names.
};

}  // namespace

void write_card_to_graph(const Connection& db, std::string_view path, const ExtractionCard& card,
                         const EditStamp& stamp) {
  // The writer lives for this one write, as `ids_` and the file id must not carry over to another
  // card.
  db.transaction([&] { CardWriter(db, path, stamp).write(card); });
}

}  // namespace quorva
