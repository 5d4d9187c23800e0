/*
 * Decides who may use the admin console, by a password of its own and by visits that end after a
 * fixed time. begin_visit checks the password and puts a new secret code into a cookie, while the
 * database keeps only the code's hash; visitor_of and end_visit hash the cookie again to find the
 * row. A new console password, or a new account password, ends all visits of that account.
 */
#include "service/teams/console_visits.h"

#include <fmt/format.h>

#include "base/clock.h"
#include "base/text.h"
#include "net/refusals.h"
#include "service/accounts/passwords.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

// The trigger works on any update of an account's password, whichever code makes it. After it the
// account has no console password until set_console_password is called again.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS console_passwords (
    account TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    password TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS console_visits (
    hash TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    ends_at INTEGER NOT NULL
  );
  CREATE TRIGGER IF NOT EXISTS reset_closes_console AFTER UPDATE OF password ON accounts BEGIN
    DELETE FROM console_passwords WHERE account = NEW.id;
    DELETE FROM console_visits WHERE account = NEW.id;
  END;
)";

constexpr const char* kCookie = "quorva_console";
// 28,800 seconds, for both the cookie and the row. Visits are not prolonged by use.
constexpr int64_t kVisitSeconds = 8 * 60 * 60;
constexpr size_t kLongestPassword = 128;

std::string cookie_with(const Office& office, std::string_view code, int64_t seconds) {
  // Browsers do not send a Secure cookie over plain http, so it is set only where the shared
  // address is https.
  const bool is_secure = office.sharing && office.sharing->address.starts_with("https://");
  return fmt::format("{}={}; Path=/teams; Max-Age={}; HttpOnly; SameSite=Lax{}", kCookie, code, seconds,
                     is_secure ? "; Secure" : "");
}

// Without one the check takes just as long, so that nobody learns who has one.
std::string console_hash_of(const Office& office, const std::string& email) {
  const auto account = office.accounts.find_email(email);
  const auto hash = Connection(office.database)
                        .first(
                            "SELECT password FROM console_passwords WHERE account = ?",
                            [](const Row& row) { return row.text(0); }, account ? account->id : "");
  return hash ? *hash : hash_of_nobody();
}

}  // namespace

// The trigger is on `accounts`, so that table must exist already.
void create_console_tables(const Connection& db) {
  db.batch(kTables);
}

void set_console_password(Office& office, const std::string& account, const std::string& password) {
  require_good_password(password);
  // Counts characters, not bytes: a password of 128 is equal to its own beginning, one of 129 is
  // not.
  if (first_characters(password, kLongestPassword) != password) {
    throw Refusal(400, refusals::kPasswordTooLong);
  }
  // Hashed before the transaction, so that the slow part does not hold up other writers.
  const std::string hash = hash_password(password);
  const Connection db(office.database);
  db.transaction([&] {
    db.run("INSERT OR REPLACE INTO console_passwords (account, password) VALUES (?, ?)", account, hash);
    db.run("DELETE FROM console_visits WHERE account = ?", account);  // Whoever knew the old one is out.
  });
}

std::string begin_visit(Office& office, const Request& request, const std::string& email,
                        const std::string& password) {
  office.limit_rate(request);
  const Account account =
      office.accounts.check_password(email, password, request.caller, console_hash_of(office, email));
  const std::string code = new_secret_code();
  const int64_t now = unix_seconds();
  const Connection db(office.database);
  // Clears out the ended visits of all accounts, as nothing else removes them when their time is
  // over.
  db.run("DELETE FROM console_visits WHERE ends_at < ?", now);
  db.run("INSERT INTO console_visits (hash, account, ends_at) VALUES (?, ?, ?)", hash_of_code(code),
         account.id, now + kVisitSeconds);
  return cookie_with(office, code, kVisitSeconds);
}

std::string end_visit(Office& office, const Request& request) {
  Connection(office.database)
      .run("DELETE FROM console_visits WHERE hash = ?", hash_of_code(request.cookie(kCookie)));
  // The same name and path with no time left make the browser drop its cookie, even if no row
  // matched.
  return cookie_with(office, "", 0);
}

// A visit with ends_at 1000 counts at 999 and no longer at 1000.
std::optional<Account> visitor_of(const Office& office, const Request& request) {
  const auto id = Connection(office.database)
                      .first(
                          "SELECT account FROM console_visits WHERE hash = ? AND ends_at > ?",
                          [](const Row& row) { return row.text(0); }, hash_of_code(request.cookie(kCookie)),
                          unix_seconds());
  return id ? office.accounts.find(*id) : std::nullopt;
}

}  // namespace quorva::service
