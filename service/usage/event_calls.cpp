// Usage events. They are only counted: what each of them tells is forgotten at once.
#include <map>

#include "base/bytes.h"
#include "base/clock.h"
#include "service/usage/calls.h"

namespace quorva::service {
namespace {

// An event that arrives twice, because the answer to the first time was lost, has the same hash.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS events (
    hash TEXT PRIMARY KEY,
    account TEXT REFERENCES accounts (id) ON DELETE CASCADE,
    device TEXT,
    event_type TEXT NOT NULL,
    received_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS events_of_account ON events (account);
  CREATE INDEX IF NOT EXISTS events_of_device ON events (device);
  CREATE INDEX IF NOT EXISTS events_by_age ON events (received_at);
)";

constexpr int64_t kKeptSeconds = 90 * 24 * 60 * 60;
constexpr size_t kMostAtOnce = 10'000;  // Everybody waits while they are written. Quorva sends far fewer.

struct EventBatch {
  std::vector<json::Value> events;
  static const json::Record record;
};

struct EventCounts {
  int64_t total = 0;
  std::map<std::string, int64_t> by_type;
  static const json::Record record;
};

const json::Record EventBatch::record{
    "EventBatch",
    json::field("events", &EventBatch::events),
};
const json::Record EventCounts::record{
    "EventCounts",
    json::field("total", &EventCounts::total),
    json::field("by_type", &EventCounts::by_type),
};

// One that is no event is passed over: refused, it would come back with the others for ever.
int64_t keep_events(const Connection& db, const Office::Caller& caller,
                    const std::vector<json::Value>& events) {
  const int64_t now = unix_seconds();
  return db.transaction([&] {
    db.run("DELETE FROM events WHERE received_at < ?", now - kKeptSeconds);
    int64_t kept = 0;
    for (const json::Value& event : events) {
      const json::Value* type = event.find("event_type");
      if (!type || !type->get<std::string>()) continue;
      kept += db.run(
          "INSERT OR IGNORE INTO events (hash, account, device, event_type, received_at) VALUES (?, ?, ?, ?, "
          "?)",
          hex(sha256(json::to_json_string(event))), caller.account, caller.device, *type->get<std::string>(),
          now);
    }
    return kept;
  });
}

EventCounts count_events(const Connection& db, const Office::Caller& caller) {
  EventCounts counts;
  db.each(
      "SELECT event_type, count(*) FROM events WHERE account = ? OR device = ? GROUP BY event_type",
      [&](const Row& row) { counts.total += counts.by_type[row.text(0)] = row.integer(1); }, caller.account,
      caller.device);
  return counts;
}

}  // namespace

void add_event_calls(Server& server, Office& office) {
  Connection(office.database).batch(kTables);
  server.post("/api/events/", [&](const Request& request) {
    const Office::Caller caller = office.account_or_device(request);
    const auto sent = request.read<EventBatch>();
    if (sent.events.size() > kMostAtOnce) throw Refusal(413, "These are too many events for one call.");
    const int64_t kept = keep_events(office.database, caller, sent.events);
    return json_reply(json::Value(json::Value::Object{{"accepted", kept}}));
  });
  server.get("/api/events/", [&](const Request& request) {
    return json_reply(count_events(office.database, office.account_or_device(request)));
  });
  server.remove("/api/events/", [&](const Request& request) {
    const Office::Caller caller = office.account_or_device(request);
    const int64_t gone =
        Connection(office.database)
            .run("DELETE FROM events WHERE account = ? OR device = ?", caller.account, caller.device);
    return json_reply(json::Value(json::Value::Object{{"deleted", gone}}));
  });
}

}  // namespace quorva::service
