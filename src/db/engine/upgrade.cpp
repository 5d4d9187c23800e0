#include "db/engine/upgrade.h"

#include <sqlite3.h>

#include <chrono>
#include <functional>
#include <thread>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/engine/damaged_file.h"
#include "db/engine/rescue.h"
#include "db/engine/schema.h"

namespace quorva {
namespace {

// Most statements fail on most files: the column is there already, or a new file lacks the table that they
// would change. SQLite has no code for either, only words. A unique index fails while equal rows are left.
bool is_expected(const DatabaseError& error) {
  const std::string_view words = error.what();
  return (error.code & 0xff) == SQLITE_CONSTRAINT || words.find("duplicate column name") != words.npos ||
         words.find("no such table") != words.npos;
}

// Each by itself. Any other failure, such as a full disk, would leave a column missing.
void try_each(const Connection& db, const std::vector<const char*>& statements) {
  for (const char* statement : statements) {
    try {
      db.batch(statement);
    } catch (const DatabaseError& error) {
      if (!is_expected(error)) throw;
    }
  }
}

// Brings the paths of the history to the form that strip_verbatim_prefix gives. Shares come first: the rule
// for the shorter prefix would take them too. A path that begins with "/" is one of this system and stays as
// it is; two ranges, and GLOB in place of LIKE, so that an index finds the others.
void normalize_ledger_paths(const Connection& db) {
  constexpr const char* kRules[] = {
      R"(UPDATE {0} SET {1} = '\\' || substr({1}, 9) WHERE {1} GLOB '\\[?]\[Uu][Nn][Cc]\*')",
      R"(UPDATE {0} SET {1} = substr({1}, 5) WHERE {1} GLOB '\\[?]\*')",
      R"(UPDATE {0} SET {1} = replace({1}, '/', '\') WHERE ({1} < '/' OR {1} >= '0') AND instr({1}, '/') > 0)",
  };
  constexpr std::pair<const char*, const char*> kColumns[] = {
      {"file_operations", "source_path"},
      {"file_operations", "target_path"},
      {"sort_sessions", "folder_path"},
  };
  int64_t changed = 0;
  for (auto [table, column] : kColumns) {
    for (const char* rule : kRules) changed += db.run(fmt::format(fmt::runtime(rule), table, column));
  }
  if (changed > 0) log_info("Ledger: normalized {} legacy path rows", changed);
}

void fill_normalized_entity_names(const Connection& db) {
  struct Entity {
    std::string id;
    std::string name;
  };
  try {
    const auto unnamed =
        db.all_readable("SELECT id, name FROM entities WHERE normalized_name IS NULL", [](const Row& row) {
          return Entity{row.text(0), row.text(1)};
        });
    for (const Entity& entity : unnamed) {
      db.try_run("UPDATE entities SET normalized_name = ? WHERE id = ?", to_lower(trim(entity.name)),
                 entity.id);
    }
  } catch (const DatabaseError&) {
    // A new file has no entities yet; others are named at the next start.
  }
}

void merge_duplicate_entities(const Connection& db, const OpenRepairs& repairs) {
  if (!repairs.merge_duplicate_entities) return;
  try {
    db.transaction([&] { repairs.merge_duplicate_entities(db); });
  } catch (const std::exception& error) {
    log_warn("Merging equal entities failed and is tried again at the next start: {}", error.what());
  }
}

// An entity that names its file, but has no mention, gets the one that was not kept in its time.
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

// The row in `metadata` is part of the same transaction: a change that failed runs again, one that succeeded
// never does.
void once(const Connection& db, std::string_view mark, const std::function<void()>& change) {
  try {
    db.transaction([&] {
      if (db.run("INSERT OR IGNORE INTO metadata (key, value) VALUES (?, datetime('now'))", mark)) change();
    });
  } catch (const std::exception& error) {
    log_warn("{} failed, was rolled back, and is tried again at the next start: {}", mark, error.what());
  }
}

// Text recognition once noted "nothing found" for files that it cannot read, and "nobody named" for some that
// were not read at all. Forgetting those notes lets the files be read again.
void forget_ungated_ocr(const Connection& db, const OpenRepairs& repairs) {
  if (!repairs.is_ocr_candidate) return;
  once(db, "rearm_ungated_ocr_v1", [&] {
    for (const std::string& path :
         db.all("SELECT path FROM ocr_cache WHERE text = ''", [](const Row& row) { return row.text(0); })) {
      if (!repairs.is_ocr_candidate(path)) db.run("DELETE FROM ocr_cache WHERE path = ? AND text = ''", path);
    }
    db.run("DELETE FROM ingest_attempts WHERE path LIKE '%.htm' OR path LIKE '%.conf'");
  });
}

// Files that went away with their folder were forgotten, but for the note that they had been read. So nobody
// read them when they were back.
void forget_notes_of_forgotten_files(const Connection& db) {
  once(db, "rearm_forgotten_files_v1", [&] {
    db.run("DELETE FROM ingest_attempts WHERE NOT EXISTS (SELECT 1 FROM file_index WHERE file_path = path)");
  });
}

// The last run is the one with the latest time. So that this also holds when the clock was set back since the
// last start, new times go on after the old ones. Times that lie more than a day ahead come from a clock that
// was quite wrong: those aren't gone by.
void continue_ledger_times(const Connection& db) {
  const auto newest = db.first(
      "SELECT max(created_at) FROM file_operations WHERE created_at < ?",
      [](const Row& row) { return row.maybe_text(0); }, time_text(wall_now() + std::chrono::days(1)));
  const auto time = parse_time(newest->value_or(""));
  if (time) continue_stored_times(*time);
}

void create_ledger_and_search(const Connection& db) {
  db.batch(schema::kBaseTables);
  db.batch(schema::kDropFormerSearch);
  create_search_tables(db);
  try_each(db, schema::kLedgerColumns);
  try_each(db, schema::kChatColumns);
  try_each(db, schema::kSyncColumns);
  db.batch(schema::kLedgerPathIndexes);
  normalize_ledger_paths(db);
  try_each(db, {schema::kSetClioAuditAside});
  db.batch(schema::kClioTables);
  try_each(db, schema::kClioColumns);
}

void prepare_entities(const Connection& db) {
  db.batch(schema::kMentionTables);
  try_each(db, schema::kEntityColumns);
  fill_normalized_entity_names(db);
  try_each(db, {"CREATE INDEX IF NOT EXISTS idx_entities_normalized_name ON entities (normalized_name)",
                kAddFirstMentions});
}

// The two unique indexes can only be made once nothing is there twice. Until then they are tried at each
// start. Where they stand, nothing can be there twice, and looking for it would take long.
void forbid_repeated_entities(const Connection& db) {
  fill_normalized_entity_names(db);
  try_each(db, {schema::kUniqueEntityNames});
  if (db.exists("SELECT 1 FROM sqlite_master WHERE name = 'idx_relationships_identity_live'")) return;
  try_each(db, {kDeleteRepeatedRelationships, schema::kUniqueRelationships});
}

void create_the_rest(const Connection& db) {
  try_each(db, schema::kFileIndexColumns);
  db.batch(schema::kLaterTables);
  try_each(db, {"ALTER TABLE ocr_cache ADD COLUMN langs TEXT NOT NULL DEFAULT ''"});
}

}  // namespace

// In transactions, so that a new file gets all its tables with a few writes to the disk.
void upgrade(const Connection& db, const OpenRepairs& repairs) {
  db.transaction([&] {
    create_ledger_and_search(db);
    prepare_entities(db);
  });
  merge_duplicate_entities(db, repairs);
  db.transaction([&] {
    forbid_repeated_entities(db);
    create_the_rest(db);
  });
  forget_ungated_ocr(db, repairs);
  forget_notes_of_forgotten_files(db);
  continue_ledger_times(db);
  db.try_run("DROP INDEX IF EXISTS idx_file_index_size");    // idx_file_index_content tells more.
  db.try_run("DROP INDEX IF EXISTS idx_logs_rule_id");       // So does idx_logs_rule_started.
  db.try_run("DROP INDEX IF EXISTS idx_entities_src_path");  // The same as another. It does no harm, either.
  keep_copy_of_schema(db);
  // Nothing is written to a file that is up to date: it must open on a full disk, too.
  db.run(
      "INSERT INTO metadata (key, value) VALUES ('schema_version', '2.0')"
      " ON CONFLICT (key) DO UPDATE SET value = excluded.value WHERE value <> excluded.value");
}

void note_missing_words(const Connection& db) {
  db.run("DELETE FROM metadata WHERE key = ?", kHasWords);
}

void create_search_tables(const Connection& db) {
  if (!db.exists("SELECT 1 FROM sqlite_schema WHERE name = 'file_texts_fts'")) note_missing_words(db);
  db.batch(schema::kSearchTables);
  try_each(db, schema::kSearchColumns);
}

// Under their numbers, by which the full-text indexes know their words still. Many are known by name only,
// and no other table has them.
void restore_lost_names(const Connection& db) {
  db.transaction([&] {
    const std::vector<LostRow> names = take_lost_rows(db, "file_search");
    // Files whose words are lost, too, would seem to have been tried in vain.
    if (!names.empty() || !take_lost_rows(db, "file_index").empty())
      db.run(
          "DELETE FROM ingest_attempts WHERE NOT EXISTS (SELECT 1 FROM file_index WHERE file_path = path)");
    for (const LostRow& file : names) {
      if (!file.key) continue;
      db.run("DELETE FROM file_names_fts WHERE rowid = ?", file.rowid);
      db.run(
          "INSERT OR IGNORE INTO file_search (id, path, name, lacks_words) VALUES (?1, ?2, ?3,"
          " EXISTS (SELECT 1 FROM file_index WHERE file_path = ?2 AND content_hash IS NOT NULL))",
          file.rowid, file.key, search_name(*file.key));
    }
  });
}

void backfill_file_search_rows(Database& database) {
  constexpr int kRowsAtOnce = 1000;
  std::string last;
  try {
    restore_lost_names(database);
    for (bool more = true; more;
         std::this_thread::sleep_for(std::chrono::milliseconds(1))) {  // Others' turn.
      Connection db(database);
      db.transaction([&] {
        const auto missing = db.all_readable(
            "SELECT file_path FROM file_index WHERE file_path > ?"
            " AND NOT EXISTS (SELECT 1 FROM file_search WHERE path = file_path) ORDER BY file_path LIMIT ?",
            [](const Row& row) { return row.text(0); }, last, kRowsAtOnce);
        for (const std::string& path : missing) {
          // Those of a file that had some are read from it again.
          db.try_run(
              "INSERT OR IGNORE INTO file_search (path, name, lacks_words)"
              " SELECT file_path, ?, content_hash IS NOT NULL FROM file_index WHERE file_path = ?",
              search_name(path), path);
        }
        more = !missing.empty();
        if (more) last = missing.back();
      });
    }
  } catch (const DatabaseError& error) {
    log_warn("[search-index] files without a row wait for the next start: {}", error.what());
  }
}

}  // namespace quorva
