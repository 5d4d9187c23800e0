// A rule as it is written: by the editor, a model, another device or a stranger. Its words are free texts
// here; canonical.h gives each its one spelling, and checks.h tells whether the rule can work.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva::rules {

struct Condition {
  std::string field;
  std::string comparator;
  json::Value value = {};
  std::optional<bool> case_sensitive = {};
  std::optional<bool> negate = {};
  static const json::Record record;
};

struct ConditionGroup {
  std::string op = "ALL";  // Or "ANY", "NONE".
  std::vector<Condition> conditions = {};
  std::vector<ConditionGroup> children = {};
  static const json::Record record;

  bool is_empty() const { return conditions.empty() && children.empty(); }
};

struct Action {
  std::optional<std::string> id = {};
  std::string action_type;
  json::Value params = {};
  bool continue_on_error = false;
  int32_t order_index = 0;
  static const json::Record record;
};

struct Rule {
  std::optional<std::string> id;
  std::string name;
  std::optional<std::string> description;
  bool enabled = true;
  int32_t priority = 100;     // Lower ones run first.
  bool stop_on_match = true;  // Later rules don't get the files that this one matched.
  std::optional<std::string> scope_folder_path;
  std::optional<std::string> scope_glob_pattern;
  std::string trigger_type = "manual";  // "on_change", or "once": see db/rules.h.
  ConditionGroup conditions;
  std::vector<Action> actions;
  std::optional<std::string> else_rule_id;
  bool is_public = false;
  bool is_template = false;
  int32_t schema_version = 1;
  std::optional<std::string> created_at;
  std::optional<std::string> updated_at;
  std::optional<std::string> last_executed_at;
  static const json::Record record;
};

}  // namespace quorva::rules
