/*
 * Keeps grants in one table, a row for each account and slug, with both tokens encrypted by means
 * of the key file. A grant enters through put, and the lookups bring rows back through read. The
 * created_at of a row acts as the version of its connection: store_tokens and end match it
 * together with the id, so they miss a row that was replaced after the caller had read it.
 */
#include "service/integrations/grants/grants.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "os/secrets.h"

namespace quorva::service::integrations {
namespace {

// The order of the columns is the order of the indexes in read, so change both together. The
// condition becomes part of the SQL; values belong in its "?" marks.
std::string select_where(std::string_view condition) {
  return fmt::format(
      "SELECT slug, account, user, label, scope, access_token, refresh_token, expires_at, id, created_at,"
      " refreshed_at, has_ended FROM integration_grants WHERE {} ORDER BY created_at",
      condition);
}

Sentence access_ended(const Integration& integration) {
  Sentence sentence(refusals::kAccessEnded, {{"name", integration.name}});
  // Goes in before the last full stop, so "It ended." would become "It ended (needs_reauth)." The
  // phrase has to contain a full stop.
  sentence.text.insert(sentence.text.rfind('.'), " (needs_reauth)");
  return sentence;
}

}  // namespace

Grants::Grants(std::shared_ptr<Database> database, std::filesystem::path key_file)
    : database_(std::move(database)), key_file_(std::move(key_file)) {
  Connection(database_).batch(R"(
    CREATE TABLE IF NOT EXISTS integration_grants (
      id TEXT PRIMARY KEY,
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      slug TEXT NOT NULL,
      user TEXT NOT NULL,
      label TEXT NOT NULL,
      scope TEXT NOT NULL,
      access_token TEXT NOT NULL,
      refresh_token TEXT NOT NULL,
      expires_at INTEGER NOT NULL,
      created_at TEXT NOT NULL,
      refreshed_at TEXT,
      has_ended INTEGER NOT NULL DEFAULT 0,
      UNIQUE (account, slug)
    );
  )");
}

Grant Grants::put(const Grant& grant) {
  const Connection db(database_);
  const auto before = find(grant.account, *grant.integration);
  // REPLACE drops the row with the same account and slug and inserts a fresh one. The two columns
  // left out fall back to their defaults, so refreshed_at is null and has_ended is 0 again.
  db.run(
      "INSERT OR REPLACE INTO integration_grants (id, account, slug, user, label, scope, access_token,"
      " refresh_token, expires_at, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
      before ? before->id : random_uuid(), grant.account, grant.integration->slug, grant.user, grant.label,
      grant.scope, protect(grant.tokens.access, key_file_), protect(grant.tokens.refresh, key_file_),
      grant.tokens.expires_at, stored_now());
  // Read back because the caller's grant lacks the id and created_at that the row has now, and
  // later updates need both.
  return active(grant.account, *grant.integration);
}

void Grants::remove(const Grant& grant) {
  Connection(database_).run("DELETE FROM integration_grants WHERE id = ?", grant.id);
}

std::vector<Grant> Grants::of_account(const std::string& account) const {
  return Connection(database_).all(
      select_where("account = ?"), [&](const Row& row) { return read(row); }, account);
}

std::vector<Grant> Grants::of_user(const Integration& integration, const std::string& user) const {
  return Connection(database_).all(
      select_where("slug = ? AND user = ?"), [&](const Row& row) { return read(row); }, integration.slug,
      user);
}

std::optional<Grant> Grants::find(const std::string& account, const Integration& integration) const {
  return Connection(database_).first(
      select_where("account = ? AND slug = ?"), [&](const Row& row) { return read(row); }, account,
      integration.slug);
}

// The lookups above also return ended grants; this one refuses them, so its callers get a grant
// only while it can be used.
Grant Grants::active(const std::string& account, const Integration& integration) const {
  std::optional<Grant> grant = find(account, integration);
  if (!grant) throw Refusal(409, refusals::kNotConnected, {{"name", integration.name}});
  if (grant->has_ended) throw NeedsReauth(integration);
  return std::move(*grant);
}

void Grants::store_tokens(const Grant& grant) {
  // Leaves has_ended alone: new tokens do not revive an ended grant, only put does.
  Connection(database_).run(
      "UPDATE integration_grants SET access_token = ?, refresh_token = ?, expires_at = ?, refreshed_at = ?"
      " WHERE id = ? AND created_at = ?",
      protect(grant.tokens.access, key_file_), protect(grant.tokens.refresh, key_file_),
      grant.tokens.expires_at, stored_now(), grant.id, grant.created_at);
}

void Grants::end(const Grant& grant) {
  Connection(database_).run("UPDATE integration_grants SET has_ended = 1 WHERE id = ? AND created_at = ?",
                            grant.id, grant.created_at);
  // Thrown even if the update matched no row, since the caller's own tokens are of no use either
  // way.
  throw NeedsReauth(*grant.integration);
}

Grant Grants::read(const Row& row) const {
  // A token that cannot be decrypted does not fail the whole lookup. It becomes empty and the
  // grant counts as ended, so lists still show it while active asks to connect again.
  const auto access = unprotect(row.text(5), key_file_);
  const auto refresh = unprotect(row.text(6), key_file_);
  return {.integration = *std::ranges::find(kCatalog, row.text(0), &Integration::slug),
          .account = row.text(1),
          .user = row.text(2),
          .label = row.text(3),
          .scope = row.text(4),
          .tokens = {access.value_or(""), refresh.value_or(""), row.integer(7)},
          .id = row.text(8),
          .created_at = row.text(9),
          .refreshed_at = row.maybe_text(10),
          .has_ended = row.flag(11) || !access || !refresh};  // Without the key file they are lost.
}

NeedsReauth::NeedsReauth(const Integration& integration) : Refusal(409, access_ended(integration)) {}

}  // namespace quorva::service::integrations
