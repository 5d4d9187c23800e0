/*
 * Turns a model's reply into an AIRuleGenerationResult, and refuses it when it says more than the
 * records can hold. The last JSON value of the reply is checked for repeated keys, made strict,
 * wrapped if its outer object is missing, fitted to the type and only then read. The record tables
 * serve both the reading and the search for unknown keys, so a field added to a table is known to
 * both. Params depend on the action type and are checked apart, once the actions have been read.
 */
#include "rules/authoring/generated_rule.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <set>

#include "base/patterns.h"
#include "base/text.h"
#include "json/members.h"
#include "llm/protocol/reply.h"
#include "rules/authoring/draft_problems.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

using json::Value;

// Matched against the action type, a space and the key, from end to end: "MOVE destination"
// passes, "MOVE folder" and "TAG pattern" don't. A param that a new action needs must be added
// here, or replies that use it are refused.
constinit const FixedPattern kParam("^(MOVE destination|RENAME (pattern|find|replace)|TAG (tags|mode))$");

// Of two lists under one key, the second would replace the first.
void refuse_second_lists(const LooseJson& value) {
  // A fresh set for each level, so one key may stand in an object and again in an object inside
  // it. Keys are compared as reply_key gives them, which makes two spellings of one key clash too.
  std::set<std::string> keys;
  for (const auto& [key, member] : value.members) {
    if (!key.empty() && !keys.insert(reply_key(key)).second)
      throw json::ReadError(fmt::format("\"{}\" stands twice in it", key));
    refuse_second_lists(member);
  }
}

// Walks the value and its type side by side and adds the keys that no record reads. Kinds other
// than optional, list and record end the walk, so nothing inside them is reported.
void collect_unknown_keys(const Value& value, const json::Type& type, std::vector<std::string>& unknown) {
  if (type.kind == json::Kind::kOptional) return collect_unknown_keys(value, *type.element, unknown);
  if (const auto* list = value.get<Value::Array>(); list && type.kind == json::Kind::kList)
    for (const Value& element : *list) collect_unknown_keys(element, *type.element, unknown);
  if (type.kind != json::Kind::kRecord) return;
  // Without this, the list would count as having no members, and the keys inside it would go
  // unreported.
  if (value.get<Value::Array>())
    throw json::ReadError(fmt::format("it has a list in the place of one {}", type.record->name()));
  const auto* members = value.get<Value::Object>();
  if (!members) return;
  for (const auto& [key, member] : *members)
    if (!json::reads(*type.record, key)) unknown.push_back(key);
  // Goes down only through declared fields. An unknown key stands for all that it holds:
  // {"unless": {"x": 1}} reports "unless" and not "x".
  for (const json::Field& field : type.record->fields())
    if (const Value* member = value.find(field.key())) collect_unknown_keys(*member, field.type(), unknown);
}

void collect_unknown_params(const GeneratedRule& rule, std::vector<std::string>& unknown) {
  for (const Action& action : rule.actions) {
    const auto* params = action_kind(action) ? action.params.get<Value::Object>() : nullptr;
    // The conditional gives a copy of the params, or an empty object for an action of unknown
    // kind. The loop keeps that temporary alive until it ends.
    for (const auto& [key, param] : params ? *params : Value::Object())
      if (!kParam->matches(normalize_action_type(action.action_type) + " " + key)) unknown.push_back(key);
  }
}

// Any other word, or a value that isn't text, leaves the trigger as it was and raises no error
// here.
void read_trigger_type(json::Source& in, std::optional<std::string>& trigger) {
  if (in.form() != json::Form::kText) return;
  const std::string word = reply_key(in.read<std::string>());
  if (word == "on change" || word == "onchange") trigger = "on_change";
  if (word == "manual") trigger = word;
}

}  // namespace

// The rename examples are read but never written: they serve the checks of a draft and don't go
// out with the rule.
const json::Record GeneratedRule::record{
    "GeneratedRule",
    json::field("name", &GeneratedRule::name).omit_empty(),
    json::field("description", &GeneratedRule::description).omit_empty(),
    json::field("conditions", &GeneratedRule::conditions).defaulted(),
    json::field("actions", &GeneratedRule::actions).defaulted(),
    json::field("trigger_type", &GeneratedRule::trigger_type)
        .defaulted()
        .omit_empty()
        .read_by<read_trigger_type>(),
    json::field("rename_examples", &GeneratedRule::rename_examples).defaulted().never_written(),
    json::field("number", &GeneratedRule::number).defaulted().omit_empty(),
};

const json::Record RenameExample::record{"RenameExample", json::field("from", &RenameExample::from),
                                         json::field("to", &RenameExample::to)};

const json::Record RuleSuggestion::record{
    "RuleSuggestion",
    json::field("id", &RuleSuggestion::id).defaulted(),
    json::field("suggestionType", &RuleSuggestion::suggestion_type).also("suggestion_type").defaulted(),
    json::field("title", &RuleSuggestion::title).defaulted(),
    json::field("description", &RuleSuggestion::description).defaulted(),
    json::field("actionLabel", &RuleSuggestion::action_label).also("action_label").defaulted(),
    json::field("modification", &RuleSuggestion::modification).omit_empty(),
};

// Both warning fields stand for the same member. The phrases only go out, so what is read can fill
// the warnings through "warnings" alone.
const json::Record AIRuleGenerationResult::record{
    "AIRuleGenerationResult",
    json::field("success", &AIRuleGenerationResult::success).defaulted(),
    json::field("rule", &AIRuleGenerationResult::rule).omit_empty(),
    json::field("rules", &AIRuleGenerationResult::rules).omit_empty(),
    json::field("summary", &AIRuleGenerationResult::summary).omit_empty(),
    json::field("error", &AIRuleGenerationResult::error).omit_empty(),
    json::field("confidence", &AIRuleGenerationResult::confidence).omit_empty(),
    json::field("suggestions", &AIRuleGenerationResult::suggestions).omit_empty(),
    json::field("warnings", &AIRuleGenerationResult::warnings).defaulted().omit_empty(),
    json::phrase_field("warningPhrases", &AIRuleGenerationResult::warnings).never_read(),
    json::field("matches_every_file", &AIRuleGenerationResult::matches_every_file).defaulted().omit_empty(),
};

std::vector<GeneratedRule> AIRuleGenerationResult::all_rules() const {
  // An empty list counts as none, so a reply with "rules": [] and a "rule" still yields that one
  // rule.
  if (rules && !rules->empty()) return *rules;
  if (rule) return {*rule};
  return {};
}

// A summary that is there but blank still hides the error, and the result is then empty. The view
// must not outlive this object.
std::string_view AIRuleGenerationResult::explanation() const {
  if (summary) return trim(*summary);
  return error ? trim(*error) : std::string_view();
}

AIRuleGenerationResult parse_rule_generation_result(std::string_view reply) {
  // Half a rule would take more files than the whole one.
  const std::vector<LooseJson> values = loose_values_in_reply(reply, CutShort::kRefuse);
  if (values.empty()) throw json::ReadError("it holds no whole rule");
  // Has to come before strictly(), while both members under a repeated key can still be seen.
  refuse_second_lists(values.back());
  Value answer = without_nulls(strictly(values.back()));
  // Small models leave out what was to stand around the rules.
  if (answer.get<Value::Array>()) answer = Value::Object{{"rules", answer}};
  // A lone rule is known by its actions: {"name": "A", "actions": []} becomes {"rule": {"name":
  // "A", "actions": []}}.
  if (answer.find("actions")) answer = Value::Object{{"rule", answer}};
  answer = fitted(std::move(answer), json::type_of<AIRuleGenerationResult>);
  std::vector<std::string> unknown;
  collect_unknown_keys(answer, json::type_of<AIRuleGenerationResult>, unknown);
  const auto result = json::from_json<AIRuleGenerationResult>(answer);
  // Adds to the same list as the search above, so that one error names all stray keys and params
  // together.
  for (const GeneratedRule& rule : result.all_rules()) collect_unknown_params(rule, unknown);
  // A rule that has lost its "unless" takes files that the person keeps out.
  if (!unknown.empty()) throw Error(kSaysMore, {{"part", fmt::to_string(fmt::join(unknown, ", "))}});
  return result;
}

}  // namespace quorva::rules
