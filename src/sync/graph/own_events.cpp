/*
 * Finds the events of this device that a team's service has not taken yet, and keeps the mark that
 * tells them apart: the device's own entry in the team's vector clock. Pushing moves the mark
 * forward, and go_back_to() moves it back when the service knows less. renew_early_stamps() gives
 * new stamps to waiting events whose time is refused as too far off, after setting the clock back.
 */
#include "sync/graph/own_events.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "base/log.h"
#include "db/settings.h"
#include "knowledge/graph/hlc.h"

namespace quorva::sync {
namespace {

// The two numbers of a stamp are written as in idx_sync_events_stamp, so that the index is used.
constexpr std::string_view kSelectPending = R"sql(
  SELECT id, hlc, operation, target_type, target_id, payload,
         CAST(hlc AS INTEGER) AS wall_ms, CAST(substr(hlc, instr(hlc, ':') + 1) AS INTEGER) AS counter
  FROM sync_events WHERE node_id = ?1 AND wall_ms >= ?2 AND (wall_ms > ?2 OR counter > ?3) AND team = ?4
  ORDER BY wall_ms, counter)sql";

// What the person did: a join is told by more than the new name, and a deletion for each name that was read.
const std::string kCountPending = fmt::format(
    "SELECT COUNT(DISTINCT iif(operation = 'delete', target_id, id)) FROM ({})"
    " WHERE payload ->> '$.joined_to' IS NULL AND json_array_length(payload, '$.changed') IS NOT 0",
    kSelectPending);

// A missing or unreadable entry gives the default stamp. The [] may add an entry, but only to the
// copy loaded here.
HlcStamp last_pushed(const Connection& db, const TeamDevice& device) {
  return parse_if_hlc(load_vector_clock(db, device.team)[device.node]).value_or(HlcStamp());
}

std::vector<std::string> all_teams(const Connection& db) {
  return db.all("SELECT DISTINCT team FROM sync_events WHERE team IS NOT NULL",
                [](const Row& row) { return row.text(0); });
}

// A stamp is sound if it can be read and skew_refusal() has nothing against it.
bool is_sound(const std::string& hlc) {
  const auto stamp = parse_if_hlc(hlc);
  return stamp && !skew_refusal(*stamp);
}

// The clock goes back, but not behind what a service has taken, nor behind a sound stamp.
void set_clock_back(const Connection& db) {
  HlcStamp newest;
  const auto pass = [&](const std::string& hlc) {
    // A stamp that can't be read changes nothing, as `newest` is then compared with itself.
    newest = std::max(newest, parse_if_hlc(hlc).value_or(newest));
  };
  for (const std::string& team : all_teams(db)) {
    // Taken without asking whether they are sound: a new stamp that lies before a mark would count
    // as pushed already and not be sent.
    for (const auto& [node, hlc] : load_vector_clock(db, team)) pass(hlc);
  }
  db.each(
      "SELECT hlc FROM entities UNION ALL SELECT hlc FROM relationships UNION ALL SELECT hlc FROM "
      "sync_events",
      [&](const Row& row) {
        if (is_sound(row.text(0))) pass(row.text(0));
      });
  hlc_reset(db);
  // The reset forgets the clock's early time, and receiving `newest` brings it up again to where
  // new stamps have to follow.
  hlc_receive(db, newest);
}

}  // namespace

std::vector<SyncEvent> pending_sync_events(const Connection& db, const TeamDevice& device) {
  const HlcStamp since = last_pushed(db, device);
  EventBatch batch;
  // Compares numbers and not text, in which 1000:10 would come before 1000:9. After a mark of
  // 1000:5, both 1000:6 and 1001:0 are waiting, but 1000:5 is not. The order matters to push(),
  // which takes the accepted ones from the front.
  Statement rows(db, kSelectPending, {device.node, since.wall_ms, since.counter, device.team});
  while (!batch.is_full() && rows.next()) batch.add(rows.row());
  return std::move(batch.events);
}

// Everything of this device up to `last` counts as pushed from now on, so no earlier event of the
// team may still be waiting.
void mark_as_pushed(const Connection& db, const TeamDevice& device, const SyncEvent& last) {
  VectorClock clock = load_vector_clock(db, device.team);
  clock[device.node] = last.hlc;
  store_vector_clock(db, device.team, clock);
}

WaitingEvents count_waiting_events(const Connection& db, const TeamDevice& device) {
  WaitingEvents waiting;
  for (const std::string& team : all_teams(db)) {
    const HlcStamp since = last_pushed(db, {team, device.node});
    // A COUNT gives one row even when nothing waits, so there is a value to take. Two deletions of
    // the same target and one edit count as 2.
    const int64_t count = *db.first(
        kCountPending, [](const Row& row) { return row.integer(0); }, device.node, since.wall_ms,
        since.counter, team);
    if (team == device.team)
      waiting.here = count;
    else if (count > 0)
      waiting.for_other_teams[team] = count;
  }
  return waiting;
}

void go_back_to(const Connection& db, const TeamDevice& device, const VectorClock& service) {
  const auto entry = service.find(device.node);
  const HlcStamp known = parse_if_hlc(entry == service.end() ? "" : entry->second).value_or(HlcStamp());
  // Moves the mark back but not forward. If it is at 2000:0 and the service knows 1500:2, what
  // came after 1500:2 waits again; if the service has no entry, its stamp is the default one.
  if (known >= last_pushed(db, device)) return;
  log_warn("The service was restored from a copy, and gets again what it has lost");
  VectorClock clock = load_vector_clock(db, device.team);
  clock[device.node] = known.text();
  store_vector_clock(db, device.team, clock);
}

bool renew_early_stamps(const Connection& db, const std::string& node) {
  struct Early {
    std::string id, hlc;
  };
  std::map<std::string, HlcStamp> taken;  // By the teams.
  for (const std::string& team : all_teams(db)) taken[team] = last_pushed(db, {team, node});
  std::vector<Early> early;
  db.each(
      "SELECT id, hlc, coalesce(team, '') FROM sync_events WHERE node_id = ?"
      " ORDER BY CAST(hlc AS INTEGER), CAST(substr(hlc, instr(hlc, ':') + 1) AS INTEGER)",
      [&](const Row& row) {
        const auto stamp = parse_if_hlc(row.text(1));
        // An unreadable stamp is an empty optional, which is less than any value, so it is left
        // out here. Events up to the team's mark keep their stamps, because the service has them
        // already.
        if (is_sound(row.text(1)) || stamp <= taken[row.text(2)]) return;
        early.push_back({row.text(0), row.text(1)});
      },
      node);
  // Tells push() that sending again would bring the same refusal.
  if (early.empty()) return false;
  // In one transaction, so that a failure can't leave the clock set back with just some of the
  // events renewed.
  db.transaction([&] {
    set_clock_back(db);
    for (const Early& event : early) {
      // `early` is in the order of the old stamps and each tick comes after the last, so the
      // events keep their order. Rows that carry the old stamp are found by it and get the new one
      // along with their event.
      const std::string hlc = hlc_tick(db, node).text();
      db.run("UPDATE sync_events SET hlc = ? WHERE id = ?", hlc, event.id);
      db.run("UPDATE entities SET hlc = ? WHERE hlc = ?", hlc, event.hlc);
      db.run("UPDATE entity_words SET hlc = ? WHERE hlc = ?", hlc, event.hlc);
    }
  });
  return true;
}

}  // namespace quorva::sync
