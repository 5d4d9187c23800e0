/*
 * Runs the syncs one at a time by kind. Each method takes the lock of its kind, then calls the
 * free function of namespace sync that does the work.
 */
#include "sync/device_sync.h"

#include "base/log.h"
#include "base/meaning.h"
#include "sync/graph/graph_sync.h"
#include "sync/rules/failures.h"
#include "sync/rules/rule_sync.h"

namespace quorva::sync {

RuleSyncResult DeviceSync::sync_rules(const std::string& token, const Run& run) {
  const std::lock_guard turn(rule_turn_);
  return sync::sync_rules(database_, {tokens_, token, run});
}

RuleSyncResult DeviceSync::retry_failed_syncs(const std::string& token, const Run& run) {
  const std::lock_guard turn(rule_turn_);
  try {
    // Calls the free function and not the method above: that would lock `rule_turn_` again on the
    // same thread, which std::mutex does not allow.
    if (take_due_failures(database_)) return sync::sync_rules(database_, {tokens_, token, run});
  } catch (const DatabaseError& error) {
    // Also reached when the sync itself fails in the database, since it runs inside the same try.
    throw Error(meaning(error.sentence(), fmt::format("Retry sync failed: {}", error.what())));
  }
  log_info("No failed syncs to retry");
  return {};
}

KgSyncResult DeviceSync::sync_knowledge_graph(const std::string& token, const std::string& team_id,
                                              const std::string& device_id, const Run& run) {
  const std::lock_guard turn(graph_turn_);
  return sync::sync_knowledge_graph(database_, {tokens_, token, run, team_id}, device_id);
}

}  // namespace quorva::sync
