#include "db/index/search_index.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <thread>

#include "base/log.h"
#include "base/paths.h"
#include "base/task.h"
#include "db/engine/quick_commits.h"
#include "db/engine/schema.h"
#include "db/engine/upgrade.h"

namespace quorva {
namespace {

struct FileExcerpt {
  std::string path;
  std::string excerpt;
};

constexpr size_t kPiece = 256 * 1024;  // Of a text. It enters in some 15 ms.
constexpr int64_t kMostPieces = 256;   // For each file_search.id: see the schema.
constexpr int64_t kSummaryPiece = kMostPieces - 1;
constexpr int kRowsAtOnce = 300;
constexpr int kExcerptsAtOnce = 50;

// In `metadata` while excerpts may lack their words in the index. Only then all rows are looked at.
constexpr std::string_view kLacksExcerpts = "search_index_lacks_excerpts";

constexpr std::string_view kHasSummaries = "search_index_has_summaries";

void note_missing_excerpts(const Connection& db) {
  db.run("DELETE FROM metadata WHERE key = ?", kHasSummaries);
  db.run("INSERT OR IGNORE INTO metadata (key, value) VALUES (?, '1')", kLacksExcerpts);
}

// Between two holds of the database's lock. Who takes it again at once gets it, and those who wait never do.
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

struct Condition {
  bool passes_check = false;
  SearchIndexCounts counts;
  bool is_complete() const { return counts.rows >= 0 && counts.rows == counts.indexed; }
  bool is_sound() const { return passes_check && is_complete(); }
};

bool is_sound(const Connection& db, const char* table) {
  try {
    return db.first(fmt::format("PRAGMA integrity_check ({})", table),
                    [](const Row& row) { return row.text(0); }) == "ok";
  } catch (const DatabaseError&) {
    return false;
  }
}

Condition examine(const Connection& db) {
  return {is_sound(db, "entities_fts") && is_sound(db, "file_search") && is_sound(db, "file_names_fts") &&
              is_sound(db, "file_texts_fts"),
          search_index_counts(db)};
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

// The rows before the first damaged page, and those behind the last.
void salvage_rows(Database& database, const std::string& table) {
  for (const bool upwards : {true, false}) {
    std::optional<int64_t> last;
    const std::string sql =
        upwards
            ? fmt::format("SELECT id, path, excerpt FROM {} WHERE id > ? ORDER BY id LIMIT ?", table)
            : fmt::format("SELECT id, path, excerpt FROM {} WHERE id < ? ORDER BY id DESC LIMIT ?", table);
    for (bool more = true; more; let_others_in()) {
      const Connection db(database);
      const auto from = last.value_or(upwards ? INT64_MIN : INT64_MAX);
      std::vector<FileExcerpt> files;
      try {
        db.each(
            sql,
            [&](const Row& row) {
              last = row.integer(0);
              if (const std::string path = text_or_empty(row, 1); !path.empty())
                files.push_back({path, text_or_empty(row, 2)});
            },
            from, kRowsAtOnce);
        more = last != from && last.has_value();
      } catch (const DatabaseError& error) {
        log_warn("[search-index] unreadable file_search rows: {}", error.what());
        more = false;
      }
      db.transaction([&] {
        for (const FileExcerpt& file : files) {
          db.run("INSERT OR IGNORE INTO file_search (path, name, excerpt) VALUES (?, ?, ?)", file.path,
                 search_name(file.path), file.excerpt);
        }
      });
    }
  }
}

// Of files that are known by name only, which no other table has. The index over the paths mostly outlives
// its table's pages.
void salvage_names(Database& database, const std::string& table) {
  const std::string sql = fmt::format("SELECT path FROM {} WHERE path > ? ORDER BY path LIMIT ?", table);
  std::string last;
  try {
    for (bool more = true; more; let_others_in()) {
      const Connection db(database);
      const auto paths = db.all_readable(
          sql, [](const Row& row) { return row.text(0); }, last, kRowsAtOnce);
      db.transaction([&] {
        for (const std::string& path : paths)
          db.run("INSERT OR IGNORE INTO file_search (path, name) VALUES (?, ?)", path, search_name(path));
      });
      more = !paths.empty();
      if (more) last = paths.back();
    }
  } catch (const DatabaseError& error) {
    log_warn("[search-index] unreadable file_search names: {}", error.what());
  }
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
      "SELECT COALESCE(REPLACE(doc_type, '_', ' '), '') || '\n' || COALESCE(summary, ''), excerpt"
      " FROM file_search JOIN file_index ON file_path = path WHERE path = ?",
      [](const Row& row) { return std::pair(row.text(0), text_or_empty(row, 1)); }, path);
  if (!summary) return;
  const auto& [said, excerpt] = *summary;
  put_piece(db, id_of(db, path).value() * kMostPieces + kSummaryPiece,
            said == "\n" ? "" : said + "\n" + excerpt);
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
  // On a connection of its own, because the look takes seconds when many files are known.
  Condition index;
  try {
    index = examine(database.beside());
  } catch (const DatabaseError&) {
    index = examine(database);
  }
  if (index.is_sound()) return SearchIndexHealth::kHealthy;

  try {
    if (index.passes_check) {
      log_warn("[search-index] {} of {} files are indexed — adding the others", index.counts.indexed,
               index.counts.rows);
      index_missing_names(database);
    } else {
      log_warn("[search-index] the index is damaged — building it anew");
      rebuild_search_index(database);
    }
  } catch (const DatabaseError& error) {
    log_error("[search-index] the repair failed: {}", error.what());
    return SearchIndexHealth::kUnrepairable;
  }
  if (!examine(database).is_sound()) {
    log_error("[search-index] the repair did not bring back a sound index");
    return SearchIndexHealth::kUnrepairable;
  }
  log_info("[search-index] repaired");
  return SearchIndexHealth::kRepaired;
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
      note_missing_excerpts(db);
    });
  }
}

void index_missing_excerpts(Database& database, const Run& run) {
  if (!Connection(database).exists("SELECT 1 FROM metadata WHERE key = ?", kLacksExcerpts)) return;
  struct Excerpt {
    int64_t id = 0;
    std::string text;
  };
  int64_t last = INT64_MIN;
  for (bool more = true; more && !run.stopped(); let_others_in()) {
    const Connection db(database);
    db.transaction([&] {
      const auto excerpts = db.all(
          "SELECT id, excerpt FROM file_search WHERE id > ? AND excerpt != ''"
          " AND NOT EXISTS (SELECT 1 FROM file_texts_fts_docsize t WHERE t.id = file_search.id * ?)"
          " ORDER BY id LIMIT ?",
          [](const Row& row) {
            return Excerpt{row.integer(0), text_or_empty(row, 1)};
          },
          last, kMostPieces, kExcerptsAtOnce);
      for (const Excerpt& excerpt : excerpts) {
        put_piece(db, excerpt.id * kMostPieces, excerpt.text);
        if (excerpt.text.find("\n[...]") != std::string::npos)
          db.run("UPDATE file_search SET lacks_words = 1 WHERE id = ?", excerpt.id);
      }
      more = !excerpts.empty();
      if (more) {
        last = excerpts.back().id;
      } else {
        db.run("DELETE FROM metadata WHERE key = ?", kLacksExcerpts);
      }
    });
  }
}

void index_missing_summaries(Database& database, const Run& run) {
  if (Connection(database).exists("SELECT 1 FROM metadata WHERE key = ?", kHasSummaries)) return;
  std::string last;
  for (bool more = true; more && !run.stopped(); let_others_in()) {
    const Connection db(database);
    db.transaction([&] {
      const auto paths = db.all(
          "SELECT file_path FROM file_index WHERE file_path > ? AND content_hash IS NOT NULL"
          " AND COALESCE(doc_type, summary) IS NOT NULL ORDER BY file_path LIMIT ?",
          [](const Row& row) { return row.text(0); }, last, kExcerptsAtOnce);
      for (const std::string& path : paths) index_summary(db, path);
      more = !paths.empty();
      if (more) last = paths.back();
      if (!more) db.run("INSERT OR IGNORE INTO metadata (key, value) VALUES (?, '1')", kHasSummaries);
    });
  }
}

void drop_former_search_index(Database& database) {
  for (const std::string& table : tables_like(database, fmt::format("{}*_file_search", kAside)))
    salvage_names(database, table);  // No other table has the files that are known by name only.
  const Connection db(database);
  if (tables_like(db, "file_fts").empty()) return drop_what_is_aside(db);  // Of a start that was cut off.
  db.transaction([&] {
    set_aside(db, {"file_fts"});
    db.batch(schema::kSearchTables);  // The triggers went with it.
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

int64_t rebuild_search_index(Database& database) {
  {
    const Connection db(database);
    db.transaction([&] {
      std::vector<std::string> damaged{"file_names_fts", "file_name_words", "file_texts_fts",
                                       "file_text_words"};
      for (const char* name : {"file_search", "entities_fts"}) {
        if (!is_sound(db, name)) damaged.emplace_back(name);
      }
      set_aside(db, damaged);
      db.batch(schema::kSearchTables);
      for (const char* statement : schema::kSearchColumns) db.try_run(statement);  // Mostly, they are there.
      note_missing_excerpts(db);
      if (damaged.back() == "entities_fts")
        db.run("INSERT INTO entities_fts (entities_fts) VALUES ('rebuild')");
    });
  }
  const auto former = tables_like(database, fmt::format("{}*_file_search", kAside));
  for (const std::string& table : former) salvage_rows(database, table);
  backfill_file_search_rows(database);  // Knows which of them had words.
  for (const std::string& table : former) salvage_names(database, table);
  index_missing_names(database);
  index_missing_excerpts(database, Run());
  index_missing_summaries(database, Run());
  drop_what_is_aside(database);
  return search_index_counts(database).rows;
}

}  // namespace quorva
