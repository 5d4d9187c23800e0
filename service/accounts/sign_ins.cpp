#include "service/accounts/sign_ins.h"

#include "base/bytes.h"
#include "base/clock.h"
#include "base/signatures.h"
#include "json/web_token.h"
#include "service/accounts/secret_codes.h"
#include "service/http/server.h"

namespace quorva::service {
namespace {

// Of each sign-in only the newest refresh token counts; the one before it is kept for answers that were lost.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS signing_key (
    one INTEGER PRIMARY KEY CHECK (one = 1),
    key TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS sign_ins (
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    refresh_hash TEXT NOT NULL,
    spent_hash TEXT,
    device TEXT,
    ends_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS sign_ins_of_account ON sign_ins (account);
  CREATE TABLE IF NOT EXISTS team_claims (
    sign_in TEXT PRIMARY KEY REFERENCES sign_ins (id) ON DELETE CASCADE,
    team_id TEXT NOT NULL,
    role TEXT NOT NULL
  );
)";

Refusal sign_in_ended() {
  return Refusal(401, "You were signed out. Please sign in again.", "signed_out");
}

// "<sign-in>.<secret>"
std::string new_refresh_token(const std::string& sign_in) {
  return sign_in + '.' + new_secret_code();
}

std::string sign_in_of(const std::string& refresh_token) {
  return refresh_token.substr(0, refresh_token.find('.'));
}

void keep_claims(const Connection& db, const std::string& sign_in, const TeamClaims& claims) {
  db.run("INSERT OR REPLACE INTO team_claims (sign_in, team_id, role) VALUES (?, ?, ?)", sign_in,
         claims.team_id, claims.role);
}

}  // namespace

const json::Record TokenReply::record{
    "TokenReply",
    json::field("access_token", &TokenReply::access_token),
    json::field("refresh_token", &TokenReply::refresh_token),
    json::field("token_type", &TokenReply::token_type),
    json::field("expires_in", &TokenReply::expires_in),
};

SignIns::SignIns(std::shared_ptr<Database> database, const Accounts& accounts)
    : database_(std::move(database)), accounts_(accounts) {
  const Connection db(database_);
  db.batch(kTables);
  db.run("INSERT OR IGNORE INTO signing_key (one, key) VALUES (1, ?)", hex(random_bytes(32)));
  key_ = db.first("SELECT key FROM signing_key", [](const Row& row) { return row.text(0); }).value();
}

TokenReply SignIns::start(const Account& account, const std::optional<TeamClaims>& claims) {
  const std::string id = random_uuid();
  const std::string refresh_token = new_refresh_token(id);
  const int64_t now = unix_seconds();
  const Connection db(database_);
  db.run("DELETE FROM sign_ins WHERE ends_at < ?", now);
  db.run("INSERT INTO sign_ins (id, account, refresh_hash, ends_at) VALUES (?, ?, ?, ?)", id, account.id,
         hash_of_code(refresh_token), now + kRefreshSeconds);
  if (claims) keep_claims(db, id, *claims);
  return {.access_token = access_token_for(account, id),
          .refresh_token = refresh_token,
          .expires_in = kAccessSeconds};
}

TokenReply SignIns::renew(const std::string& refresh_token, const std::string& device) {
  struct Known {
    std::string account;
    std::string refresh_hash;
    std::string spent_hash;
    std::string device;
  };
  const std::string id = sign_in_of(refresh_token);
  const std::string hash = hash_of_code(refresh_token);
  const int64_t now = unix_seconds();

  const Connection db(database_);
  const auto known = db.first(
      "SELECT account, refresh_hash, spent_hash, device FROM sign_ins WHERE id = ? AND ends_at > ?",
      [](const Row& row) {
        return Known{row.text(0), row.text(1), row.maybe_text(2).value_or(""),
                     row.maybe_text(3).value_or("")};
      },
      id, now);
  if (!known) throw sign_in_ended();
  const bool answer_was_lost = hash == known->spent_hash && !device.empty() && device == known->device;
  if (hash != known->refresh_hash && !answer_was_lost) {
    db.run("DELETE FROM sign_ins WHERE id = ?", id);
    throw sign_in_ended();
  }

  const std::string next = new_refresh_token(id);
  db.run("UPDATE sign_ins SET refresh_hash = ?, spent_hash = ?, device = ?, ends_at = ? WHERE id = ?",
         hash_of_code(next), hash, device, now + kRefreshSeconds, id);
  return {.access_token = access_token_for(accounts_.find(known->account).value(), id),
          .refresh_token = next,
          .expires_in = kAccessSeconds};
}

TokenReply SignIns::switch_team(const std::string& access_token, const TeamClaims& claims,
                                const std::string& device) {
  const Connection db(database_);
  const Account account = account_of(access_token);
  const std::string id = json::read_web_token(access_token)->claim("sid");
  const std::string next = new_refresh_token(id);
  db.transaction([&] {
    keep_claims(db, id, claims);
    db.run("UPDATE sign_ins SET spent_hash = refresh_hash, refresh_hash = ?, device = ? WHERE id = ?",
           hash_of_code(next), device, id);
  });
  return {.access_token = access_token_for(account, id), .refresh_token = next, .expires_in = kAccessSeconds};
}

void SignIns::end(const std::string& refresh_token) {
  const std::string hash = hash_of_code(refresh_token);
  Connection(database_).run("DELETE FROM sign_ins WHERE id = ? AND ? IN (refresh_hash, spent_hash)",
                            sign_in_of(refresh_token), hash);
}

void SignIns::end_all(const std::string& account) {
  Connection(database_).run("DELETE FROM sign_ins WHERE account = ?", account);
}

std::string SignIns::access_token_for(const Account& account, const std::string& sign_in) const {
  const int64_t now = unix_seconds();
  json::Value::Object claims{{"sub", account.id},
                             {"email", account.email},
                             {"sid", sign_in},
                             {"iat", now},
                             {"exp", now + kAccessSeconds}};
  Connection(database_).each(
      "SELECT team_id, role FROM team_claims WHERE sign_in = ?",
      [&](const Row& row) {
        claims["team_id"] = row.text(0);
        claims["role"] = row.text(1);
      },
      sign_in);
  return json::write_web_token({{"alg", "HS256"}, {"typ", "JWT"}}, claims,
                               [&](std::string_view text) { return hmac_sha256(key_, text); });
}

Account SignIns::account_of(const std::string& access_token) const {
  if (access_token.empty()) throw Refusal(401, "Please sign in first.");
  const auto token = json::read_web_token(access_token);
  if (!token || !equal_secrets(token->signature, hmac_sha256(key_, token->signed_text))) {
    throw Refusal(401, "This sign-in is not known here.");
  }

  const std::string id = token->claim("sub");
  const auto account = accounts_.find(id);
  if (!account) throw Refusal(401, "This account was deleted.", "account_deleted");
  if (!Connection(database_).exists("SELECT 1 FROM sign_ins WHERE id = ? AND account = ?",
                                    token->claim("sid"), id)) {
    throw sign_in_ended();
  }
  const json::Value* end = token->claims.find("exp");
  if (!end || end->number().value_or(0) <= static_cast<double>(unix_seconds())) {
    throw Refusal(401, "This token has expired.");
  }
  return *account;
}

}  // namespace quorva::service
