#include "rules/commands.h"

#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

void add_storage_commands(CommandTable& table) {
  table.quick("get_rules", {"db"}, list_rules);
  table.quick("get_rule", {"db", "ruleId"}, load_rule);
  table.quick("create_rule", {"db", "rule"}, create_rule);
  table.quick("update_rule", {"db", "rule"}, update_rule);
  table.quick("delete_rule", {"db", "ruleId"}, delete_rule);
  table.quick("set_rule_enabled", {"db", "ruleId", "enabled"}, set_rule_enabled);
}

}  // namespace

void add_commands(CommandTable& table) {
  add_storage_commands(table);
}

}  // namespace quorva::rules
