#include "rules/authoring/generated_rule.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/text.h"
#include "llm/protocol/reply.h"
#include "rules/language/canonical.h"
#include "rules/language/values.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

// A bare list means that all of it must hold; so does a single condition.
void read_condition_group_lenient(json::Source& in, ConditionGroup& group) {
  const json::Type& wanted = json::type_of<ConditionGroup>;
  json::Value written = fitted(in.read<json::Value>(), wanted);
  if (written.is_null()) return;
  const auto* members = written.get<json::Value::Object>();
  const bool is_empty =
      members && (members->empty() || (members->size() == 1 && members->contains("operator")));
  if (!is_empty && !written.find("conditions") && !written.find("children"))
    written = fitted(json::Value::Object{{"conditions", std::move(written)}}, wanted);
  move_nested_groups_to_children(written);
  group = json::from_json<ConditionGroup>(written);
}

bool has_key(const json::Value& value, std::string_view key) {
  const auto* const members = value.get<json::Value::Object>();
  return members &&
         std::ranges::any_of(*members, [&](const auto& one) { return reply_key(one.first) == key; });
}

bool holds_condition(const json::Value& value) {
  const auto* const list = value.get<json::Value::Array>();
  const auto* const members = value.get<json::Value::Object>();
  return has_key(value, "field") || (list && std::ranges::any_of(*list, holds_condition)) ||
         (members &&
          std::ranges::any_of(*members, [](const auto& one) { return holds_condition(one.second); }));
}

// {"when": [{"field": …}], "actions": […]} would take every file.
void name_conditions(json::Value& value) {
  if (auto* list = value.get<json::Value::Array>()) std::ranges::for_each(*list, name_conditions);
  auto* const members = value.get<json::Value::Object>();
  if (!members) return;
  if (!members->contains("actions")) {
    for (auto& [key, member] : *members) name_conditions(member);
  } else if (!members->contains("conditions")) {
    const auto found = std::ranges::find_if(
        *members, [](const auto& one) { return one.first != "actions" && holds_condition(one.second); });
    if (found == members->end()) return;
    auto node = members->extract(found);
    node.key() = "conditions";
    members->insert(std::move(node));
  }
}

// What an action has beside its own keys are its params: {"type": "MOVE", "destination": "Bills"},
// {"type": "MOVE", "parameters": {"destination": "Bills"}}
void read_actions(json::Source& in, std::vector<Action>& actions) {
  constexpr std::string_view kOwn[] = {"id", "actionType", "type", "continueOnError", "params", "orderIndex"};
  json::Value written = fitted(in.read<json::Value>(), json::type_of<std::vector<Action>>);
  for (json::Value& action : *written.get<json::Value::Array>()) {
    auto* const own = action.get<json::Value::Object>();
    if (!own) continue;
    json::Value::Object params;
    if (const auto* given = action.find("params")) {
      const auto* text = given->get<std::string>();
      const auto read = text ? json::parse_if_json(*text) : std::optional(*given);
      if (!read || !read->get<json::Value::Object>()) continue;
      params = *read->get<json::Value::Object>();
    }
    for (auto& [key, member] : *own) {
      if (std::ranges::find(kOwn, key) != std::end(kOwn)) continue;
      if (const auto* inside = member.get<json::Value::Object>())
        params.insert(inside->begin(), inside->end());
      else
        params.emplace(key, member);
    }
    (*own)["params"] = with_small_keys(std::move(params));
  }
  actions = json::from_json<std::vector<Action>>(written);
}

void read_trigger_type(json::Source& in, std::optional<std::string>& trigger) {
  if (in.form() != json::Form::kText) return;
  const std::string word = reply_key(in.read<std::string>());
  if (word == "on change" || word == "onchange") trigger = "on_change";
  if (word == "manual") trigger = word;
}

void read_number(json::Source& in, std::optional<size_t>& number) {
  const auto written = json_scalar_to_string(in.read<json::Value>());
  number = parse_number<size_t>(written.value_or(""));
}

// A blank text under the first key hides the second. Empty when there is none.
std::string first_text_of_keys(const json::Value& value, const char* first, const char* second) {
  const std::string* text = value.text_at(first);
  if (!text) text = value.text_at(second);
  return text ? std::string(trim(*text)) : "";
}

bool is_rule(const json::Value& value) {
  return has_key(value, "actions");
}

// Small models leave out what was to stand around the rules. Half a rule would take more files than the whole
// one.
json::Value answer_in(std::string_view reply) {
  using Object = json::Value::Object;
  json::Value answer = find_in_reply(reply, {"rule", "rules"}, CutShort::kRefuse);
  if (!answer.is_null()) return answer;
  if (const auto values = values_in_reply(reply, CutShort::kRefuse); !values.empty()) {
    const json::Value& last = values.back();
    if (is_rule(last)) return Object{{"success", true}, {"rule", last}};
    const auto* list = last.get<json::Value::Array>();
    if (list && !list->empty() && std::ranges::all_of(*list, is_rule))
      return Object{{"success", true}, {"rules", last}};
  }
  answer = find_in_reply(reply, {"success", "summary", "suggestions", "error"}, CutShort::kRefuse);
  if (answer.is_null()) throw json::ReadError("it holds no whole rule");
  return answer;
}

}  // namespace

const json::Record GeneratedRule::record{
    "GeneratedRule",
    json::field("name", &GeneratedRule::name).omit_empty(),
    json::field("description", &GeneratedRule::description).omit_empty(),
    json::field("conditions", &GeneratedRule::conditions).defaulted().read_by<read_condition_group_lenient>(),
    json::field("actions", &GeneratedRule::actions).defaulted().read_by<read_actions>(),
    json::field("trigger_type", &GeneratedRule::trigger_type)
        .also("trigger")
        .defaulted()
        .omit_empty()
        .read_by<read_trigger_type>(),
    json::field("rename_examples", &GeneratedRule::rename_examples).defaulted().never_written(),
    json::field("number", &GeneratedRule::number).defaulted().omit_empty().read_by<read_number>(),
};

const json::Record RuleSuggestion::record{
    "RuleSuggestion",
    json::field("id", &RuleSuggestion::id).defaulted(),
    json::field("suggestionType", &RuleSuggestion::suggestion_type).also("suggestion_type").defaulted(),
    json::field("title", &RuleSuggestion::title).defaulted(),
    json::field("description", &RuleSuggestion::description).defaulted(),
    json::field("actionLabel", &RuleSuggestion::action_label).also("action_label").defaulted(),
    json::field("modification", &RuleSuggestion::modification).omit_empty(),
};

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
  if (rules && !rules->empty()) return *rules;
  if (rule) return {*rule};
  return {};
}

std::string_view AIRuleGenerationResult::explanation() const {
  if (summary) return trim(*summary);
  return error ? trim(*error) : std::string_view();
}

AIRuleGenerationResult parse_rule_generation_result(std::string_view reply) {
  json::Value answer = fitted(without_nulls(answer_in(reply)), json::type_of<AIRuleGenerationResult>);
  name_conditions(answer);
  // What isn't readable beside the rules is not worth losing them. "rule": "none" is no rule.
  if (auto* const members = answer.get<json::Value::Object>())
    std::erase_if(*members, [](const json::Value::Object::value_type& member) {
      const bool may_be_rule = member.first.starts_with("rule") && !member.second.get<std::string>();
      return !may_be_rule && !read_record<AIRuleGenerationResult>(json::Value::Object{member});
    });
  return json::from_json<AIRuleGenerationResult>(answer);
}

std::vector<RenameExample> rename_example_pairs(const GeneratedRule& rule) {
  if (!rule.rename_examples) return {};
  const auto* list = rule.rename_examples->get<json::Value::Array>();
  std::vector<RenameExample> pairs;
  for (const json::Value& given : list ? *list : json::Value::Array(1, *rule.rename_examples)) {
    RenameExample pair{first_text_of_keys(given, "/from", "/before"),
                       first_text_of_keys(given, "/to", "/after")};
    if (!pair.from.empty() && !pair.to.empty()) pairs.push_back(std::move(pair));
  }
  return pairs;
}

}  // namespace quorva::rules
