// Applies the changes that other devices made to the graph. For each entity and relationship the change with
// the greatest stamp stays (last writer wins), so their order does not matter, nor how often they come.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sync/graph/own_events.h"
#include "sync/protocol/graph_records.h"

namespace quorva::sync {

struct ApplyCounts {
  uint32_t applied = 0;    // Added or deleted something.
  uint32_t conflicts = 0;  // Replaced what was here.
  uint32_t skipped = 0;
  bool has_moved = false;  // The vector clock, so that the next pull brings other events.
  // Why events were refused, by their ids. One that is too far ahead comes again, with all later ones of its
  // device.
  std::map<std::string, Sentence> refused = {};
};

// One transaction, which also moves the team's vector clock. Throws DatabaseError.
ApplyCounts apply_remote_sync_events(const Connection& db, const TeamDevice& device,
                                     const std::vector<SyncEvent>& events);

}  // namespace quorva::sync
