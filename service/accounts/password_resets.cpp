/*
 * Keeps at most one reset code for each account, as a hash with an end time. Looking a code up
 * hashes it again and finds the account while that end lies ahead, but uses nothing up: a trigger
 * deletes the row once the password is updated.
 */
#include "service/accounts/password_resets.h"

#include "base/clock.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

// The trigger fires on any update that sets the password column, even to the same value, and needs
// the accounts table to be there first.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS password_resets (
    account TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    hash TEXT NOT NULL UNIQUE,
    ends_at INTEGER NOT NULL
  );
  CREATE TRIGGER IF NOT EXISTS reset_is_good_once AFTER UPDATE OF password ON accounts BEGIN
    DELETE FROM password_resets WHERE account = NEW.id;
  END;
)";

constexpr int64_t kGoodSeconds = 24 * 60 * 60;

}  // namespace

PasswordResets::PasswordResets(std::shared_ptr<Database> database) : database_(std::move(database)) {
  Connection(database_).batch(kTables);
}

std::string PasswordResets::make_code(const std::string& account) {
  const std::string code = new_secret_code();
  Connection(database_).run(
      "INSERT OR REPLACE INTO password_resets (account, hash, ends_at) VALUES (?, ?, ?)", account,
      hash_of_code(code), unix_seconds() + kGoodSeconds);
  return code;
}

std::optional<std::string> PasswordResets::account_of(const std::string& code) const {
  return Connection(database_).first(
      "SELECT account FROM password_resets WHERE hash = ? AND ends_at > ?",
      [](const Row& row) { return row.text(0); }, hash_of_code(code), unix_seconds());
}

}  // namespace quorva::service
