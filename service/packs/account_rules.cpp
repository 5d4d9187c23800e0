#include "service/packs/account_rules.h"

namespace quorva::service {

const json::Record SyncRulePayload::record{
    "SyncRulePayload",
    json::field("id", &SyncRulePayload::id),
    json::field("name", &SyncRulePayload::name),
    json::field("description", &SyncRulePayload::description),
    json::field("enabled", &SyncRulePayload::enabled),
    json::field("priority", &SyncRulePayload::priority).defaulted(),
    json::field("stop_on_match", &SyncRulePayload::stop_on_match).defaulted(),
    json::field("scope_folder_path", &SyncRulePayload::scope_folder_path),
    json::field("scope_glob_pattern", &SyncRulePayload::scope_glob_pattern),
    json::field("trigger_type", &SyncRulePayload::trigger_type).defaulted(),
    json::field("conditions", &SyncRulePayload::conditions),
    json::field("actions", &SyncRulePayload::actions),
    json::field("else_rule_id", &SyncRulePayload::else_rule_id),
    json::field("is_public", &SyncRulePayload::is_public).defaulted(),
    json::field("is_template", &SyncRulePayload::is_template).defaulted(),
    json::field("schema_version", &SyncRulePayload::schema_version).defaulted(),
    json::field("created_at", &SyncRulePayload::created_at),
    json::field("updated_at", &SyncRulePayload::updated_at),
    json::field("last_executed_at", &SyncRulePayload::last_executed_at).omit_empty(),
};

void create_account_rules_table(const Connection& db) {
  db.batch(R"(
    CREATE TABLE IF NOT EXISTS account_rules (
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      rule TEXT,  -- JSON, or NULL when it was deleted.
      PRIMARY KEY (account, id)
    );
  )");
}

std::optional<SyncRulePayload> account_rule(const Connection& db, const std::string& account,
                                            const std::string& id) {
  return db.first(
      "SELECT rule FROM account_rules WHERE account = ? AND id = ? AND rule IS NOT NULL",
      [](const Row& row) { return json::from_json<SyncRulePayload>(row.text(0)); }, account, id);
}

void put_account_rule(const Connection& db, const std::string& account, const SyncRulePayload& rule) {
  db.run("INSERT OR REPLACE INTO account_rules (account, id, rule) VALUES (?, ?, ?)", account, rule.id,
         json::to_json_string(rule));
}

void delete_account_rule(const Connection& db, const std::string& account, const std::string& id) {
  db.run("UPDATE account_rules SET rule = NULL WHERE account = ? AND id = ?", account, id);
}

}  // namespace quorva::service
