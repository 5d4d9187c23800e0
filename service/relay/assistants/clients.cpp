/*
 * Registers assistants in one table, finds them by id, and takes redirect addresses apart. A
 * client starts with an end 30 days away; keep_client takes that end off once somebody consents,
 * and each new registration first sweeps out the clients whose time is over. add_client does not
 * itself run redirect_target on the addresses it stores.
 */
#include "service/relay/assistants/clients.h"

#include "base/bytes.h"
#include "base/clock.h"
#include "base/patterns.h"
#include "base/text.h"
#include "json/record.h"
#include "net/url.h"

namespace quorva::service {
namespace {

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS assistant_clients (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    redirect_uris TEXT NOT NULL,
    ends_at INTEGER
  );
  CREATE INDEX IF NOT EXISTS assistant_clients_by_end ON assistant_clients (ends_at);
)";

constexpr int64_t kUnusedSeconds = 30 * 24 * 60 * 60;
constexpr size_t kLongestName = 80;
constexpr size_t kLongestRedirect = 1024;

}  // namespace

void create_client_tables(const Connection& db) {
  db.batch(kTables);
}

Client add_client(const Connection& db, const std::string& name, std::vector<std::string> redirect_uris) {
  const Client client{random_uuid(), std::string(first_characters(trim(name), kLongestName)),
                      std::move(redirect_uris)};
  const int64_t now = unix_seconds();
  // A kept client has NULL in ends_at, which no comparison matches, so the sweep passes it by.
  db.run("DELETE FROM assistant_clients WHERE ends_at < ?", now);
  db.run("INSERT INTO assistant_clients (id, name, redirect_uris, ends_at) VALUES (?, ?, ?, ?)", client.id,
         client.name, json::to_json_string(client.redirect_uris), now + kUnusedSeconds);
  return client;
}

void keep_client(const Connection& db, const std::string& id) {
  db.run("UPDATE assistant_clients SET ends_at = NULL WHERE id = ?", id);
}

std::optional<Client> find_client(const Connection& db, const std::string& id) {
  return db.first(
      "SELECT name, redirect_uris FROM assistant_clients WHERE id = ?",
      [&](const Row& row) {
        return Client{id, row.text(0), json::from_json<std::vector<std::string>>(row.text(1))};
      },
      id);
}

// Narrower than any parser of addresses, so that every browser reads the same host in it as we do.
std::optional<RedirectTarget> redirect_target(const std::string& uri) {
  // Group 1 is the origin and group 2 the host: "example.com:8443" after the scheme gives the host
  // "example.com". No @ can follow the host, and the last class leaves out the space, the # and
  // the backslash.
  static const FixedPattern kPlainUri(
      R"re(^(https?://([A-Za-z0-9.-]+|\[::1\])(?::[0-9]{1,5})?)(?:[/?][!"$-\[\]-~]*)?$)re");
  // The length is tested first, so the pattern never runs on more than 1024 bytes.
  const auto match = uri.size() <= kLongestRedirect ? kPlainUri->find(uri) : std::nullopt;
  if (!match || !is_safe_address(uri)) return std::nullopt;
  return RedirectTarget{std::string(match->groups[1]), std::string(match->groups[2])};
}

}  // namespace quorva::service
