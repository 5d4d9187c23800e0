#include "service/sync/team_log.h"

#include <algorithm>

#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/duplicate_entities.h"
#include "knowledge/graph/hlc.h"
#include "service/teams/members.h"

namespace quorva::service {
namespace {

using sync::SyncEvent;

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS team_events (
    arrival INTEGER PRIMARY KEY,
    team TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    node TEXT NOT NULL,  -- These three are its stamp.
    wall_ms INTEGER NOT NULL,
    counter INTEGER NOT NULL,
    operation TEXT NOT NULL,
    target_type TEXT NOT NULL,
    target_id TEXT NOT NULL,
    payload TEXT,
    UNIQUE (team, id)
  );
  CREATE INDEX IF NOT EXISTS team_events_by_stamp ON team_events (team, node, wall_ms, counter);
  CREATE TABLE IF NOT EXISTS team_entities (
    team TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    node TEXT NOT NULL,  -- The stamp of its newest event.
    wall_ms INTEGER NOT NULL,
    counter INTEGER NOT NULL,
    is_deleted INTEGER NOT NULL,
    name TEXT NOT NULL,
    normalized_name TEXT NOT NULL,
    kind TEXT NOT NULL,
    properties TEXT NOT NULL,
    PRIMARY KEY (team, id)
  );
  CREATE TABLE IF NOT EXISTS team_devices (
    team TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    node TEXT NOT NULL,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    PRIMARY KEY (team, node)
  );
)";

void follow_entity(const Connection& db, const std::string& team, const SyncEvent& event,
                   const HlcStamp& stamp) {
  if (event.target_type != "entity" || !(event.is_deletion() || (event.is_edit() && event.payload))) return;
  const std::string name = event.payload_text("name");
  db.run(R"(
    INSERT INTO team_entities VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10)
    ON CONFLICT (team, id) DO UPDATE
    SET node = ?3, wall_ms = ?4, counter = ?5, is_deleted = ?6, name = ?7, normalized_name = ?8, kind = ?9,
        properties = ?10
    WHERE (?4, ?5, ?3) > (wall_ms, counter, node))",
         team, event.target_id, stamp.node, stamp.wall_ms, stamp.counter, event.is_deletion(), name,
         normalized_name(name), event.payload_text("kind"), event.payload_properties());
}

// Two that turned out to be one are as the newer correction says.
void follow_join(const Connection& db, const std::string& team, const std::string& loser,
                 const std::string& survivor) {
  db.run(R"(
    UPDATE team_entities AS survivor
    SET (node, wall_ms, counter, is_deleted, name, normalized_name, kind, properties) =
      (SELECT node, wall_ms, counter, is_deleted, name, normalized_name, kind, properties FROM team_entities
       WHERE team = ?1 AND id = ?2)
    WHERE team = ?1 AND id = ?3 AND EXISTS (
      SELECT 1 FROM team_entities WHERE team = ?1 AND id = ?2 AND NOT is_deleted
        AND (wall_ms, counter, node) > (survivor.wall_ms, survivor.counter, survivor.node)))",
         team, loser, survivor);
}

void append(const Connection& db, const std::string& team, const SyncEvent& event, const HlcStamp& stamp) {
  std::optional<std::string> payload;
  if (event.payload) payload = json::to_json_string(*event.payload);
  const bool is_new = db.run(R"(
    INSERT OR IGNORE INTO team_events (team, id, node, wall_ms, counter, operation, target_type, target_id, payload)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?))",
                             team, event.id, stamp.node, stamp.wall_ms, stamp.counter, event.operation,
                             event.target_type, event.target_id, payload);
  if (!is_new) return;
  if (event.is_deletion()) follow_join(db, team, event.target_id, event.payload_text("joined_to"));
  follow_entity(db, team, event, stamp);
}

// The last stamp of each device. It goes from one to the next in the index, and so passes over their events.
VectorClock clock_of(const Connection& db, const std::string& team) {
  const auto last_stamp_below = [&](const std::optional<std::string>& node) {
    const auto read = [](const Row& row) {
      return HlcStamp{uint64_t(row.integer(0)), uint32_t(row.integer(1)), row.text(2)};
    };
    // Every text is smaller than a blob.
    return db.first(R"(
      SELECT wall_ms, counter, node FROM team_events WHERE team = ? AND node < coalesce(?, x'')
      ORDER BY node DESC, wall_ms DESC, counter DESC LIMIT 1)",
                    read, team, node);
  };
  VectorClock clock;
  for (auto last = last_stamp_below(std::nullopt); last; last = last_stamp_below(last->node)) {
    clock[last->node] = last->text();
  }
  return clock;
}

// Where the next events of this device stand in the log: one more than a pull can take.
void add_arrivals(const Connection& db, const std::string& team, const std::string& node,
                  const std::optional<HlcStamp>& seen, std::vector<int64_t>& arrivals) {
  db.each(R"(
    SELECT arrival FROM team_events WHERE team = ? AND node = ? AND (wall_ms, counter) > (?, ?)
    ORDER BY wall_ms, counter LIMIT ?)",
          [&](const Row& row) { arrivals.push_back(row.integer(0)); }, team, node, seen ? seen->wall_ms : 0,
          seen ? int64_t(seen->counter) : -1, sync::kMostEvents + 1);
}

}  // namespace

void create_team_log_tables(const Connection& db) {
  db.batch(kTables);
  renew_normalized_names(db, "team_entities");
}

bool claim_device(const Connection& db, const std::string& team, const std::string& device,
                  const std::string& account) {
  return db.transaction([&] {
    const std::optional<std::string> holder = db.first(
        "SELECT account FROM team_devices WHERE team = ? AND node = ?",
        [](const Row& row) { return row.text(0); }, team, device);
    if (holder == account) return true;
    if (holder && role_in(db, team, *holder)) return false;
    db.run("INSERT OR REPLACE INTO team_devices (team, node, account) VALUES (?, ?, ?)", team, device,
           account);
    return true;
  });
}

sync::SyncPushResponse push_events(const Connection& db, const std::string& team,
                                   const sync::SyncPushRequest& push) {
  return db.transaction([&] {
    uint32_t accepted = 0;
    for (const SyncEvent& event : push.events) {
      const auto stamp = parse_if_hlc(event.hlc);
      if (!stamp || stamp->node != push.device_id || skew_refusal(*stamp)) break;
      append(db, team, event, *stamp);
      ++accepted;
    }
    return sync::SyncPushResponse{accepted, uint32_t(push.events.size() - accepted),
                                  hlc_now("service").text()};
  });
}

sync::SyncPullResponse pull_events(const Connection& db, const std::string& team, const std::string& device,
                                   const VectorClock& seen) {
  const VectorClock latest = clock_of(db, team);
  std::vector<int64_t> arrivals;
  for (const auto& [node, stamp] : latest) {
    const auto entry = seen.find(node);
    if (node == device) continue;
    add_arrivals(db, team, node, entry == seen.end() ? std::nullopt : parse_if_hlc(entry->second), arrivals);
  }
  std::ranges::sort(arrivals);

  sync::EventBatch batch;
  auto next = arrivals.begin();
  for (; next != arrivals.end() && !batch.is_full(); ++next) {
    db.each(R"(
      SELECT id, wall_ms || ':' || counter || ':' || node, operation, target_type, target_id, payload
      FROM team_events WHERE arrival = ?)",
            [&](const Row& row) { batch.add(row); }, *next);
  }
  return {std::move(batch.events), next != arrivals.end(), latest};
}

std::vector<sync::RemoteEntity> search_team_entities(const Connection& db, const std::string& team,
                                                     const std::string& part, uint32_t limit) {
  const auto read = [](const Row& row) {
    return sync::RemoteEntity{row.text(0), row.text(1), row.text(2), json::parse(row.text(3)), std::nullopt};
  };
  return db.all(R"(
    SELECT id, name, kind, properties FROM team_entities
    WHERE team = ? AND NOT is_deleted AND instr(normalized_name, ?) ORDER BY normalized_name, id LIMIT ?)",
                read, team, normalized_name(part), limit);
}

}  // namespace quorva::service
