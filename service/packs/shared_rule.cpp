/*
 * Turns an account's stored rule into the form that a pack holds, turns that form back into a
 * stored rule, and describes it in words. share_rule reads the stored JSON through logic_of,
 * refuses what a pack cannot hold, and keeps the canonical conditions and actions. copy_of goes
 * the other way for an importing account, while logic_text gives a text by which two rules can be
 * compared. The summaries read the typed conditions and actions, and rely on share_rule having
 * refused nested groups.
 */
#include "service/packs/shared_rule.h"

#include <fmt/format.h>

#include "base/text.h"
#include "net/pack_refusals.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/vocabulary.h"
#include "service/http/refusal.h"

namespace quorva::service {

const json::Record SharedRule::record{
    "SharedRule",
    json::field("id", &SharedRule::id),
    json::field("name", &SharedRule::name),
    json::field("description", &SharedRule::description),
    json::field("priority", &SharedRule::priority),
    json::field("stop_on_match", &SharedRule::stop_on_match),
    json::field("scope_glob_pattern", &SharedRule::scope_glob_pattern),
    json::field("schema_version", &SharedRule::schema_version),
    json::field("conditions", &SharedRule::conditions),
    json::field("actions", &SharedRule::actions),
};

namespace {

constexpr size_t kLongestName = 200;  // In characters.
constexpr size_t kMostBytes = 64 * 1024;

// The name is cut so that an overlong one does not come back whole in the error. most stays 0 for
// refusals that have no limit to tell.
[[noreturn]] void refuse(const SyncRulePayload& rule, const Phrase& why, size_t most = 0) {
  throw Refusal::as_error(400, why, {{"rule", first_characters(rule.name, kLongestName)}, {"most", most}});
}

// In canonical form, so that a summary reads what a device will: no destination hides under another key.
rules::Rule logic_of(const SyncRulePayload& stored) {
  rules::Rule rule;
  try {
    rule.conditions = json::from_json<rules::ConditionGroup>(stored.conditions);
    rule.actions = json::from_json<std::vector<rules::Action>>(stored.actions);
  } catch (const json::ReadError&) {
    refuse(stored, refusals::kRuleUnreadable);
  }
  // The check comes after this step, so it judges the same form that is returned and shared.
  rules::canonicalize_rule(rule);
  if (!rules::rule_problems(rule.conditions, {}).empty()) refuse(stored, refusals::kRuleUnreadable);
  return rule;
}

// A negated condition on field name with comparator starts_with and value "a" reads: not name
// starts with "a". A null value adds nothing after the comparator.
std::string words_of(const rules::Condition& condition) {
  return fmt::format("{}{} {}{}{}", condition.negate == true ? "not " : "", condition.field,
                     replace_each(condition.comparator, '_', ' '),
                     condition.value.is_null() ? "" : " " + json::to_json_string(condition.value),
                     condition.case_sensitive == true ? " (case sensitive)" : "");
}

std::string words_of(const rules::Action& action) {
  std::vector<std::string> parameters;
  if (const auto* given = action.params.get<json::Value::Object>()) {
    for (const auto& [name, value] : *given) {
      // Empty strings are dropped, except for replace, where an empty text is itself the
      // instruction. An action RENAME with find "a" and an empty replace reads: rename: find "a",
      // replace "".
      if (value != "" || name == "replace") parameters.push_back(name + " " + json::to_json_string(value));
    }
  }
  return fmt::format("{}: {}", rules::ascii_lower(action.action_type), fmt::join(parameters, ", "));
}

template <class Part>
std::string joined_words(const std::vector<Part>& parts, std::string_view between) {
  std::vector<std::string> words;
  for (const Part& part : parts) words.push_back(words_of(part));
  return fmt::format("{}", fmt::join(words, between));
}

// Only the group's own conditions are put into words, not its children. With a single level, one
// joining word is enough and no brackets are needed.
std::string words_of_group(const rules::ConditionGroup& group) {
  const rules::GroupOperator op = rules::parse_group_operator(group.op);
  if (group.is_empty()) return op == rules::GroupOperator::kNone ? "no file" : "every file";
  if (op == rules::GroupOperator::kNone) return "none of: " + joined_words(group.conditions, "; ");
  return joined_words(group.conditions, op == rules::GroupOperator::kAny ? " or " : " and ");
}

}  // namespace

// The rule is taken by value, so the caller's own stays whole. Name, description, priority and the
// ids are blanked, while stop_on_match, the scope pattern and the schema version still count. Two
// rules that differ only in priority, 3 and 7, give equal texts; a different scope pattern makes
// them unequal.
std::string logic_text(SharedRule rule) {
  rule.id = rule.name = "";
  rule.description.reset();
  rule.priority = 0;
  for (rules::Action& action : rule.actions) action.id.reset();
  return json::to_json_string(rule);
}

SharedRule share_rule(const SyncRulePayload& rule) {
  rules::Rule logic = logic_of(rule);
  if (!logic.conditions.children.empty()) refuse(rule, refusals::kRuleNested);
  // SharedRule has no field for this link, so sharing the rule anyway would silently lose a part
  // of what it does.
  if (rule.else_rule_id) refuse(rule, refusals::kRuleLinked);
  // Cutting changes the name only if it is too long, so 200 characters pass and 201 are refused,
  // however many bytes they take.
  if (first_characters(rule.name, kLongestName) != rule.name)
    refuse(rule, refusals::kRuleNameLong, kLongestName);
  // The values follow the order in which SharedRule declares its fields; id and name are both
  // strings, so swapping them would still compile. logic is moved from here and must not be read
  // afterwards.
  SharedRule shared{rule.id,
                    rule.name,
                    rule.description,
                    rule.priority,
                    rule.stop_on_match,
                    rule.scope_glob_pattern,
                    rule.schema_version,
                    std::move(logic.conditions),
                    std::move(logic.actions)};
  // The limit covers the whole rule as JSON: 65536 bytes pass, one more is refused, and the
  // message gets the limit as 64.
  if (json::to_json_string(shared).size() > kMostBytes) refuse(rule, refusals::kRuleLarge, kMostBytes / 1024);
  return shared;
}

// The new id comes from the caller, so the copy does not take the author's. Fields that are not
// set here keep the defaults of SyncRulePayload.
SyncRulePayload copy_of(const SharedRule& rule, std::string id) {
  SyncRulePayload copy;
  copy.id = std::move(id);
  copy.name = rule.name;
  copy.description = rule.description;
  copy.priority = rule.priority;
  copy.stop_on_match = rule.stop_on_match;
  copy.scope_glob_pattern = rule.scope_glob_pattern;
  copy.trigger_type = "manual";
  copy.conditions = json::to_json_value(rule.conditions);
  copy.actions = json::to_json_value(rule.actions);
  copy.schema_version = rule.schema_version;
  // One reading of the clock serves both, so a fresh copy has equal times.
  copy.created_at = copy.updated_at = stored_now();
  return copy;
}

std::string condition_summary(const SharedRule& rule) {
  const std::string words = words_of_group(rule.conditions);
  return rule.scope_glob_pattern ? fmt::format("{} (only in \"{}\")", words, *rule.scope_glob_pattern)
                                 : words;
}

std::string action_summary(const SharedRule& rule) {
  return joined_words(rule.actions, "; then ");
}

}  // namespace quorva::service
