// Rules, written in one line: rule_of({{"ext", "is", "pdf"}}, {move_to("Bills"), tag_with("paid")})
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "rules/language/rule.h"

namespace quorva::rules {

// Both arguments are taken by value, so a temporary moves all the way into the action without a
// copy.
inline Action action_of(std::string type, json::Value::Object params) {
  return {.action_type = std::move(type), .params = std::move(params)};
}
inline Action move_to(const std::string& destination) {
  return action_of("MOVE", {{"destination", destination}});
}
inline Action rename_to(const std::string& pattern) {
  return action_of("RENAME", {{"pattern", pattern}});
}
// Shares the type "RENAME" with rename_to, so just the keys tell the two apart: find and replace
// here, pattern there.
inline Action replace_in_name(const std::string& find, const std::string& replace) {
  return action_of("RENAME", {{"find", find}, {"replace", replace}});
}
// The mode is written out even if the caller omits it: tag_with("paid") carries mode "add".
inline Action tag_with(const std::string& tags, const std::string& mode = "add") {
  return action_of("TAG", {{"tags", tags}, {"mode", mode}});
}

// Rules built here share one name, so a test that tells rules apart by name must set it
// afterwards.
inline Rule rule_of(std::vector<Condition> conditions, std::vector<Action> actions) {
  Rule rule;
  rule.name = "Tidy";
  rule.conditions.conditions = std::move(conditions);
  rule.actions = std::move(actions);
  return rule;
}

}  // namespace quorva::rules
