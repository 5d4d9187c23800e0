#include "db/index/reading_records.h"

#include "base/log.h"
#include "base/paths.h"
#include "db/index/pdf_crashes.h"

namespace quorva {

int64_t rekey_reading_records(const Connection& db, std::string_view old_path, std::string_view new_path) {
  const std::string old_key = kg_path::key(old_path);
  const std::string new_key = kg_path::key(new_path);
  const struct {
    const char* sql;
    std::string_view from;
    std::string_view to;
    const char* warning;
  } tables[] = {
      {"UPDATE OR REPLACE ocr_cache SET path = ?1 WHERE path = ?2", old_path, new_path,
       "[ocr] could not re-key a cache row after a move: {}"},
      {"UPDATE OR REPLACE ingest_attempts SET path = ?1 WHERE path = ?2", old_key, new_key,
       "[ingest] could not re-key a reading record after a move: {}"},
      {"UPDATE OR REPLACE ingest_failures SET path = ?1 WHERE path = ?2", old_key, new_key,
       "[ingest] could not re-key a reading record after a move: {}"},
  };
  int64_t moved = pdf_crash_record_rekey(db, old_key, new_key);
  for (const auto& [sql, from, to, warning] : tables) {
    if (from == to) continue;
    try {
      moved += db.run(sql, to, from);
    } catch (const DatabaseError& error) {
      log_warn(fmt::runtime(warning), error.what());
    }
  }
  return moved;
}

void forget_reading_records(const Connection& db, std::string_view path) {
  const std::string key = kg_path::key(path);
  db.try_run("DELETE FROM ocr_cache WHERE path = ?", path);
  db.try_run("DELETE FROM ingest_attempts WHERE path = ?", key);
  db.try_run("DELETE FROM ingest_failures WHERE path = ?", key);
  clear_pdf_crash_record(db, key);
}

void clear_ingest_failures(const Connection& db, std::string_view path) {
  db.try_run("DELETE FROM ingest_failures WHERE path = ?1", kg_path::key(path));
}

}  // namespace quorva
