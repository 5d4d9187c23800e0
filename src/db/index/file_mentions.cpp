/*
 * Joins entity_mentions to entities to tell what a file mentions, leaving out entities whose
 * tombstone is set. Paths go through kg_path::key first, because the rows are compared by key. The
 * lookups for one file answer a failed query like a file without mentions.
 */
#include "db/index/file_mentions.h"

#include "base/paths.h"

namespace quorva {

bool file_has_live_mentions(const Connection& db, std::string_view path) {
  try {
    return db.exists(
        R"sql(
          SELECT 1
          FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
          WHERE m.source_file_path = ? AND e.tombstone = 0)sql",
        kg_path::key(path));
  } catch (const DatabaseError&) {
    return false;
  }
}

// A row in file_index adds one text even when its summary is NULL, then an empty one. So a result
// with entries doesn't prove that the file mentions anything.
std::vector<std::string> texts_of_mentions(const Connection& db, std::string_view path) {
  try {
    return db.all(
        R"sql(
          SELECT e.name || char(10) || COALESCE(e.normalized_name, '')
          FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
          WHERE m.source_file_path = ?1 AND e.tombstone = 0
          UNION ALL SELECT COALESCE(summary, '') FROM file_index WHERE file_path = ?1)sql",
        [](const Row& row) { return row.text(0); }, kg_path::key(path));
  } catch (const DatabaseError&) {
    return {};
  }
}

// The normalized value wins; the name stands in when it is absent or empty. The CASE keeps
// malformed properties from failing the whole query.
std::vector<std::string> date_values_of_file(const Connection& db, std::string_view path) {
  try {
    return db.all_readable(
        R"sql(
          SELECT COALESCE(
            NULLIF(CASE WHEN json_valid(e.properties) THEN e.properties ->> '$.normalized_value' END, ''), e.name)
          FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
          WHERE m.source_file_path = ? AND e.tombstone = 0 AND e.kind = 'date')sql",
        [](const Row& row) { return row.text(0); }, kg_path::key(path));
  } catch (const DatabaseError&) {
    return {};
  }
}

std::map<std::string, std::vector<EntityTag>> mentions_in_folder(const Connection& db,
                                                                 std::string_view folder) {
  // The slash keeps "/t2/a.pdf" out when the folder is "/t". Of what the range finds, INSTR drops
  // deeper files: "/t/a.pdf" leaves "a.pdf" and stays, "/t/x/a.pdf" leaves "x/a.pdf" and goes.
  const std::string below = kg_path::key(folder) + "/";
  std::map<std::string, std::vector<EntityTag>> mentions;
  // All texts that begin with "/t/" lie between it and "/t0".
  db.each(
      R"sql(
        SELECT m.source_file_path, e.name, e.kind
        FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
        WHERE m.source_file_path > ?1 AND m.source_file_path < ?2 AND e.tombstone = 0
          AND INSTR(SUBSTR(m.source_file_path, LENGTH(?1) + 1), '/') = 0)sql",
      [&](const Row& row) {
        mentions[row.text(0)].push_back({row.text(1), row.text(2)});
      },
      below, below.substr(0, below.size() - 1) + "0");
  return mentions;
}

const json::Record EntityTag::record{
    "EntityTag",
    json::field("name", &EntityTag::name),
    json::field("kind", &EntityTag::kind),
};

}  // namespace quorva
