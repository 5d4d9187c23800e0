// Each team's log of changes to the knowledge graph, and the newest state of its entities. The log belongs to
// the team: it outlives the members who wrote it. All of these throw DatabaseError.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "service/http/steps.h"
#include "sync/protocol/graph_records.h"

namespace quorva::service {

void create_team_log_tables(const Connection& db);

// In a team a device belongs to the first member who pushes from it, for as long as they are one. Whoever
// could push under a colleague's device could, with one late stamp, hide a day of that colleague's changes
// from all.
bool claim_device(const Connection& db, const std::string& team, const std::string& device,
                  const std::string& account);

// Stores an event of this device; one that comes again is stored once. False when its stamp is unreadable,
// another device's, or over 24 hours ahead.
bool take_event(const Connection& db, const std::string& team, const std::string& device,
                const sync::SyncEvent& event);

// The other devices' events above this vector clock, in the order in which they came. It takes as long for a
// long log as for a short one.
Steps<sync::SyncPullResponse> pull_events(Database& database, const std::string& team,
                                          const std::string& device, const VectorClock& seen);

// Those that are not deleted and have this in their name, in any letter case. Large ones may be fewer than
// `limit`.
Steps<std::vector<sync::RemoteEntity>> search_team_entities(Database& database, const std::string& team,
                                                            const std::string& part, size_t limit);

}  // namespace quorva::service
