/*
 * Turns the conditions and actions of a rule into the engine's own form by reading them into its
 * types and writing them out again. Rules that are written by a sync pass through canonical_logic
 * one by one, and the stored ones are converted in a single pass, which a setting marks as done.
 */
#include "sync/rules/canonical_rules.h"

#include <algorithm>

#include "base/log.h"
#include "db/settings.h"
#include "rules/language/canonical.h"

namespace quorva::sync {
namespace {

constexpr std::string_view kDoneKey = "rules_canonicalized_v1";

// The optionals are empty when the stored text is no JSON. Such a rule is left as it is.
struct StoredRule {
  std::string id;
  std::optional<json::Value> conditions;
  std::optional<json::Value> actions;
};

StoredRule read_stored_rule(const Row& row) {
  return {row.text(0), json::parse_if_json(row.text(1)), json::parse_if_json(row.text(2))};
}

// Answers whether it was rewritten. One that is not is still understood when it is read.
bool rewrite(const Connection& db, const StoredRule& rule) {
  if (!rule.conditions || !rule.actions) return false;
  const RuleLogic written{*rule.conditions, *rule.actions};
  const RuleLogic logic = canonical_logic(written);
  // A rule that already has the canonical form is not written. A failed update answers false, and
  // the pass goes on with the next rule.
  return logic != written &&
         db.try_run("UPDATE rules SET conditions = ?, actions = ? WHERE id = ?",
                    json::to_json_string(logic.conditions), json::to_json_string(logic.actions), rule.id);
}

}  // namespace

RuleLogic canonical_logic(const RuleLogic& written) {
  rules::Rule rule;
  try {
    rule.conditions = json::from_json<rules::ConditionGroup>(written.conditions);
    rule.actions = json::from_json<std::vector<rules::Action>>(written.actions);
  } catch (const json::ReadError&) {
    return written;
  }
  // They run in the order of their numbers, and the canonical form numbers them as they stand.
  std::ranges::stable_sort(rule.actions, {}, &rules::Action::order_index);
  // The actions are sorted by now: those numbered 5, 2, 2 stand as 2, 2, 5, with the equal ones in
  // their former order.
  rules::canonicalize_rule(rule);
  return {json::to_json_value(rule.conditions), json::to_json_value(rule.actions)};
}

void canonicalize_stored_rules_once(Database& database) {
  const Connection db(database);
  if (read_setting_if_readable(db, kDoneKey) == "true") return;
  try {
    int rewritten = 0;
    for (const auto& rule : db.all_readable("SELECT id, conditions, actions FROM rules", read_stored_rule)) {
      rewritten += rewrite(db, rule);
    }
    if (rewritten > 0) log_info("Canonicalized {} stored rule(s) into the engine's vocabulary", rewritten);
    // Set after the loop, so a DatabaseError on the way leaves the pass to be done again. That
    // does no harm, as rules converted before are then equal to their canonical form.
    write_setting(db, kDoneKey, "true");
  } catch (const DatabaseError& error) {
    log_warn("Could not read rules for canonicalization: {}", error.what());  // The next start tries again.
  }
}

}  // namespace quorva::sync
