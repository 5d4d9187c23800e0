#include "knowledge/graph/edit_stamp.h"

#include <fmt/format.h>

#include "account/device.h"
#include "base/bytes.h"
#include "base/clock.h"

namespace quorva {
namespace {

std::string node_id() {
  try {
    return get_or_create_device_id();
  } catch (const Error&) {
    return "local";  // Such a device cannot sync, but its graph can be edited.
  }
}

}  // namespace

EditStamp make_edit_stamp() {
  return make_edit_stamp(node_id());
}

EditStamp make_edit_stamp(const std::string& node) {
  const WallTime now = wall_now();
  return {node, fmt::format("{}:0:{}", unix_millis(now), node), time_text(now)};
}

void record_sync_event(const Connection& db, const EditStamp& stamp, const SyncEvent& event) {
  db.run(
      "INSERT INTO sync_events (id, node_id, hlc, operation, target_type, target_id, payload, created_at)"
      " VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
      random_uuid(), stamp.node_id, stamp.hlc, event.operation, event.target_type, event.target_id,
      event.payload, stamp.now);
}

}  // namespace quorva
