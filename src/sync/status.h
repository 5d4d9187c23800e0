// How the sync stands, and what it did lately. Both only read the database.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "json/sentence.h"
#include "sync/graph/own_events.h"

namespace quorva::sync {

struct SyncStatus {
  int64_t rules_pending = 0;  // With the deletions that wait.
  int64_t rules_failed = 0;
  int64_t rules_synced = 0;
  int64_t kg_events_count = 0;  // All that were recorded, pushed or not.
  std::optional<std::string> last_sync_at;
  std::optional<std::string> last_failure_at;
  std::optional<Sentence> last_failure_error;
  int64_t corrections_pending = 0;  // The next sync takes them to the present team.
  // Made for other teams, by their ids: they wait until the person works there again.
  std::map<std::string, int64_t> corrections_elsewhere;
  static const json::Record record;
};
// Counts the rules of this account, and the events of `device_id`, or of all. `present` is this device in the
// present team. Throws Error.
SyncStatus get_sync_status(const Connection& db, const std::string& account,
                           const std::optional<std::string>& device_id, const TeamDevice& present);

struct SyncHistoryEntry {
  std::string id;
  std::string kind;  // "event" for a change of the graph, "failure" for a rule that was not sent.
  std::string operation;
  std::string target_type;
  std::string target_id;
  bool success = false;
  std::optional<Sentence> error;
  std::string created_at;
  static const json::Record record;
};
// The newest first: 50 without a limit, and from 1 to 200.
std::vector<SyncHistoryEntry> get_sync_history(const Connection& db, std::optional<int64_t> limit);

}  // namespace quorva::sync
