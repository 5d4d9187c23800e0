// What stands behind a Database: the engine's connection, its lock, and the statements that it keeps. Only
// the files of this room that open a database or replace its file look in here.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <unordered_map>

#include "db/engine/database.h"

struct sqlite3;

namespace quorva {

// A prepared statement between its uses.
struct KeptStatement {
  sqlite3_stmt* prepared = nullptr;
  bool in_use = false;
};

struct Database::Handle {
  Handle(std::filesystem::path path, std::optional<std::string> key)
      : path(std::move(path)), key(std::move(key)) {}
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  ~Handle() { disconnect(); }

  void lock();
  bool try_lock();
  void unlock();
  bool used_once() const { return uses_ == 1; }  // Asked by the thread that has locked it.

  // Does nothing when connected. A connection that could not be opened again after its file was replaced is
  // tried once more at its next use.
  void connect();
  void disconnect();

  KeptStatement& kept_statement(std::string_view sql);

  const std::filesystem::path path;
  std::optional<std::string> key;
  sqlite3* engine = nullptr;

 private:
  struct TextHash : std::hash<std::string_view> {
    using is_transparent = void;
  };

  std::recursive_mutex mutex_;
  int uses_ = 0;
  std::unordered_map<std::string, KeptStatement, TextHash, std::equal_to<>> statements_;
};

// Calls `replace` with the file's real path and its key while no Database of this process has it open. It
// answers the new key. Afterwards all of them are open again, with the old key when it threw.
using DatabaseKey = std::optional<std::string>;
void replace_database_file(
    const std::filesystem::path& path,
    const std::function<DatabaseKey(const std::filesystem::path& file, const DatabaseKey& key)>& replace);

// SQLite gives its side files the rights of the main one, so that one is made first, for the user alone. A
// file that exists is not even opened: closing it would drop the locks that this process has on it.
void create_private_file(const std::filesystem::path& path);

[[noreturn]] void throw_engine_error(sqlite3* engine, int code);

// A connection that no Database stands for.
using Engine = std::unique_ptr<sqlite3, int (*)(sqlite3*)>;
Engine open_engine(const std::filesystem::path& path, int flags, const DatabaseKey& key = std::nullopt);

void run_batch(sqlite3* engine, const std::string& sql);

[[nodiscard]] std::error_code flush_to_disk(const std::filesystem::path& path);  // A file or a folder.

std::string sql_literal(std::string_view text);

}  // namespace quorva
