// This device's changes of the graph that a team lacks: those that were made for it, above this device's
// entry of its vector clock.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sync/protocol/graph_records.h"

namespace quorva::sync {

// This device in one team. What was made for another team, or for none, never goes there.
struct TeamDevice {
  std::string team;
  std::string node;
};

// As many as one push takes, in the order of their stamps.
std::vector<SyncEvent> pending_sync_events(const Connection& db, const TeamDevice& device);
void mark_as_pushed(const Connection& db, const TeamDevice& device, const SyncEvent& last);

struct WaitingEvents {  // Corrections, as the person counts them.
  int64_t here = 0;
  std::map<std::string, int64_t> for_other_teams;  // By their ids.
};
WaitingEvents count_waiting_events(const Connection& db, const TeamDevice& device);

// The service has no later stamp of this device than this. What it had taken beyond, and lost when it was
// restored from a copy, waits again.
void go_back_to(const Connection& db, const TeamDevice& device, const VectorClock& service);

// For when the computer's clock was far ahead and has been put right: the service would refuse the stamps of
// that time until it has come. All that no team has got are made anew, in their order. Answers whether there
// were any.
bool renew_early_stamps(const Connection& db, const std::string& node);

}  // namespace quorva::sync
