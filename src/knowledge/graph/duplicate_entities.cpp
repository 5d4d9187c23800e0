/*
 * Merges live entities whose names normalize alike, and then brings the stored normalized names up
 * to date. Groups are formed from `name`, not from the stored column, so outdated values there
 * hide no duplicate.
 */
#include "knowledge/graph/duplicate_entities.h"

#include <fmt/format.h>

#include <span>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/joined_entities.h"

namespace quorva {

EntityDedupResult merge_duplicate_entities(const Connection& db) {
  std::unordered_map<std::string, std::vector<std::string>> groups;  // The survivor first.
  // This order decides who survives: the first id pushed into a group is kept.
  db.each("SELECT id, name FROM entities WHERE tombstone = 0 ORDER BY user_edited DESC, created_at",
          [&](const Row& row) { groups[normalized_name(row.text(1))].push_back(row.text(0)); });

  EntityDedupResult result;
  db.transaction([&] {
    for (const auto& [name, ids] : groups) {
      if (ids.size() < 2) continue;
      for (const std::string& loser : std::span(ids).subspan(1)) merge_entity_into(db, ids.front(), loser);
      ++result.groups_found;
      // A group of three adds 3 here, 2 to the merged ones and 1 to the groups.
      result.entities_checked += ids.size();
      result.duplicates_merged += ids.size() - 1;
    }
    settle_names(db);
    // A relationship between two duplicates would now lead from the survivor to itself.
    db.run("DELETE FROM relationships WHERE source_entity_id = target_entity_id");
    for (const char* table : {"entities", "entity_former_names"}) renew_normalized_names(db, table);
  });
  return result;
}

void renew_normalized_names(const Connection& db, std::string_view table) {
  std::vector<std::pair<int64_t, std::string>> outdated;
  // In plain ASCII nothing has changed.
  db.each(fmt::format("SELECT rowid, normalized_name FROM {} WHERE normalized_name GLOB '*[^ -~]*'", table),
          [&](const Row& row) {
            std::string name = normalized_name(row.text(1));
            if (name != row.text(1)) outdated.emplace_back(row.integer(0), std::move(name));
          });
  // Written only after the reading has ended, so the query never walks over rows that it changes.
  // OR IGNORE leaves a row as it is where the new name would break a uniqueness rule.
  for (const auto& [row, name] : outdated)
    db.run(fmt::format("UPDATE OR IGNORE {} SET normalized_name = ? WHERE rowid = ?", table), name, row);
}

const json::Record EntityDedupResult::record{
    "EntityDedupResult",
    json::field("entities_checked", &EntityDedupResult::entities_checked),
    json::field("duplicates_merged", &EntityDedupResult::duplicates_merged),
    json::field("groups_found", &EntityDedupResult::groups_found),
};

}  // namespace quorva
