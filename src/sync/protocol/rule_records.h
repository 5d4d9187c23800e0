// What a device and the service tell each other in a rule sync: POST /api/rules/sync/.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "json/record.h"

namespace quorva::sync {

struct SyncRulePayload {
  std::string id;
  std::string name;
  std::optional<std::string> description;
  bool enabled = true;
  int32_t priority = 0;
  bool stop_on_match = true;
  std::optional<std::string> scope_folder_path;
  std::optional<std::string> scope_glob_pattern;
  std::string trigger_type;
  // These two stay as a device wrote them: it may know words that others do not.
  json::Value conditions;
  json::Value actions;
  std::optional<std::string> else_rule_id;
  bool is_public = false;
  bool is_template = false;
  int32_t schema_version = 0;
  std::optional<std::string> created_at;
  std::optional<std::string> updated_at;
  std::optional<std::string> last_executed_at;
  static const json::Record record;
};

// The times of rules are compared as times. One that is absent or unreadable is earlier than all others.
WallTime rule_time(const std::optional<std::string>& text);
std::optional<std::string> later_rule_time(const std::optional<std::string>& one,
                                           const std::optional<std::string>& other);

struct RuleSyncRequest {
  std::vector<json::Value> rules;           // Each a SyncRulePayload, or {"deleted": true, "id": ...}.
  std::optional<std::string> last_sync_at;  // Without it the device gets all that the account has.
  // What the account has confirmed to this device: its rules with their `updated_at`, and its deletions with
  // the service's time.
  std::map<std::string, std::string> confirmed;
  std::map<std::string, std::string> confirmed_deletions;
  static const json::Record record;
};

struct SyncResponse {
  std::vector<SyncRulePayload> rules;
  std::vector<std::string> deleted_ids;
  std::optional<std::string> sync_timestamp;  // By the service's clock.
  std::vector<std::string>
      missing_ids;  // Of `confirmed…`: a service that was restored from a copy lacks them.
  static const json::Record record;
};

}  // namespace quorva::sync
