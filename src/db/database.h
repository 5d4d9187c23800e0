// The one database. Every function of this room takes a `const Connection&`, and a Database turns into one by
// itself, taking the lock for just that call:
//
//   std::optional<std::string> read_setting(const Connection& db, std::string_view key);
//
//   read_setting(database, "ui_locale");     // one call, one hold of the lock
//
//   Connection db(database);                 // several calls under one hold
//   db.transaction([&] { save_setting(db, "a", "1"); save_setting(db, "b", "2"); });
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"

namespace quorva {

// The engine's own message; `code` is its extended result code.
class DatabaseError : public Error {
 public:
  DatabaseError(int code, const std::string& message) : Error(message), code(code) {}
  int code;
};

class Row;        // One row of an answer: row.text(0), row.integer(1), row.maybe_text(2), row.real(3).
class Statement;  // Prepared once for each text and kept by the connection.

class Database {
 public:
  // Opens or creates the file, brings its schema up to date and repairs what earlier versions left.
  // With a key the file is read as an encrypted one. Throws DatabaseError.
  static std::shared_ptr<Database> open(const std::filesystem::path& path, std::optional<std::string> key);
  ~Database();

 private:
  friend class Connection;
  struct Handle;
  std::unique_ptr<Handle> handle_;
};

// Exclusive use of the open connection for as long as this object lives. Not re-entrant.
class Connection {
 public:
  Connection(Database& database);  // Not explicit: see above.
  Connection(const std::shared_ptr<Database>& database) : Connection(*database) {}
  Connection(const Connection&) = delete;
  ~Connection();

  // Runs one statement with its values bound in order (text, integers, doubles, bool, nullptr, std::optional).
  // Answers the number of changed rows.
  template <class... Values>
  int64_t run(std::string_view sql, const Values&... values) const;

  // Calls `take(const Row&)` for each row of the answer.
  template <class Take, class... Values>
  void each(std::string_view sql, Take take, const Values&... values) const;

  // The first row as `make(const Row&)` builds it, or nothing.
  template <class Make, class... Values>
  auto first(std::string_view sql, Make make, const Values&... values) const;

  void batch(std::string_view sql) const;  // Several statements without values.

  // Commits when `body` returns, rolls back when it throws. A COMMIT that fails is rolled back and thrown.
  template <class Body>
  auto transaction(Body body) const;
};

}  // namespace quorva
