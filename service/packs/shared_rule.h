// A rule as it lies in a pack: what its author reviewed, and nothing of their folder, trigger or times.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "rules/language/rule.h"
#include "service/packs/account_rules.h"

namespace quorva::service {

struct SharedRule {
  std::string id;  // The author's own, by which the next version of the pack finds its copies.
  std::string name;
  std::optional<std::string> description;
  int32_t priority = 0;
  bool stop_on_match = true;
  std::optional<std::string> scope_glob_pattern;
  int32_t schema_version = 1;
  rules::ConditionGroup conditions;
  std::vector<rules::Action> actions;
  static const json::Record record;
};

SharedRule share_rule(const SyncRulePayload& rule);  // Throws Refusal when a pack cannot hold all of it.
std::string logic_text(SharedRule rule);  // Equal for two that do the same, whatever they are called.
SyncRulePayload copy_of(const SharedRule& rule, std::string id);  // Turned on, and run only by hand.

// For people who think about importing a stranger's rule. They leave nothing out.
std::string condition_summary(const SharedRule& rule);
std::string action_summary(const SharedRule& rule);

}  // namespace quorva::service
