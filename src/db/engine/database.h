// The one database. Every function of this room takes a `const Connection&`, and a Database turns into one by
// itself, taking the lock for just that call:
//
//   std::optional<std::string> read_setting(const Connection& db, std::string_view key);
//
//   read_setting(database, "ui_locale");     // one call, one hold of the lock
//
//   Connection db(database);                 // several calls under one hold
//   db.transaction([&] { write_setting(db, "a", "1"); write_setting(db, "b", "2"); });
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/error.h"

struct sqlite3_stmt;

namespace quorva {

// what() is the engine's own message, `code` its extended result code. Pages say a phrase of failures.h.
class DatabaseError : public Error {
 public:
  DatabaseError(int code, const std::string& message);
  int code;

  Sentence for_people() const;  // The same as sentence(), but in plain words in English, too.
};

// A value is not of the type that was asked for: text asked of a NULL, a number of a text.
class UnreadableValue : public DatabaseError {
 public:
  using DatabaseError::DatabaseError;
};

class Connection;
struct KeptStatement;

// What the folders further down bring to the opening of a database.
struct OpenRepairs {
  std::function<void(const Connection&)> merge_duplicate_entities;
  // Whether text recognition can read such a file. Without it the one-time cache clean-up waits.
  std::function<bool(std::string_view path)> is_ocr_candidate;
};

class Database {
 public:
  // Opens or creates the file, brings its schema up to date and repairs what earlier versions left.
  // With a key the file is read as an encrypted one. Throws DatabaseError.
  static std::shared_ptr<Database> open(const std::filesystem::path& path, std::optional<std::string> key,
                                        const OpenRepairs& repairs = {});

  // The same for a file with tables of its own, which the caller brings up to date.
  static std::shared_ptr<Database> open_bare(const std::filesystem::path& path,
                                             std::optional<std::string> key = std::nullopt);

  // Another connection to the same file, for reads that take long: meanwhile everybody else goes on. What
  // writes stays with the first one, or two writers wait for each other until one gives up.
  std::shared_ptr<Database> beside();

  Database(const Database&) = delete;
  Database& operator=(const Database&) = delete;
  ~Database();

  struct Handle;

 private:
  friend class Connection;
  explicit Database(std::shared_ptr<Handle> handle);
  std::shared_ptr<Handle> handle_;
};

// One value for a place in a statement. Texts are not copied: they live until the call returns.
class Bound {
 public:
  Bound(std::nullptr_t) {}
  Bound(std::nullopt_t) {}
  Bound(std::integral auto value) : kind(Kind::kInteger), integer(static_cast<int64_t>(value)) {}
  Bound(double value) : kind(Kind::kReal), real(value) {}
  Bound(std::string_view value) : kind(Kind::kText), text(value) {}
  Bound(const std::string& value) : kind(Kind::kText), text(value) {}
  Bound(const char* value) : kind(Kind::kText), text(value) {}
  Bound(const std::filesystem::path& value) : kind(Kind::kText), text(value.native()) {}
  template <class T>
  Bound(const std::optional<T>& value) : Bound(value ? Bound(*value) : Bound(nullptr)) {}

  enum class Kind { kNull, kInteger, kReal, kText };
  Kind kind = Kind::kNull;
  int64_t integer = 0;
  double real = 0;
  std::string_view text;
};

// One row of an answer, columns counted from 0. A value of another type, or a NULL where `maybe_` isn't
// asked for, throws UnreadableValue.
class Row {
 public:
  std::string text(int column) const;
  int64_t integer(int column) const;
  double real(int column) const;
  bool flag(int column) const { return integer(column) != 0; }

  std::optional<std::string> maybe_text(int column) const;
  std::optional<int64_t> maybe_integer(int column) const;
  std::optional<double> maybe_real(int column) const;

 private:
  friend class Statement;
  explicit Row(sqlite3_stmt* statement) : statement_(statement) {}
  bool is_null(int column) const;
  sqlite3_stmt* statement_;
};

// A statement under way. The connection prepares each text once and keeps it; whatever way this object
// ends, the statement is reset. Usually reached through the functions of Connection.
class Statement {
 public:
  Statement(const Connection& db, std::string_view sql, std::initializer_list<Bound> values);
  Statement(const Statement&) = delete;
  Statement& operator=(const Statement&) = delete;
  ~Statement();

  bool next();    // False after the last row.
  void finish();  // What a statement writes is saved at its end, so one that writes is run to there.
  const Row& row() const { return row_; }
  int64_t changed_rows() const;

 private:
  Statement(const Connection& db, std::string_view sql);
  KeptStatement* kept_ = nullptr;  // Null for a text that runs inside itself: the inner one isn't kept.
  Row row_{nullptr};
};

// Exclusive use of the open connection for as long as this object lives; other threads wait. The thread that
// has it may ask again: in `same(read(database, "a"), read(database, "b"))` two of them live until the end.
class Connection {
 public:
  Connection(Database& database);  // Not explicit: see above.
  Connection(const std::shared_ptr<Database>& database) : Connection(*database) {}
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;
  ~Connection();

  // Runs one statement with its values bound in order (text, integers, doubles, bool, nullptr,
  // std::optional). Answers the number of changed rows.
  template <class... Values>
  int64_t run(std::string_view sql, const Values&... values) const {
    Statement statement(*this, sql, {Bound(values)...});
    while (statement.next()) {
    }
    return statement.changed_rows();
  }

  // The same for what may be lost, because it can be found out again: a failure answers nothing.
  template <class... Values>
  std::optional<int64_t> try_run(std::string_view sql, const Values&... values) const {
    try {
      return run(sql, values...);
    } catch (const DatabaseError&) {
      return std::nullopt;
    }
  }

  // Whether the answer has a row.
  template <class... Values>
  bool exists(std::string_view sql, const Values&... values) const {
    return Statement(*this, sql, {Bound(values)...}).next();
  }

  // Calls `take(const Row&)` for each row of the answer.
  template <class Take, class... Values>
  void each(std::string_view sql, Take take, const Values&... values) const {
    Statement statement(*this, sql, {Bound(values)...});
    while (statement.next()) take(statement.row());
  }

  // Every row as `make(const Row&)` builds it.
  template <class Make, class... Values>
  auto all(std::string_view sql, Make make, const Values&... values) const {
    std::vector<std::decay_t<std::invoke_result_t<Make&, const Row&>>> made;
    each(
        sql, [&](const Row& row) { made.push_back(make(row)); }, values...);
    return made;
  }

  // The same, as far as it can be read: without the rows in which `make` meets an unreadable value, and up to
  // the place where the answer breaks off.
  template <class Make, class... Values>
  auto all_readable(std::string_view sql, Make make, const Values&... values) const {
    std::vector<std::decay_t<std::invoke_result_t<Make&, const Row&>>> made;
    Statement statement(*this, sql, {Bound(values)...});
    for (;;) {
      try {
        if (!statement.next()) return made;
        made.push_back(make(statement.row()));
      } catch (const UnreadableValue&) {  // This row is left out.
      } catch (const DatabaseError&) {
        return made;
      }
    }
  }

  // The first row as `make(const Row&)` builds it, or nothing.
  template <class Make, class... Values>
  auto first(std::string_view sql, Make make, const Values&... values) const {
    Statement statement(*this, sql, {Bound(values)...});
    std::optional<std::decay_t<std::invoke_result_t<Make&, const Row&>>> made;
    if (statement.next()) made = make(statement.row());
    statement.finish();
    return made;
  }

  void batch(std::string_view sql) const;  // Several statements without values.

  // Commits when `body` returns, rolls back when it throws. A COMMIT that fails is rolled back and thrown.
  // Inside an open transaction `body` just runs and shares that one's fate.
  template <class Body>
  auto transaction(Body body) const {
    Transaction open(*this);
    if constexpr (std::is_void_v<std::invoke_result_t<Body&>>) {
      body();
      open.commit();
    } else {
      auto result = body();
      open.commit();
      return result;
    }
  }

  // The same, but what `body` wrote before it threw stays. All of it is there after a kill, or nothing.
  template <class Body>
  void transaction_up_to_failure(Body body) const {
    std::exception_ptr failure;
    try {
      transaction([&] {
        try {
          body();
        } catch (...) {
          failure = std::current_exception();
        }
      });
    } catch (...) {
      if (!failure) throw;  // Or it couldn't be committed because of that.
    }
    if (failure) std::rethrow_exception(failure);
  }

 private:
  friend class Database;
  friend class Statement;
  explicit Connection(std::shared_ptr<Database::Handle> handle);

  class Transaction {
   public:
    explicit Transaction(const Connection& db);
    Transaction(const Transaction&) = delete;
    ~Transaction();  // Rolls back what was not committed.
    void commit();

   private:
    const Connection& db_;
    bool owner_;
  };

  std::shared_ptr<Database::Handle> handle_;
};

}  // namespace quorva
