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
  db.batch("CREATE INDEX IF NOT EXISTS deleted_account_rules ON account_rules (account) WHERE rule IS NULL");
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

int64_t account_rule_size(const Connection& db, const std::string& account, const std::string& id) {
  return db
      .first(
          "SELECT coalesce(octet_length(rule), 0) FROM account_rules WHERE account = ? AND id = ?",
          [](const Row& row) { return row.integer(0); }, account, id)
      .value_or(0);
}

int64_t account_rules_size(const Connection& db, const std::string& account) {
  return db
      .first(
          "SELECT coalesce(sum(octet_length(rule)), 0) FROM account_rules WHERE account = ?",
          [](const Row& row) { return row.integer(0); }, account)
      .value();
}

std::vector<std::string> changed_account_rules(const Connection& db, const std::string& account,
                                               std::optional<WallTime> since) {
  return db.all(
      "SELECT id FROM account_rules WHERE account = ? AND changed_at >= ? ORDER BY changed_at",
      [](const Row& row) { return row.text(0); }, account, since ? time_text(*since) : "");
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
  const std::string now = stored_now();
  if (db.run("UPDATE account_rules SET rule = NULL, changed_at = ? WHERE account = ? AND id = ?", now,
             account, id) > 0) {
    return;
  }
  db.run(R"(
    INSERT INTO account_rules (account, id, rule, changed_at) SELECT ?1, ?2, NULL, ?3
    WHERE (SELECT count(*) FROM (SELECT 1 FROM account_rules WHERE account = ?1 AND rule IS NULL LIMIT 1000)) < 1000)",
         account, id, now);
}

}  // namespace quorva::service
