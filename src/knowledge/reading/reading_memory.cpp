/*
 * Decides from the database whether a file must be read again, and keeps the records this rests
 * on. The index row is compared with the file by size, time and, if these can't tell, hash; after
 * it, failures and finished attempts are asked. The public functions that take a Database may open
 * the file, so the calling thread must hold no connection then, while those that take a Connection
 * only ask or write records. The index is searched by the path as it stands, but attempts,
 * failures and mentions by kg_path::key() of it, and a new query must keep to that.
 */
#include "knowledge/reading/reading_memory.h"

#include <fmt/format.h>
#include <xxhash.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "base/held_connections.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"
#include "db/index/search_index.h"
#include "documents/ocr/installation.h"
#include "documents/ocr/languages.h"
#include "documents/text/readable_types.h"
#include "files/read/content.h"
#include "knowledge/reading/missing_facts.h"

namespace quorva {
namespace {

// The size of a piece doesn't change the hash, only how often the file is read from.
constexpr size_t kHashedAtOnce = 64 * 1024;

template <class... Values>
bool holds(const Connection& db, std::string_view sql, const Values&... values) {
  try {
    return db.exists(sql, values...);
  } catch (const DatabaseError&) {
    return false;
  }
}

// A row without a hash can be recognised by size and time alone. With another time it counts as
// changed, even if the bytes are the same.
struct IndexRow {
  int64_t mtime = 0;
  uint64_t size = 0;
  int64_t version = 0;
  std::optional<std::string> hash;
  std::string indexed_at;
};

// Also gives rows of files that were never read, which index_row() leaves out. Called with a
// Database, it gets a temporary connection that ends with the statement, so none is held when
// is_unchanged() runs next.
std::optional<IndexRow> any_row(const Connection& db, std::string_view path) {
  try {
    return db.first(
        "SELECT mtime_epoch, file_size, extraction_version, content_hash, last_indexed_at FROM file_index"
        " WHERE file_path = ?",
        [](const Row& row) {
          return IndexRow{row.integer(0), static_cast<uint64_t>(row.integer(1)), row.integer(2),
                          row.maybe_text(3), row.text(4)};
        },
        path);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

// Of its last reading.
std::optional<IndexRow> index_row(const Connection& db, std::string_view path) {
  std::optional<IndexRow> row = any_row(db, path);
  return row && row->version != kNeverRead ? row : std::nullopt;
}

// Times are kept in whole seconds. So a file that was read in the second of an edit may have had another one
// since that its time doesn't show.
bool may_hide_edit(const IndexRow& row) {
  // Read in second 100 with a time of 100, a file may hide an edit; read in second 101, it can't.
  // A time ahead of the reading counts as hiding one too. Without a hash there is nothing to
  // compare with, so the answer is no.
  const auto indexed_at = parse_time(row.indexed_at);
  return row.hash && indexed_at && unix_millis(*indexed_at) / 1000 <= row.mtime;
}

// A file that was only touched gets its new time, so that it is hashed once. Few files must be read for it,
// so whoever holds the database would be found out only now and then.
bool is_unchanged(Database& database, const FileState& file, const IndexRow& row) {
  expect_no_connection();
  // From cheap to dear: another size settles it without opening the file, and the same time does
  // so too unless it may hide an edit. Only then are all bytes hashed. A file that can't be hashed
  // counts as changed.
  if (row.size != file.size) return false;
  if (row.mtime == file.mtime && !may_hide_edit(row)) return true;
  if (!row.hash || row.hash != file_content_hash(file.path)) return false;
  upsert_indexed_file(database, file.path, "", file.mtime, file.size, row.version);
  return true;
}

// Of a picture or a PDF, an attempt counts only while text recognition could do no better than it did then.
bool load_ingest_attempt(const Connection& db, const FileState& file, const OcrConditions& ocr) {
  // An attempt at a scan made while recognition was off stops counting once it is on. With
  // recognition off, needs_ocr is false, and the attempt counts whatever its languages were.
  const bool needs_ocr = ocr.is_enabled && is_ocr_candidate(file.path);
  return holds(db,
               "SELECT 1 FROM ingest_attempts WHERE path = ? AND mtime = ? AND extraction_version = ?"
               " AND (NOT ? OR (ocr_available = 1 AND ocr_langs = ?))",
               kg_path::key(file.path), file.mtime, kExtractionVersion, needs_ocr, ocr.languages);
}

// Its words in the index are then what that language made of them: "Miller" for "Müller".
bool was_recognised_in_other_language(Database& database, const FileState& file, const OcrConditions& ocr) {
  return ocr.is_enabled && is_ocr_candidate(file.path) &&
         holds(database,
               "SELECT 1 FROM file_index JOIN ocr_cache ON path = file_path"
               " WHERE file_path = ? AND ocr_used = 1 AND langs != ?",
               file.path, ocr.languages);
}

// The file's own kind of entity, 'document', doesn't count as something found in it, nor does an
// entity with a tombstone.
bool mentions_non_document_entity(const Connection& db, std::string_view path) {
  return holds(db,
               "SELECT 1 FROM entity_mentions m JOIN entities e ON e.id = m.entity_id"
               " WHERE m.source_file_path = ? AND e.kind != 'document' AND e.tombstone = 0",
               kg_path::key(path));
}

// Asks for a byte as well, since a file may open and still refuse to be read.
bool can_be_opened(const std::string& path) {
  const FileDescriptor file = open_content(path);
  std::vector<char> first_byte(1);
  return file && read_piece(file.get(), first_byte);
}

// These words are stored in ingest_failures, not only logged, so rows written earlier keep the old
// ones if they are changed here.
const char* name_of(FailureKind kind) {
  return kind == FailureKind::kOcrError  ? "ocr_error"
         : kind == FailureKind::kTimeout ? "timeout"
                                         : "extract_error";
}

}  // namespace

// Cuts to whole seconds, as may_hide_edit() does with the time of indexing: 5900 ms becomes 5.
// Both must round alike, or their comparison goes wrong.
FileState::FileState(std::string path, WallTime modified, uint64_t size)
    : path(std::move(path)), mtime(std::max<int64_t>(0, unix_millis(modified) / 1000)), size(size) {}

// Taken once and passed along, so that a file is classified and its attempt recorded under the
// same conditions, even if the settings change in between.
OcrConditions::OcrConditions(const Connection& db)
    : is_enabled(ocr_enabled(db)), languages(ocr_langs::fingerprint(db)) {}

// An unchanged file is settled by the version of its row: current, or words only with a hash. With
// another version, or with words recognised in another language, it goes on to the failures and
// attempts like a changed one.
IngestClass classify_for_ingest(Database& database, const FileState& file, const OcrConditions& ocr) {
  const std::optional<IndexRow> row = index_row(database, file.path);
  const bool is_known =
      row && is_unchanged(database, file, *row) && !was_recognised_in_other_language(database, file, ocr);
  if (is_known && row->version >= kExtractionVersion) return IngestClass::kUnchanged;
  if (is_known && row->version == kWordsOnlyVersion && row->hash) return IngestClass::kWordsOnly;

  // Made only now, because is_unchanged() insists that no connection is held.
  const Connection db(database);
  if (failures_suppress_retry(db, file, ocr)) return IngestClass::kUnreadable;
  // An attempt knows no size, so it says nothing of an edit within the second of its reading.
  const bool is_outdated = row && !is_known && row->mtime == file.mtime;
  // If a row says 100 bytes and the file has 120 with the same time, an attempt recorded for that
  // time would still match. It is ignored here, and the file is read. Failures need no such care,
  // as they keep the size.
  if (!is_outdated && load_ingest_attempt(db, file, ocr)) return IngestClass::kUnreadable;
  return IngestClass::kIngest;
}

bool is_indexed(Database& database, const FileState& file) {
  const std::optional<IndexRow> row = index_row(database, file.path);
  return row && is_unchanged(database, file, *row);
}

// A row of a lower version answers no before the disk is touched.
bool has_card(Database& database, const std::string& path) {
  const std::optional<IndexRow> row = index_row(database, path);
  const auto facts = row && row->version >= kExtractionVersion ? file_facts_behind_links(path) : std::nullopt;
  return facts && is_unchanged(database, {path, facts->modified, facts->size}, *row);
}

IndexedContent indexed_content(Database& database, const std::string& path) {
  const std::optional<IndexRow> row = index_row(database, path);
  const auto facts = row ? file_facts_behind_links(path) : std::nullopt;
  if (!facts) return IndexedContent::kCurrent;
  if (!is_unchanged(database, {path, facts->modified, facts->size}, *row)) return IndexedContent::kOutdated;
  return row->version == kWordsOnlyVersion ? IndexedContent::kWordsOnly : IndexedContent::kCurrent;
}

// The caller must have compared time and size already. The file is hashed only if its time can't
// tell, and one that can't be hashed counts as edited.
bool has_hidden_edit(Database& database, const FileState& file) {
  const std::optional<IndexRow> row = index_row(database, file.path);
  return row && may_hide_edit(*row) && row->hash != file_content_hash(file.path);
}

// An edit, another program version, other languages or seven days without a new strike each lift
// the block. After those days one more failure raises 2 strikes to 3, which blocks the file for
// another seven.
bool failures_suppress_retry(const Connection& db, const FileState& file, const OcrConditions& ocr) {
  return holds(db,
               "SELECT 1 FROM ingest_failures WHERE path = ? AND mtime = ? AND size = ? AND app_version = ?"
               " AND ocr_langs = ? AND strikes >= ? AND updated_at >= datetime('now', '-7 days')",
               kg_path::key(file.path), file.mtime, file.size, QUORVA_VERSION, ocr.languages, kStrikeLimit);
}

bool was_tried(const Connection& db, const FileState& file, const OcrConditions& ocr) {
  return load_ingest_attempt(db, file, ocr) || failures_suppress_retry(db, file, ocr);
}

bool gave_nothing_before(const Connection& db, std::string_view path, IngestClass known,
                         std::string_view cutoff) {
  // Photos without text would give none again.
  if (is_ocr_candidate(path) && !is_text_extractable(path) &&
      !holds(db, "SELECT 1 FROM file_index WHERE file_path = ? AND content_hash IS NOT NULL", path))
    return false;
  // An unchanged file has a row whose time tells when it was read. The others are judged by their
  // attempt, so one that only has strikes gives no.
  if (known == IngestClass::kUnchanged) {
    return !mentions_non_document_entity(db, path) &&
           holds(db, "SELECT 1 FROM file_index WHERE file_path = ? AND last_indexed_at < ?", path, cutoff);
  }
  // datetime('now') puts a blank between day and time. A blank sorts before "T", so without the
  // replacement an attempt made later on the cutoff's own day would pass for an earlier one.
  // Nineteen characters end with the seconds.
  return holds(db,
               "SELECT 1 FROM ingest_attempts"
               " WHERE path = ? AND replace(substr(created_at, 1, 19), ' ', 'T') < substr(?, 1, 19)",
               kg_path::key(path), cutoff);
}

// Needs the conditions that the reading ran under. With later ones, a scan tried without
// recognition would pass for one tried with it.
void record_ingest_attempt(const Connection& db, const FileState& file, const OcrConditions& ocr) {
  db.try_run(
      "INSERT OR REPLACE INTO ingest_attempts (path, mtime, ocr_available, ocr_langs, extraction_version,"
      " created_at) VALUES (?, ?, ?, ?, ?, datetime('now'))",
      kg_path::key(file.path), file.mtime, ocr.is_enabled, ocr.languages, kExtractionVersion);
}

void forget_ingest_attempt(const Connection& db, std::string_view path) {
  db.try_run("DELETE FROM ingest_attempts WHERE path = ?", kg_path::key(path));
}

void record_failure(Database& database, const FileState& file, FailureKind kind) {
  // Opens the file before a connection is taken, so that a slow disk doesn't keep the database
  // waiting.
  if (kind != FailureKind::kTimeout && !can_be_opened(file.path)) return;
  const Connection db(database);
  // SQLite evaluates the right-hand sides with the row's old values, so CASE still sees the
  // earlier state although the same statement overwrites it. A second failure of the same state
  // makes 2, the limit; after an edit it is 1 again. The kind isn't compared: a timeout and an OCR
  // error add up.
  db.try_run(
      R"sql(
        INSERT INTO ingest_failures (path, mtime, size, kind, strikes, app_version, ocr_langs, updated_at)
        VALUES (?1, ?2, ?3, ?4, 1, ?5, ?6, datetime('now'))
        ON CONFLICT (path) DO UPDATE SET
          strikes = CASE WHEN (mtime, size, app_version, ocr_langs) = (?2, ?3, ?5, ?6) THEN strikes + 1 ELSE 1 END,
          mtime = ?2, size = ?3, kind = ?4, app_version = ?5, ocr_langs = ?6, updated_at = datetime('now'))sql",
      kg_path::key(file.path), file.mtime, file.size, name_of(kind), QUORVA_VERSION,
      ocr_langs::fingerprint(db));
  log_info("[ingest] a file could not be read ({}), strike {} of {}", name_of(kind),
           ingest_failure_strikes(db, file.path), kStrikeLimit);
}

// The bare count, 0 without a row. Whether it still applies to the file as it is now is for
// failures_suppress_retry() to say.
int64_t ingest_failure_strikes(const Connection& db, std::string_view path) {
  try {
    return db
        .first(
            "SELECT strikes FROM ingest_failures WHERE path = ?",
            [](const Row& row) { return row.integer(0); }, kg_path::key(path))
        .value_or(0);
  } catch (const DatabaseError&) {
    return 0;
  }
}

void forget_earlier_content(Database& database, const FileState& file,
                            const std::optional<std::string>& hash) {
  const std::optional<IndexRow> row = any_row(database, file.path);
  // With both hashes at hand they alone decide, and the file isn't opened.
  if (!row || (hash && row->hash ? hash == row->hash : is_unchanged(database, file, *row))) return;
  {
    const Connection db(database);
    // Row, graph and excerpt change together. Otherwise a break in between could leave people of
    // the old content beside a row that has forgotten it. The block ends before read_facts_of(),
    // so that the connection is given back first.
    db.transaction([&] {
      if (!forget_what_was_read(db, file.path, file.mtime, file.size)) return;
      forget_file_in_graph(db, file.path, time_text(wall_now()));
      upsert_file_excerpt(db, file.path, "");
    });
  }
  read_facts_of(database, file.path);
}

// The result is compared as text with stored hashes, so the seed 0 and the 16 hex digits must
// stay, or every stored hash would stop matching.
std::optional<std::string> file_content_hash(const std::string& path) {
  const FileDescriptor file = open_content(path);
  const std::unique_ptr<XXH64_state_t, decltype(&XXH64_freeState)> state(XXH64_createState(),
                                                                         XXH64_freeState);
  if (!file || !state) return std::nullopt;
  XXH64_reset(state.get(), 0);
  std::vector<char> buffer(kHashedAtOnce);
  while (const auto piece = read_piece(file.get(), buffer)) {
    XXH64_update(state.get(), piece->data(), piece->size());
    // A piece shorter than the buffer marks the end: 100,000 bytes come as 65,536 and 34,464. A
    // file of exactly 65,536 takes a second, empty piece.
    if (piece->size() < buffer.size()) return fmt::format("{:016x}", XXH64_digest(state.get()));
  }
  // Reached when a piece couldn't be read. A hash of the first part would pass for that of another
  // content.
  return std::nullopt;
}

}  // namespace quorva
