/*
 * Gathers the state of sharing from the events table and from two settings, one of them kept apart
 * for each team. A failed count or an unreadable clock falls back to 0 or to an empty clock, so
 * that the status can still be shown.
 */
#include "knowledge/graph/sync_status.h"

#include <fmt/format.h>

#include "db/settings.h"

namespace quorva {

const json::Record KgSyncStatus::record{
    "KgSyncStatus",
    json::field("pendingEvents", &KgSyncStatus::pending_events),
    json::field("lastSyncAt", &KgSyncStatus::last_sync_at),
    json::field("vectorClock", &KgSyncStatus::vector_clock),
};

namespace {

// For team "t1" the setting is "vector_clock:t1". Loading and storing must both use this, or a
// stored clock is not found again.
std::string clock_key(std::string_view team) {
  return fmt::format("vector_clock:{}", team);
}

uint32_t count_device_sync_events(const Connection& db, std::string_view device_id) {
  try {
    // COUNT gives a row even when nothing matches, so there is a value to dereference. It counts
    // this device's events for all teams together.
    return *db.first(
        "SELECT COUNT(*) FROM sync_events WHERE node_id = ?",
        [](const Row& row) { return static_cast<uint32_t>(row.integer(0)); }, device_id);
  } catch (const DatabaseError&) {
    return 0;
  }
}

}  // namespace

VectorClock load_vector_clock(const Connection& db, std::string_view team) {
  try {
    return json::from_json<VectorClock>(read_setting_if_readable(db, clock_key(team)).value_or("{}"));
  } catch (const json::ReadError&) {
    return {};
  }
}

void store_vector_clock(const Connection& db, std::string_view team, const VectorClock& clock) {
  write_setting(db, clock_key(team), json::to_json_string(clock));
}

KgSyncStatus kg_sync_status(const Connection& db, std::string_view team, std::string_view device_id) {
  return {count_device_sync_events(db, device_id), read_setting_if_readable(db, kLastKgSyncKey),
          load_vector_clock(db, team)};
}

}  // namespace quorva
