#include "rules/authoring/generated_rule.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/patterns.h"
#include "base/text.h"
#include "json/members.h"
#include "llm/protocol/reply.h"
#include "rules/authoring/draft_problems.h"
#include "rules/language/canonical.h"
#include "rules/language/comparisons.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

using json::Value;
using Array = Value::Array;
using Object = Value::Object;

// What stands under such a key tells which files are meant, …
constinit const FixedPattern kConditions(
    "^(conditions?|children|groups?|items|rules|when|if|where|match(es)?|filters?|criteria)$");
constinit const FixedPattern kField("^(field|key|type|property|attribute|fact)$");
// … whether all of that must hold, any or none, …
constinit const FixedPattern kOperator(
    "^((conditions?|match|logic(al)?|group) )?(operator|op|logic|match|mode|type|combinator)$");
constinit const FixedPattern kJoins(
    "^(?:match )?(?:(all|and|every|both)|(any|or|some|either)|none|not|nor|but not|negated?|unless|"
    "except(?:ions?)?|exclu(?:de|ding|sions?))(?: of| if| when)?$");
// … and what becomes of them.
constinit const FixedPattern kActions("^(actions?( type)?|type|then|do|steps?)$");
constinit const FixedPattern kAction(
    "^(?:add )?(move|rename|tag)s?( files?)?( (to|into|as|with))?( folder)?$");
constinit const FixedPattern kFolder(
    "^((destination|dest|target|to|into|folder|path|directory|location|subfolder)( |$))+$");
constinit const FixedPattern kParam("^(MOVE destination|RENAME (pattern|find|replace)|TAG (tags?|mode))$");
constinit const FixedPattern kToldBeside("^(success|summary|error|confidence|suggestions|warnings)$");
// Such words about a rule change nothing in it.
constinit const FixedPattern kName("^((rule|automation|group) )?(name|title|label)$");
constinit const FixedPattern kRemark(
    "^(id|summary|explanation|description|reason(ing)?|rationale|(note|comment|remark|"
    "thought|warning|assumption)s?|message|confidence( score| level)?|status|language|version|enabled|"
    "priority|stop on match|(created|updated) at|create( folders?)?|ignore case)$");

bool says_more(std::string_view key, const Value& member) {
  const auto* text = member.get<std::string>();
  return member != Value(false) && !kRemark->matches(reply_key(key)) &&
         !says_nothing(text ? *text : json::to_json_string(member));
}

// A rule that has lost its "unless" takes files that the person keeps out.
void refuse_if(bool is_unread, std::string_view key) {
  if (is_unread) throw Error(kSaysMore, {{"part", key}});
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

// The elements of a list, or the one that stands without it.
Array parts_of(const Value& value) {
  const auto* list = value.get<Array>();
  return list ? *list : Array{value};
}

bool has_parts(const Value& value) {
  const auto* list = value.get<Array>();
  return value.get<Object>() || (list && std::ranges::any_of(*list, has_parts));
}

// --- Which files ---

std::string operator_in(std::string_view written) {
  const std::string word = reply_key(written);
  const auto found = kJoins->find(word);
  return !found ? "" : !found->groups[1].empty() ? "ALL" : !found->groups[2].empty() ? "ANY" : "NONE";
}

// "match": "all"
std::string operator_in(const std::string& word, const Value& value) {
  const auto* text = value.get<std::string>();
  return text && kOperator->matches(word) ? operator_in(*text) : "";
}

// With which the words begin, and the rest: of "name contains".
std::pair<std::optional<Field>, std::string> field_in(const std::string& words) {
  for (size_t end = words.size(); end != words.npos && end > 0; end = words.rfind(' ', end - 1)) {
    for (const char blank : {'.', '_'}) {
      const auto field = parse_field(replace_each(std::string_view(words).substr(0, end), ' ', blank));
      if (field) return {field, words.substr(std::min(words.size(), end + 1))};
    }
  }
  return {};
}

// "name": "Bill" may mean the whole name, or a part of it.
bool is_free_text(const Field& field) {
  constexpr Fact kTexts[] = {Fact::kName, Fact::kStem, Fact::kPath, Fact::kType, Fact::kContent};
  return std::ranges::count(kTexts, field.fact) > 0;
}

// What says no more than the group around it becomes part of that.
ConditionGroup simple(ConditionGroup group) {
  for (ConditionGroup& child : std::exchange(group.children, {})) {
    const bool is_single = child.conditions.size() + child.children.size() == 1;
    if (child.op == "NONE" || (child.op != group.op && !is_single)) {
      group.children.push_back(std::move(child));
    } else {
      std::ranges::move(child.conditions, std::back_inserter(group.conditions));
      std::ranges::move(child.children, std::back_inserter(group.children));
    }
  }
  const bool is_shell = group.op != "NONE" && group.conditions.empty() && group.children.size() == 1;
  return is_shell ? std::move(group.children[0]) : group;
}

Condition read_condition(Object written, const std::string& around) {
  if (!around.empty()) written.emplace("field", around);
  auto condition = json::from_json<Condition>(Value(std::move(written)));
  const auto comparator = parse_comparator(condition.comparator);
  const bool asks = comparator && without_not(*comparator) == Comparator::kExists;
  if (asks && fitted(condition.value, json::type_of<bool>) == Value(false)) condition.negate = true;
  return condition;
}

// {"field": "name", "op": "contains", "value": "a"}, {"name": {"contains": "a"}}, {"any": […], "unless": …}:
// all of it must hold, unless it says otherwise. `around` is the field that it is about.
ConditionGroup read_group(const Value& written, std::string around = "") {
  const Value value = fitted(written, json::type_of<Condition>);
  const auto group_of = [&](const std::string& op, const Value& parts) {
    ConditionGroup group{.op = op};
    for (const Value& part : parts_of(parts)) group.children.push_back(read_group(part, around));
    return group;
  };
  if (value.get<Array>()) return simple(group_of("ALL", value));
  const auto* const members = value.get<Object>();
  if (!members) return {.conditions = {json::from_json<Condition>(value)}};  // Throws.

  const auto named = std::ranges::find_if(*members, [](const auto& member) {
    return member.second.template get<std::string>() && kField->matches(member.first) &&
           operator_in(member.first, member.second).empty();
  });
  if (named != members->end()) around = *named->second.get<std::string>();
  std::string joined;
  bool is_negated = false;
  Object condition;
  ConditionGroup group, whole;
  for (const auto& [key, member] : *members) {
    const auto* const text = member.get<std::string>();
    const std::string word = reply_key(key), op = operator_in(word), said = operator_in(word, member);
    const Value truth = fitted(member, json::type_of<bool>);
    const auto [field, rest] = field_in(word);
    const bool is_part = json::reads(Condition::record, key);
    if (key == "case_sensitive" && member == Value(false)) continue;
    if (!said.empty()) {
      refuse_if(!joined.empty() && joined != said, key);
      joined = said;
    } else if (op == "NONE" && truth.get<bool>()) {
      is_negated = is_negated || truth == Value(true);
    } else if (op == "NONE" && !around.empty() && !has_parts(member) && says_more(key, member)) {
      // {"field": "name", "contains": "gig", "except": "York"}
      const bool is_word = is_free_text(parse_field(around).value_or(Field{Fact::kName}));
      const Object test{{"comparator", is_word ? "contains" : "equals"}, {"value", member}};
      whole.children.push_back({.op = op, .conditions = {read_condition(test, around)}});
    } else if (!op.empty() && has_parts(member)) {
      ConditionGroup other = group_of(op, member);
      // "Unless it is a draft and a copy": both, or one of them?
      const ConditionGroup& first = other.children[0];
      const bool is_several = first.op == "ALL" && first.conditions.size() + first.children.size() > 1;
      refuse_if(op != "ALL" && member.get<Object>() && is_several, key);
      whole.children.push_back(simple(std::move(other)));
    } else if (word == "conditions" || (!text && kConditions->matches(word))) {
      std::ranges::move(group_of("", member).children, std::back_inserter(group.children));
    } else if (field && (has_parts(member) || !rest.empty() || !is_free_text(*field))) {
      const bool is_whole = rest.empty() && has_parts(member);
      const Value test = is_whole ? member : Object{{rest.empty() ? "equals" : rest, member}};
      group.children.push_back(read_group(test, field->name()));
    } else if (!is_part && parse_comparator(word)) {
      group.conditions.push_back(read_condition({{"comparator", word}, {"value", member}}, around));
    } else if (named == members->end() || key != named->first) {
      const bool compares = !is_part && text && parse_comparator(*text);
      if (is_part || compares)
        refuse_if(!condition.emplace(compares ? "comparator" : key, member).second, key);
      else
        refuse_if(says_more(key, member), key);
    }
  }
  if (!condition.empty() || (named != members->end() && group.conditions.empty()))
    group.conditions.push_back(read_condition(condition, around));
  if (is_negated) {
    refuse_if(group.conditions.size() != 1 || !group.children.empty(), "not");
    group.conditions[0].negate = true;
  }
  if (!joined.empty()) group.op = joined;
  whole.children.insert(whole.children.begin(), simple(std::move(group)));
  return simple(std::move(whole));
}

void read_conditions(json::Source& in, ConditionGroup& group) {
  const Value written = in.read<Value>();
  if (!written.is_null()) group = read_group(written);
}

// --- What becomes of them ---

// What an action has beside its own keys are its params, wherever they lie.
Action read_action(const Object& members) {
  Object own, params;
  for (const auto& [key, member] : members) {
    const auto* const text = member.get<std::string>();
    const Value opened = text ? json::parse_if_json(*text).value_or(member) : member;
    const auto* const inside = opened.get<Object>();
    for (const auto& [name, part] : inside ? *inside : Object{{key, member}}) {
      const std::string word = reply_key(name);
      const bool is_type = text && !inside && kActions->matches(word);
      const bool is_own = is_type || word == "id" || word == "continue on error" || word == "order index";
      const bool is_folder = kFolder->matches(word);
      if (part.is_null() || (is_folder && !says_more(name, part))) continue;
      const std::string meant = is_type ? "type" : is_folder ? "destination" : replace_each(word, ' ', '_');
      refuse_if(!(is_own ? own : params).emplace(meant, part).second, name);
    }
  }
  auto action = json::from_json<Action>(fitted(std::move(own), json::type_of<Action>));
  const std::string type = reply_key(action.action_type);
  if (const auto kind = kAction->find(type)) action.action_type = kind->groups[1];
  action.params = std::move(params);
  canonicalize_action(action);
  const auto* const read = action_kind(action) ? action.params.get<Object>() : nullptr;
  for (const auto& [key, member] : read ? *read : Object())
    refuse_if(!kParam->matches(action.action_type + " " + key) && says_more(key, member), key);
  return action;
}

// Also {"move": {"folder": "Bills"}}, {"move_to": "Bills", "tag": "paid"} and {"destination": "Bills"}.
void read_actions(json::Source& in, std::vector<Action>& actions) {
  const auto is_type = [](const auto& member) {
    return member.second.template get<std::string>() && kActions->matches(reply_key(member.first));
  };
  for (const Value& written : parts_of(in.read<Value>())) {
    const Value value = fitted(written, json::type_of<Action>);
    const auto* const members = value.get<Object>();
    const bool has_type = !members || std::ranges::any_of(*members, is_type);
    if (has_type) actions.push_back(members ? read_action(*members) : json::from_json<Action>(value));
    for (const auto& [key, member] : has_type ? Object() : *members) {
      const std::string word = reply_key(key);
      const auto kind = kAction->find(word);
      const std::string type(kind ? kind->groups[1] : kFolder->matches(word) ? "move" : "");
      const char* const param = type == "move" ? "destination" : type == "tag" ? "tags" : "pattern";
      refuse_if(type.empty() && says_more(key, member), key);
      if (!type.empty())
        actions.push_back(read_action({{"type", type}, {member.get<Object>() ? "params" : param, member}}));
    }
  }
}

void read_trigger_type(json::Source& in, std::optional<std::string>& trigger) {
  if (in.form() != json::Form::kText) return;
  const std::string word = reply_key(in.read<std::string>());
  if (word == "on change" || word == "onchange") trigger = "on_change";
  if (word == "manual") trigger = word;
}

// A blank text under the first key hides the second. Empty when there is none.
std::string first_text_of_keys(const Value& value, const char* first, const char* second) {
  const std::string* text = value.text_at(first);
  if (!text) text = value.text_at(second);
  return text ? std::string(trim(*text)) : "";
}

// --- Where the rules are ---

// By the names of its record. Its conditions may lie beside its name, and so may its only action.
Object sorted_rule(const Object& members) {
  Object rule, conditions, action;
  for (const auto& [key, member] : members) {
    const std::string word = reply_key(key);
    const bool is_own =
        json::reads(GeneratedRule::record, key) && (key != "trigger" || member.get<std::string>());
    const bool is_text = member.get<std::string>() && operator_in(word, member).empty();
    if (kActions->matches(word) && !is_text) {
      refuse_if(!rule.emplace("actions", member).second, key);
    } else if (kName->matches(word) || (is_own && word != "conditions" && word != "actions")) {
      rule.emplace(kName->matches(word) ? "name" : key, member);
    } else if (word != "conditions" && (is_text || kAction->matches(word) || word.starts_with("param"))) {
      if (says_more(key, member)) action.emplace(key, member);
    } else {
      conditions.emplace(key, member);
    }
  }
  refuse_if(!action.empty() && !rule.emplace("actions", action).second,
            action.empty() ? "" : action.begin()->first);
  rule.emplace("conditions", std::move(conditions));
  return rule;
}

// Puts the rules that lie in the value into one list, and what is told beside them into the answer.
void collect_rules(const Value& written, Object& answer, Array& rules) {
  const Value value = fitted(written, json::type_of<GeneratedRule>);
  for (const Value& element : value.get<Array>() ? parts_of(value) : Array()) {
    refuse_if(!has_parts(element), json::to_json_string(element));
    collect_rules(element, answer, rules);
  }
  Object rest;
  bool is_rule = false;
  for (const auto& [key, member] : value.get<Object>() ? *value.get<Object>() : Object()) {
    const std::string word = reply_key(key);
    is_rule = is_rule || word == "conditions" || kActions->matches(word) || kAction->matches(word);
    (kToldBeside->matches(word) ? answer : rest).emplace(kToldBeside->matches(word) ? word : key, member);
  }
  if (is_rule) return rules.push_back(sorted_rule(rest));
  std::erase_if(rest, [](const auto& member) { return !says_more(member.first, member.second); });
  for (const auto& [key, member] : rest)
    refuse_if(rest.size() > 1 && (!key.starts_with("rule") || key == "rules"), key);
  if (!rest.empty()) collect_rules(rest.begin()->second, answer, rules);
}

}  // namespace

const json::Record GeneratedRule::record{
    "GeneratedRule",
    json::field("name", &GeneratedRule::name).omit_empty(),
    json::field("description", &GeneratedRule::description).omit_empty(),
    json::field("conditions", &GeneratedRule::conditions).defaulted().read_by<read_conditions>(),
    json::field("actions", &GeneratedRule::actions).defaulted().read_by<read_actions>(),
    json::field("trigger_type", &GeneratedRule::trigger_type)
        .also("trigger")
        .defaulted()
        .omit_empty()
        .read_by<read_trigger_type>(),
    json::field("rename_examples", &GeneratedRule::rename_examples).defaulted().never_written(),
    json::field("number", &GeneratedRule::number).defaulted().omit_empty(),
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

// Small models leave out what was to stand around the rules. Half a rule would take more files than the whole
// one.
AIRuleGenerationResult parse_rule_generation_result(std::string_view reply) {
  const std::vector<LooseJson> values = loose_values_in_reply(reply, CutShort::kRefuse);
  if (values.empty()) throw json::ReadError("it holds no whole rule");
  refuse_second_lists(values.back());
  Object told;
  Array rules;
  collect_rules(without_nulls(strictly(values.back())), told, rules);
  if (rules.size() == 1) told["rule"] = std::move(rules[0]);
  if (rules.size() > 1) told["rules"] = std::move(rules);
  Value answer = fitted(std::move(told), json::type_of<AIRuleGenerationResult>);
  // What isn't readable beside the rules is not worth losing them.
  std::erase_if(*answer.get<Object>(), [](const Object::value_type& member) {
    return !member.first.starts_with("rule") && !read_record<AIRuleGenerationResult>(Object{member});
  });
  return json::from_json<AIRuleGenerationResult>(answer);
}

std::vector<RenameExample> rename_example_pairs(const GeneratedRule& rule) {
  if (!rule.rename_examples) return {};
  const auto* list = rule.rename_examples->get<Value::Array>();
  std::vector<RenameExample> pairs;
  for (const Value& given : list ? *list : Value::Array(1, *rule.rename_examples)) {
    RenameExample pair{first_text_of_keys(given, "/from", "/before"),
                       first_text_of_keys(given, "/to", "/after")};
    if (!pair.from.empty() && !pair.to.empty()) pairs.push_back(std::move(pair));
  }
  return pairs;
}

}  // namespace quorva::rules
