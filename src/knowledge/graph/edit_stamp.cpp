/*
 * Makes the stamps for edits of the graph and writes the events that tell them to a team. Each
 * stamp takes a new tick of the clock, so events that share one must be given the same EditStamp.
 */
#include "knowledge/graph/edit_stamp.h"

#include <algorithm>

#include "account/device.h"
#include "base/bytes.h"
#include "base/clock.h"
#include "json/record.h"
#include "knowledge/graph/hlc.h"
#include "knowledge/graph/said_words.h"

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
  // An empty team is stored as NULL.
  db.run(
      "INSERT INTO sync_events (id, node_id, hlc, operation, target_type, target_id, payload, created_at, "
      "team)"
      " VALUES (?, ?, ?, ?, ?, ?, ?, ?, nullif(?, ''))",
      random_uuid(), stamp.node_id, stamp.hlc, change.operation, change.target_type, change.target_id,
      change.payload, stamp.now, team);
}

void tell_joined(const Connection& db, const std::string& node, const std::string& team,
                 const std::string& id, const std::string& other) {
  join_in_team(db, team, id, other);
  // The smaller id survives, whichever way round the two are given, so all devices choose alike:
  // "a1" and "b2" give a deletion of "b2" that names "a1".
  const auto& [survivor, loser] = std::minmax(id, other);
  const json::Value::Object payload{{"joined_to", survivor}};
  record_sync_event(db, make_edit_stamp(db, node), team,
                    {"delete", "entity", loser, json::to_json_string(json::Value(payload))});
}

}  // namespace quorva
