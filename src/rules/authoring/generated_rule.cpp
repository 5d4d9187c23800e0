#include "rules/authoring/generated_rule.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/number_text.h"
#include "base/patterns.h"
#include "base/text.h"
#include "json/members.h"
#include "llm/protocol/reply.h"
#include "rules/authoring/draft_problems.h"
#include "rules/language/canonical.h"
#include "rules/language/values.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

constinit const FixedPattern kWhen("^(when|if|where|match(es)?|filters?|criteria)$");
constinit const FixedPattern kUnless("^(unless|except(ions?)?|exclu(de|sions?)|not|none)$");
constinit const FixedPattern kOperator("^(ALL|ANY|NONE)$");
constinit const FixedPattern kParam("^(MOVE destination|RENAME (pattern|find|replace)|TAG (tags?|mode))$");
// Such words about a rule change nothing in it.
constinit const FixedPattern kRemark(
    "^(id|name|title|label|summary|explanation|description|reason(ing)?|rationale|(note|comment|remark|"
    "thought|warning|assumption)s?|message|confidence( score| level)?|status|language|version|enabled|"
    "priority|stop on match|(created|updated) at|create( folders?)?)$");

bool has_key(const json::Value& value, std::string_view key) {
  const auto* const members = value.get<json::Value::Object>();
  return members &&
         std::ranges::any_of(*members, [&](const auto& one) { return reply_key(one.first) == key; });
}

// What stands under such a key, or null. "when": "manual" is no condition.
json::Value take(json::Value::Object& members, const FixedPattern& keys) {
  const auto found = std::ranges::find_if(members, [&](const auto& member) {
    return keys->matches(reply_key(member.first)) && !member.second.template get<std::string>();
  });
  return found == members.end() ? nullptr : std::move(members.extract(found).mapped());
}

// A rule that has lost its "unless" takes files that the person keeps out.
void refuse_unread(std::string_view key, const json::Value& member) {
  const auto* text = member.get<std::string>();
  const bool says_nothing_else = kRemark->matches(reply_key(key)) || member == json::Value(false) ||
                                 says_nothing(text ? *text : json::to_json_string(member));
  if (!says_nothing_else) throw Error(kSaysMore, {{"part", key}});
}

void refuse_unread(const json::Value& value, const json::Record& record) {
  const bool is_group = &record == &ConditionGroup::record;
  if (const auto* list = value.get<json::Value::Array>())
    for (const json::Value& element : *list) refuse_unread(element, record);
  const auto* const members = value.get<json::Value::Object>();
  for (const auto& [key, member] : members ? *members : json::Value::Object()) {
    if (!json::reads(record, key)) refuse_unread(key, member);
    if (is_group && key == "conditions") refuse_unread(member, Condition::record);
    if (is_group && key == "children") refuse_unread(member, record);
    const auto* op = is_group && key == "operator" ? member.get<std::string>() : nullptr;
    if (op && !kOperator->matches(canonical_group_operator(*op))) refuse_unread(*op, member);
  }
}

// Of two lists under one key, the second would replace the first.
void refuse_second_lists(const LooseJson& value) {
  std::set<std::string> keys;
  for (const auto& [key, member] : value.members) {
    if (!key.empty() && !keys.insert(reply_key(key)).second)
      throw json::ReadError(fmt::format("\"{}\" stands twice in it", key));
    refuse_second_lists(member);
  }
}

// A bare list means that all of it must hold; so does a single condition.
void read_condition_group_lenient(json::Source& in, ConditionGroup& group) {
  const json::Type& wanted = json::type_of<ConditionGroup>;
  json::Value written = fitted(in.read<json::Value>(), wanted);
  if (written.is_null()) return;
  auto* const members = written.get<json::Value::Object>();
  json::Value unless = members ? take(*members, kUnless) : nullptr;
  const bool is_empty =
      members && (members->empty() || (members->size() == 1 && members->contains("operator")));
  if (!is_empty && !written.find("conditions") && !written.find("children"))
    written = fitted(json::Value::Object{{"conditions", std::move(written)}}, wanted);
  move_nested_groups_to_children(written);
  refuse_unread(written, ConditionGroup::record);
  group = json::from_json<ConditionGroup>(written);
  if (unless.is_null()) return;
  if (parse_group_operator(group.op) != GroupOperator::kAll) group = {.children = {group}};
  const json::Value::Object none{{"operator", "NONE"}, {"conditions", std::move(unless)}};
  group.children.push_back(
      json::from_json<GeneratedRule>(json::Value(json::Value::Object{{"conditions", none}})).conditions);
}

// {"when": [{"field": …}], "actions": […]} would take every file.
void name_conditions(json::Value& value) {
  if (auto* list = value.get<json::Value::Array>()) std::ranges::for_each(*list, name_conditions);
  auto* const members = value.get<json::Value::Object>();
  if (!members) return;
  if (!members->contains("actions")) {
    for (auto& [key, member] : *members) name_conditions(member);
    return;
  }
  if (!members->contains("conditions")) members->emplace("conditions", take(*members, kWhen));
  json::Value& conditions = members->at("conditions");
  if (json::Value unless = take(*members, kUnless); !unless.is_null())
    conditions = without_nulls(json::Value::Object{{"conditions", conditions}, {"unless", unless}});
}

// What an action has beside its own keys are its params: {"type": "MOVE", "destination": "Bills"},
// {"type": "MOVE", "parameters": {"destination": "Bills"}}
void read_actions(json::Source& in, std::vector<Action>& actions) {
  constexpr std::string_view kOwn[] = {"id", "actionType", "type", "continueOnError", "orderIndex"};
  json::Value written = fitted(in.read<json::Value>(), json::type_of<std::vector<Action>>);
  for (json::Value& action : *written.get<json::Value::Array>()) {
    auto* const own = action.get<json::Value::Object>();
    if (!own) continue;
    json::Value::Object params;
    for (const auto& [key, member] : *own) {
      if (member.is_null() || std::ranges::find(kOwn, key) != std::end(kOwn)) continue;
      const auto* text = member.get<std::string>();
      const json::Value read = text ? json::parse_if_json(*text).value_or(member) : member;
      if (const auto* inside = read.get<json::Value::Object>())
        for (const auto& [name, param] : *inside) params.insert_or_assign(name, param);
      else
        params.emplace(key, member);
    }
    (*own)["params"] = with_small_keys(std::move(params));
  }
  actions = json::from_json<std::vector<Action>>(written);
  for (Action action : actions) {
    const auto has = [&](const std::string_view& key) {
      return first_param_str(action, {&key, 1}).has_value();
    };
    if (std::ranges::count_if(kMoveDestinationKeys, has) > 1) throw json::ReadError("a MOVE has two folders");
    canonicalize_action(action);
    const auto* const params = action_kind(action) ? action.params.get<json::Value::Object>() : nullptr;
    for (const auto& [key, member] : params ? *params : json::Value::Object())
      if (!kParam->matches(action.action_type + " " + key))
        refuse_unread(key == "name" ? "new name" : key, member);
  }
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
    const auto* list = last.get<json::Value::Array>();
    if (is_rule(last) || (list && !list->empty() && std::ranges::all_of(*list, is_rule)))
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
  for (const LooseJson& value : loose_values_in_reply(reply, CutShort::kRefuse)) refuse_second_lists(value);
  json::Value answer = fitted(without_nulls(answer_in(reply)), json::type_of<AIRuleGenerationResult>);
  name_conditions(answer);
  // What isn't readable beside the rules is not worth losing them. "rule": "none" is no rule.
  if (auto* const members = answer.get<json::Value::Object>())
    std::erase_if(*members, [](const json::Value::Object::value_type& member) {
      const bool may_be_rule = member.first.starts_with("rule") && !member.second.get<std::string>();
      return !may_be_rule && !read_record<AIRuleGenerationResult>(json::Value::Object{member});
    });
  refuse_unread(answer, AIRuleGenerationResult::record);
  const json::Value* const rule = answer.find("rule");
  const json::Value* const rules = answer.find("rules");
  if (rule) refuse_unread(*rule, GeneratedRule::record);
  if (rules) refuse_unread(*rules, GeneratedRule::record);
  if (rule && rules && *rules != json::Value::Array{*rule})
    throw json::ReadError("it has \"rule\" and \"rules\"");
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
