#include "sync/graph/own_events.h"

#include <algorithm>

#include "base/log.h"
#include "db/settings.h"
#include "knowledge/graph/hlc.h"
#include "sync/line/counterpart.h"

namespace quorva::sync {
namespace {

// The two numbers of a stamp are written as in idx_sync_events_stamp, so that the index is used.
constexpr std::string_view kSelectPending = R"sql(
  SELECT id, hlc, operation, target_type, target_id, payload,
         CAST(hlc AS INTEGER) AS wall_ms, CAST(substr(hlc, instr(hlc, ':') + 1) AS INTEGER) AS counter
  FROM sync_events WHERE node_id = ?1 AND wall_ms >= ?2 AND (wall_ms > ?2 OR counter > ?3)
  ORDER BY wall_ms, counter)sql";

HlcStamp last_pushed(const Connection& db, const std::string& node) {
  return parse_if_hlc(load_vector_clock(db)[node]).value_or(HlcStamp());
}

bool is_sound(const std::string& hlc) {
  const auto stamp = parse_if_hlc(hlc);
  return stamp && !skew_refusal(*stamp);
}

// The clock goes back, but not behind what the service has taken, nor behind a sound stamp.
void set_clock_back(const Connection& db) {
  HlcStamp newest;
  const auto pass = [&](const std::string& hlc) {
    newest = std::max(newest, parse_if_hlc(hlc).value_or(newest));
  };
  for (const auto& [node, hlc] : load_vector_clock(db)) pass(hlc);
  db.each(
      "SELECT hlc FROM entities UNION ALL SELECT hlc FROM relationships UNION ALL SELECT hlc FROM "
      "sync_events",
      [&](const Row& row) {
        if (is_sound(row.text(0))) pass(row.text(0));
      });
  hlc_reset(db);
  hlc_receive(db, newest);
}

}  // namespace

std::vector<SyncEvent> pending_sync_events(const Connection& db, const std::string& node) {
  const HlcStamp since = last_pushed(db, node);
  EventBatch batch;
  Statement rows(db, kSelectPending, {node, since.wall_ms, since.counter});
  while (!batch.is_full() && rows.next()) batch.add(rows.row());
  return std::move(batch.events);
}

void mark_as_pushed(const Connection& db, const std::string& node, const SyncEvent& last) {
  VectorClock clock = load_vector_clock(db);
  clock[node] = last.hlc;
  store_vector_clock(db, clock);
}

void go_back_to(const Connection& db, const std::string& node, const VectorClock& service) {
  const auto stamp_in = [](const std::string& text) { return parse_if_hlc(text).value_or(HlcStamp()); };
  const auto entry = service.find(node);
  const HlcStamp known = std::max(stamp_in(entry == service.end() ? "" : entry->second),
                                  stamp_in(read_setting(db, kTeamSinceKey).value_or("")));
  VectorClock clock = load_vector_clock(db);
  if (known >= stamp_in(clock[node])) return;
  log_warn("The service was restored from a copy, and gets again what it has lost");
  clock[node] = known.text();
  store_vector_clock(db, clock);
}

bool renew_early_stamps(const Connection& db, const std::string& node) {
  struct Early {
    std::string id, hlc, target_id;
  };
  const HlcStamp since = last_pushed(db, node);
  auto early = db.all(
      kSelectPending,
      [](const Row& row) {
        return Early{row.text(0), row.text(1), row.text(4)};
      },
      node, since.wall_ms, since.counter);
  std::erase_if(early, [](const Early& event) { return is_sound(event.hlc); });
  if (early.empty()) return false;
  db.transaction([&] {
    set_clock_back(db);
    for (const Early& event : early) {
      const std::string hlc = hlc_tick(db, node).text();
      db.run("UPDATE sync_events SET hlc = ? WHERE id = ?", hlc, event.id);
      db.run("UPDATE entities SET hlc = ? WHERE id = ? AND hlc = ?", hlc, event.target_id, event.hlc);
    }
  });
  return true;
}

}  // namespace quorva::sync
