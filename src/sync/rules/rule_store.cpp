/*
 * Stands between the rules table and the rule sync. On the way out it collects an account's unsent
 * rules and deletions, and marks them once they are taken. On the way in it merges, links and
 * removes rules that the service sent. A rule's sync_status says whether it waits, and a deletion
 * moves from rule_deletions to taken_rule_deletions when the service has it. Times decide between
 * two versions of a rule, and the account decides whether a rule may be touched at all.
 */
#include "sync/rules/rule_store.h"

#include "base/log.h"
#include "db/rules.h"
#include "sync/rules/canonical_rules.h"

namespace quorva::sync {
namespace {

// Conditions or actions that cannot be parsed are sent as an empty object or an empty list, and
// the rule is then sent as disabled, whatever its row says.
SyncRulePayload payload_of(const RuleRow& row) {
  const auto conditions = json::parse_if_json(row.conditions);
  const auto actions = json::parse_if_json(row.actions);
  return {.id = row.id,
          .name = row.name,
          .description = row.description,
          // A damaged rule counts as off here. Without its conditions it would move every file elsewhere.
          .enabled = row.enabled && conditions && actions,
          .priority = row.priority,
          .stop_on_match = row.stop_on_match,
          .scope_folder_path = row.scope_folder_path,
          .scope_glob_pattern = row.scope_glob_pattern,
          .trigger_type = row.trigger_type,
          .conditions = conditions.value_or(json::Value::Object()),
          .actions = actions.value_or(json::Value::Array()),
          .else_rule_id = row.else_rule_id,
          .is_public = row.is_public,
          .is_template = row.is_template,
          .schema_version = row.schema_version,
          .created_at = row.created_at,
          .updated_at = row.updated_at,
          .last_executed_at = row.last_executed_at};
}

struct LocalRule {
  std::optional<std::string> updated_at;
  std::optional<std::string> last_executed_at;
  std::string account;
};

std::optional<LocalRule> local_rule(const Connection& db, const std::string& id) {
  const auto read = [](const Row& row) {
    return LocalRule{row.maybe_text(0), row.maybe_text(1), row.text(2)};
  };
  return db.first("SELECT updated_at, last_executed_at, account FROM rules WHERE id = ?", read, id);
}

// No REPLACE: that deletes the old row, and with it the log of the rule's runs.
void write_remote_rule(const Connection& db, const std::string& account, const SyncRulePayload& rule,
                       const std::optional<std::string>& last_executed_at) {
  // The service may pass on another device's spelling, so the logic is made canonical before it is
  // stored.
  const RuleLogic logic = canonical_logic({rule.conditions, rule.actions});
  // A rule that is already here keeps its created_at and its account, as the update does not name
  // them. The rule's updated_at fills remote_updated_at too, so both agree after a merge. The else
  // rule is left empty because the rule it names may not have been written yet, and link_else_rule
  // sets it afterwards.
  db.run(R"sql(
    INSERT INTO rules (id, name, description, enabled, priority, stop_on_match, scope_folder_path,
                       scope_glob_pattern, trigger_type, conditions, actions, is_public, is_template,
                       schema_version, created_at, updated_at, remote_updated_at, last_executed_at, sync_status,
                       account)
    VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?16, ?17, 'synced',
            ?18)
    ON CONFLICT (id) DO UPDATE
    SET name = ?2, description = ?3, enabled = ?4, priority = ?5, stop_on_match = ?6, scope_folder_path = ?7,
        scope_glob_pattern = ?8, trigger_type = ?9, conditions = ?10, actions = ?11, is_public = ?12,
        is_template = ?13, schema_version = ?14, updated_at = ?16, remote_updated_at = ?16,
        last_executed_at = ?17, sync_status = 'synced', else_rule_id = NULL)sql",
         rule.id, rule.name, rule.description, rule.enabled, rule.priority, rule.stop_on_match,
         rule.scope_folder_path, rule.scope_glob_pattern, rule.trigger_type,
         json::to_json_string(logic.conditions), json::to_json_string(logic.actions), rule.is_public,
         rule.is_template, rule.schema_version, rule.created_at.value_or(stored_now()),
         rule.updated_at.value_or(""), last_executed_at, account);
}

// The query must give two text columns, key and value, and take the account as its one parameter.
// If a key came twice, the first value would stay.
std::map<std::string, std::string> map_of(const Connection& db, std::string_view sql,
                                          const std::string& account) {
  std::map<std::string, std::string> map;
  db.each(
      sql, [&](const Row& row) { map.emplace(row.text(0), row.text(1)); }, account);
  return map;
}

}  // namespace

UnsentRules unsent_rules(const Connection& db, const std::string& account) {
  UnsentRules unsent;
  for (const RuleRow& row : unsynced_rule_rows(db, account)) unsent.rules.push_back(payload_of(row));
  unsent.deleted_ids = db.all(
      "SELECT rule_id FROM rule_deletions WHERE account = ? ORDER BY deleted_at",
      [](const Row& row) { return row.text(0); }, account);
  return unsent;
}

// A rule is marked only if its updated_at is still the one that was sent. If it was sent as of
// 10:00 and edited at 10:01 while the call ran, the update matches no row and the edit stays
// pending.
void mark_as_sent(const Connection& db, const UnsentRules& sent, const std::string& time) {
  for (const SyncRulePayload& rule : sent.rules) {
    db.run(
        "UPDATE rules SET sync_status = 'synced', remote_updated_at = ?2 WHERE id = ?1 AND updated_at = ?2",
        rule.id, rule.updated_at);
  }
  for (const std::string& id : sent.deleted_ids) {
    // Copied before the row is deleted below, since the copy takes the account from that row. A
    // deletion taken earlier gets the new time.
    db.run(
        "INSERT OR REPLACE INTO taken_rule_deletions (rule_id, taken_at, account)"
        " SELECT rule_id, ?2, account FROM rule_deletions WHERE rule_id = ?1",
        id, time);
    db.run("DELETE FROM rule_deletions WHERE rule_id = ?", id);
  }
}

// Pending rules are left out, because the service does not have their present version. Rows
// without a time are left out as well, as the map needs a text for each.
std::map<std::string, std::string> confirmed_rules(const Connection& db, const std::string& account) {
  return map_of(db,
                "SELECT id, updated_at FROM rules WHERE sync_status = 'synced' AND updated_at IS NOT NULL"
                " AND account = ?",
                account);
}

std::map<std::string, std::string> confirmed_deletions(const Connection& db, const std::string& account) {
  return map_of(db, "SELECT rule_id, taken_at FROM taken_rule_deletions WHERE account = ?", account);
}

// An id may belong to a rule or to a deletion, so both statements run and the one that does not
// fit changes nothing.
void send_again(const Connection& db, const std::vector<std::string>& ids) {
  for (const std::string& id : ids) {
    db.run("UPDATE rules SET sync_status = 'pending', remote_updated_at = NULL WHERE id = ?", id);
    // SELECT * copies by position, so the columns of both tables must stay alike in number and
    // order. A deletion that already waits is kept as it is.
    db.run("INSERT OR IGNORE INTO rule_deletions SELECT * FROM taken_rule_deletions WHERE rule_id = ?", id);
  }
}

// The order of the checks matters. A rule that is here is judged by its account and then by its
// time, and deletions are looked at only for one that is not. With equal times the local rule
// stays, so a rule that comes back unchanged is not written again.
RuleMergeOutcome merge_remote_rule(const Connection& db, const std::string& account,
                                   const SyncRulePayload& rule) {
  if (const auto local = local_rule(db, rule.id)) {
    if (local->account != account) {
      log_info("Skipped remote rule {} (here it is another account's)", rule.id);
      return RuleMergeOutcome::kSkipped;
    }
    if (rule_time(rule.updated_at) <= rule_time(local->updated_at)) {
      log_info("Skipped remote rule {} (local is newer or equal)", rule.id);
      return RuleMergeOutcome::kSkipped;
    }
    // The later of the two run times is kept, so that taking over an edit does not lose a newer
    // run on this device.
    write_remote_rule(db, account, rule, later_rule_time(local->last_executed_at, rule.last_executed_at));
    log_info("Updated local rule from remote: {} (conflict resolved: remote wins)", rule.id);
    return RuleMergeOutcome::kUpdated;
  }
  // Without this check a rule deleted here would come back before the service has heard of its
  // deletion.
  if (db.exists("SELECT 1 FROM rule_deletions WHERE rule_id = ?", rule.id)) {
    log_info("Skipped remote rule {} (deleted here, deletion not yet accepted)", rule.id);
    return RuleMergeOutcome::kSkipped;
  }
  forget_rule_deletion(db, rule.id);  // It was deleted, and has come back with a rule pack.
  write_remote_rule(db, account, rule, rule.last_executed_at);
  log_info("Pulled new remote rule: {}", rule.id);
  return RuleMergeOutcome::kInserted;
}

// Call this after the rules of the same answer have been written. If the named rule is not in the
// table, the inner SELECT gives NULL, so the link stays empty and does not point to a missing
// rule.
void link_else_rule(const Connection& db, const SyncRulePayload& rule) {
  db.run("UPDATE rules SET else_rule_id = (SELECT id FROM rules WHERE id = ?2) WHERE id = ?1", rule.id,
         rule.else_rule_id);
}

// Answers false when the rule is absent or belongs to another account, which keeps it.
bool remove_remote_rule(const Connection& db, const std::string& account, const std::string& id) {
  return db.run("DELETE FROM rules WHERE id = ? AND account = ?", id, account) > 0;
}

}  // namespace quorva::sync
