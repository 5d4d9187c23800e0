#include "db/index/search_index.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <thread>

#include "base/log.h"
#include "base/paths.h"
#include "base/task.h"
#include "db/engine/quick_commits.h"
#include "db/engine/rescue.h"
#include "db/engine/upgrade.h"

namespace quorva {
namespace {

constexpr size_t kPiece = 256 * 1024;  // Of a text. It enters in some 15 ms.
constexpr int64_t kMostPieces = 256;   // For each file_search.id: see the schema.
constexpr int64_t kSummaryPiece = kMostPieces - 1;
constexpr int kRowsAtOnce = 300;
constexpr int kExcerptsAtOnce = 50;
constexpr int kMostRepairs = 2;  // Rows that are lost may leave words without a file behind.

// Between two holds of the database's lock. Whoever takes it again at once gets it, and those who wait never
// do.
void let_others_in() {
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

int64_t count(const Connection& db, std::string_view sql) {
  try {
    return db.first(sql, [](const Row& row) { return row.integer(0); }).value_or(-1);
  } catch (const DatabaseError&) {
    return -1;
  }
}

// What the search and People & topics read. Tables are made anew from their rows that can be read, and their
// indexes with them; what is lost comes back from the files, with the next folder run.
constexpr const char* kTables[] = {"file_search",   "file_index",   "entities",      "entity_mentions",
                                   "relationships", "entity_words", "team_entities", "entity_former_names"};
// Full-text indexes, whose words other tables have.
constexpr const char* kWordIndexes[] = {"entities_fts", "file_names_fts", "file_texts_fts"};

// Its table of rows is the one that a full-text index can lose without anybody noticing.
bool has_rows(const Connection& db, std::string_view words) {
  return count(db, fmt::format("SELECT count(*) FROM {}_docsize", words)) >= 0;
}

struct Condition {
  bool has_damaged_rows = false;
  std::vector<std::string> damaged_words;  // Full-text indexes.
  bool is_complete = false;                // Each file has a row, and each row is indexed.
  bool is_sound() const { return !has_damaged_rows && damaged_words.empty() && is_complete; }
};

bool is_sound(const Connection& db, const char* table) {
  try {
    return db.first(fmt::format("PRAGMA integrity_check ({})", table),
                    [](const Row& row) { return row.text(0); }) == "ok";
  } catch (const DatabaseError&) {
    return false;
  }
}

bool is_complete(const Connection& db) {
  const SearchIndexCounts counts = search_index_counts(db);
  return counts.rows >= 0 && counts.rows == counts.indexed &&
         count(db,
               "SELECT EXISTS (SELECT 1 FROM file_index"
               " WHERE NOT EXISTS (SELECT 1 FROM file_search WHERE path = file_path))") == 0;
}

// On a connection of its own, because the look takes seconds when many files are known.
Condition examine(Database& database) {
  const std::shared_ptr<Database> beside = database.beside();
  Condition found;
  for (const char* table : kTables) {
    if (is_sound(beside, table)) continue;
    log_warn("[search-index] {} is damaged", table);
    found.has_damaged_rows = true;
  }
  for (const char* words : kWordIndexes) {
    if (is_sound(beside, words) && has_rows(beside, words)) continue;
    log_warn("[search-index] {} is damaged", words);
    found.damaged_words.emplace_back(words);
  }
  const Connection db(beside);
  found.is_complete = is_complete(db);
  if (const SearchIndexCounts counts = search_index_counts(db); counts.indexed > counts.rows)
    found.damaged_words.insert(found.damaged_words.end(), {"file_names_fts", "file_texts_fts"});
  return found;
}

std::string text_or_empty(const Row& row, int column) {
  try {
    return row.text(column);
  } catch (const UnreadableValue&) {
    return "";
  }
}

// The end of a piece, between two words where that is possible.
size_t end_of_piece(std::string_view text) {
  if (text.size() <= kPiece) return text.size();
  const size_t gap = text.find_last_of(" \n\t", kPiece);
  if (gap != text.npos && gap > kPiece / 2) return gap;
  size_t end = kPiece;
  while (end > 0 && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80) --end;  // Inside a character.
  return end;
}

std::optional<int64_t> id_of(const Connection& db, std::string_view path) {
  return db.first(
      "SELECT id FROM file_search WHERE path = ?", [](const Row& row) { return row.integer(0); }, path);
}

// Tables that were set aside keep their name behind this. They are dropped as soon as the engine can.
constexpr std::string_view kAside = "damaged_";

std::vector<std::string> tables_like(const Connection& db, std::string_view pattern) {
  return db.all(
      "SELECT name FROM sqlite_schema WHERE type = 'table' AND name GLOB ? ORDER BY name",
      [](const Row& row) { return row.text(0); }, pattern);
}

// Renames tables instead of dropping them, which reads all their pages. The triggers of file_search are gone
// afterwards. A full-text index is taken out of the
// schema by hand, because its own code would look into its damaged tables first.
void set_aside(const Connection& db, const std::vector<std::string>& names) {
  db.batch("PRAGMA writable_schema = ON");
  db.run("DELETE FROM sqlite_schema WHERE type = 'trigger' AND tbl_name = 'file_search'");
  for (const std::string& name : names)
    db.run("DELETE FROM sqlite_schema WHERE type = 'table' AND rootpage = 0 AND name = ?", name);
  db.batch("PRAGMA writable_schema = RESET");
  const size_t earlier = tables_like(db, fmt::format("{}*", kAside)).size();
  for (const std::string& name : names) {
    for (const std::string& table : tables_like(db, name + "*"))
      db.batch(fmt::format("ALTER TABLE {0} RENAME TO {1}{2}_{0}", table, kAside, earlier));
  }
}

void drop_what_is_aside(const Connection& db) {
  for (const std::string& table : tables_like(db, fmt::format("{}*", kAside)))
    db.try_run("DROP TABLE " + table);
}

void make_words_anew(const Connection& db, const std::vector<std::string>& names) {
  db.transaction([&] {
    set_aside(db, names);
    create_search_tables(db);
    if (std::ranges::find(names, "entities_fts") != names.end())
      db.run("INSERT INTO entities_fts (entities_fts) VALUES ('rebuild')");
  });
}

void put_piece(const Connection& db, int64_t row, std::string_view text) {
  db.run("DELETE FROM file_texts_fts WHERE rowid = ?", row);
  if (!text.empty()) db.run("INSERT INTO file_texts_fts (rowid, text) VALUES (?, ?)", row, text);
}

}  // namespace

void upsert_file_text(const Connection& db, std::string_view path, std::string_view excerpt,
                      std::string_view text) {
  db.transaction([&] {
    db.run(
        R"sql(
          INSERT INTO file_search (path, name, excerpt) VALUES (?, ?, ?)
          ON CONFLICT (path) DO UPDATE SET excerpt = excluded.excerpt, lacks_words = 0)sql",
        path, search_name(path), excerpt);
    const int64_t first_row = id_of(db, path).value() * kMostPieces;
    const size_t piece = end_of_piece(text);
    put_piece(db, first_row, text.substr(0, piece));
    if (piece == text.size())
      db.run("DELETE FROM file_texts_fts WHERE rowid > ? AND rowid < ?", first_row,
             first_row + (text.empty() ? kMostPieces : kSummaryPiece));
  });
}

// The excerpt stands there, too: words are found together only within a row.
void index_summary(const Connection& db, std::string_view path) {
  const auto summary = db.first(
      "SELECT COALESCE(REPLACE(doc_type, '_', ' ') || '\n', '') || COALESCE(summary || '\n', '')"
      " || COALESCE(doc_title || '\n', ''), excerpt"
      " FROM file_search JOIN file_index ON file_path = path WHERE path = ?",
      [](const Row& row) { return std::pair(row.text(0), text_or_empty(row, 1)); }, path);
  if (!summary) return;
  const auto& [said, excerpt] = *summary;
  put_piece(db, id_of(db, path).value() * kMostPieces + kSummaryPiece, said.empty() ? "" : said + excerpt);
}

void index_rest_of_text(Database& database, std::string_view path, std::string_view text) {
  text.remove_prefix(end_of_piece(text));
  for (int64_t number = 1; !text.empty() && number < kSummaryPiece; ++number, let_others_in()) {
    const std::string_view piece = text.substr(0, end_of_piece(text));
    text.remove_prefix(piece.size());
    const Connection db(database);
    const QuickCommits quick(db);
    db.transaction([&] {
      db.run("INSERT OR IGNORE INTO file_search (path, name) VALUES (?, ?)", path, search_name(path));
      const int64_t first_row = id_of(db, path).value() * kMostPieces;
      put_piece(db, first_row + number, piece);
      if (!text.empty()) return;  // What is left of a text that was longer goes with the last piece.
      db.run("DELETE FROM file_texts_fts WHERE rowid > ? AND rowid < ?", first_row + number,
             first_row + kSummaryPiece);
    });
  }
}

SearchIndexCounts search_index_counts(const Connection& db) {
  return {count(db, "SELECT COUNT(*) FROM file_search"),
          count(db, "SELECT COUNT(*) FROM file_names_fts_docsize")};
}

SearchIndexHealth check_search_index(Database& database) {
  for (int repairs = 0;; ++repairs) {
    const Condition found = examine(database);
    if (found.is_sound()) return repairs == 0 ? SearchIndexHealth::kHealthy : SearchIndexHealth::kRepaired;
    if (repairs == kMostRepairs) return SearchIndexHealth::kUnrepairable;
    if (found.has_damaged_rows) {
      rescue_running(database, found.damaged_words);
    } else if (!found.damaged_words.empty()) {
      make_words_anew(database, found.damaged_words);
    }
    backfill_file_search_rows(database);
    index_missing_names(database);
    index_missing_words(database, Run());
    drop_what_is_aside(database);
  }
}

void index_missing_names(Database& database) {
  if (const SearchIndexCounts counts = search_index_counts(database);
      counts.rows >= 0 && counts.rows == counts.indexed)
    return;
  struct File {
    int64_t id = 0;
    std::string path;
    std::string name;
  };
  int64_t last = INT64_MIN;
  for (bool more = true; more; let_others_in()) {
    const Connection db(database);
    db.transaction([&] {
      const auto files = db.all(
          "SELECT id, path, name FROM file_search WHERE id > ?"
          " AND NOT EXISTS (SELECT 1 FROM file_names_fts_docsize n WHERE n.id = file_search.id) ORDER BY id "
          "LIMIT ?",
          [](const Row& row) {
            return File{row.integer(0), text_or_empty(row, 1), text_or_empty(row, 2)};
          },
          last, kRowsAtOnce);
      for (const File& file : files) {
        const std::string_view name = search_name(file.path);
        if (file.name != name) {
          db.run("UPDATE file_search SET name = ? WHERE id = ?", name, file.id);  // A trigger indexes it.
        } else {  // Without writing the row, and its excerpt, again.
          db.run("INSERT INTO file_names_fts (rowid, name, folder) VALUES (?, ?, ?)", file.id, name,
                 std::string_view(file.path).substr(0, file.path.size() - name.size()));
        }
      }
      more = !files.empty();
      if (!more) return;
      last = files.back().id;
      note_missing_words(db);
    });
  }
}

void index_missing_words(Database& database, const Run& run) {
  if (Connection(database).exists("SELECT 1 FROM metadata WHERE key = ?", kHasWords)) return;
  struct File {
    int64_t id = 0;
    std::string path;
    std::string excerpt;  // Empty when its words are there.
  };
  int64_t last = INT64_MIN;
  for (bool more = true; more && !run.stopped(); let_others_in()) {
    const Connection db(database);
    db.transaction([&] {
      const auto files = db.all(
          "SELECT id, path, CASE WHEN NOT EXISTS"
          "  (SELECT 1 FROM file_texts_fts_docsize t WHERE t.id = file_search.id * ?) THEN excerpt ELSE '' "
          "END"
          " FROM file_search WHERE id > ? ORDER BY id LIMIT ?",
          [](const Row& row) {
            return File{row.integer(0), text_or_empty(row, 1), text_or_empty(row, 2)};
          },
          kMostPieces, last, kExcerptsAtOnce);
      for (const File& file : files) {
        if (!file.excerpt.empty()) put_piece(db, file.id * kMostPieces, file.excerpt);
        if (file.excerpt.find("\n[...]") != std::string::npos)
          db.run("UPDATE file_search SET lacks_words = 1 WHERE id = ?", file.id);
        index_summary(db, file.path);
      }
      more = !files.empty();
      if (more) last = files.back().id;
      if (!more) db.run("INSERT OR IGNORE INTO metadata (key, value) VALUES (?, '1')", kHasWords);
    });
  }
}

void clear_forgotten_words(Database& database) {
  constexpr int64_t kPagesAtOnce = 500;
  const auto changes = [](const Connection& db) {
    return db.first("SELECT total_changes()", [](const Row& row) { return row.integer(0); }).value_or(0);
  };
  for (const char* words : {"file_names_fts", "file_texts_fts"}) {
    // A negative number of pages begins to write the index anew, without what was deleted.
    int64_t pages = -kPagesAtOnce;
    for (bool more = true; more; pages = kPagesAtOnce, let_others_in()) {
      const Connection db(database);
      const int64_t before = changes(db);
      db.run(fmt::format("INSERT INTO {0} ({0}, rank) VALUES ('merge', ?)", words), pages);
      more = changes(db) - before > 1;  // Which is the statement itself.
    }
  }
  // It is small, and may hold words that no entity has any more, which a merge would keep.
  Connection(database).batch(
      "INSERT INTO entities_fts (entities_fts) VALUES ('rebuild'); PRAGMA wal_checkpoint (TRUNCATE)");
  remove_damaged_databases(database);
}

void drop_former_search_index(Database& database) {
  const Connection db(database);
  if (tables_like(db, "file_fts").empty()) return drop_what_is_aside(db);  // Of a start that was cut off.
  db.transaction([&] {
    set_aside(db, {"file_fts"});
    create_search_tables(db);  // The triggers went with it.
    // It took texts of 21 bytes and more. Shorter ones count as read, and have to be read after all.
    db.run(
        "UPDATE file_index SET extraction_version = 0 WHERE content_hash IS NULL AND file_size BETWEEN 1 AND "
        "20");
    db.run(
        "DELETE FROM ingest_attempts WHERE NOT EXISTS"
        " (SELECT 1 FROM file_index WHERE file_path = path AND content_hash IS NOT NULL)");
  });
  drop_what_is_aside(db);
}

}  // namespace quorva
