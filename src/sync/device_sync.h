// This device's syncs. Any thread may ask for one. One of the rules and one of the graph can run side by
// side; a second of the same kind waits for the first. Nothing runs by itself: the pages say when.
#pragma once

#include <mutex>
#include <string>

#include "account/tokens.h"
#include "base/task.h"
#include "db/engine/database.h"

namespace quorva::sync {

struct KgSyncResult;
struct RuleSyncResult;

class DeviceSync {
 public:
  DeviceSync(Database& database, Tokens& tokens) : database_(database), tokens_(tokens) {}

  RuleSyncResult sync_rules(const std::string& token, const Run& run);
  RuleSyncResult retry_failed_syncs(const std::string& token, const Run& run);  // Only when a retry is due.
  KgSyncResult sync_knowledge_graph(const std::string& token, const std::string& team_id,
                                    const std::string& device_id, const Run& run);

 private:
  Database& database_;
  Tokens& tokens_;
  std::mutex rule_turn_;
  std::mutex graph_turn_;
};

}  // namespace quorva::sync
