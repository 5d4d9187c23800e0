// The rules that a person keeps. Saving makes a rule canonical and refuses one that has problems. A stored
// rule that can't be read is handed out as turned off. Whoever reads rules first lets them return to their
// old folders, which asks the disks (moved_folders.h). All of these throw Error.
#pragma once

#include <string>
#include <vector>

#include "base/phrase.h"
#include "db/engine/database.h"
#include "json/sentence.h"
#include "rules/language/rule.h"

namespace quorva::rules {

std::vector<Rule> list_rules(Database& db);  // In the order in which they run.
Rule load_rule(Database& db, const std::string& id);

struct RuleSaveResult {
  Rule rule;  // As it was stored.
  std::vector<Sentence> warnings;
  static const json::Record record;
};
// `account` is the address of whoever does it. What that means for another's rule, db/rules.h tells.
RuleSaveResult create_rule(Database& db, Rule rule, const std::string& account = "");
RuleSaveResult update_rule(Database& db, Rule rule, const std::string& account = "");
void set_rule_enabled(Database& db, const std::string& id, bool enabled, const std::string& account = "");
void delete_rule(Database& db, const std::string& id, const std::string& account = "");

// Of these rules, those that are turned on, in the order in which they run. Never throws.
struct RulesInOrder {
  std::vector<Rule> rules;
  std::vector<Sentence> load_errors;
};
RulesInOrder load_rules_in_order(Database& db, const std::vector<std::string>& ids);

// Another one once these would do something else with a file, or in another order.
std::string stamp_of(const RulesInOrder& loaded);

}  // namespace quorva::rules
