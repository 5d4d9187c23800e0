#include <fmt/format.h>

#include "base/bytes.h"
#include "base/text.h"
#include "net/integration_refusals.h"
#include "service/integrations/requests/calls.h"

namespace quorva::service::integrations {
namespace {

using Object = json::Value::Object;
using Array = json::Value::Array;

constexpr size_t kLongestName = 64;
constexpr size_t kMostShown = 50;

struct Wish {
  std::string name;
  static const json::Record record;
};
const json::Record Wish::record{"Wish", json::field("name", &Wish::name)};

struct Vote {
  bool vote = false;
  static const json::Record record;
};
const json::Record Vote::record{"Vote", json::field("vote", &Vote::vote)};

void create_tables(const Connection& db) {
  db.batch(R"(
    CREATE TABLE IF NOT EXISTS integration_requests (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL UNIQUE,  -- In lower case.
      display_name TEXT NOT NULL,
      account TEXT REFERENCES accounts (id) ON DELETE SET NULL
    );
    CREATE TABLE IF NOT EXISTS integration_votes (
      request TEXT NOT NULL REFERENCES integration_requests (id),
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      PRIMARY KEY (request, account)
    );
  )");
}

// In `condition`, ?1 is the account.
template <class... Values>
Array requests_where(const Connection& db, std::string_view condition, const std::string& account,
                     const Values&... values) {
  const auto read = [](const Row& row) -> json::Value {
    return Object{{"id", row.text(0)},      {"name", row.text(1)},          {"display_name", row.text(2)},
                  {"is_mine", row.flag(3)}, {"vote_count", row.integer(4)}, {"has_voted", row.flag(5)}};
  };
  return db.all(
      fmt::format("SELECT id, name, display_name, account IS ?1,"
                  " (SELECT COUNT(*) FROM integration_votes WHERE request = id) AS votes,"
                  " EXISTS (SELECT 1 FROM integration_votes v WHERE request = id AND v.account = ?1)"
                  " FROM integration_requests WHERE {} ORDER BY votes DESC, name LIMIT {}",
                  condition, kMostShown),
      read, account, values...);
}

json::Value set_vote(const Connection& db, const std::string& account, const std::string& id,
                     bool is_for_it) {
  if (!db.exists("SELECT 1 FROM integration_requests WHERE id = ?", id)) {
    throw Refusal(404, refusals::kNoWish);
  }
  db.run(is_for_it ? "INSERT OR IGNORE INTO integration_votes (request, account) VALUES (?, ?)"
                   : "DELETE FROM integration_votes WHERE request = ? AND account = ?",
         id, account);
  return requests_where(db, "id = ?2", account, id).front();
}

json::Value submit(const Connection& db, const std::string& account, const Wish& wish) {
  const std::string_view shown = trim(wish.name);
  if (shown.empty() || first_characters(shown, kLongestName) != shown) {
    throw Refusal(400, refusals::kWishNameLength, {{"most", kLongestName}});
  }
  const std::string name = to_lower(shown);
  return db.transaction([&] {
    const bool is_new = db.run(
                            "INSERT OR IGNORE INTO integration_requests (id, name, display_name, account) "
                            "VALUES (?, ?, ?, ?)",
                            random_uuid(), name, shown, account) > 0;
    // Everybody's list passes all of them.
    if (is_new && db.exists("SELECT 1 FROM integration_requests WHERE account = ? LIMIT 1 OFFSET ?", account,
                            kMostShown)) {
      throw Refusal(429, fmt::format("One account asks for at most {} integrations.", kMostShown));
    }
    const auto id = db.first(
        "SELECT id FROM integration_requests WHERE name = ?", [](const Row& row) { return row.text(0); },
        name);
    return Object{{"request", set_vote(db, account, *id, true)}, {"status", is_new ? "created" : "voted"}};
  });
}

json::Value list(const Connection& db, const std::string& account) {
  return Object{{"results", requests_where(db, "TRUE", account)},
                {"mine", requests_where(db, "account = ?1", account)}};
}

}  // namespace

void add_request_calls(Server& server, Office& office) {
  create_tables(office.database);
  server.get("/api/integrations/requests/", [&](const Request& request) {
    return json_reply(list(office.database, office.caller(request).id));
  });
  server.post("/api/integrations/requests/", [&](const Request& request) {
    const std::string account = office.caller(request).id;
    return json_reply(submit(office.database, account, request.read<Wish>()));
  });
  server.post("/api/integrations/requests/<id>/vote/", [&](const Request& request) {
    const std::string account = office.caller(request).id;
    return json_reply(set_vote(office.database, account, request.parts[0], request.read<Vote>().vote));
  });
}

}  // namespace quorva::service::integrations
