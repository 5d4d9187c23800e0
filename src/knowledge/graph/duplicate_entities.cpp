#include "knowledge/graph/duplicate_entities.h"

#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/entity_text_row.h"

namespace quorva {

void merge_entity_into(const Connection& db, const std::string& survivor, const std::string& loser) {
  db.run("UPDATE OR IGNORE entity_mentions SET entity_id = ?1 WHERE entity_id = ?2", survivor, loser);
  db.run("DELETE FROM entity_mentions WHERE entity_id = ?", loser);
  db.run(
      "UPDATE OR REPLACE relationships SET source_entity_id = ?1 WHERE source_entity_id = ?2 AND tombstone = "
      "0",
      survivor, loser);
  db.run(
      "UPDATE OR REPLACE relationships SET target_entity_id = ?1 WHERE target_entity_id = ?2 AND tombstone = "
      "0",
      survivor, loser);
  db.run("DELETE FROM relationships WHERE source_entity_id = ?1 AND target_entity_id = ?1", survivor);
  db.run("UPDATE entity_former_names SET entity_id = ?1 WHERE entity_id = ?2", survivor, loser);
  db.run(
      "UPDATE entities SET read_name = COALESCE(read_name, (SELECT COALESCE(read_name, iif(user_edited, "
      "NULL, "
      "name)) FROM entities WHERE id = ?2)) WHERE id = ?1 AND user_edited = 1",
      survivor, loser);
  db.run(
      "UPDATE entities SET relay_excluded = 1"
      " WHERE id = ?1 AND (SELECT relay_excluded FROM entities WHERE id = ?2)",
      survivor, loser);
  swap_entity_text_row(db, loser, [&] {
    db.run("UPDATE entities SET tombstone = 1, relay_excluded = 0 WHERE id = ?", loser);
  });
}

EntityDedupResult merge_duplicate_entities(const Connection& db) {
  std::unordered_map<std::string, std::vector<std::string>> groups;  // The survivor first.
  db.each("SELECT id, name FROM entities WHERE tombstone = 0 ORDER BY user_edited DESC, created_at",
          [&](const Row& row) { groups[normalized_name(row.text(1))].push_back(row.text(0)); });

  EntityDedupResult result;
  db.transaction([&] {
    for (const auto& [name, ids] : groups) {
      if (ids.size() < 2) continue;
      for (const std::string& loser : std::span(ids).subspan(1)) merge_entity_into(db, ids.front(), loser);
      ++result.groups_found;
      result.entities_checked += ids.size();
      result.duplicates_merged += ids.size() - 1;
    }
    db.run("DELETE FROM relationships WHERE source_entity_id = target_entity_id");
  });
  return result;
}

const json::Record EntityDedupResult::record{
    "EntityDedupResult",
    json::field("entities_checked", &EntityDedupResult::entities_checked),
    json::field("duplicates_merged", &EntityDedupResult::duplicates_merged),
    json::field("groups_found", &EntityDedupResult::groups_found),
};

}  // namespace quorva
