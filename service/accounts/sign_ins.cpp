/*
 * Starts, renews and ends sign-ins, each a row that its access tokens name in "sid" and its
 * refresh tokens name as their owner. Both kinds of token depend on that row: deleting it takes
 * the refresh tokens with it through a trigger, and account_of refuses an access token whose row
 * is gone. Team claims are stored by sign-in, and access_token_for reads them back, so they have
 * to be stored before the token is made.
 */
#include "service/accounts/sign_ins.h"

#include "base/bytes.h"
#include "base/clock.h"
#include "base/signatures.h"
#include "net/refusals.h"
#include "service/accounts/refresh_tokens.h"
#include "service/http/refusal.h"

namespace quorva::service {
namespace {

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS signing_key (
    one INTEGER PRIMARY KEY CHECK (one = 1),
    key TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS sign_ins (
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    device TEXT,  -- That renewed it last.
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
  return Refusal::ends_sign_in(refusals::kSignedOut, "signed_out");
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
  create_refresh_tokens(db);
  refresh_tokens_go_with(db, "sign_ins");
  // The key outlasts restarts, because this insert is ignored once there is one; a new key would
  // void the access tokens in use.
  db.run("INSERT OR IGNORE INTO signing_key (one, key) VALUES (1, ?)", hex(random_bytes(32)));
  key_ = db.first("SELECT key FROM signing_key", [](const Row& row) { return row.text(0); }).value();
}

TokenReply SignIns::start(const Account& account, const std::optional<TeamClaims>& claims) {
  const std::string id = random_uuid();
  const int64_t now = unix_seconds();
  const Connection db(database_);
  // Clears out the ended sign-ins of all accounts, not just this one.
  db.run("DELETE FROM sign_ins WHERE ends_at < ?", now);
  db.run("INSERT INTO sign_ins (id, account, ends_at) VALUES (?, ?, ?)", id, account.id,
         now + kRefreshSeconds);
  if (claims) keep_claims(db, id, *claims);
  return {.access_token = access_token_for(account, id),
          .refresh_token = hand_out_refresh_token(db, id),
          .expires_in = kAccessSeconds};
}

TokenReply SignIns::renew(const std::string& refresh_token, const std::string& device) {
  struct Known {
    std::string account;
    std::string device;
  };
  const std::string id = owner_of(refresh_token);
  const int64_t now = unix_seconds();

  const Connection db(database_);
  const auto known = db.first(
      "SELECT account, device FROM sign_ins WHERE id = ? AND ends_at > ?",
      [](const Row& row) {
        return Known{row.text(0), row.maybe_text(1).value_or("")};
      },
      id, now);
  const RefreshToken state = check_refresh_token(db, refresh_token);
  // Thrown before anything is deleted, so a made-up token with a real sign-in's id ends nothing.
  if (!known || state == RefreshToken::kUnknown) throw sign_in_ended();
  // An empty device matches nothing, not even an empty one that was stored.
  const bool is_same_device = !device.empty() && device == known->device;
  // Say a phone renews A and the answer is lost: A is now replaced and the phone is stored as the
  // device, so it may show A again. From another device A ends the sign-in, and a spent token does
  // so from any.
  if (state == RefreshToken::kSpent || (state == RefreshToken::kReplaced && !is_same_device)) {
    db.run("DELETE FROM sign_ins WHERE id = ?", id);
    throw sign_in_ended();
  }

  db.run("UPDATE sign_ins SET device = ?, ends_at = ? WHERE id = ?", device, now + kRefreshSeconds, id);
  return {.access_token = access_token_for(accounts_.find(known->account).value(), id),
          .refresh_token = renew_refresh_token(db, refresh_token),
          .expires_in = kAccessSeconds};
}

TokenReply SignIns::switch_team(const std::string& access_token, const TeamClaims& claims,
                                const std::string& device) {
  const Connection db(database_);
  const Account account = account_of(access_token);
  // account_of has checked the signature, so the token can be read here without a second look.
  const std::string id = json::read_web_token(access_token)->claim("sid");
  keep_claims(db, id, claims);
  // The tokens handed out before count as replaced from here on, and renew takes those from this
  // device only.
  db.run("UPDATE sign_ins SET device = ? WHERE id = ?", device, id);
  return {.access_token = access_token_for(account, id),
          .refresh_token = hand_out_refresh_token(db, id),
          .expires_in = kAccessSeconds};
}

void SignIns::end(const std::string& refresh_token) {
  const Connection db(database_);
  // A replaced or spent token ends its sign-in as well; just an unknown one is passed over.
  if (check_refresh_token(db, refresh_token) == RefreshToken::kUnknown) return;
  db.run("DELETE FROM sign_ins WHERE id = ?", owner_of(refresh_token));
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
  // A sign-in without stored claims gets a token without team_id and role.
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

// Empty both for a text that is no token and for a wrong signature. The end time is not looked at
// here.
std::optional<json::WebToken> SignIns::read_own(const std::string& access_token) const {
  auto token = json::read_web_token(access_token);
  if (token && !equal_secrets(token->signature, hmac_sha256(key_, token->signed_text))) token.reset();
  return token;
}

std::string SignIns::holder_of(const std::string& access_token) const {
  const auto token = read_own(access_token);
  return token ? token->claim("sub") : "";
}

Account SignIns::account_of(const std::string& access_token) const {
  if (access_token.empty()) throw Refusal(401, refusals::kSignInFirst);
  const auto token = read_own(access_token);
  if (!token) throw Refusal(401, refusals::kUnknownSignIn);

  const std::string id = token->claim("sub");
  // Asked before the sign-in, whose row goes with the account: otherwise a deleted account would
  // be reported as a mere sign-out.
  const auto account = accounts_.find(id);
  if (!account) throw Refusal::ends_sign_in(refusals::kAccountDeleted, "account_deleted");
  if (!Connection(database_).exists("SELECT 1 FROM sign_ins WHERE id = ? AND account = ?",
                                    token->claim("sid"), id)) {
    throw sign_in_ended();
  }
  // Comes last, so a token that is both expired and of an ended sign-in reports the ended one. A
  // missing or non-numeric exp counts as 0, and a token ends in the very second that exp names.
  const json::Value* end = token->claims.find("exp");
  if (!end || end->number().value_or(0) <= static_cast<double>(unix_seconds())) {
    throw Refusal(401, refusals::kTokenExpired);
  }
  return *account;
}

}  // namespace quorva::service
