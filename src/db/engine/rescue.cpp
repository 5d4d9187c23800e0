#include "db/engine/rescue.h"

#include <fmt/format.h>
#include <sqlite3.h>

#include <algorithm>

#include "base/log.h"
#include "db/engine/damage.h"
#include "db/engine/damaged_file.h"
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

// It has that name once it is whole.
fs::path successor_of(const fs::path& file) {
  return file.string() + ".successor";
}

void remove_database(const fs::path& file) {
  for (const char* part : {"", "-wal", "-shm", "-journal"}) fs::remove(file.string() + part);
}

void put_successor_in_place(const fs::path& file) {
  if (!fs::exists(successor_of(file))) return;
  set_database_aside(file);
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

void copy_readable(DamagedFile& damaged, sqlite3* into, const std::vector<std::string>& left_out) {
  const std::vector<SchemaEntry>& schema = damaged.schema();
  for (const SchemaEntry& entry : schema) {
    if (entry.is_table() && !entry.name.starts_with("sqlite_")) try_batch(into, entry);
  }
  std::vector<LostRow> lost = damaged.copy_rows(into);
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
  run_batch(into, "CREATE TABLE IF NOT EXISTS lost_rows (name TEXT, key TEXT, id INTEGER)");
  for (const LostRow& row : lost) {
    run_batch(into, fmt::format("INSERT INTO lost_rows VALUES ({}, {}, {})", sql_literal(row.table),
                                row.key ? sql_literal(*row.key) : "NULL",
                                row.rowid ? std::to_string(*row.rowid) : "NULL"));
  }
  if (!lost.empty()) log_warn("{} rows are lost, the first of {}", lost.size(), lost.front().table);
}

// Without a log (-wal), so that all is in the file itself before it gets its name. One that isn't finished is
// thrown away.
void rescue(const fs::path& file, const std::optional<std::string>& key,
            const std::vector<std::string>& left_out = {}) {
  const fs::path rescued = file.string() + ".rescued";
  remove_database(rescued);  // By a start that was cut off.
  try {
    {
      DamagedFile damaged(file, key);
      create_private_file(rescued);
      const Engine into = open_engine(rescued, SQLITE_OPEN_READWRITE, key);
      add_word_index(into.get());
      run_batch(into.get(),
                "PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -16000; BEGIN");
      copy_readable(damaged, into.get(), left_out);
      run_batch(into.get(), "COMMIT");
    }
    if (const auto error = flush_to_disk(rescued)) throw system_error(error.value());
    fs::rename(rescued, successor_of(file));
  } catch (...) {
    remove_database(rescued);
    throw;
  }
  put_successor_in_place(file);
}

}  // namespace

std::shared_ptr<Database> open_or_rescue(const fs::path& file, const OpenDatabase& open) {
  put_successor_in_place(file);  // A start was killed before it had done so.
  const DatabaseKey key = database_file_is_encrypted(file) ? DatabaseKey(derive_machine_key()) : std::nullopt;
  for (const bool was_read_through : {false, true}) {
    try {
      return open(key);
    } catch (const DatabaseError& error) {
      if (!says_damaged(error)) throw;
      if (was_read_through) log_error("The database {} is damaged: {}", file.string(), error.what());
    }
    if (!was_read_through) read_through(file);  // It may be the disk.
  }
  rescue(file, key);
  return open(key);
}

void rescue_running(Database& database, const std::vector<std::string>& left_out) {
  const auto file =
      Connection(database).first("PRAGMA database_list", [](const Row& row) { return row.text(2); });
  replace_database_file(file.value(), [&](const fs::path& file, const DatabaseKey& key) {
    rescue(file, key, left_out);
    return key;
  });
  upgrade(database, {});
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
