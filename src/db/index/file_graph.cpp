#include "db/index/file_graph.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <string>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "db/index/file_index.h"
#include "db/index/reading_records.h"

namespace quorva {
namespace {

// Each with the column that names the file.
constexpr std::pair<const char*, const char*> kTablesOfFiles[] = {
    {"file_index", "file_path"}, {"file_search", "path"},     {"entity_mentions", "source_file_path"},
    {"ocr_cache", "path"},       {"ingest_attempts", "path"}, {"ingest_failures", "path"},
    {"pdf_crashes", "path"}};

std::string_view without_last_separators(std::string_view folder) {
  return folder.substr(0, folder.find_last_not_of('/') + 1);
}

// The index may still know another file at the new place: one that was deleted or replaced there.
void forget_stale_file(const Connection& db, std::string_view old_path, std::string_view new_path,
                       std::string_view now) {
  if (old_path == new_path || !file_metadata_row(db, new_path) || !file_metadata_row(db, old_path)) return;
  forget_file_in_index(db, new_path, now);
}

// "0" is the character after "/", so the range holds what begins with "folder/", and an index finds it.
std::string select_paths_below(std::string_view joined_by) {
  std::vector<std::string> tables;
  for (const auto& [table, path] : kTablesOfFiles)
    tables.push_back(
        fmt::format("SELECT {1} FROM {0} WHERE {1} >= ?1 || '/' AND {1} < ?1 || '0'", table, path));
  return fmt::to_string(fmt::join(tables, joined_by));
}

}  // namespace

std::vector<std::string> known_paths_below(const Connection& db, const std::string& folder) {
  return db.all_readable(
      select_paths_below(" UNION "), [](const Row& row) { return row.text(0); }, folder);
}

bool knows_paths_below(const Connection& db, const std::string& folder) {
  const auto is_one = [](const Row&) { return true; };
  return db.first(select_paths_below(" UNION ALL ") + " LIMIT 1", is_one, folder).has_value();
}

void rekey_file_in_graph(const Connection& db, std::string_view old_path, std::string_view new_path,
                         std::string_view now) {
  forget_stale_file(db, old_path, new_path, now);
  rekey_reading_records(db, old_path, new_path);
  const std::string old_key = kg_path::key(old_path);
  const std::string new_key = kg_path::key(new_path);
  if (old_key == new_key) return;
  db.try_run("UPDATE OR IGNORE entity_mentions SET source_file_path = ?1 WHERE source_file_path = ?2",
             new_key, old_key);
  // What the file at the new place mentions too.
  db.try_run("DELETE FROM entity_mentions WHERE source_file_path = ?1", old_key);
  db.try_run("UPDATE OR REPLACE relationships SET source_file_path = ?1 WHERE source_file_path = ?2", new_key,
             old_key);
  db.try_run("UPDATE entities SET source_file_path = ?1, updated_at = ?2 WHERE source_file_path = ?3",
             new_key, now, old_key);
}

void exchange_files_in_index(const Connection& db, const std::string& one, const std::string& other,
                             std::string_view now) {
  const auto rekey = [&](const std::string& from, const std::string& to) {
    rekey_file_in_graph(db, from, to, now);
    rename_indexed_path(db, from, to);
  };
  const std::string aside = one + "/";  // No file has this path.
  rekey(one, aside);
  rekey(other, one);
  rekey(aside, other);
}

int64_t rekey_folder_in_index(const Connection& db, std::string_view old_folder, std::string_view new_folder,
                              std::string_view now) {
  const std::string from(without_last_separators(old_folder));
  const std::string to(without_last_separators(new_folder));
  if (from.empty() || from == to) return 0;
  const std::vector<std::string> paths = known_paths_below(db, from);
  for (const std::string& path : paths) {
    const std::string new_path = to + path.substr(from.size());
    rekey_file_in_graph(db, path, new_path, now);
    rename_indexed_path(db, path, new_path);
  }
  return std::ssize(paths);
}

void forget_file_in_index(const Connection& db, std::string_view path, std::string_view now) {
  forget_file_in_graph(db, path, now);
  remove_indexed_file(db, path);
  forget_reading_records(db, path);
}

void forget_file_in_graph(const Connection& db, std::string_view path, std::string_view now) {
  const std::string key = kg_path::key(path);
  std::vector<std::string> mentioned;
  try {
    mentioned = db.all(
        "SELECT entity_id FROM entity_mentions WHERE source_file_path = ?1",
        [](const Row& row) { return row.text(0); }, key);
  } catch (const DatabaseError& error) {
    log_warn("The graph keeps a file that is gone: {}", error.what());
    return;
  }
  db.try_run("DELETE FROM entity_mentions WHERE source_file_path = ?1", key);
  db.try_run("DELETE FROM relationships WHERE source_file_path = ?1", key);
  db.try_run("UPDATE entities SET source_file_path = NULL WHERE source_file_path = ?1", key);
  for (const std::string& entity : mentioned) forget_orphaned_entity(db, entity, now);
}

void forget_orphaned_entity(const Connection& db, std::string_view id, std::string_view now) {
  constexpr const char* kIsOrphaned =
      " WHERE id = ?1 AND user_edited = 0 AND relay_excluded = 0 AND tombstone = 0"
      " AND NOT EXISTS (SELECT 1 FROM entity_mentions WHERE entity_id = ?1)";
  db.try_run(fmt::format("INSERT INTO entities_fts (entities_fts, rowid, name, properties)"
                         " SELECT 'delete', rowid, name, properties FROM entities{}",
                         kIsOrphaned),
             id);
  db.try_run(
      fmt::format("UPDATE entities SET tombstone = 1, updated_at = ?2, name = '', normalized_name = NULL,"
                  " properties = '{{}}', source_file_path = NULL{}",
                  kIsOrphaned),
      id, now);
}

void reread_files_without_entities(const Connection& db) {
  db.transaction([&] {
    db.run(R"sql(
      UPDATE file_index SET extraction_version = 0
        WHERE extraction_version > 0 AND content_hash IS NOT NULL
          AND (NOT EXISTS (SELECT 1 FROM entity_mentions WHERE source_file_path = file_path)
            OR file_path IN (SELECT source_file_path FROM entity_mentions
                             WHERE entity_id NOT IN (SELECT id FROM entities))))sql");
    db.run("DELETE FROM entity_mentions WHERE entity_id NOT IN (SELECT id FROM entities)");
    db.run(
        "DELETE FROM relationships WHERE source_entity_id NOT IN (SELECT id FROM entities)"
        " OR target_entity_id NOT IN (SELECT id FROM entities)");
  });
}

}  // namespace quorva
