/*
 * Applies the same change to each table that remembers readings by path. The tables are handled
 * one by one, so a failure in one doesn't keep the others from being changed.
 */
#include "db/index/reading_records.h"

#include <fmt/format.h>

#include "base/paths.h"

namespace quorva {
namespace {

// These names are put into the SQL text, since a table can't be bound as a parameter.
constexpr std::string_view kTables[] = {"ocr_cache", "ingest_attempts", "ingest_failures", "pdf_crashes"};

// As the table names the file.
std::string name_in(std::string_view table, std::string_view path) {
  return table == "ocr_cache" ? std::string(path) : kg_path::key(path);
}

}  // namespace

int64_t rekey_reading_records(const Connection& db, std::string_view old_path, std::string_view new_path) {
  int64_t moved = 0;
  for (const std::string_view table : kTables) {
    const std::string from = name_in(table, old_path);
    const std::string to = name_in(table, new_path);
    // Decided for each table: two paths with the same key leave three tables alone, while
    // ocr_cache, which has paths as written, still moves its row.
    if (from == to) continue;
    const std::string sql = fmt::format("UPDATE OR REPLACE {} SET path = ?1 WHERE path = ?2", table);
    moved += db.try_run(sql, to, from).value_or(0);
  }
  return moved;
}

void forget_reading_records(const Connection& db, std::string_view path) {
  for (const std::string_view table : kTables)
    db.try_run(fmt::format("DELETE FROM {} WHERE path = ?", table), name_in(table, path));
}

void clear_ingest_failures(const Connection& db, std::string_view path) {
  db.try_run("DELETE FROM ingest_failures WHERE path = ?1", kg_path::key(path));
}

}  // namespace quorva
