/*
 * Brings a database to the present schema in a fixed order: tables, then the columns that older
 * files lack, then the indexes and repairs that need those columns. A failing batch throws and
 * ends the upgrade, while a failure within try_each is dropped and the next statement runs. Equal
 * rows are cleared away before the unique indexes that would refuse them.
 */
#include "db/upgrade.h"

#include "base/log.h"
#include "db/schema.h"

namespace quorva {
namespace {

// Each statement by itself. Most fail on most files, because the column is there already.
void try_each(const Connection& db, const std::vector<const char*>& statements) {
  // Nothing is logged or reported, so a statement whose failure matters must not go through here.
  for (const char* statement : statements) {
    try {
      db.batch(statement);
    } catch (const DatabaseError&) {
    }
  }
}

// An entity that names its file, but has no mention, gets the mention that was not kept in its time.
constexpr const char* kAddFirstMentions = R"sql(
INSERT OR IGNORE INTO entity_mentions (entity_id, source_file_path, source_file_id, created_at)
  SELECT id, source_file_path, source_file_id, created_at FROM entities
  WHERE tombstone = 0 AND source_file_path IS NOT NULL AND id NOT IN (SELECT entity_id FROM entity_mentions)
)sql";

// Of equal relationships the oldest stays.
constexpr const char* kDeleteRepeatedRelationships = R"sql(
DELETE FROM relationships WHERE rowid IN (
  SELECT rowid FROM (
    SELECT rowid, row_number() OVER (
      PARTITION BY source_entity_id, target_entity_id, kind, COALESCE(source_file_path, '')
      ORDER BY created_at, id) AS place
    FROM relationships WHERE tombstone = 0)
  WHERE place > 1)
)sql";

}  // namespace

void upgrade(const Connection& db, const OpenRepairs& repairs) {
  db.batch(schema::kBaseTables);
  db.batch(schema::kSearchTables);
  try_each(db, schema::kLedgerColumns);
  db.batch(schema::kLedgerPathIndexes);
  db.batch(schema::kClioTables);
  try_each(db, schema::kClioColumns);
  db.batch(schema::kMentionTables);

  // The order counts: each index follows the ALTER that adds its column, for on an older file it
  // would otherwise fail unnoticed. The first mentions need `entity_mentions` to exist by now.
  try_each(db,
           {
               "ALTER TABLE entities ADD COLUMN user_edited INTEGER NOT NULL DEFAULT 0",
               "ALTER TABLE entities ADD COLUMN relay_excluded INTEGER NOT NULL DEFAULT 0",
               "ALTER TABLE relationships ADD COLUMN source_file_path TEXT",
               "CREATE INDEX IF NOT EXISTS idx_relationships_src_path ON relationships (source_file_path)",
               "ALTER TABLE entities ADD COLUMN normalized_name TEXT",
               "CREATE INDEX IF NOT EXISTS idx_entities_normalized_name ON entities (normalized_name)",
               kAddFirstMentions,
           });
  // Stands between the new `normalized_name` column and its unique index, which can't be created
  // while two live entities share a name.
  if (repairs.merge_duplicate_entities) {
    try {
      repairs.merge_duplicate_entities(db);
    } catch (const std::exception& error) {
      // Opening goes on. If equal entities remain, creating their unique index fails silently
      // below, and the next start tries both again.
      log_warn("Merging equal entities failed and is tried again at the next start: {}", error.what());
    }
  }
  // Repeated relationships go after the merge, which may have made some equal, and before their
  // index. The DELETE and the index must use the same key. COALESCE belongs to it because a unique
  // index takes nulls as different from each other. Of three live rows with one key, places 2 and
  // 3 are deleted.
  try_each(db,
           {
               "CREATE UNIQUE INDEX IF NOT EXISTS idx_entities_normname_live ON entities (normalized_name)"
               "  WHERE tombstone = 0 AND normalized_name IS NOT NULL",
               kDeleteRepeatedRelationships,
               "CREATE UNIQUE INDEX IF NOT EXISTS idx_relationships_identity_live"
               "  ON relationships (source_entity_id, target_entity_id, kind, COALESCE(source_file_path, ''))"
               "  WHERE tombstone = 0",
           });

  try_each(db, schema::kFileIndexColumns);
  try_each(db, {
                   "CREATE INDEX IF NOT EXISTS idx_file_index_mtime ON file_index (mtime_epoch DESC)",
                   "CREATE INDEX IF NOT EXISTS idx_file_index_content_created"
                   "  ON file_index (content_created_epoch)",
               });
  db.batch(schema::kLaterTables);
  try_each(db, {"ALTER TABLE ocr_cache ADD COLUMN langs TEXT NOT NULL DEFAULT ''"});
  // Reached only when no batch has thrown; failures that try_each dropped don't hold it back.
  db.run("INSERT OR REPLACE INTO metadata (key, value) VALUES ('schema_version', '2.0')");
}

}  // namespace quorva
