#include "rules/run/stored_rules.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "db/or_throw.h"
#include "db/rules.h"
#include "json/sentence.h"
#include "knowledge/reading/permission.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/problems.h"
#include "rules/run/moved_folders.h"
#include "rules/run/run_phrases.h"

namespace quorva::rules {
namespace {

Error not_found(const std::string& id) {
  return Error(kRuleGone, {{"rule", id}});
}

template <class T>
bool read_column(std::string_view column, const std::string& text, T& out) {
  try {
    out = json::from_json<T>(text);
    return true;
  } catch (const json::ReadError&) {  // Its text would quote the rule.
    log_warn("Stored rule has unreadable {}, treating it as disabled", column);
    return false;
  }
}

// The members that a rule and its row have alike.
template <class To, class From>
To with_plain_members(const From& from) {
  To to;
  to.name = from.name;
  to.description = from.description;
  to.enabled = from.enabled;
  to.priority = from.priority;
  to.stop_on_match = from.stop_on_match;
  to.scope_folder_path = from.scope_folder_path;
  to.scope_glob_pattern = from.scope_glob_pattern;
  to.trigger_type = from.trigger_type;
  to.else_rule_id = from.else_rule_id;
  to.is_public = from.is_public;
  to.is_template = from.is_template;
  to.schema_version = from.schema_version;
  to.created_at = from.created_at;
  to.updated_at = from.updated_at;
  to.last_executed_at = from.last_executed_at;
  return to;
}

Rule rule_from_row(const RuleRow& row) {
  Rule rule = with_plain_members<Rule>(row);
  rule.id = row.id;
  if (!read_column("conditions", row.conditions, rule.conditions)) rule.enabled = false;
  if (!read_column("actions", row.actions, rule.actions)) rule.enabled = false;
  std::ranges::stable_sort(rule.actions, {}, &Action::order_index);
  return rule;
}

Rule read_rule(Database& db, const std::string& id) {
  const auto row = or_throw(kRuleNotRead, {{"rule", id}}, [&] { return rule_row(db, id); });
  if (!row) throw not_found(id);
  return rule_from_row(*row);
}

RuleRow row_of(const Rule& rule) {
  RuleRow row = with_plain_members<RuleRow>(rule);
  row.id = *rule.id;
  row.conditions = json::to_json_string(rule.conditions);
  row.actions = json::to_json_string(rule.actions);
  return row;
}

// Then nobody needs to be told how to let Quorva read some.
bool has_read_files(const Connection& db) {
  return is_content_analysis_enabled(db) &&
         db.first("SELECT 1 FROM entity_mentions LIMIT 1", [](const Row&) { return true; });
}

RuleSaveResult ready_to_save(Database& db, Rule rule) {
  canonicalize_rule(rule);
  std::vector<Sentence> warnings = rule_warnings(rule);
  std::erase_if(warnings, [&](const Sentence& warning) {
    return warning.code == kUsesEntities.code && or_throw(kRulesNotRead, [&] { return has_read_files(db); });
  });
  return {std::move(rule), std::move(warnings)};
}

}  // namespace

const json::Record RuleSaveResult::record{
    "RuleSaveResult",
    json::field("rule", &RuleSaveResult::rule),
    json::field("warnings", &RuleSaveResult::warnings),
    json::phrase_field("warningPhrases", &RuleSaveResult::warnings),
};

std::vector<Rule> list_rules(Database& db) {
  return_to_old_folders(db);
  std::vector<Rule> rules;
  for (const RuleRow& row : or_throw(kRulesNotRead, [&] { return rule_rows(db); }))
    rules.push_back(rule_from_row(row));
  return rules;
}

Rule load_rule(Database& db, const std::string& id) {
  return_to_old_folders(db);
  return read_rule(db, id);
}

RuleSaveResult create_rule(Database& db, Rule rule, const std::string& account) {
  if (!rule.id) rule.id = random_uuid();
  RuleSaveResult saved = ready_to_save(db, std::move(rule));
  saved.rule.created_at = saved.rule.updated_at = stored_now();
  saved.rule.last_executed_at.reset();
  or_throw(kRuleNotAdded, [&] { insert_rule_row(db, row_of(saved.rule), account); });
  log_info("Created rule: {}", *saved.rule.id);
  return saved;
}

RuleSaveResult update_rule(Database& database, Rule rule, const std::string& account) {
  if (!rule.id) throw ProgramError("Rule must have an id to update");
  RuleSaveResult saved = ready_to_save(database, std::move(rule));
  const bool is_there = or_throw(kRuleNotChanged, [&] {
    const Connection db(database);  // No sync comes between the two steps.
    saved.rule.updated_at = rule_edit_time(db, *saved.rule.id, account);
    return update_rule_row(db, row_of(saved.rule));
  });
  if (!is_there) throw not_found(*saved.rule.id);
  return saved;
}

void set_rule_enabled(Database& db, const std::string& id, bool enabled, const std::string& account) {
  if (!or_throw(kRuleNotChanged, [&] { return set_rule_row_enabled(db, id, enabled, account); }))
    throw not_found(id);
  log_info("Rule {} {}", id, enabled ? "enabled" : "disabled");
}

void delete_rule(Database& db, const std::string& id, const std::string& account) {
  if (!or_throw(kRuleNotDeleted, [&] { return delete_rule_row(db, id, account); })) throw not_found(id);
  log_info("Deleted rule: {}", id);
}

RulesInOrder load_rules_in_order(Database& db, const std::vector<std::string>& ids) {
  return_to_old_folders(db);
  RulesInOrder loaded;
  std::set<std::string_view> seen;
  for (const std::string& id : ids) {
    if (!seen.insert(id).second) continue;
    try {
      if (Rule rule = read_rule(db, id); rule.enabled) loaded.rules.push_back(std::move(rule));
    } catch (const Error& error) {
      log_warn("execute_rules: skipping rule {} (load failed: {})", id, error.what());
      loaded.load_errors.push_back(error.sentence());
    }
  }
  // As rule_rows has them, and so on each device of the person.
  std::ranges::sort(loaded.rules, {},
                    [](const Rule& rule) { return std::tie(rule.priority, rule.created_at, rule.id); });
  return loaded;
}

std::string stamp_of(const RulesInOrder& loaded) {
  json::Value::Array rules;
  for (const Rule& rule : loaded.rules) {
    rules.push_back(json::Value::Object{{"id", rule.id.value_or("")},
                                        {"stopOnMatch", rule.stop_on_match},
                                        {"folder", rule.scope_folder_path.value_or("")},
                                        {"pattern", rule.scope_glob_pattern.value_or("")},
                                        {"conditions", json::to_json_value(rule.conditions)},
                                        {"actions", json::to_json_value(rule.actions)}});
  }
  return hex(sha256(json::to_json_string(json::Value(std::move(rules)))));
}

}  // namespace quorva::rules
