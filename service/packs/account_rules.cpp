#include "service/packs/account_rules.h"

namespace quorva::service {

void create_account_rules_table(const Connection& db) {
  db.batch(R"(
    CREATE TABLE IF NOT EXISTS account_rules (
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      rule TEXT,  -- JSON, or NULL when it was deleted.
      PRIMARY KEY (account, id)
    );
  )");
  if (!db.exists("SELECT 1 FROM pragma_table_info('account_rules') WHERE name = 'changed_at'")) {
    db.batch("ALTER TABLE account_rules ADD COLUMN changed_at TEXT NOT NULL DEFAULT ''");
  }
}

std::optional<SyncRulePayload> account_rule(const Connection& db, const std::string& account,
                                            const std::string& id) {
  return db.first(
      "SELECT rule FROM account_rules WHERE account = ? AND id = ? AND rule IS NOT NULL",
      [](const Row& row) { return json::from_json<SyncRulePayload>(row.text(0)); }, account, id);
}

bool is_account_rule_deleted(const Connection& db, const std::string& account, const std::string& id) {
  return db.exists("SELECT 1 FROM account_rules WHERE account = ? AND id = ? AND rule IS NULL", account, id);
}

std::optional<std::string> account_rule_change_time(const Connection& db, const std::string& account,
                                                    const std::string& id) {
  return db.first(
      "SELECT changed_at FROM account_rules WHERE account = ? AND id = ?",
      [](const Row& row) { return row.text(0); }, account, id);
}

int64_t account_rules_size(const Connection& db, const std::string& account) {
  return db
      .first(
          "SELECT total(octet_length(rule)) FROM account_rules WHERE account = ?",
          [](const Row& row) { return static_cast<int64_t>(row.real(0)); }, account)
      .value();
}

sync::SyncResponse account_rule_changes(const Connection& db, const std::string& account,
                                        std::optional<WallTime> since) {
  sync::SyncResponse changes;
  db.each(
      "SELECT id, rule FROM account_rules WHERE account = ? AND changed_at >= ? ORDER BY changed_at",
      [&](const Row& row) {
        if (const auto rule = row.maybe_text(1)) {
          changes.rules.push_back(json::from_json<SyncRulePayload>(*rule));
        } else {
          changes.deleted_ids.push_back(row.text(0));
        }
      },
      account, since ? time_text(*since) : "");
  return changes;
}

void put_account_rule(const Connection& db, const std::string& account, const SyncRulePayload& rule) {
  db.run("INSERT OR REPLACE INTO account_rules (account, id, rule, changed_at) VALUES (?, ?, ?, ?)", account,
         rule.id, json::to_json_string(rule), stored_now());
}

void edit_account_rule(const Connection& db, const std::string& account, SyncRulePayload rule) {
  if (const auto replaced = account_rule(db, account, rule.id)) {
    const WallTime before = sync::rule_time(replaced->updated_at);
    if (sync::rule_time(rule.updated_at) <= before) {
      rule.updated_at = time_text(before + std::chrono::microseconds(1));
    }
  }
  put_account_rule(db, account, rule);
}

void delete_account_rule(const Connection& db, const std::string& account, const std::string& id) {
  db.run("INSERT OR REPLACE INTO account_rules (account, id, rule, changed_at) VALUES (?, ?, NULL, ?)",
         account, id, stored_now());
}

}  // namespace quorva::service
