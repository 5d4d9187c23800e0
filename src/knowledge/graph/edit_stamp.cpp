#include "knowledge/graph/edit_stamp.h"

#include "account/device.h"
#include "base/bytes.h"
#include "base/clock.h"
#include "knowledge/graph/hlc.h"
#include "knowledge/graph/joined_entities.h"

namespace quorva {

std::string own_node_id() {
  try {
    return get_or_create_device_id();
  } catch (const Error&) {
    return "local";  // Such a device cannot sync, but its graph can be edited.
  }
}

EditStamp make_edit_stamp(const Connection& db, const std::string& node) {
  return {node, hlc_tick(db, node).text(), time_text(wall_now())};
}

void record_sync_event(const Connection& db, const EditStamp& stamp, const std::string& team,
                       const GraphChange& change) {
  db.run(
      "INSERT INTO sync_events (id, node_id, hlc, operation, target_type, target_id, payload, created_at, "
      "team)"
      " VALUES (?, ?, ?, ?, ?, ?, ?, ?, nullif(?, ''))",
      random_uuid(), stamp.node_id, stamp.hlc, change.operation, change.target_type, change.target_id,
      change.payload, stamp.now, team);
  if (change.target_type == "entity") note_team_knows(db, team, change.target_id);
}

}  // namespace quorva
