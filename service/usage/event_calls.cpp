// Usage events. They are only counted: what each of them tells is forgotten at once.
#include <fmt/format.h>

#include <map>

#include "base/bytes.h"
#include "base/clock.h"
#include "service/http/steps.h"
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

// No timer clears old events here; `keep_events` does it before it stores new ones.
constexpr int64_t kKeptSeconds = 90 * 24 * 60 * 60;

// The events stay raw JSON, so that one of the wrong shape can be skipped without refusing the
// whole batch.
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

// By which column the events of a caller are found, and with what in it.
struct Sender {
  // The account wins when both are known. Without one the device is dereferenced unchecked, so a
  // caller must have at least one of them.
  explicit Sender(const Office::Caller& caller)
      : column(caller.account ? "account" : "device"),
        id(caller.account ? *caller.account : *caller.device) {}
  // One of two literals, which is why it may be pasted into SQL; `id` is bound.
  const char* column;
  std::string id;
};

// `condition` becomes part of the SQL and holds one placeholder for `value`. For 2500 matching
// rows the rounds delete 1000, 1000 and 500, and a fourth that finds none ends the loop. The
// references are used again after each pause, so await the call in the expression that makes its
// arguments.
template <class Value>
Steps<int64_t> delete_events(Database& database, const std::string& condition, const Value& value) {
  const std::string some = fmt::format(
      "DELETE FROM events WHERE rowid IN (SELECT rowid FROM events WHERE {} LIMIT 1000)", condition);
  int64_t deleted = 0;
  // The connection is a temporary and is gone before the pause, so it is not held while others
  // work.
  while (const int64_t now = Connection(database).run(some, value)) {
    deleted += now;
    co_await others_go_first;
  }
  co_return deleted;
}

// One that is no event is passed over: refused, it would come back with the others for ever.
Steps<int64_t> keep_events(Database& database, const Office::Caller& caller,
                           const std::vector<json::Value>& events) {
  const int64_t now = unix_seconds();
  // Clears what is too old from every sender, not just from this one.
  co_await delete_events(database, "received_at < ?", now - kKeptSeconds);
  int64_t kept = 0;
  const auto keep = [&](const Connection& db, const json::Value& event) {
    const json::Value* type = event.find("event_type");
    if (!type || !type->get<std::string>()) return;
    // A duplicate is ignored and adds 0. Of three events, one without a type and one already
    // stored, "accepted" tells 1.
    kept += db.run(
        "INSERT OR IGNORE INTO events (hash, account, device, event_type, received_at) VALUES (?, ?, ?, ?, "
        "?)",
        hex(sha256(json::to_json_string(event))), caller.account, caller.device, *type->get<std::string>(),
        now);
  };
  // The loop has no step of its own: `take_some` moves `next`, so each portion goes on where the
  // last one stopped.
  for (auto next = events.begin(); take_some(database, next, events.end(), keep);) co_await others_go_first;
  co_return kept;
}

// Counts in portions, each a new query that starts after the last row seen. If a portion ends at
// row 40, the next asks for rows above 40, so nothing is counted twice. ORDER BY rowid is what
// makes `last` a valid mark.
Steps<EventCounts> count_events(Database& database, const Sender& sender) {
  const std::string rest = fmt::format(
      "SELECT rowid, event_type FROM events WHERE {} = ? AND rowid > ? ORDER BY rowid", sender.column);
  EventCounts counts;
  int64_t last = 0;
  // Statement and connection end with each call, so neither stays open across a pause.
  const auto count_some = [&](const Connection& db) {
    const Step step;
    Statement rows(db, rest, {sender.id, last});
    while (rows.next()) {
      last = rows.row().integer(0);
      ++counts.by_type[rows.row().text(1)];
      ++counts.total;
      // Asked only after a row is counted, so every portion that finds rows makes progress,
      // however short its time.
      if (step.is_over()) return true;
    }
    return false;
  };
  while (count_some(database)) co_await others_go_first;
  co_return counts;
}

}  // namespace

void add_event_calls(Server& server, Office& office) {
  Connection(office.database).batch(kTables);
  server.post_in_steps("/api/events/", [&](const Request& request) -> Steps<> {
    const Office::Caller caller = office.account_or_device(request);
    const auto sent = request.read<EventBatch>();
    const int64_t kept = co_await keep_events(*office.database, caller, sent.events);
    co_return json_reply(json::Value(json::Value::Object{{"accepted", kept}}));
  });
  server.get_in_steps("/api/events/", [&](const Request& request) -> Steps<> {
    const Sender sender(office.account_or_device(request));
    co_return json_reply(co_await count_events(*office.database, sender));
  });
  // Deletes all events of the sender, found by the same column as when they are counted.
  server.remove_in_steps("/api/events/", [&](const Request& request) -> Steps<> {
    const Sender sender(office.account_or_device(request));
    const int64_t gone =
        co_await delete_events(*office.database, fmt::format("{} = ?", sender.column), sender.id);
    co_return json_reply(json::Value(json::Value::Object{{"deleted", gone}}));
  });
}

}  // namespace quorva::service
