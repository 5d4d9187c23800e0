#include "db/engine/rescue.h"

#include <fmt/format.h>
#include <sqlite3.h>

#include <algorithm>
#include <fstream>

#include "base/log.h"
#include "db/engine/damage.h"
#include "db/engine/damaged_file.h"
#include "db/engine/damaged_log.h"
#include "db/engine/encryption.h"
#include "db/engine/handle.h"
#include "db/engine/machine_key.h"
#include "db/engine/upgrade.h"
#include "db/engine/word_index.h"
#include "os/file_store.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr size_t kPageSize = 4096;
constexpr const char* kDamaged = ".damaged-";
constexpr const char* kLostRows = "CREATE TABLE IF NOT EXISTS lost_rows (name TEXT, key TEXT, id INTEGER)";

// It has that name once it is whole.
fs::path successor_of(const fs::path& file) {
  return file.string() + ".successor";
}

void remove_database(const fs::path& file) {
  for (const char* part : {"", "-wal", "-shm", "-journal"}) fs::remove(file.string() + part);
}

void put_successor_in_place(const fs::path& file) {
  if (!fs::exists(successor_of(file))) return;
  set_database_aside(file, kDamaged);
  fs::rename(successor_of(file), file);
  if (const auto error = flush_folder(folder_of(file))) throw system_error(error.value());
  forget_damage(file);
}

bool is_shadow_of(const SchemaEntry& entry, const SchemaEntry& virtual_table) {
  return entry.is_table() && entry.name.starts_with(virtual_table.name + "_");
}

// Its rows lie in tables of their own (_data, _idx and so on), which were copied with the others.
void take_virtual_table(sqlite3* into, const SchemaEntry& table) {
  run_batch(into, fmt::format("INSERT INTO sqlite_schema VALUES ('table', {0}, {0}, 0, {1})",
                              sql_literal(table.name), sql_literal(table.definition)));
}

// A full-text index (FTS5) can be made anew when it has its words from a table.
void make_anew(sqlite3* into, const SchemaEntry& table, const std::vector<SchemaEntry>& schema) {
  for (const SchemaEntry& entry : schema) {
    if (is_shadow_of(entry, table)) run_batch(into, fmt::format("DROP TABLE IF EXISTS \"{}\"", entry.name));
  }
  const size_t content = table.definition.find("content='");
  if (content == std::string::npos || table.definition[content + 9] == '\'') return;
  run_batch(into, table.definition);
  run_batch(into, fmt::format("INSERT INTO \"{0}\" (\"{0}\") VALUES ('rebuild')", table.name));
}

void try_batch(sqlite3* into, const SchemaEntry& entry) {
  try {
    run_batch(into, entry.definition);
  } catch (const DatabaseError& error) {
    if ((error.code & 0xff) == SQLITE_FULL || (error.code & 0xff) == SQLITE_IOERR) throw;
    log_warn("The {} {} of a damaged database begins anew: {}", entry.type, entry.name, error.what());
  }
}

void expect_whole(sqlite3* rescued, const std::string& table) {
  const std::string is_lost = fmt::format(
      "SELECT 1 WHERE EXISTS (SELECT 1 FROM lost_rows) OR {0} NOT IN (SELECT name FROM sqlite_schema)",
      sql_literal(table));
  const auto stop = [](void*, int, char**, char**) { return 1; };
  if (sqlite3_exec(rescued, is_lost.c_str(), stop, nullptr, nullptr) != SQLITE_OK)
    throw DatabaseError(SQLITE_ABORT, fmt::format("rows of {} are lost", table));
}

void copy_readable(DamagedFile& damaged, sqlite3* into, const std::vector<std::string>& left_out,
                   const std::string& needed) {
  const std::vector<SchemaEntry>& schema = damaged.schema();
  for (const SchemaEntry& entry : schema) {
    if (entry.is_table() && !entry.name.starts_with("sqlite_")) try_batch(into, entry);
  }
  std::vector<LostRow> lost = damaged.copy_rows(into, needed);
  for (const SchemaEntry& entry : schema) {
    if (entry.type != "table" && !entry.definition.empty()) try_batch(into, entry);
  }
  run_batch(into, "PRAGMA writable_schema = ON");
  for (const SchemaEntry& table : schema) {
    if (!table.is_virtual_table()) continue;
    const auto is_its_own = [&](const LostRow& row) { return row.table.starts_with(table.name + "_"); };
    if (std::erase_if(lost, is_its_own) > 0 || std::ranges::find(left_out, table.name) != left_out.end()) {
      make_anew(into, table, schema);
    } else {
      take_virtual_table(into, table);
    }
  }
  run_batch(into, kLostRows);
  for (const LostRow& row : lost) {
    run_batch(into, fmt::format("INSERT INTO lost_rows VALUES ({}, {}, {})", sql_literal(row.table),
                                row.key ? sql_literal(*row.key) : "NULL",
                                row.rowid ? std::to_string(*row.rowid) : "NULL"));
  }
  if (!lost.empty()) log_warn("{} rows are lost, the first of {}", lost.size(), lost.front().table);
  if (!needed.empty()) expect_whole(into, needed);
}

// Without a log (-wal), so that all is in the file itself before it gets its name. One that isn't finished is
// thrown away, and so is a `copy` of the file that is read in its place.
void rescue(const fs::path& file, const DatabaseKey& key, const std::vector<std::string>& left_out = {},
            const fs::path& copy = "", const std::string& needed = "") {
  const fs::path rescued = file.string() + ".rescued";
  remove_database(rescued);  // By a start that was cut off.
  try {
    {
      DamagedFile damaged(copy.empty() ? file : copy, key);
      create_private_file(rescued);
      const Engine into = open_engine(rescued, SQLITE_OPEN_READWRITE, key);
      add_word_index(into.get());
      run_batch(into.get(),
                "PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -16000; BEGIN");
      copy_readable(damaged, into.get(), left_out, needed);
      run_batch(into.get(), "COMMIT");
    }
    if (const auto error = flush_to_disk(rescued)) throw system_error(error.value());
    if (!copy.empty()) remove_database(copy);
    fs::rename(rescued, successor_of(file));
  } catch (...) {
    remove_database(rescued);
    if (!copy.empty()) remove_database(copy);
    throw;
  }
  put_successor_in_place(file);
}

fs::path file_of(Database& database) {
  return *Connection(database).first("PRAGMA database_list", [](const Row& row) { return row.text(2); });
}

DatabaseKey key_of(const fs::path& file) {
  return database_file_is_encrypted(file) ? DatabaseKey(derive_machine_key()) : std::nullopt;
}

// A copy of the first page. All others are found by it, so a file without it would count as no database. It
// is as it lies on the disk: that of an encrypted file is encrypted.
fs::path first_page_of(const fs::path& file) {
  return file.string() + ".first-page";
}

// Whether this page, in a file of its own, is the first one that the database works with. What follows the
// content of an encrypted page, its checksum, is another in memory.
bool is_first_page_of(const Connection& db, const fs::path& page) {
  const DatabaseKey key = key_of(page);
  const std::string query = fmt::format("SELECT hex(substr(data, 1, {})) FROM sqlite_dbpage WHERE pgno = 1",
                                        key ? kPageSize - 80 : kPageSize);
  const Engine engine = open_engine(page, SQLITE_OPEN_READWRITE, key);
  run_batch(engine.get(), "PRAGMA writable_schema = ON");  // Else it misses the other pages.
  std::string read;
  const auto take = [](void* into, int, char** values, char**) {
    *static_cast<std::string*>(into) = values[0];
    return 0;
  };
  sqlite3_exec(engine.get(), query.c_str(), take, &read, nullptr);
  return db.first(query, [](const Row& row) { return row.text(0); }) == read;
}

// A copy of the file with its first page put back. The file itself stays as it is: this may be cut off, or
// the page may be of another database. Nothing when that is so.
std::optional<fs::path> copy_with_first_page(const fs::path& file) {
  const std::string kept = read_file(first_page_of(file)).value_or("");
  if (kept.size() != kPageSize || kept == database_head(file, kPageSize)) return std::nullopt;
  const fs::path copy = file.string() + ".copy";
  remove_database(copy);
  try {
    create_private_file(copy);
    for (const char* part : {"", "-wal"}) {
      if (fs::exists(file.string() + part))
        fs::copy_file(file.string() + part, copy.string() + part, fs::copy_options::overwrite_existing);
    }
    std::fstream out(copy, std::ios::in | std::ios::out | std::ios::binary);
    if (!(out << kept << std::flush)) throw system_error();
    out.close();
    // The file may have grown since.
    run_batch(open_engine(copy, SQLITE_OPEN_READWRITE, key_of(copy)).get(),
              fmt::format("PRAGMA writable_schema = ON; UPDATE sqlite_dbpage SET data ="
                          " CAST(substr(data, 1, 28) || unhex(printf('%08x', max({}, page_count)))"
                          " || substr(data, 33) AS BLOB) FROM pragma_page_count WHERE pgno = 1",
                          fs::file_size(copy) / kPageSize));
    if (DamagedFile(copy, key_of(copy)).has_most_tables()) return copy;
  } catch (const DatabaseError& error) {
    log_warn("The copy of the first page does not fit {}: {}", file.string(), error.what());
  } catch (const fs::filesystem_error& error) {  // Such as a full disk.
    remove_database(copy);
    throw system_error(error.code().value());
  } catch (...) {
    remove_database(copy);
    throw;
  }
  remove_database(copy);
  return std::nullopt;
}

// Each table may lack some.
void note_lost_changes(const fs::path& file, const DatabaseKey& key) {
  try {
    const Engine engine = open_engine(file, SQLITE_OPEN_READWRITE, key);
    run_batch(engine.get(), fmt::format("BEGIN; {}; INSERT INTO lost_rows SELECT name, NULL, NULL"
                                        " FROM sqlite_schema WHERE type = 'table'; COMMIT",
                                        kLostRows));
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;  // Else the rescue tells what is lost.
  }
}

}  // namespace

std::shared_ptr<Database> open_or_rescue(const fs::path& file, const OpenDatabase& open,
                                         const std::string& needed) {
  put_successor_in_place(file);  // A start was killed before it had done so.
  const bool has_whole_log = mend_log(file);
  const DatabaseKey key = key_of(file);
  if (!has_whole_log) note_lost_changes(file, key);
  const auto open_and_keep = [&](const DatabaseKey& key) {
    auto database = open(key);
    keep_for_rescue(*database);
    return database;
  };
  for (const bool was_read_through : {false, true}) {
    try {
      return open_and_keep(key);
    } catch (const DatabaseError& error) {
      if (!says_damaged(error)) throw;
      if (was_read_through) log_error("The database {} is damaged: {}", file.string(), error.what());
    }
    if (!was_read_through) read_through(file);  // It may be the disk.
  }
  try {
    rescue(file, key, {}, "", needed);
  } catch (const DatabaseError& error) {
    const auto copy = says_damaged(error) ? copy_with_first_page(file) : std::nullopt;
    if (!copy) throw;
    rescue(file, key_of(*copy), {}, *copy, needed);
  }
  return open_and_keep(key_of(file));
}

void keep_for_rescue(Database& database) {
  const Connection db(database);
  const fs::path file = file_of(database);
  const fs::path page = first_page_of(file).string() + ".new";
  try {
    keep_copy_of_schema(db);
    db.batch("PRAGMA wal_checkpoint (PASSIVE)");  // The newest may be in the log.
    write_file(page, database_head(file, kPageSize));
    // It may have gone bad since the file was opened. Then the last copy is all that still leads to the rest.
    db.transaction([&] {
      look_through(db, "sqlite_schema");
      if (!is_first_page_of(db, page)) throw DatabaseError(SQLITE_CORRUPT, "it is not as it was read");
    });
    fs::rename(page, first_page_of(file));
  } catch (const Error& error) {
    log_warn("The first page of {} was not copied: {}", file.string(), error.what());
  }
  remove_database(page);
}

void rescue_running(Database& database, const std::vector<std::string>& left_out) {
  replace_database_file(file_of(database), [&](const fs::path& file, const DatabaseKey& key) {
    rescue(file, key, left_out);
    return key;
  });
  upgrade(database, {});
}

void remove_damaged_databases(Database& database) {
  const fs::path file = file_of(database);
  std::error_code unreadable;
  for (const auto& entry : fs::directory_iterator(folder_of(file), unreadable)) {
    if (entry.path().native().starts_with(file.native() + kDamaged)) remove_file(entry.path());
  }
}

std::vector<LostRow> take_lost_rows(const Connection& db, std::string_view table) {
  if (!db.exists("SELECT 1 FROM sqlite_schema WHERE name = 'lost_rows'")) return {};
  const auto lost = db.all(
      "SELECT name, key, id FROM lost_rows WHERE name = ?",
      [](const Row& row) {
        return LostRow{row.text(0), row.maybe_text(1), row.maybe_integer(2)};
      },
      table);
  if (!lost.empty()) db.run("DELETE FROM lost_rows WHERE name = ?", table);
  return lost;
}

}  // namespace quorva
