/*
 * Keeps crash counts in the table pdf_crashes. The caller does the counting: it reads a number,
 * and what it writes is stored as given, not added.
 */
#include "db/index/pdf_crashes.h"

#include "base/log.h"

namespace quorva {
namespace {

constexpr int kParserGeneration = 2;  // A higher one gives every file a new chance.

}  // namespace

// Time, size and generation must all match, so an edited file finds no row and starts again at 0.
int64_t query_pdf_crash_count(const Connection& db, const PdfVersion& pdf) {
  try {
    return db
        .first(
            "SELECT crashes FROM pdf_crashes WHERE path = ?1 AND mtime = ?2 AND size = ?3 AND parser_gen = "
            "?4",
            [](const Row& row) { return row.integer(0); }, pdf.key, pdf.mtime, pdf.size, kParserGeneration)
        .value_or(0);
  } catch (const DatabaseError&) {
    return 0;  // The file gets its try.
  }
}

bool write_pdf_crash_count(const Connection& db, const PdfVersion& pdf, int64_t crashes) {
  try {
    db.run(
        "INSERT OR REPLACE INTO pdf_crashes (path, mtime, size, crashes, parser_gen, updated_at) "
        "VALUES (?1, ?2, ?3, ?4, ?5, datetime('now'))",
        pdf.key, pdf.mtime, pdf.size, crashes, kParserGeneration);
    return true;
  } catch (const DatabaseError& error) {
    log_warn("[pdf] could not record a crash suspect: {}", error.what());
    return false;
  }
}

// Goes by path alone, so counts for earlier states of the file go as well. Looking first spares a
// write when there is nothing to delete.
void clear_pdf_crash_record(const Connection& db, std::string_view key) {
  try {
    if (db.exists("SELECT 1 FROM pdf_crashes WHERE path = ?1", key))
      db.run("DELETE FROM pdf_crashes WHERE path = ?1", key);
  } catch (const DatabaseError& error) {
    log_warn("[pdf] could not clear a crash record: {}", error.what());
  }
}

// Such rows can't match a query any more, whether their generation is lower or higher.
void drop_crashes_of_other_parsers(const Connection& db) {
  db.try_run("DELETE FROM pdf_crashes WHERE parser_gen != ?1", kParserGeneration);
}

}  // namespace quorva
