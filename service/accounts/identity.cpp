/*
 * Issues and redeems the short-lived codes behind browser sign-in. A browser code goes from
 * make_code to use_code. A device code goes from make_device_code through is_waiting and approve
 * to use_device_code, which the program asks again and again until a person has approved; finish
 * and is_finished then tell the waiting page. All state is in the database, where secret codes are
 * found by their hash and user codes by their plain text. Expired rows are cleared only when new
 * ones are written, so the queries that redeem a code check ends_at themselves.
 */
#include "service/accounts/identity.h"

#include <optional>

#include "base/bytes.h"
#include "base/clock.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

// Codes are kept as hashes: whoever reads this file cannot sign in with what stands there.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS sign_in_codes (
    hash TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    challenge TEXT NOT NULL,
    redirect_uri TEXT NOT NULL,
    ends_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS device_codes (
    hash TEXT PRIMARY KEY,
    user_code TEXT NOT NULL UNIQUE,
    account TEXT REFERENCES accounts (id) ON DELETE CASCADE,
    asked_at INTEGER NOT NULL DEFAULT 0,
    ends_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS finished_sign_ins (
    hash TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    ends_at INTEGER NOT NULL
  );
)";

// The browser brings this code straight back by a redirect, so it gets 120 seconds, where device
// codes get 900.
constexpr int64_t kBrowserCodeSeconds = 2 * 60;

// Without vowels, so that no words come out, and without letters that look alike.
std::string new_user_code() {
  constexpr std::string_view kLetters = "BCDFGHJKMPQRTVWX";
  std::string code;
  for (const char byte : random_bytes(8)) {
    // True only before the fifth letter: the hyphen makes the size 5, so the result has nine
    // characters.
    if (code.size() == 4) code += '-';
    // 256 is a multiple of the 16 letters, so each letter is equally likely; another count could
    // favour the first ones. A byte of 19 gives 19 % 16 = 3, which is F.
    code += kLetters[static_cast<unsigned char>(byte) % kLetters.size()];
  }
  return code;
}

// However the person has written it: "bcdf ghjk".
std::string plain_user_code(std::string_view written) {
  // Must end in the very form that new_user_code writes, because the queries compare for equality:
  // "bcdf ghjk" becomes "BCDF-GHJK". Other characters and wrong lengths are not refused here; they
  // just match no row.
  std::string code;
  for (const char character : written) {
    if (character == '-' || character == ' ') continue;
    if (code.size() == 4) code += '-';
    code += character >= 'a' && character <= 'z' ? static_cast<char>(character - 'a' + 'A') : character;
  }
  return code;
}

}  // namespace

Identity::Identity(std::shared_ptr<Database> database) : database_(std::move(database)) {
  Connection(database_).batch(kTables);
}

// The returned text is the only readable copy, as the table gets its hash. A code made at second
// 1000 ends at 1120 and can last be used at 1119.
std::string Identity::make_code(const std::string& account, const std::string& challenge,
                                const std::string& redirect_uri) {
  const int64_t now = unix_seconds();
  const std::string code = new_secret_code();
  const Connection db(database_);
  db.run("DELETE FROM sign_in_codes WHERE ends_at < ?", now);
  db.run("INSERT INTO sign_in_codes (hash, account, challenge, redirect_uri, ends_at) VALUES (?, ?, ?, ?, ?)",
         hash_of_code(code), account, challenge, redirect_uri, now + kBrowserCodeSeconds);
  return code;
}

// DELETE with RETURNING finds and removes the row in one statement, so two requests with the same
// code cannot both get the account.
std::string Identity::use_code(const std::string& code, const std::string& verifier,
                               const std::string& redirect_uri) {
  struct Known {
    std::string account;
    std::string challenge;
    std::string redirect_uri;
  };
  // Gone at its first use, also when that fails: nobody can try verifiers one after another.
  const auto known = Connection(database_).first(
      "DELETE FROM sign_in_codes WHERE hash = ? AND ends_at > ? RETURNING account, challenge, redirect_uri",
      [](const Row& row) {
        return Known{row.text(0), row.text(1), row.text(2)};
      },
      hash_of_code(code), unix_seconds());
  // An unknown code, a wrong verifier and another redirect address all get the same answer, so the
  // caller does not learn which it was. The challenge must be the base64url form of the verifier's
  // SHA-256.
  if (!known || known->challenge != base64url(sha256(verifier)) || known->redirect_uri != redirect_uri) {
    throw GrantRefusal("invalid_grant");
  }
  return known->account;
}

DeviceCode Identity::make_device_code() {
  const int64_t now = unix_seconds();
  const DeviceCode code{new_secret_code(), new_user_code()};
  const Connection db(database_);
  // user_code is UNIQUE, so clearing expired rows first also frees their user codes for new
  // sign-ins.
  db.run("DELETE FROM device_codes WHERE ends_at < ?", now);
  // account stays NULL until approve, and asked_at starts at 0.
  db.run("INSERT INTO device_codes (hash, user_code, ends_at) VALUES (?, ?, ?)",
         hash_of_code(code.device_code), code.user_code, now + kCodeSeconds);
  return code;
}

// False for an unknown code, an expired one and one that somebody has already approved.
bool Identity::is_waiting(const std::string& user_code) const {
  return Connection(database_).exists(
      "SELECT 1 FROM device_codes WHERE user_code = ? AND account IS NULL AND ends_at > ?",
      plain_user_code(user_code), unix_seconds());
}

// The first approval stands, since a later one no longer finds a NULL account. Matching no row
// raises no error, so callers ask is_waiting first.
void Identity::approve(const std::string& user_code, const std::string& account) {
  Connection(database_).run("UPDATE device_codes SET account = ? WHERE user_code = ? AND account IS NULL",
                            account, plain_user_code(user_code));
}

std::string Identity::use_device_code(const std::string& device_code) {
  struct Known {
    std::optional<std::string> account;
    int64_t asked_at;
  };
  const std::string hash = hash_of_code(device_code);
  const int64_t now = unix_seconds();
  const Connection db(database_);
  const auto known = db.first(
      "SELECT account, asked_at FROM device_codes WHERE hash = ? AND ends_at > ?",
      [](const Row& row) {
        return Known{row.maybe_text(0), row.integer(1)};
      },
      hash, now);
  if (!known) throw GrantRefusal("expired_token");
  if (!known->account) {
    // Early polls are noted too, so the next wait counts from them. After a poll at second 100,
    // one at 103 gets "slow_down" (3 < 4) and one at 104 "authorization_pending". A first poll is
    // measured against 0 and so is never too early.
    db.run("UPDATE device_codes SET asked_at = ? WHERE hash = ?", now, hash);
    // Whole seconds: one that was waited for may look shorter.
    throw GrantRefusal(now - known->asked_at < kPollSeconds - 1 ? "slow_down" : "authorization_pending");
  }
  // Any later exchange of this code finds no row and gets "expired_token".
  db.run("DELETE FROM device_codes WHERE hash = ?", hash);
  return *known->account;
}

void Identity::finish(const std::string& device_code, const std::string& account) {
  const int64_t now = unix_seconds();
  const Connection db(database_);
  db.run("DELETE FROM finished_sign_ins WHERE ends_at < ?", now);
  // Finishing the same sign-in again replaces its row and extends its time instead of failing on
  // the primary key.
  db.run("INSERT OR REPLACE INTO finished_sign_ins (hash, account, ends_at) VALUES (?, ?, ?)",
         hash_of_code(device_code), account, now + kCodeSeconds);
}

// Takes the hash as the browser's cookie holds it. That cookie is written with hex(sha256(...)),
// so hash_of_code has to give the same form.
bool Identity::is_finished(const std::string& device_code_hash) const {
  return Connection(database_).exists("SELECT 1 FROM finished_sign_ins WHERE hash = ?", device_code_hash);
}

}  // namespace quorva::service
