/*
 * Ties the members of a rule and its parts to their JSON keys. Rule's record takes in a
 * ConditionGroup and a list of Actions, and a group takes in its Conditions and further groups, so
 * one record describes the whole tree. The first name of a field is its main key, and also() adds
 * other spellings for it.
 */
#include "rules/language/rule.h"

#include "json/words.h"

namespace quorva::rules {

// The value may be left out, but not the field or the comparator. Whether a comparison needs a
// value is a later question: see kLacksValue.
const json::Record Condition::record{
    "Condition",
    json::field("field", &Condition::field).also("key").also("type"),
    json::field("comparator", &Condition::comparator).also("op").also("operator"),
    json::field("value", &Condition::value).also("values").defaulted(),
    json::field("case_sensitive", &Condition::case_sensitive).omit_empty(),
    json::field("negate", &Condition::negate).defaulted().omit_empty(),
};

// “children” holds groups again, to any depth. Without an “operator” the group keeps “ALL”.
const json::Record ConditionGroup::record{
    "ConditionGroup",
    json::field("operator", &ConditionGroup::op).defaulted(),
    json::field("conditions", &ConditionGroup::conditions).defaulted().omit_empty(),
    json::field("children", &ConditionGroup::children).defaulted().omit_empty(),
};

// “params” stays raw JSON, so a Move without a destination can still be read here and be reported
// later.
const json::Record Action::record{
    "Action",
    json::field("id", &Action::id).omit_empty(),
    json::field("actionType", &Action::action_type).also("action_type").also("type"),
    json::field("params", &Action::params).defaulted(),
    json::field("continueOnError", &Action::continue_on_error).also("continue_on_error").defaulted(),
    json::field("orderIndex", &Action::order_index).also("order_index").defaulted(),
};

// A constant of its own because word_field takes it as a template argument.
constexpr auto kTriggers = json::words("manual", "on_change", "once");
// “priority” may be missing and then stays 100; “enabled” is not marked so, although the struct
// gives it a value.
const json::Record Rule::record{
    "Rule",
    json::field("id", &Rule::id),
    json::field("name", &Rule::name),
    json::field("description", &Rule::description),
    json::field("enabled", &Rule::enabled),
    json::field("priority", &Rule::priority).defaulted(),
    json::field("stopOnMatch", &Rule::stop_on_match).also("stop_on_match").defaulted(),
    json::field("scopeFolderPath", &Rule::scope_folder_path).also("scope_folder_path").defaulted(),
    json::field("scopeGlobPattern", &Rule::scope_glob_pattern).also("scope_glob_pattern").defaulted(),
    json::word_field<kTriggers>("triggerType", &Rule::trigger_type).also("trigger_type").defaulted(),
    json::field("conditions", &Rule::conditions).defaulted(),
    json::field("actions", &Rule::actions).defaulted(),
    json::field("elseRuleId", &Rule::else_rule_id).also("else_rule_id").defaulted(),
    json::field("isPublic", &Rule::is_public).also("is_public").defaulted(),
    json::field("isTemplate", &Rule::is_template).also("is_template").defaulted(),
    json::field("schemaVersion", &Rule::schema_version).also("schema_version").defaulted(),
    json::field("createdAt", &Rule::created_at).also("created_at").defaulted(),
    json::field("updatedAt", &Rule::updated_at).also("updated_at").defaulted(),
    json::field("lastExecutedAt", &Rule::last_executed_at).also("last_executed_at").defaulted(),
};

}  // namespace quorva::rules
