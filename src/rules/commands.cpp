#include "rules/commands.h"

#include "rules/authoring/rule_packs.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

void add_pack_commands(CommandTable& table) {
  table.task("get_rule_packs", {"token"}, get_rule_packs);
  table.task("get_rule_pack", {"token", "packId"}, get_rule_pack);
  table.task("vote_rule_pack", {"token", "packId"}, vote_rule_pack);
  table.task("unvote_rule_pack", {"token", "packId"}, unvote_rule_pack);
  table.task("import_rule_pack", {"db", "token", "packId"}, import_rule_pack);
  table.task("publish_rule_pack", {"token", "data"}, publish_rule_pack);
  table.task("get_discovery_notifications", {"token"}, get_discovery_notifications);
  table.task("get_creator", {"token", "creatorId"}, get_creator);
}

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
  add_pack_commands(table);
  add_storage_commands(table);
}

}  // namespace quorva::rules
