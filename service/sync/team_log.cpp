/*
 * Stores the events that devices push for a team and keeps beside them one row per entity with its
 * newest state. take_event checks the stamp, append writes the event, and only an event that is
 * new goes on to change an entity. Pulls read the log, searches the entity rows. Both work in
 * short steps and let others go first in between, so rows may change meanwhile; each step starts
 * from the node, arrival or id where the one before it stopped.
 */
#include "service/sync/team_log.h"

#include <iterator>
#include <optional>
#include <set>
#include <utility>

#include "base/text.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/duplicate_entities.h"
#include "knowledge/graph/hlc.h"
#include "service/teams/members.h"

namespace quorva::service {
namespace {

using sync::SyncEvent;

// SQLite numbers `arrival` on insertion, so it tells the order in which events came, while the
// stamp tells the order in which they were made. UNIQUE (team, id) lets a repeated event be
// ignored. follow_entity fills team_entities by position, so its columns must keep this order.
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

constexpr size_t kSearchedCharacters = 1'000;  // Of a name. All of a very long one would take seconds.

// The newest stamp wins, in whatever order events arrive: by wall_ms, then counter, then node. A
// row stamped (1000, 2, "b") ignores an event at (1000, 2, "a") and is replaced whole by one at
// (1000, 3, "a"). A deletion leaves the row in place, as its stamp must still hold off an older
// edit that comes late.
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
         normalized_name(first_characters(name, kSearchedCharacters)), event.payload_text("kind"),
         event.payload_properties());
}

// Two that turned out to be one are as the newer correction says.
void follow_join(const Connection& db, const std::string& team, const std::string& loser,
                 const std::string& survivor) {
  // Copies the loser's state, stamp included, over the survivor's if the loser is newer and not
  // deleted. With the loser at wall_ms 50, a survivor at 40 takes its values and one at 60 stays
  // as it is. Unless both rows exist, nothing changes.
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
  // Must come before follow_entity, which marks the loser deleted: follow_join takes nothing from
  // a deleted one.
  if (event.is_deletion()) follow_join(db, team, event.target_id, event.payload_text("joined_to"));
  follow_entity(db, team, event, stamp);
}

// The last stamp of the device that comes before this one. It goes from one to the next in the index, and so
// passes over their events.
std::optional<HlcStamp> last_stamp_below(const Connection& db, const std::string& team,
                                         const std::optional<std::string>& node) {
  const auto read = [](const Row& row) {
    return HlcStamp{uint64_t(row.integer(0)), uint32_t(row.integer(1)), row.text(2)};
  };
  // Every text is smaller than a blob.
  return db.first(R"(
    SELECT wall_ms, counter, node FROM team_events WHERE team = ? AND node < coalesce(?, x'')
    ORDER BY node DESC, wall_ms DESC, counter DESC LIMIT 1)",
                  read, team, node);
}

// Where the next events of this device stand in the log: one more than a pull can take.
void add_arrivals(const Connection& db, const std::string& team, const std::string& node,
                  const std::optional<HlcStamp>& seen, std::set<int64_t>& arrivals) {
  // A device not seen yet starts at (0, -1), below even a stamp of (0, 0). All devices share one
  // set, in which only the smallest arrivals stay: were kMostEvents 2, adding 5 to {4, 7, 9} would
  // leave {4, 5, 7}. The one above the limit tells pull_events that there is more.
  db.each(R"(
    SELECT arrival FROM team_events WHERE team = ? AND node = ? AND (wall_ms, counter) > (?, ?)
    ORDER BY wall_ms, counter LIMIT ?)",
          [&](const Row& row) { arrivals.insert(row.integer(0)); }, team, node, seen ? seen->wall_ms : 0,
          seen ? int64_t(seen->counter) : -1, sync::kMostEvents + 1);
  while (arrivals.size() > sync::kMostEvents + 1) arrivals.erase(std::prev(arrivals.end()));
}

void add_event_at(const Connection& db, int64_t arrival, sync::EventBatch& batch) {
  // Arrivals come in rising order, so a full batch holds the earliest ones, and the rest are
  // passed over without a query.
  if (batch.is_full()) return;
  db.each(R"(
    SELECT id, wall_ms || ':' || counter || ':' || node, operation, target_type, target_id, payload
    FROM team_events WHERE arrival = ?)",
          [&](const Row& row) { batch.add(row); }, arrival);
}

}  // namespace

void create_team_log_tables(const Connection& db) {
  db.batch(kTables);
  renew_normalized_names(db, "team_entities");
}

bool claim_device(const Connection& db, const std::string& team, const std::string& device,
                  const std::string& account) {
  // One transaction for the look and the write, so that two members who push from a new device at
  // the same time cannot both get it.
  return db.transaction([&] {
    const std::optional<std::string> holder = db.first(
        "SELECT account FROM team_devices WHERE team = ? AND node = ?",
        [](const Row& row) { return row.text(0); }, team, device);
    if (holder == account) return true;
    // A holder without a role has left the team, and the device passes on. The old row is still
    // there then, hence the REPLACE.
    if (holder && role_in(db, team, *holder)) return false;
    db.run("INSERT OR REPLACE INTO team_devices (team, node, account) VALUES (?, ?, ?)", team, device,
           account);
    return true;
  });
}

bool take_event(const Connection& db, const std::string& team, const std::string& device,
                const SyncEvent& event) {
  const auto stamp = parse_if_hlc(event.hlc);
  // A refused event leaves no trace in either table. A repeated one still answers true.
  if (!stamp || stamp->node != device || skew_refusal(*stamp)) return false;
  append(db, team, event, *stamp);
  return true;
}

Steps<sync::SyncPullResponse> pull_events(Database& database, const std::string& team,
                                          const std::string& device, const VectorClock& seen) {
  // The newest stamp in the log for each device, even where this answer has no room for the events
  // up to it.
  VectorClock latest;
  std::set<int64_t> arrivals;
  std::optional<HlcStamp> last;
  const auto pass_some = [&](const Connection& db) {
    // One step handles as many devices as its time allows; `last` outlives it and tells the next
    // step where to go on.
    for (const Step step; !step.is_over();) {
      last = last_stamp_below(db, team, last ? std::optional(last->node) : std::nullopt);
      if (!last) return false;
      latest[last->node] = last->text();
      // Only after its stamp is noted: a device learns how far the log knows it, but gets none of
      // its own events back.
      if (last->node == device) continue;
      const auto entry = seen.find(last->node);
      // An entry that cannot be read counts like a missing one: that device's events are taken
      // from the start.
      add_arrivals(db, team, last->node, entry == seen.end() ? std::nullopt : parse_if_hlc(entry->second),
                   arrivals);
    }
    return true;
  };
  while (pass_some(database)) co_await others_go_first;

  sync::EventBatch batch;
  const auto add = [&](const Connection& db, int64_t arrival) { add_event_at(db, arrival, batch); };
  for (auto next = arrivals.begin(); take_some(database, next, arrivals.end(), add);)
    co_await others_go_first;
  co_await others_go_first;
  // Counted before the events are moved out. The arrival above the limit makes this true, and so
  // do those that a full batch left out.
  const bool has_more = batch.events.size() < arrivals.size();
  co_return sync::SyncPullResponse{std::move(batch.events), has_more, std::move(latest)};
}

Steps<std::vector<sync::RemoteEntity>> search_team_entities(Database& database, const std::string& team,
                                                            const std::string& given_part, size_t limit) {
  const std::string part = normalized_name(given_part);
  std::set<std::pair<std::string, std::string>> found;  // Normalized names, and their ids.
  std::string next_id;
  const auto pass_some = [&](const Connection& db) {
    const Step step;
    // The part is tested in the result and not in WHERE, so that rows without it come out too.
    // Otherwise a single next() could run through a long stretch of them with no look at the
    // clock.
    Statement rows(db, R"(
      SELECT id, iif(instr(normalized_name, ?2), normalized_name, NULL) FROM team_entities
      WHERE team = ?1 AND id >= ?3 AND NOT is_deleted ORDER BY id)",
                   {team, part, next_id});
    while (rows.next()) {
      const std::string id = rows.row().text(0);
      if (auto name = rows.row().maybe_text(1)) found.emplace(std::move(*name), id);
      // Sorted by name, so the last one goes: of a, c and then b, with a limit of 2, a and b stay.
      if (found.size() > limit) found.erase(std::prev(found.end()));
      next_id = id + '\0';  // The next text after this one.
      if (step.is_over()) return true;
    }
    return false;
  };
  while (pass_some(database)) co_await others_go_first;

  std::vector<sync::RemoteEntity> entities;
  size_t bytes = 0;
  const auto add = [&](const Connection& db, const auto& entity) {
    // Tested before each entity, so the last one added may go beyond the limit.
    if (bytes > sync::kMostPayloadBytes) return;
    db.each(
        "SELECT name, kind, properties FROM team_entities WHERE team = ? AND id = ?",
        [&](const Row& row) {
          bytes += row.text(0).size() + row.text(2).size();
          entities.push_back(
              {entity.second, row.text(0), row.text(1), json::parse(row.text(2)), std::nullopt});
        },
        team, entity.second);
  };
  for (auto next = found.begin(); take_some(database, next, found.end(), add);) co_await others_go_first;
  co_await others_go_first;
  co_return entities;
}

}  // namespace quorva::service
