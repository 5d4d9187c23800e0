#include "db/engine/handle.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include "base/held_connections.h"
#include "db/engine/damage.h"
#include "db/engine/word_index.h"
#include "os/file_descriptor.h"

namespace quorva {
namespace {

constexpr size_t kMostKeptStatements = 256;

}  // namespace

void Database::Handle::lock() {
  mutex_.lock();
  ++uses_;
  count_connection();
}

bool Database::Handle::try_lock() {
  if (!mutex_.try_lock()) return false;
  ++uses_;
  count_connection();
  return true;
}

void Database::Handle::unlock() {
  forget_connection();
  --uses_;
  mutex_.unlock();
}

void Database::Handle::connect() {
  // After a damaged page SQLCipher refuses all other pages, too, until the file is opened again.
  const int last = engine && key ? sqlite3_errcode(engine) & 0xff : SQLITE_OK;
  if (used_once() && (last == SQLITE_CORRUPT || last == SQLITE_NOMEM)) disconnect();
  if (engine) return;
  create_private_file(path);
  int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI | SQLITE_OPEN_NOMUTEX;
  int code = sqlite3_open_v2(path.c_str(), &engine, flags, nullptr);
  try {
    if (code != SQLITE_OK) throw_engine_error(engine, code);
    sqlite3_extended_result_codes(engine, 1);
    sqlite3_busy_timeout(engine, 5000);
    if (key) run_batch(engine, "PRAGMA key = " + sql_literal(*key) + ";");
    run_batch(
        engine,
        "PRAGMA journal_mode = WAL;"  // Reads the file, so a wrong key fails here.
        "PRAGMA busy_timeout = 5000;"
        "PRAGMA wal_autocheckpoint = 4000;"  // Pages. Reading a folder writes most of them again and again.
        "PRAGMA cache_size = -16000;"        // In KiB. The rows of a large sort are spread over many pages.
        "PRAGMA secure_delete = ON;"  // What is deleted, such as a key or a letter, isn't left in the file.
        "PRAGMA foreign_keys = ON;");
    add_word_index(engine);
  } catch (...) {
    // Else closing would delete the log of a file that can't be read, and the log may have the newest rows.
    sqlite3_db_config(engine, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    disconnect();
    throw;
  }
}

void Database::Handle::disconnect() {
  for (auto& [sql, kept] : statements_) sqlite3_finalize(kept.prepared);
  statements_.clear();
  sqlite3_close(engine);
  engine = nullptr;
}

KeptStatement& Database::Handle::kept_statement(std::string_view sql) {
  auto kept = statements_.find(sql);
  if (kept != statements_.end()) return kept->second;
  if (statements_.size() >= kMostKeptStatements) {
    std::erase_if(statements_, [](const auto& entry) {
      if (entry.second.in_use) return false;
      sqlite3_finalize(entry.second.prepared);
      return true;
    });
  }
  return statements_.try_emplace(std::string(sql)).first->second;
}

void create_private_file(const std::filesystem::path& path) {
  FileDescriptor(::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
}

void throw_engine_error(sqlite3* engine, int code) {
  const DatabaseError error(code, engine ? sqlite3_errmsg(engine) : sqlite3_errstr(code));
  if (engine && (code & 0xff) == SQLITE_CORRUPT) note_damage(sqlite3_db_filename(engine, "main"));
  throw error;
}

Engine open_engine(const std::filesystem::path& path, int flags, const DatabaseKey& key) {
  sqlite3* opened = nullptr;
  const int code = sqlite3_open_v2(path.c_str(), &opened, flags, nullptr);
  Engine engine(opened, sqlite3_close);
  if (code != SQLITE_OK) throw_engine_error(opened, code);
  if (key) run_batch(opened, "PRAGMA key = " + sql_literal(*key));
  return engine;
}

std::error_code flush_to_disk(const std::filesystem::path& path) {
  const FileDescriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  const bool flushed = file && ::fsync(file.get()) == 0;
  return {flushed ? 0 : errno, std::generic_category()};
}

void run_batch(sqlite3* engine, const std::string& sql) {
  int code = sqlite3_exec(engine, sql.c_str(), nullptr, nullptr, nullptr);
  if (code != SQLITE_OK) throw_engine_error(engine, code);
}

std::string sql_literal(std::string_view text) {
  std::string literal = "'";
  for (char c : text) literal.append(c == '\'' ? 2 : 1, c);
  return literal + "'";
}

}  // namespace quorva
