/*
 * Stores refresh tokens as hashes under an owner's id and tells from the stored row, or else from
 * the signature, what a shown token is worth. Callers check a token first and then renew it;
 * renewing a newest one marks it as replaced and drops the owner's others. create_refresh_tokens
 * has to run before the rest, since the signatures need its key.
 */
#include "service/accounts/refresh_tokens.h"

#include <fmt/format.h>

#include "base/bytes.h"
#include "base/signatures.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS refresh_key (
    one INTEGER PRIMARY KEY CHECK (one = 1),
    key TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS refresh_tokens (
    hash TEXT PRIMARY KEY,
    owner TEXT NOT NULL,
    is_replaced INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS refresh_tokens_of_owner ON refresh_tokens (owner);
)";

std::string signature_of(const Connection& db, std::string_view text) {
  const auto key = db.first("SELECT key FROM refresh_key", [](const Row& row) { return row.text(0); });
  return base64url(hmac_sha256(key.value(), text));
}

bool was_handed_out(const Connection& db, const std::string& refresh_token) {
  // The last dot parts the signature from the signed text: of "a.b.c", c is checked against "a.b".
  const size_t end = refresh_token.rfind('.');
  return end != std::string::npos &&
         equal_secrets(refresh_token.substr(end + 1), signature_of(db, refresh_token.substr(0, end)));
}

// "<owner>.<secret>.<signature>"
std::string add_token(const Connection& db, const std::string& owner) {
  const std::string text = owner + '.' + new_secret_code();
  const std::string token = text + '.' + signature_of(db, text);
  db.run("INSERT INTO refresh_tokens (hash, owner, is_replaced) VALUES (?, ?, 0)", hash_of_code(token),
         owner);
  return token;
}

}  // namespace

void create_refresh_tokens(const Connection& db) {
  db.batch(kTables);
  // Ignored when a key is there, so signatures made before a restart still hold.
  db.run("INSERT OR IGNORE INTO refresh_key (one, key) VALUES (1, ?)", hex(random_bytes(32)));
}

// An owner may be in one of several tables, so a trigger on each, not a foreign key, deletes its
// tokens.
void refresh_tokens_go_with(const Connection& db, const std::string& table) {
  db.batch(fmt::format(R"(
    CREATE TRIGGER IF NOT EXISTS refresh_tokens_go_with_{0} AFTER DELETE ON {0} BEGIN
      DELETE FROM refresh_tokens WHERE owner = old.id;
    END;
  )",
                       table));
  // They had their tokens in columns of their own. The one before the newest counts, too: its answer may be
  // lost.
  const auto has = [&](const char* column) {
    return db.exists("SELECT 1 FROM pragma_table_info(?) WHERE name = ?", table, column);
  };
  // The columns are dropped once copied, so later starts stop here.
  if (!has("refresh_hash")) return;
  db.transaction([&] {
    db.batch(
        fmt::format("INSERT OR IGNORE INTO refresh_tokens (hash, owner, is_replaced)"
                    " SELECT refresh_hash, id, 0 FROM {0} WHERE refresh_hash IS NOT NULL;"
                    "ALTER TABLE {0} DROP COLUMN refresh_hash;",
                    table));
    if (!has("spent_hash")) return;
    db.batch(
        fmt::format("INSERT OR IGNORE INTO refresh_tokens (hash, owner, is_replaced)"
                    " SELECT spent_hash, id, 1 FROM {0} WHERE spent_hash IS NOT NULL;"
                    "ALTER TABLE {0} DROP COLUMN spent_hash;",
                    table));
  });
}

std::string owner_of(const std::string& refresh_token) {
  return refresh_token.substr(0, refresh_token.find('.'));
}

RefreshToken check_refresh_token(const Connection& db, const std::string& refresh_token) {
  const auto is_replaced = db.first(
      "SELECT is_replaced FROM refresh_tokens WHERE hash = ?", [](const Row& row) { return row.flag(0); },
      hash_of_code(refresh_token));
  if (is_replaced) return *is_replaced ? RefreshToken::kReplaced : RefreshToken::kNewest;
  // A token without a row but with a good signature was handed out and deleted since, hence spent.
  // Whether the owner still exists is not asked.
  return was_handed_out(db, refresh_token) ? RefreshToken::kSpent : RefreshToken::kUnknown;
}

// Say A is renewed to B, and A again to C: both B and C are newest. Renewing B then deletes A and
// C, marks B as replaced and adds D. Nothing is refused here, so the caller checks the token
// first.
std::string renew_refresh_token(const Connection& db, const std::string& refresh_token) {
  const std::string owner = owner_of(refresh_token);
  std::string next;
  db.transaction([&] {
    if (check_refresh_token(db, refresh_token) == RefreshToken::kNewest) {
      const std::string hash = hash_of_code(refresh_token);
      db.run("DELETE FROM refresh_tokens WHERE owner = ? AND hash <> ?", owner, hash);
      db.run("UPDATE refresh_tokens SET is_replaced = 1 WHERE hash = ?", hash);
    }
    next = add_token(db, owner);
  });
  return next;
}

// With 25 tokens, the subquery finds the 21st newest and the 5 oldest go; with 20 or fewer it
// finds none and all stay.
std::string hand_out_refresh_token(const Connection& db, const std::string& owner) {
  std::string next;
  db.transaction([&] {
    // Older ones are not under way any more.
    db.run(R"(
      DELETE FROM refresh_tokens WHERE owner = ?1 AND rowid <= (
        SELECT rowid FROM refresh_tokens WHERE owner = ?1 ORDER BY rowid DESC LIMIT 1 OFFSET 20))",
           owner);
    db.run("UPDATE refresh_tokens SET is_replaced = 1 WHERE owner = ?", owner);
    next = add_token(db, owner);
  });
  return next;
}

}  // namespace quorva::service
