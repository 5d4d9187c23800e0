/*
 * Runs statements on SQLite databases and turns the engine's result codes into errors with
 * sentences for people. A Connection locks the Handle of a Database and has it connected;
 * Statements and Transactions work through that Connection, which has to stay while they live.
 * Prepared statements are kept by their SQL text and used again. A list of handles for the whole
 * process lets replace_database_file() find the users of a file, disconnect them, have the file
 * replaced and connect them again.
 */
#include "db/engine/database.h"

#include <sqlite3.h>

#include <algorithm>
#include <mutex>

#include "base/log.h"
#include "db/engine/failures.h"
#include "db/engine/handle.h"
#include "db/engine/upgrade.h"
#include "os/system_error.h"

namespace quorva {
namespace {

using Handles = std::vector<std::shared_ptr<Database::Handle>>;

// Every Database of this process. Its mutex is taken after a Handle's lock, never before.
struct OpenDatabases {
  std::mutex mutex;
  // Weak, so that the list keeps no database open.
  std::vector<std::weak_ptr<Database::Handle>> handles;

  // The caller holds the mutex. The handles come back as owners, so they outlive its release even
  // if their Database goes meanwhile.
  Handles of_file(const std::filesystem::path& path) const {
    Handles found;
    for (const auto& known : handles) {
      if (auto handle = known.lock(); handle && handle->path == path) found.push_back(std::move(handle));
    }
    return found;
  }
};

OpenDatabases& open_databases() {
  static auto* all = new OpenDatabases;  // Outlives databases that are closed at the very end.
  return *all;
}

// Makes different spellings of a path, or a link to it, compare equal in of_file(). A file that
// doesn't exist yet is fine; on failure the path stays as given.
std::filesystem::path real_path(const std::filesystem::path& path) {
  std::error_code failed;
  std::filesystem::path real = std::filesystem::weakly_canonical(path, failed);
  return failed ? path : real;
}

// Waits for one lock at a time, without holding another: a thread may use two databases at once.
std::vector<std::unique_lock<Database::Handle>> lock_all(const Handles& handles) {
  // With A, B and C, where C is busy: A is waited for, B is had at once, C fails. Then A and B are
  // given back, C is waited for, and the others are tried again. Without handles the loop doesn't
  // run.
  std::vector<std::unique_lock<Database::Handle>> locks;
  for (size_t waited_for = 0; locks.size() < handles.size();) {
    locks.clear();
    locks.emplace_back(*handles[waited_for]);
    for (size_t i = 0; i < handles.size(); ++i) {
      if (i == waited_for) continue;
      std::unique_lock lock(*handles[i], std::try_to_lock);
      if (!lock) {
        waited_for = i;
        break;
      }
      locks.push_back(std::move(lock));
    }
  }
  return locks;
}

[[noreturn]] void throw_unreadable(sqlite3_stmt* statement, int column, const char* wanted) {
  const char* name = sqlite3_column_name(statement, column);
  throw UnreadableValue(SQLITE_MISMATCH, fmt::format("\"{}\" holds no {}", name ? name : "", wanted));
}

Sentence phrase_for(int code, const std::string& message) {
  // Has to come before the mask: 4874 & 0xff is 10, the plain SQLITE_IOERR, which would be told as
  // kDiskFailure.
  if (code == SQLITE_IOERR_SHMSIZE) return kDiskFull;  // The file that belongs to the log (-shm) can't grow.
  switch (code & 0xff) {                               // The primary result code.
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
      return kDatabaseHeld;
    case SQLITE_FULL:
      return kDiskFull;
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
      return kDatabaseDamaged;
    case SQLITE_CANTOPEN:
    case SQLITE_PERM:
    case SQLITE_READONLY:
      return kDatabaseClosed;
    case SQLITE_IOERR:
      return kDiskFailure;
    default:
      return {kDatabaseFailed, {{"words", message}}};
  }
}

Sentence in_words_of_engine(int code, const std::string& message) {
  Sentence sentence = phrase_for(code, message);
  // The error carries the engine's own words; for_people() makes the friendly sentence later from
  // the code.
  sentence.text = message;
  return sentence;
}

void bind(sqlite3_stmt* statement, int place, const Bound& value) {
  int code = SQLITE_OK;
  switch (value.kind) {
    case Bound::Kind::kNull:
      code = sqlite3_bind_null(statement, place);
      break;
    case Bound::Kind::kInteger:
      code = sqlite3_bind_int64(statement, place, value.integer);
      break;
    case Bound::Kind::kReal:
      code = sqlite3_bind_double(statement, place, value.real);
      break;
    case Bound::Kind::kText:  // An empty view may have no address, which would be bound as NULL.
      // SQLITE_STATIC means that the engine makes no copy: the text must stay where it is until
      // the Statement is gone.
      code = sqlite3_bind_text64(statement, place, value.text.data() ? value.text.data() : "",
                                 value.text.size(), SQLITE_STATIC, SQLITE_UTF8);
      break;
  }
  if (code != SQLITE_OK) throw_engine_error(sqlite3_db_handle(statement), code);
}

}  // namespace

DatabaseError::DatabaseError(int code, const std::string& message)
    : Error(in_words_of_engine(code, message)), code(code) {}

Sentence DatabaseError::for_people() const {
  return phrase_for(code, what());
}

Database::Database(std::shared_ptr<Handle> handle) : handle_(std::move(handle)) {
  std::lock_guard lock(open_databases().mutex);
  std::erase_if(open_databases().handles, [](const auto& known) { return known.expired(); });
  open_databases().handles.push_back(handle_);
}

Database::~Database() {
  // Nobody replaces its file until it is closed. Else they wouldn't know of it, and take it for another
  // program's.
  const std::lock_guard lock(open_databases().mutex);
  // Done here because members are destroyed after the body, when the lock has already been
  // released.
  handle_.reset();
}

std::shared_ptr<Database> Database::open(const std::filesystem::path& path, std::optional<std::string> key,
                                         const OpenRepairs& repairs) {
  std::shared_ptr<Database> database = open_bare(path, std::move(key));
  upgrade(*database, repairs);
  return database;
}

std::shared_ptr<Database> Database::open_bare(const std::filesystem::path& path,
                                              std::optional<std::string> key) {
  return std::shared_ptr<Database>(new Database(std::make_shared<Handle>(real_path(path), std::move(key))));
}

std::shared_ptr<Database> Database::beside() {
  // The key can't change under this lock, since a replacement writes it while holding the same
  // one. The new handle is also listed before the lock goes, so a replacement that waited for it
  // finds another list and starts over.
  const Connection key_stays(*this);
  return open_bare(handle_->path, handle_->key);
}

void replace_database_file(
    const std::filesystem::path& path,
    const std::function<DatabaseKey(const std::filesystem::path& file, const DatabaseKey& key)>& replace) {
  const std::filesystem::path file = real_path(path);
  OpenDatabases& all = open_databases();
  for (;;) {
    std::unique_lock list(all.mutex);
    const Handles users = all.of_file(file);
    list.unlock();
    const auto locks = lock_all(users);
    list.lock();  // From here on nobody opens a database.
    // A database was opened or closed while the locks were waited for. Both are released and the
    // round begins anew.
    if (users != all.of_file(file)) continue;

    if (!std::ranges::all_of(users, [](const auto& user) { return user->used_once(); })) {
      throw std::logic_error("a thread wants to replace the database that it holds");
    }

    // Connects the users again even when replace() throws, then with their old keys. It runs
    // before the locks are released, as it is declared after them.
    struct Reopen {
      const Handles& users;
      ~Reopen() {
        for (const auto& user : users) {
          try {
            user->connect();
          } catch (const DatabaseError& error) {
            // A destructor must not throw here. The next Connection calls connect() again, and its
            // caller gets the error.
            log_warn("The database did not open again yet: {}", error.what());
          }
        }
      }
    } reopen{users};

    for (const auto& user : users) user->disconnect();
    const DatabaseKey key = replace(file, users.empty() ? std::nullopt : users.front()->key);
    // Before `reopen` goes out of scope, which connects with these keys.
    for (const auto& user : users) user->key = key;
    return;
  }
}

Connection::Connection(std::shared_ptr<Database::Handle> handle) : handle_(std::move(handle)) {
  handle_->lock();
}

Connection::Connection(Database& database) : Connection(database.handle_) {
  // If this throws, the destructor still runs and unlocks, because the constructor delegated to
  // has finished.
  handle_->connect();
}

Connection::~Connection() {
  handle_->unlock();
}

void Connection::batch(std::string_view sql) const {
  run_batch(handle_->engine, std::string(sql));
}

// Inside another transaction autocommit is off, so this one owns nothing and leaves commit and
// rollback to the outer one. IMMEDIATE takes the write lock now, not halfway through at the first
// write.
Connection::Transaction::Transaction(const Connection& db)
    : db_(db), owner_(sqlite3_get_autocommit(db.handle_->engine) != 0) {
  if (owner_) db_.run("BEGIN IMMEDIATE");
}

void Connection::Transaction::commit() {
  if (owner_) db_.run("COMMIT");
  // Not reached when COMMIT throws, so the destructor still rolls back.
  owner_ = false;
}

Connection::Transaction::~Transaction() {
  // After some errors the engine has rolled back by itself.
  if (owner_ && !sqlite3_get_autocommit(db_.handle_->engine)) {
    sqlite3_exec(db_.handle_->engine, "ROLLBACK", nullptr, nullptr, nullptr);
  }
}

Statement::Statement(const Connection& db, std::string_view sql) {
  KeptStatement& kept = db.handle_->kept_statement(sql);
  // The same SQL may be running further out, as in a loop over its rows. Then a second statement
  // is prepared, which isn't kept and is finalized at the end.
  if (kept.prepared && !kept.in_use) {
    row_ = Row(kept.prepared);
    kept.in_use = true;
    kept_ = &kept;
    return;
  }
  sqlite3* engine = db.handle_->engine;
  const char* rest = nullptr;
  int code = sqlite3_prepare_v3(engine, sql.data(), static_cast<int>(sql.size()), SQLITE_PREPARE_PERSISTENT,
                                &row_.statement_, &rest);
  if (code != SQLITE_OK) throw_engine_error(engine, code);
  // After "DELETE FROM a; DELETE FROM b" the rest begins at 14 and the D at 15 is refused.
  // Trailing semicolons, spaces and line ends pass; a trailing comment doesn't.
  if (sql.find_first_not_of("; \n", rest - sql.data()) != sql.npos) {
    // By hand, as no destructor runs for a constructor that throws.
    sqlite3_finalize(row_.statement_);
    throw DatabaseError(SQLITE_MISUSE, "Only the first of several statements would run");
  }
  if (kept.in_use) return;
  kept = {row_.statement_, true};
  kept_ = &kept;
}

Statement::Statement(const Connection& db, std::string_view sql, std::initializer_list<Bound> values)
    : Statement(db, sql) {
  const int places = sqlite3_bind_parameter_count(row_.statement_);
  // SQLite would take a place without a value as NULL and say nothing.
  if (places != static_cast<int>(values.size())) {
    throw DatabaseError(SQLITE_RANGE, fmt::format("{} values for {} places: {}", values.size(), places, sql));
  }
  int place = 0;
  for (const Bound& value : values) bind(row_.statement_, ++place, value);
}

Statement::~Statement() {
  // The result is ignored: it repeats an error of the last step, which next() has thrown. Clearing
  // the bindings then drops the pointers to the caller's texts.
  sqlite3_reset(row_.statement_);
  sqlite3_clear_bindings(row_.statement_);
  if (kept_) {
    kept_->in_use = false;
  } else {
    sqlite3_finalize(row_.statement_);
  }
}

bool Statement::next() {
  int code = sqlite3_step(row_.statement_);
  if (code == SQLITE_ROW) return true;
  if (code != SQLITE_DONE) throw_engine_error(sqlite3_db_handle(row_.statement_), code);
  return false;
}

// Steps over rows that nobody read, such as those of RETURNING, so that the write completes and
// its errors are thrown. The check for busy matters: another step after the end would run the
// statement again.
void Statement::finish() {
  if (sqlite3_stmt_readonly(row_.statement_)) return;
  while (sqlite3_stmt_busy(row_.statement_) && next()) {
  }
}

// Counts for the connection's latest INSERT, UPDATE or DELETE, so ask before another one runs.
int64_t Statement::changed_rows() const {
  return sqlite3_changes64(sqlite3_db_handle(row_.statement_));
}

bool Row::is_null(int column) const {
  return sqlite3_column_type(statement_, column) == SQLITE_NULL;
}

std::string Row::text(int column) const {
  // Without this check SQLite would convert silently: the text "abc" would read as the number 0 in
  // integer().
  if (sqlite3_column_type(statement_, column) != SQLITE_TEXT) throw_unreadable(statement_, column, "text");
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  // Copied, since the engine's text is gone after the next step, and by its length, so that zero
  // bytes inside survive.
  return std::string(text, static_cast<size_t>(sqlite3_column_bytes(statement_, column)));
}

int64_t Row::integer(int column) const {
  if (sqlite3_column_type(statement_, column) != SQLITE_INTEGER) {
    throw_unreadable(statement_, column, "whole number");
  }
  return sqlite3_column_int64(statement_, column);
}

double Row::real(int column) const {
  const int type = sqlite3_column_type(statement_, column);
  // Whole numbers pass as well: 3 reads as 3.0.
  if (type != SQLITE_FLOAT && type != SQLITE_INTEGER) throw_unreadable(statement_, column, "number");
  return sqlite3_column_double(statement_, column);
}

// NULL gives nothing, but a value of another type still throws.
std::optional<std::string> Row::maybe_text(int column) const {
  return is_null(column) ? std::nullopt : std::optional(text(column));
}

std::optional<int64_t> Row::maybe_integer(int column) const {
  return is_null(column) ? std::nullopt : std::optional(integer(column));
}

std::optional<double> Row::maybe_real(int column) const {
  return is_null(column) ? std::nullopt : std::optional(real(column));
}

}  // namespace quorva
