#include "service/accounts/office.h"

#include <fmt/format.h>
#include <sqlite3.h>

#include "base/bytes.h"
#include "base/log.h"
#include "db/engine/damage.h"
#include "json/web_token.h"
#include "net/refusals.h"

namespace quorva::service {
namespace fs = std::filesystem;
namespace {

// Damage deep in the file would come up later, at some call or at every start.
std::shared_ptr<Database> open_whole(const fs::path& file) {
  auto database = Database::open_bare(file);
  const auto finding =
      Connection(database).first("PRAGMA quick_check(1)", [](const Row& row) { return row.text(0); });
  if (finding != "ok") throw DatabaseError(SQLITE_CORRUPT, finding.value_or("nothing was found"));
  return database;
}

void remove_database(const fs::path& file) {
  for (const char* part : {"", "-wal", "-shm"}) fs::remove(file.string() + part);
}

// Table by table, so that damage elsewhere costs nobody their account. Indexes are made by whoever needs
// them.
void copy_readable_tables(const fs::path& damaged, const Connection& into) {
  struct Table {
    std::string name;
    std::string definition;
  };
  into.run("ATTACH ? AS damaged", damaged);
  const auto tables = into.all(
      "SELECT name, sql FROM damaged.sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite%'"
      " ORDER BY rowid",
      [](const Row& row) {
        return Table{row.text(0), row.text(1)};
      });
  for (const auto& [name, definition] : tables) {
    try {
      into.transaction([&] {
        into.batch(definition);
        into.run(
            fmt::format(R"(INSERT OR IGNORE INTO main."{0}" SELECT * FROM damaged."{0}" NOT INDEXED)", name));
      });
    } catch (const DatabaseError& error) {
      const bool lacks_account = (error.code & 0xff) == SQLITE_CONSTRAINT;  // Whose table was damaged.
      if (!says_damaged(error) && !lacks_account) throw;
      log_warn("The table {} begins anew: {}", name, error.what());
    }
  }
  into.run("DETACH damaged");
}

void replace_damaged(const fs::path& file, const fs::path& successor) {
  set_database_aside(file);
  fs::rename(successor, file);
}

// Without accounts nobody would get into Quorva again. So a damaged file is kept aside, and a new one goes on
// with what can still be read.
std::shared_ptr<Database> open_own_database(const fs::path& file) {
  const fs::path successor = file.string() + ".successor";      // It has that name once it is whole.
  if (fs::exists(successor)) replace_damaged(file, successor);  // A start was killed before it had done so.
  try {
    return open_whole(file);
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;
  }
  read_through(file);  // When that fails, this start ends, and Quorva tries again.
  try {
    return open_whole(file);
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;
    log_error("The accounts cannot be read in full and are kept aside: {}", error.what());
  }
  const fs::path copy = file.string() + ".copy";  // SQLite empties the log of what it reads so.
  const fs::path rescued = file.string() + ".rescued";
  for (const auto& left : {copy, rescued}) remove_database(left);  // By a start that was cut off.
  for (const char* part : {"", "-wal"}) {
    if (!fs::exists(file.string() + part)) continue;
    fs::copy_file(file.string() + part, copy.string() + part, fs::copy_options::overwrite_existing);
  }
  try {
    copy_readable_tables(copy, Database::open_bare(rescued));
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;  // It is no database at all.
  }
  remove_database(copy);
  fs::rename(rescued, successor);
  replace_damaged(file, successor);
  return Database::open_bare(file);
}

// Whoever runs it has a backup, and must hear of this. With a new file, anybody could take anybody's address.
std::shared_ptr<Database> open_shared_database(const fs::path& file) {
  try {
    return open_whole(file);
  } catch (const DatabaseError& error) {
    throw ProgramError(
        fmt::format("The database {} is damaged or cannot be read ({}). It was left as it is; if it is "
                    "damaged, put a backup in its place.",
                    file.string(), error.what()));
  }
}

}  // namespace

Office::Office(const std::filesystem::path& folder, std::optional<Sharing> how)
    : folder(folder),
      sharing(std::move(how)),
      database(sharing ? open_shared_database(folder / kDatabaseFile)
                       : open_own_database(folder / kDatabaseFile)),
      accounts(database),
      sign_ins(database, accounts),
      identity(database),
      resets(database) {}

void Office::limit_rate(const Request& request) {
  if (is_shared() && !rate_limit_.allows(request.caller)) {
    throw Refusal(429, refusals::kTooManyAttempts);
  }
}

Account Office::check_password(const Request& request, const std::string& email,
                               const std::string& password) {
  limit_rate(request);
  return accounts.check_password(email, password, request.caller);
}

Account Office::sign_up(const Request& request, const std::string& email, const std::string& password,
                        const std::string& first_name, const std::string& last_name) {
  if (!is_sign_up_open()) throw Refusal(403, refusals::kSignUpClosed);
  limit_rate(request);
  return accounts.create(email, password, first_name, last_name);
}

Office::Caller Office::account_or_device(const Request& request) const {
  const auto token = json::read_web_token(request.bearer());
  if (!is_shared() && token && token->claim("sub").starts_with("quorva|device|")) {
    const auto signer = json::signer_of(*token);
    if (!signer) throw Refusal(401, refusals::kUnknownDevice);
    return {.account = std::nullopt, .device = hex(*signer)};
  }
  return {.account = caller(request).id, .device = std::nullopt};
}

}  // namespace quorva::service
