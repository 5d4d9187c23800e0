/*
 * Keeps the accounts in the database and decides whether a password opens one. Addresses are
 * trimmed and put in lower case both when stored and when looked up, so that all such spellings
 * meet in one unique row. A sign-in is first counted by take_attempt, which may refuse it, then
 * the password is compared, and only a right one clears the count. Whatever a person got wrong
 * leaves as a Refusal with an HTTP status. The constructor makes the tables that the other methods
 * rely on, and the object holds no state besides the database.
 */
#include "service/accounts/accounts.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/clock.h"
#include "base/text.h"
#include "net/refusals.h"
#include "service/accounts/passwords.h"
#include "service/http/refusal.h"

namespace quorva::service {
namespace {

// Tables that belong to an account refer to it with ON DELETE CASCADE, so that everything goes with it.
// `sign_in_attempts` also counts for addresses that have no account: nobody shall learn which ones do.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS accounts (
    id TEXT PRIMARY KEY,
    email TEXT NOT NULL UNIQUE,
    password TEXT NOT NULL,
    first_name TEXT NOT NULL,
    last_name TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS sign_in_attempts (
    email TEXT NOT NULL,
    caller TEXT NOT NULL,
    wrong INTEGER NOT NULL,
    closed_until INTEGER NOT NULL,
    PRIMARY KEY (email, caller)
  );
)";

// In characters, whereas kLongestText is in bytes.
constexpr size_t kShortestPassword = 8;
constexpr size_t kLongestText = 254;  // Of an email address, and more than enough for a name.
// The wrong password with this number is the first that brings a pause. The times below are in
// seconds.
constexpr int64_t kFreeAttempts = 5;
constexpr int64_t kFirstPause = 60;
constexpr int64_t kLongestPause = 60 * 60;
// Counted from the end of the pause, not from the attempt.
constexpr int64_t kForgetAttemptsAfter = 24 * 60 * 60;

// read_account takes these by position, so the order here, there and in Account must stay the
// same.
constexpr const char* kColumns = "id, email, first_name, last_name";

Account read_account(const Row& row) {
  return {row.text(0), row.text(1), row.text(2), row.text(3)};
}

std::string plain_email(const std::string& email) {
  return to_lower(trim(email));
}

// A blank, or nothing at all on the screen. With one of them an address would pass for another.
bool is_invisible(UChar32 character) {
  constexpr UChar32 kBrailleBlank = 0x2800;  // For Unicode a symbol.
  // ICU gives a negative number for text that is not well-formed, so that is refused as well. The
  // category mask covers separators, control and format characters.
  return character < 0 || character == kBrailleBlank || u_isUWhiteSpace(character) ||
         u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) ||
         (U_GET_GC_MASK(character) & (U_GC_Z_MASK | U_GC_CC_MASK | U_GC_CF_MASK));
}

// Asks for exactly one @ with something on both sides, and no more: "a@b" passes, "a@" and "a@b@c"
// do not. Blanks at the ends must be trimmed before, as any blank fails.
bool is_email(std::string_view text) {
  const size_t at = text.find('@');
  return at != text.npos && at > 0 && at + 1 < text.size() && text.find('@', at + 1) == text.npos &&
         text.size() <= kLongestText && text.find_first_of("<>\"") == text.npos &&
         count_characters(text, is_invisible) == 0;
}

// As it is stored. Throws Refusal.
std::string checked_name(std::string_view name) {
  // The length is that of the bytes as given, before trimming. An empty name is allowed.
  if (name.size() > kLongestText) throw Refusal(400, refusals::kNameTooLong);
  return std::string(trim(name));
}

// Seconds to wait after so many wrong passwords: 4 give 0, 5 give 60, 6 give 120, 10 give 1920,
// and 11 would give 3840 but get 3600. The doublings stop at 10 because a shift by an ever larger
// count would overflow.
int64_t pause_after(int64_t wrong_passwords) {
  if (wrong_passwords < kFreeAttempts) return 0;
  const int64_t doublings = std::min<int64_t>(wrong_passwords - kFreeAttempts, 10);
  return std::min(kFirstPause << doublings, kLongestPause);
}

}  // namespace

std::string checked_email(const std::string& email) {
  std::string plain = plain_email(email);
  if (!is_email(plain)) throw Refusal(400, refusals::kEmailNotWhole);
  return plain;
}

void require_good_password(std::string_view password) {
  // If the first seven characters are already the whole password, it has fewer than eight.
  // Counting characters keeps a few letters of several bytes each from passing as long.
  if (first_characters(password, kShortestPassword - 1).size() == password.size()) {
    throw Refusal(400, refusals::kPasswordTooShort);
  }
}

Accounts::Accounts(std::shared_ptr<Database> database) : database_(std::move(database)) {
  Connection(database_).batch(kTables);
}

Account Accounts::create(const std::string& email, const std::string& password, const std::string& first_name,
                         const std::string& last_name) {
  // The cheap checks come before the slow hash, so a bad address, name or password costs little.
  const Account account{random_uuid(), checked_email(email), checked_name(first_name),
                        checked_name(last_name)};
  require_good_password(password);
  const std::string hash = hash_password(password);
  const Connection db(database_);
  // The database decides whether the address is free, in the same step that takes it. Of two
  // sign-ups at once with one address, the second inserts nothing and gets 409.
  const bool is_new = db.run(
      "INSERT INTO accounts (id, email, password, first_name, last_name, created_at) VALUES (?, ?, ?, ?, ?, "
      "?) "
      "ON CONFLICT (email) DO NOTHING",
      account.id, account.email, hash, account.first_name, account.last_name, stored_now());
  if (!is_new) throw Refusal(409, refusals::kEmailTaken);
  return account;
}

Account Accounts::check_password(const std::string& given_email, const std::string& password,
                                 const std::string& caller, const std::optional<std::string>& other_hash) {
  // Cut to 255 bytes, one more than a stored address can have. So an overlong one cannot turn into
  // somebody's address by being cut.
  const std::string email = plain_email(given_email).substr(0, kLongestText + 1);  // It is stored.
  take_attempt(email, caller);
  const auto hash = Connection(database_).first(
      "SELECT password FROM accounts WHERE email = ?", [](const Row& row) { return row.text(0); }, email);
  // Without an account the password is compared with hash_of_nobody(), so that an unknown address
  // takes the work of a hash, too, and the time does not give it away.
  const bool is_right = is_password(password, hash ? *hash : hash_of_nobody()) ||
                        (other_hash && is_password(password, *other_hash));

  const Connection db(database_);
  const auto account = find_email(email);
  // An unknown address and a wrong password get the same answer. `other_hash` cannot help where
  // there is no account.
  if (!is_right || !account) throw Refusal(401, refusals::kWrongPassword);
  db.run("DELETE FROM sign_in_attempts WHERE email = ? AND caller = ?", email, caller);
  return *account;
}

// Counted before the password is looked at: many attempts at once are not more than one after another.
void Accounts::take_attempt(const std::string& email, const std::string& caller) {
  const int64_t now = unix_seconds();
  const Connection db(database_);
  db.transaction([&] {
    // An attempt without a pause is stored with its own time as closed_until, so its count lasts a
    // day as well.
    db.run("DELETE FROM sign_in_attempts WHERE closed_until < ?", now - kForgetAttemptsAfter);
    int64_t wrong = 0, closed_until = 0;
    db.each(
        "SELECT wrong, closed_until FROM sign_in_attempts WHERE email = ? AND caller = ?",
        [&](const Row& row) {
          wrong = row.integer(0);
          closed_until = row.integer(1);
        },
        email, caller);
    // A refused attempt is not counted, so knocking during a pause does not prolong it. Minutes
    // are rounded up: 61 seconds left are told as 2, and 1 second as 1, never as 0.
    if (closed_until > now) {
      const int64_t minutes = (closed_until - now + 59) / 60;
      throw Refusal(429, refusals::kTooManyWrongPasswords, {{"count", minutes}});
    }
    // Every attempt is written down as wrong. check_password deletes the row when the password
    // turns out to be right.
    db.run("INSERT OR REPLACE INTO sign_in_attempts (email, caller, wrong, closed_until) VALUES (?, ?, ?, ?)",
           email, caller, wrong + 1, now + pause_after(wrong + 1));
  });
}

// Also lifts the pauses of all callers for this address, so that the new password works at once.
// An unknown id changes nothing and is not reported.
void Accounts::set_password(const std::string& id, const std::string& password) {
  require_good_password(password);
  const std::string hash = hash_password(password);
  const Connection db(database_);
  db.transaction([&] {
    db.run("UPDATE accounts SET password = ? WHERE id = ?", hash, id);
    db.run("DELETE FROM sign_in_attempts WHERE email = (SELECT email FROM accounts WHERE id = ?)", id);
  });
}

std::optional<Account> Accounts::find(const std::string& id) const {
  return Connection(database_).first(std::string("SELECT ") + kColumns + " FROM accounts WHERE id = ?",
                                     read_account, id);
}

std::optional<Account> Accounts::find_email(const std::string& email) const {
  return Connection(database_).first(std::string("SELECT ") + kColumns + " FROM accounts WHERE email = ?",
                                     read_account, plain_email(email));
}

void Accounts::rename(const std::string& id, const std::optional<std::string>& first_name,
                      const std::optional<std::string>& last_name) {
  const auto checked = [](const std::optional<std::string>& name) {
    return name ? std::optional(checked_name(*name)) : std::nullopt;
  };
  // A missing name is bound as NULL, and coalesce then keeps the stored one. Both names are
  // checked before the update runs, so if one is refused, neither changes.
  Connection(database_).run(
      "UPDATE accounts SET first_name = coalesce(?, first_name), last_name = coalesce(?, last_name) WHERE id "
      "= ?",
      checked(first_name), checked(last_name), id);
}

void Accounts::remove(const std::string& id) {
  const Connection db(database_);
  db.transaction([&] {
    // Attempts refer to an address and not to the account, so no cascade reaches them. They must
    // go first, while the account's row can still tell the address.
    db.run("DELETE FROM sign_in_attempts WHERE email = (SELECT email FROM accounts WHERE id = ?)", id);
    db.run("DELETE FROM accounts WHERE id = ?", id);
  });
}

}  // namespace quorva::service
