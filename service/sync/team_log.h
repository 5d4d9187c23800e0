// Each team's log of changes to the knowledge graph, and the newest state of its entities. The log belongs to
// the team: it outlives the members who wrote it. All of these throw DatabaseError.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sync/protocol/graph_records.h"

namespace quorva::service {

void create_team_log_tables(const Connection& db);

// In a team a device belongs to the first member who pushes from it, for as long as they are one. Whoever
// could push under a colleague's device could, with one late stamp, hide a day of that colleague's changes
// from all.
bool claim_device(const Connection& db, const std::string& team, const std::string& device,
                  const std::string& account);

// Takes events up to the first whose stamp is unreadable, another device's, or over 24 hours ahead. One that
// comes again is accepted and stored once.
sync::SyncPushResponse push_events(const Connection& db, const std::string& team,
                                   const sync::SyncPushRequest& push);

// The other devices' events above this vector clock, in the order in which they came. It takes as long for a
// long log as for a short one.
sync::SyncPullResponse pull_events(const Connection& db, const std::string& team, const std::string& device,
                                   const VectorClock& seen);

// Those that are not deleted and have this in their name, in any letter case.
std::vector<sync::RemoteEntity> search_team_entities(const Connection& db, const std::string& team,
                                                     const std::string& part, uint32_t limit);

}  // namespace quorva::service
