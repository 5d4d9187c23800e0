// This device's changes of the graph that no team has yet: those above its own entry of the vector clock.
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sync/protocol/graph_records.h"

namespace quorva::sync {

// As many as one push takes, in the order of their stamps.
std::vector<SyncEvent> pending_sync_events(const Connection& db, const std::string& node);
void mark_as_pushed(const Connection& db, const std::string& node, const SyncEvent& last);

// The service has no later stamp of this device than this. What it had taken beyond, and lost when it was
// restored from a copy, waits again; not what went to an earlier team.
void go_back_to(const Connection& db, const std::string& node, const VectorClock& service);

// For when the computer's clock was far ahead and has been put right: the service would refuse the stamps of
// that time until it has come. They are made anew, in their order. Answers whether there were any.
bool renew_early_stamps(const Connection& db, const std::string& node);

}  // namespace quorva::sync
