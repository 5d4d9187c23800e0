/*
 * Keeps each consent as one row, from the authorization code through all its tokens. start_grant
 * writes the row with the code's hash, use_grant_code clears that hash and gives out the first
 * pair of tokens, and renew_grant gives out each further pair. The row's ends_at moves along: two
 * minutes for the code, then kRefreshSeconds anew with each pair. Access tokens hang on the row by
 * a foreign key, so ending a grant takes a single DELETE.
 */
#include "service/relay/assistants/grants.h"

#include "base/bytes.h"
#include "base/clock.h"
#include "service/accounts/refresh_tokens.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

// A grant has a code until that is used, and a refresh token from then on.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS assistant_grants (
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    client TEXT NOT NULL,
    redirect_uri TEXT NOT NULL,
    challenge TEXT NOT NULL,
    code_hash TEXT UNIQUE,
    ends_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS assistant_grants_of_account ON assistant_grants (account);
  CREATE TABLE IF NOT EXISTS assistant_tokens (
    hash TEXT PRIMARY KEY,
    grant_id TEXT NOT NULL REFERENCES assistant_grants (id) ON DELETE CASCADE,
    ends_at INTEGER NOT NULL
  );
  CREATE TRIGGER IF NOT EXISTS assistant_grants_end_with_password AFTER UPDATE OF password ON accounts BEGIN
    DELETE FROM assistant_grants WHERE account = new.id;
  END;
)";

// A code made at second 1000 ends at 1120: it works at 1119, is refused at 1120, and can be swept
// out from 1121 on.
constexpr int64_t kCodeSeconds = 2 * 60;

// Adds an access token without removing the grant's earlier ones, which last until their own end.
TokenReply next_tokens(const Connection& db, const std::string& grant, std::string refresh_token) {
  const TokenReply tokens{.access_token = new_secret_code(),
                          .refresh_token = std::move(refresh_token),
                          .expires_in = kAccessSeconds};
  const int64_t now = unix_seconds();
  // One transaction, so that no token is stored without its grant being prolonged.
  db.transaction([&] {
    db.run("DELETE FROM assistant_tokens WHERE ends_at < ?", now);
    db.run("INSERT INTO assistant_tokens (hash, grant_id, ends_at) VALUES (?, ?, ?)",
           hash_of_code(tokens.access_token), grant, now + kAccessSeconds);
    db.run("UPDATE assistant_grants SET ends_at = ? WHERE id = ?", now + kRefreshSeconds, grant);
  });
  return tokens;
}

}  // namespace

void create_grant_tables(const Connection& db) {
  // The trigger is set on accounts, so that table must exist by now.
  db.batch(kTables);
  refresh_tokens_go_with(db, "assistant_grants");
}

std::string start_grant(const Connection& db, const std::string& account, const CodeTerms& terms) {
  const std::string code = new_secret_code();
  const int64_t now = unix_seconds();
  db.run("DELETE FROM assistant_grants WHERE ends_at < ?", now);
  db.run(
      "INSERT INTO assistant_grants (id, account, client, redirect_uri, challenge, code_hash, ends_at) "
      "VALUES (?, ?, ?, ?, ?, ?, ?)",
      random_uuid(), account, terms.client, terms.redirect_uri, terms.challenge, hash_of_code(code),
      now + kCodeSeconds);
  return code;
}

std::optional<TokenReply> use_grant_code(const Connection& db, const std::string& code,
                                         const CodeTerms& terms) {
  struct Known {
    std::string grant;
    CodeTerms terms;
  };
  // Finding and clearing the code is one statement, so of two calls with the same code only one
  // gets the row.
  const auto known = db.first(
      "UPDATE assistant_grants SET code_hash = NULL WHERE code_hash = ? AND ends_at > ?"
      " RETURNING id, client, redirect_uri, challenge",
      [](const Row& row) {
        return Known{row.text(0), {row.text(1), row.text(2), row.text(3)}};
      },
      hash_of_code(code), unix_seconds());
  // With wrong terms the grant stays behind without a code, so no later call can use it, and a
  // start_grant after its two minutes sweeps it out.
  if (!known || known->terms != terms) return std::nullopt;
  return next_tokens(db, known->grant, hand_out_refresh_token(db, known->grant));
}

std::optional<TokenReply> renew_grant(const Connection& db, const std::string& refresh_token,
                                      const std::string& client) {
  // The grant's id is read from the token alone, so it proves nothing until check_refresh_token
  // has asked the database.
  const std::string grant = owner_of(refresh_token);
  if (!db.exists("SELECT 1 FROM assistant_grants WHERE id = ? AND client = ? AND ends_at > ?", grant, client,
                 unix_seconds())) {
    return std::nullopt;
  }
  const RefreshToken state = check_refresh_token(db, refresh_token);
  // The grant's access tokens go with it, so the copy and the original both stop working.
  if (state == RefreshToken::kSpent) db.run("DELETE FROM assistant_grants WHERE id = ?", grant);
  if (state == RefreshToken::kSpent || state == RefreshToken::kUnknown) return std::nullopt;
  return next_tokens(db, grant, renew_refresh_token(db, refresh_token));
}

std::optional<std::string> account_of_assistant(const Connection& db, const std::string& access_token) {
  // Only the token's own end counts here; the grant's end limits codes and renewals.
  return db.first(
      "SELECT g.account FROM assistant_tokens t JOIN assistant_grants g ON g.id = t.grant_id"
      " WHERE t.hash = ? AND t.ends_at > ?",
      [](const Row& row) { return row.text(0); }, hash_of_code(access_token), unix_seconds());
}

void end_grants(const Connection& db, const std::string& account) {
  db.run("DELETE FROM assistant_grants WHERE account = ?", account);
}

}  // namespace quorva::service
