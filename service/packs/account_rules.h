// The rules that each account has. Packs are published from them and imported into them; rule sync carries
// them to and from the account's devices.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva::service {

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
  json::Value
      conditions;  // As a device wrote them, as the next: it may know words that the service does not.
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

void create_account_rules_table(const Connection& db);

std::optional<SyncRulePayload> account_rule(const Connection& db, const std::string& account,
                                            const std::string& id);
void put_account_rule(const Connection& db, const std::string& account, const SyncRulePayload& rule);
// Its id stays as a tombstone, for the devices that still have the rule.
void delete_account_rule(const Connection& db, const std::string& account, const std::string& id);

}  // namespace quorva::service
