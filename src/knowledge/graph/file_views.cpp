/*
 * Answers for one file by its exact graph key, and for a folder by the range of keys below it,
 * which KeysBelow works out once for each call. Mentions tell which entities a file has, whereas
 * the activity lists go by the source file kept on the entity itself. Both activity lists share
 * read_activity, which asks the database again for each row.
 */
#include "knowledge/graph/file_views.h"

#include <fmt/format.h>

#include "base/paths.h"
#include "db/index/file_index.h"
#include "json/words.h"

namespace quorva {

constexpr auto kActivityTypes = json::words("indexed");
const json::Record ActivityItem::record{
    "ActivityItem",
    json::field("filePath", &ActivityItem::file_path),
    json::field("fileName", &ActivityItem::file_name),
    json::word_field<kActivityTypes>("activityType", &ActivityItem::activity_type),
    json::field("detail", &ActivityItem::detail),
    json::field("timestamp", &ActivityItem::timestamp),
    json::field("entities", &ActivityItem::entities),
};
const json::Record SpaceKgStats::record{
    "SpaceKgStats",
    json::field("fileCount", &SpaceKgStats::file_count),
    json::field("entityCount", &SpaceKgStats::entity_count),
    json::field("withoutCard", &SpaceKgStats::without_card),
};

namespace {

// The keys that begin with the folder's and "/", as a range: "0" is the byte after "/". Unlike LIKE it minds
// letter case, knows no wildcards, and can use an index.
struct KeysBelow {
  // A folder with the key "/a/b" gives the range from "/a/b/" up to, but not including, "/a/b0".
  // "/a/b/c.txt" lies in it; "/a/bc.txt" doesn't, as "c" comes after "0", nor does "/a/b" itself.
  // Slashes at the end are dropped first, or a doubled one would match nothing. For the root the
  // key becomes empty and the range runs from "/" to "0", which takes in every key that begins
  // with a slash.
  explicit KeysBelow(std::string_view folder) {
    std::string key = kg_path::key(folder);
    while (key.ends_with('/')) key.pop_back();
    from = key + '/';
    before = key + '0';
  }
  std::string from;
  std::string before;
};

// Of a row with a file, the time of its newest entity and the number of them.
ActivityItem read_activity(const Connection& db, const Row& row) {
  const std::string path = row.text(0);
  // The number in the detail covers all live entities of the file, the list at most three: with
  // five it says "5 entities extracted" and names the three created last.
  return {path,
          std::string(search_name(path)),
          "indexed",
          fmt::format("{} entities extracted", row.integer(2)),
          row.text(1),
          db.all("SELECT name, kind, properties FROM entities WHERE source_file_path = ? AND tombstone = 0"
                 " ORDER BY created_at DESC LIMIT 3",
                 read_entity_brief, path)};
}

}  // namespace

std::vector<EntityRecord> file_entities(const Connection& db, std::string_view path) {
  // The last column is NULL because the number of mentions isn't worked out here; it still has to
  // be there for read_entity_record.
  return db.all(
      R"sql(
        SELECT e.id, e.name, e.kind, e.properties, m.source_file_path, NULL
        FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
        WHERE m.source_file_path = ? AND e.tombstone = 0 ORDER BY e.kind, e.name)sql",
      read_entity_record, kg_path::key(path));
}

// Works in two steps: one query ranks the other files by the live entities they share with this
// one, then one more query for each hit names those entities. If this file mentions A, B and C and
// another mentions A and C, the other scores 2. Equal scores go by path, so that the limit cuts at
// the same place each time.
std::vector<GraphFileHit> related_files(const Connection& db, std::string_view path, uint64_t limit) {
  const std::string key = kg_path::key(path);
  std::vector<GraphFileHit> hits = db.all(
      R"sql(
        SELECT theirs.source_file_path, COUNT(*) AS shared
        FROM entity_mentions ours
        JOIN entities e ON e.id = ours.entity_id
        JOIN entity_mentions theirs ON theirs.entity_id = e.id AND theirs.source_file_path != ?1
        WHERE ours.source_file_path = ?1 AND e.tombstone = 0
        GROUP BY 1 ORDER BY shared DESC, 1 LIMIT ?2)sql",
      [](const Row& row) { return file_hit(row.text(0), static_cast<double>(row.integer(1))); }, key,
      row_limit(limit));
  for (GraphFileHit& hit : hits) {
    // The joins and the tombstone test match those of the ranking, so that the entities listed are
    // the ones that made up the score. A change to one query belongs in the other too.
    hit.matched_entities = db.all(
        R"sql(
          SELECT e.name, e.kind, e.properties
          FROM entity_mentions ours
          JOIN entity_mentions theirs ON theirs.entity_id = ours.entity_id
          JOIN entities e ON e.id = ours.entity_id
          WHERE ours.source_file_path = ? AND theirs.source_file_path = ? AND e.tombstone = 0)sql",
        read_entity_brief, key, hit.file_path);
  }
  return hits;
}

// Groups the entities by their own source file, so a file that appears only in entity_mentions
// isn't listed. The columns must stay in the order path, latest time, count, which read_activity
// expects.
std::vector<ActivityItem> recent_activity(const Connection& db, uint64_t limit) {
  return db.all(
      R"sql(
        SELECT source_file_path, MAX(created_at) AS latest, COUNT(*) FROM entities
        WHERE tombstone = 0 AND source_file_path IS NOT NULL GROUP BY 1 ORDER BY latest DESC LIMIT ?)sql",
      [&](const Row& row) { return read_activity(db, row); }, row_limit(limit));
}

SpaceKgStats space_stats(const Connection& db, std::string_view folder) {
  const KeysBelow keys(folder);
  // The file count is the larger of two counts, not their sum, since the same file can be in both:
  // 7 files in the index and 9 with mentions give 9. MAX with two arguments is SQLite's scalar
  // function, not the aggregate. An index row marked kNeverRead still counts when it has a capture
  // time or a latitude. As there is no outer FROM, one row always comes back.
  return *db.first(
      R"sql(
        SELECT MAX((SELECT COUNT(*) FROM file_index
                    WHERE file_path >= ?1 AND file_path < ?2
                      AND (extraction_version != ?3 OR exif_taken_epoch IS NOT NULL OR gps_lat IS NOT NULL)),
                   (SELECT COUNT(DISTINCT source_file_path) FROM entity_mentions
                    WHERE source_file_path >= ?1 AND source_file_path < ?2)),
               (SELECT COUNT(DISTINCT e.id) FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
                WHERE m.source_file_path >= ?1 AND m.source_file_path < ?2 AND e.tombstone = 0),
               (SELECT COUNT(*) FROM file_index WHERE file_path >= ?1 AND file_path < ?2
                AND extraction_version = ?4 AND content_hash IS NOT NULL))sql",
      [](const Row& row) {
        return SpaceKgStats{row.integer(0), row.integer(1), row.integer(2)};
      },
      keys.from, keys.before, kNeverRead, kWordsOnlyVersion);
}

// The count covers mentions inside the folder only: an entity named by five files, two of them
// below this folder, gets 2.
std::vector<EntityRecord> space_entities(const Connection& db, std::string_view folder) {
  const KeysBelow keys(folder);
  return db.all(
      R"sql(
        SELECT e.id, e.name, e.kind, e.properties, NULL, COUNT(*)
        FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
        WHERE m.source_file_path >= ? AND m.source_file_path < ? AND e.tombstone = 0
        GROUP BY e.id ORDER BY e.kind, LOWER(e.name))sql",
      read_entity_record, keys.from, keys.before);
}

// Ranks by mentions inside the folder, so the order can differ from that of the whole graph. Dates
// and amounts are left out before the limit applies and take up no places.
std::vector<TopEntity> space_top_entities(const Connection& db, std::string_view folder, uint64_t limit) {
  const KeysBelow keys(folder);
  return db.all(
      R"sql(
        SELECT e.id, e.name, e.kind, COUNT(*) AS files
        FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
        WHERE m.source_file_path >= ? AND m.source_file_path < ?
          AND e.tombstone = 0 AND e.kind NOT IN ('date', 'financial')
        GROUP BY e.id ORDER BY files DESC LIMIT ?)sql",
      read_top_entity, keys.from, keys.before, row_limit(limit));
}

std::vector<ActivityItem> space_recent_activity(const Connection& db, std::string_view folder,
                                                uint64_t limit) {
  const KeysBelow keys(folder);
  // No test for NULL is needed as in recent_activity: comparing a NULL path with the range is
  // never true, so such entities drop out.
  return db.all(
      R"sql(
        SELECT source_file_path, MAX(created_at) AS latest, COUNT(*) FROM entities
        WHERE tombstone = 0 AND source_file_path >= ? AND source_file_path < ?
        GROUP BY 1 ORDER BY latest DESC LIMIT ?)sql",
      [&](const Row& row) { return read_activity(db, row); }, keys.from, keys.before, row_limit(limit));
}

}  // namespace quorva
