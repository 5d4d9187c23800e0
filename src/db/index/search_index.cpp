#include "db/index/search_index.h"

#include <algorithm>
#include <unordered_map>

#include "base/log.h"
#include "base/paths.h"
#include "db/engine/schema.h"

namespace quorva {
namespace {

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
  bool is_sound() const { return passes_check && counts.rows >= 0 && counts.rows == counts.indexed; }
};

Condition examine(const Connection& db) {
  const auto check = db.try_run("INSERT INTO file_fts (file_fts) VALUES ('integrity-check')");
  return {check.has_value(), search_index_counts(db)};
}

// The engine's own command for this counts as a write, for which all other writes would have to wait.
bool seems_sound(Database& database) {
  try {
    const std::shared_ptr<Database> beside = database.beside();
    const Connection db(beside);
    const auto check = [](const Row& row) { return row.text(0); };
    return Condition{db.first("PRAGMA integrity_check (file_fts)", check) == "ok", search_index_counts(db)}
        .is_sound();
  } catch (const DatabaseError&) {
    return false;  // The thorough look tells what it is.
  }
}

std::string text_or_empty(const Row& row, int column) {
  try {
    return row.text(column);
  } catch (const UnreadableValue&) {
    return "";
  }
}

// As many as can still be read: the table may be damaged.
std::unordered_map<std::string, std::string> salvage_excerpts(const Connection& db) {
  std::unordered_map<std::string, std::string> excerpts;
  const auto take = [&](const Row& row) {
    try {
      excerpts.emplace(row.text(0), text_or_empty(row, 1));
    } catch (const UnreadableValue& error) {
      log_warn("[search-index] unreadable file_search row: {}", error.what());
    }
  };
  try {
    db.each("SELECT path, excerpt FROM file_search", take);
  } catch (const DatabaseError& error) {
    log_warn("[search-index] unreadable file_search row: {}", error.what());
  }
  return excerpts;
}

}  // namespace

void upsert_file_excerpt(const Connection& db, std::string_view path, std::string_view excerpt) {
  db.try_run(
      R"sql(
        INSERT INTO file_search (path, name, excerpt) VALUES (?, ?, ?)
        ON CONFLICT (path) DO UPDATE SET excerpt = excluded.excerpt)sql",
      path, search_name(path), excerpt);
}

bool filename_index_has_match(const Connection& db, const std::vector<std::string>& terms) {
  for (std::string phrase : terms) {
    // Between quotes the engine takes nothing for an operator and finds the words as it found those of the
    // names. Only these two could end the phrase.
    std::ranges::replace_if(
        phrase, [](char c) { return c == '"' || c == '\0'; }, ' ');
    if (db.exists("SELECT 1 FROM file_fts WHERE file_fts MATCH ? LIMIT 1", '"' + phrase + '"')) return true;
  }
  return false;
}

std::vector<FileExcerpt> sample_file_search_rows(const Connection& db, int64_t limit) {
  try {
    return db.all_readable(
        "SELECT path, excerpt FROM file_search LIMIT ?",
        [](const Row& row) {
          return FileExcerpt{row.text(0), text_or_empty(row, 1)};
        },
        limit);
  } catch (const DatabaseError&) {
    return {};
  }
}

SearchIndexCounts search_index_counts(const Connection& db) {
  return {count(db, "SELECT COUNT(*) FROM file_search"), count(db, "SELECT COUNT(*) FROM file_fts_docsize")};
}

SearchIndexHealth check_search_index(Database& database) {
  if (seems_sound(database)) return SearchIndexHealth::kHealthy;

  const Connection db(database);
  Condition index = examine(db);
  if (index.is_sound()) return SearchIndexHealth::kHealthy;

  if (!index.passes_check) {
    log_warn("[search-index] file_fts failed integrity check — rebuilding");
  } else {
    log_warn("[search-index] file_fts drifted from file_search ({} indexed vs {} rows) — rebuilding",
             index.counts.indexed, index.counts.rows);
  }
  if (!db.try_run("INSERT INTO file_fts (file_fts) VALUES ('rebuild')")) {
    log_error("[search-index] file_fts rebuild FAILED — filename search is degraded");
    return SearchIndexHealth::kUnrepairable;
  }
  index = examine(db);
  if (index.is_sound()) {
    log_info("[search-index] file_fts rebuilt successfully ({} rows)", index.counts.indexed);
    return SearchIndexHealth::kRepaired;
  }

  log_error(
      "[search-index] file_fts still degraded after rebuild ({} indexed vs {} rows) — falling back to a full "
      "reprojection",
      index.counts.indexed, index.counts.rows);
  int64_t paths = 0;
  try {
    paths = reproject_file_search(db);
  } catch (const DatabaseError& error) {
    log_error("[search-index] reprojection failed: {}", error.what());
    return SearchIndexHealth::kUnrepairable;
  }
  if (!examine(db).is_sound()) {
    log_error("[search-index] reprojection did not restore a sound index");
    return SearchIndexHealth::kUnrepairable;
  }
  log_info("[search-index] reprojection restored search ({} paths)", paths);
  return SearchIndexHealth::kRepaired;
}

void add_prefix_index(const Connection& db) {
  try {
    if (db.exists("SELECT 1 FROM sqlite_master WHERE name = 'file_fts' AND sql NOT LIKE '%prefix=%'"))
      reproject_file_search(db);
  } catch (const DatabaseError& error) {
    log_warn("[search-index] the prefix index waits for the next start: {}", error.what());
  }
}

int64_t reproject_file_search(const Connection& db) {
  const std::unordered_map<std::string, std::string> excerpts = salvage_excerpts(db);
  const std::vector<std::string> paths =
      db.all("SELECT file_path FROM file_index", [](const Row& row) { return row.text(0); });
  log_info("[search-index] salvaged {} excerpts, {} indexed paths — reprojecting", excerpts.size(),
           paths.size());
  int64_t written = 0;
  try {
    db.transaction([&] {
      db.batch(R"sql(
        DROP TRIGGER IF EXISTS file_search_ai;
        DROP TRIGGER IF EXISTS file_search_ad;
        DROP TRIGGER IF EXISTS file_search_au;
        DROP TABLE IF EXISTS file_fts;
        DROP TABLE IF EXISTS file_search;)sql");
      db.batch(schema::kSearchTables);
      const auto insert = [&](const std::string& path, const std::string& excerpt) {
        written += db.run("INSERT OR IGNORE INTO file_search (path, name, excerpt) VALUES (?, ?, ?)", path,
                          search_name(path), excerpt);
      };
      for (const std::string& path : paths) {
        const auto excerpt = excerpts.find(path);
        insert(path, excerpt == excerpts.end() ? "" : excerpt->second);
      }
      for (const auto& [path, excerpt] : excerpts) insert(path, excerpt);  // Those that the file index lost.
    });
  } catch (const DatabaseError& error) {
    log_error("[search-index] reprojection failed, rolled back: {}", error.what());
    throw;
  }
  log_info("[search-index] reprojected {} paths into a fresh index", written);
  return written;
}

}  // namespace quorva
