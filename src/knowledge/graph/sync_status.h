// How far this device has come with sharing its changes of the graph.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

inline constexpr std::string_view kLastKgSyncKey = "last_kg_sync";  // A setting.

// Of one team: for each other device the last stamp that was handled here, and for this one the last that the
// team has taken.
using VectorClock = std::map<std::string, std::string>;
VectorClock load_vector_clock(const Connection& db, std::string_view team);  // Empty if it can't be read.
void store_vector_clock(const Connection& db, std::string_view team, const VectorClock& clock);

struct KgSyncStatus {
  uint32_t pending_events = 0;
  std::optional<std::string> last_sync_at;
  VectorClock vector_clock;
  static const json::Record record;
};

// Never fails: what cannot be read counts as not there.
KgSyncStatus kg_sync_status(const Connection& db, std::string_view team, std::string_view device_id);

}  // namespace quorva
