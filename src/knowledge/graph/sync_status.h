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

struct KgSyncStatus {
  uint32_t pending_events = 0;
  std::optional<std::string> last_sync_at;
  std::map<std::string, std::string> vector_clock;  // The last stamp that was seen of each device.
  static const json::Record record;
};

// Never fails: what cannot be read counts as not there.
KgSyncStatus kg_sync_status(const Connection& db, std::string_view device_id);

}  // namespace quorva
