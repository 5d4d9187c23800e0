#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <random>

#include "base/patterns.h"
#include "rules/authoring/draft_checks.h"
#include "rules/authoring/pack_records.h"
#include "rules/authoring/rule_writer.h"
#include "rules/authoring/system_prompt.h"
#include "rules/language/conditions.h"
#include "tests/rules/written.h"
#include "tests/sort/with_model.h"

namespace quorva::rules {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::ThrowsMessage;

constexpr const char* kPdfs = R"([{"field": "ext", "op": "is", "value": ".pdf"}])";
constexpr const char* kMove = R"({"type": "MOVE", "params": {"destination": "Docs"}})";

std::string rename_with(std::string_view params) {
  return fmt::format(R"({{"type": "RENAME", "params": {}}})", params);
}

std::string reply(std::string_view conditions, std::string_view actions,
                  std::string_view more = R"("name": "N")") {
  return fmt::format(R"({{"success": true, "rule": {{"conditions": {}, "actions": [{}], {}}}}})", conditions,
                     actions, more);
}

std::vector<std::string> problems_in(std::string_view text) {
  std::vector<std::string> texts;
  for (const Sentence& problem :
       rename_rule_problems(check_generated_rule(parse_rule_generation_result(text))))
    texts.push_back(problem.text);
  return texts;
}

TEST(GeneratedRules, AreReadLenientlyAndWrittenInOneForm) {
  const auto read = parse_rule_generation_result(reply(
      R"({"conditions": [{"operator": "ANY", "conditions": [{"field": "a", "op": "b"}]}]})", "",
      R"("trigger_type": " On-Change ", "rename_examples": [{"from": " ", "before": "a", "to": "b"}, {"before": "c", "after": "d"}])"));
  EXPECT_EQ(
      json::to_json_string(*read.rule),
      R"({"conditions":{"operator":"ALL","conditions":[{"field":"a","comparator":"b","value":null}]},"actions":[],"trigger_type":"on_change"})");
  EXPECT_THAT(rename_example_pairs(*read.rule), ElementsAre(testing::FieldsAre("c", "d")));
  EXPECT_FALSE(parse_rule_generation_result(reply("null", "", R"("trigger_type": [7])")).rule->trigger_type);
  EXPECT_THROW(parse_rule_generation_result(reply(R"("ALL")", "")), json::ReadError);
}

TEST(GeneratedRules, MeanTheSameHoweverTheyAreBent) {
  const std::string meant =
      R"({"name":"Bills","conditions":{"operator":"ALL","conditions":[{"field":"name","comparator":"contains","value":"12"}]},)"
      R"("actions":[{"actionType":"MOVE","params":{"destination":"Bills"},"continueOnError":false,"orderIndex":0}]})";
  const char* const condition = R"({"field":"name","op":"contains","value":"12"})";
  const char* const action =
      R"({"type":"MOVE","params":{"destination":"Bills"},"continue_on_error":"False"})";
  const std::pair<std::string, std::string> kBent[] = {
      {condition, action},
      {fmt::format("[{}]", condition), fmt::format("[{}]", action)},
      {fmt::format(R"({{"operator":"ALL","conditions":{}}})", condition), action},
      {fmt::format(R"({{"Conditions":[{}]}})", condition), R"({"Action Type":"MOVE","destination":"Bills"})"},
      {condition, R"({"type":"MOVE","parameters":{"destination":"Bills"}})"},
      {condition, R"({"Type":"MOVE","Params":{"Destination":"Bills"}})"},
      {condition, R"({"type":"MOVE","params":"{\"destination\":\"Bills\"}"})"},
      {R"({"Field":"name","Op":"contains","Value":"12"})", action},
  };
  for (const auto& [conditions, actions] : kBent) {
    for (const char* form :
         {R"({{"rule":{{"name":"Bills","conditions":{},"actions":{}}}}})",
          R"({{"rule":{{"name":"Bills","when":{},"actions":{}}}}})",
          R"({{"success":"true","rules":{{"Name":"Bills","condition":{},"action":{}}}}})",
          R"({{"rule":{{"name":"Bills","when":{},"actions":{}}},"success":"sì","confidence":"high"}})",
          R"({{"Success":"yes", // done
               "Rule":{{"Name":"Bills","Conditions":{},"Actions":{},}},}})",
          R"({{"Success":"True","Rules":[{{"Name":"Bills","Conditions":{},"Actions":{}}}]}})"}) {
      const std::string text = fmt::format(fmt::runtime(form), conditions, actions);
      const std::vector<GeneratedRule> rules = parse_rule_generation_result(text).all_rules();
      ASSERT_EQ(rules.size(), 1u) << text;
      EXPECT_EQ(json::to_json_string(rules[0]), meant) << text;
    }
  }
}

// The same reply as another model may write it.
json::Value bent(json::Value value, std::mt19937& chance) {
  const auto pick = [&](size_t count) { return chance() % count; };
  if (auto* list = value.get<json::Value::Array>()) {
    for (json::Value& element : *list) element = bent(std::move(element), chance);
    return list->size() == 1 && pick(3) == 0 ? json::Value(std::move(list->front())) : value;
  }
  if (const auto* truth = value.get<bool>())
    return pick(2) ? value
                   : json::Value(
                         std::vector{"Yes", "true", "ja", "No", "False", "non"}[pick(3) + (*truth ? 0 : 3)]);
  if (value.number() && pick(2)) return json::to_json_string(value);
  const auto* members = value.get<json::Value::Object>();
  if (!members) return value;
  json::Value::Object others;
  const size_t form = pick(5);
  for (const auto& [key, member] : *members) {
    std::string other = key;
    const auto end = form == 1 ? other.end() : other.begin() + (form == 2 ? 1 : 0);
    std::transform(other.begin(), end, other.begin(), [](unsigned char c) { return std::toupper(c); });
    if (form > 2) std::ranges::replace(other, '_', form == 3 ? ' ' : '-');
    others[other] = key == "value" ? member : bent(member, chance);
  }
  return others;
}

TEST(GeneratedRules, MeanTheSameWhateverModelWritesThem) {
  const json::Value meant = json::parse(R"({"success": true, "summary": "s", "rules": [{"name": "Bills",
      "trigger_type": "on_change", "conditions": {"operator": "ANY", "conditions": [
        {"field": "file.name", "comparator": "contains", "value": "12"},
        {"field": "file.extension", "comparator": "in", "value": [".pdf"], "negate": true}]},
      "actions": [{"action_type": "MOVE", "params": {"destination": "{path.applied}/Bills"},
        "continue_on_error": true, "order_index": 1}]}]})");
  const auto told = [](const std::string& reply) {
    return json::to_json_string(check_generated_rule(parse_rule_generation_result(reply)));
  };
  const std::string wanted = told(json::to_json_string(meant));
  for (int seed = 0; seed < 2000; ++seed) {
    std::mt19937 chance(seed);
    std::string reply = json::to_json_string(bent(meant, chance));
    if (chance() % 2) reply = Pattern("\"}").replace_all(reply, [](auto&) { return "\", /* so */ }"; });
    if (chance() % 4 == 0) reply = "<think>{\"rule\":{}}</think> Here it is: " + reply;
    ASSERT_EQ(told(reply), wanted) << seed << reply;
  }
}

constexpr const char* kGig = R"({"field": "name", "op": "has", "value": "gig"})";
constexpr const char* kYork = R"({"field": "name", "op": "has", "value": "York"})";

// Which of these files the rules of the reply take: "York", "Rome", both, or "?" when it isn't read.
std::string taken_by(const std::string& reply) {
  std::string taken;
  try {
    const std::vector<GeneratedRule> rules = check_generated_rule(parse_rule_generation_result(reply));
    for (const char* town : {"York", "Rome"}) {
      FileMetadata file;
      file.name = fmt::format("gig {}.pdf", town);
      PatternBudget budget;
      const auto takes = [&](const GeneratedRule& rule) {
        return ReadyConditions(rule.conditions, LocalTime(), budget).group_matches(file).value();
      };
      if (std::ranges::any_of(rules, takes)) taken += town;
    }
  } catch (const Error&) {
    return "?";
  }
  return taken;
}

// Of four files, those that the rules of the reply move, and where to. "?" when it isn't read.
std::string moved_by(const std::string& reply) {
  std::string moved;
  try {
    for (const GeneratedRule& rule : check_generated_rule(parse_rule_generation_result(reply))) {
      for (const char* name : {"gig Rome.pdf", "gig York.pdf", "gig Rome.txt", "bill Rome.pdf"}) {
        FileMetadata file;
        file.name = name;
        file.extension = file.name.substr(file.name.size() - 4);
        PatternBudget budget;
        if (!ReadyConditions(rule.conditions, LocalTime(), budget).group_matches(file).value()) continue;
        for (const Action& action : rule.actions)
          moved += fmt::format("{} -> {}. ", name, *action.params.text_at("/destination"));
      }
    }
  } catch (const Error&) {
    return "?";
  }
  return moved;
}

// "PDFs with 'gig' in the name go into ~/Gigs, except those from York", as different models put it.
TEST(GeneratedRules, AreReadInEachModelsOwnForm) {
  for (
      const char* reply : {
          R"({"name": "Gigs", "trigger": "on_change", "match": "all", "conditions": [
               {"field": "name", "operator": "contains", "value": "gig"},
               {"field": "extension", "operator": "is one of", "value": ["pdf"]},
               {"not": {"field": "name", "operator": "contains", "value": "york"}}],
               "actions": [{"type": "move", "to": "~/Gigs"}], "note": "The folder is made."})",
          R"({"name": "Gigs", "conditions": [{"field": "extension", "operator": "is", "value": "pdf"},
               {"field": "name", "operator": "contains", "value": "gig"},
               {"field": "name", "operator": "doesn't contain", "value": "York"}],
               "action": "move", "destination": "~/Gigs"})",
          R"({"rule_name": "Gigs", "when": {"file.name": {"contains": "gig"}, "file.extension": "pdf"},
               "unless": {"file.name": {"contains": "York"}}, "then": {"move_to": "~/Gigs"}})",
          R"({"success": true, "rule": {"conditions": {"and": [{"file.name": {"contains": "gig"}},
               {"file.extension": {"in": [".pdf"]}}, {"not": {"file.name": {"contains": "York"}}}]},
               "actions": {"MOVE": "~/Gigs"}}})",
          R"({"rule": [{"title": "Gigs", "conditions": {"type": "AND", "items": [
               {"field": "file.name", "comparator": "matches", "value": "^gig (?!york).*"},
               {"field": "file.name", "comparator": "ends with", "value": "pdf"}]},
               "actions": [{"type": "MOVE", "target_folder": "~/Gigs"}]}]})",
          R"({"rule": {"conditions": [{"field": "file.extension", "equals": ".pdf", "case_sensitive": "no"},
               {"any": [{"field": "file.name", "contains": ["gig", "concert"]}]},
               {"except": [{"field": "file.name", "contains": ["York", "Leeds"]}]}],
               "actions": [{"type": "move", "to": "~/Gigs"}]}})",
          R"({"automation": {"if": {"all": [{"fact": "file.name", "operator": "contains", "value": "gig"},
               {"fact": "extension", "operator": "equal", "value": "pdf"}],
               "none": [{"fact": "file.name", "operator": "contains", "value": "York"}]},
               "then": [{"move": {"folder": "~/Gigs"}}]}})",
          R"({"rules": [{"combinator": "and", "rules": [{"field": "name", "operator": "contains", "value": "gig"},
               {"field": "name", "operator": "contains", "value": "York", "not": true},
               {"combinator": "or", "rules": [{"field": "ext", "operator": "=", "value": "pdf"},
               {"field": "ext", "operator": "=", "value": "doc"}]}], "action": {"type": "move", "path": "~/Gigs"}}]})",
          R"({"filters": {"name_contains": "gig", "name_not_contains": "York", "extension": ["pdf"]},
               "actions": [{"action": "move_to_folder", "folder": "~/Gigs"}]})",
          R"({"rule": {"conditions": {"name": {"starts_with": "gig", "not": "York"},
               "extension": {"not": ["txt", "pd"]}}, "actions": [{"destination": "~/Gigs"}]}})",
          R"({"rule": {"criteria": [{"name": {"contains": "gig"}}, {"ext": "pdf"}], "exclude": [{"name": {"contains": "York"}},
               {"size": {"gt": "1 GB"}}], "steps": [{"move_to": "~/Gigs"}]}})",
          R"({"rule": "{\"where\": {\"$and\": [{\"name\": {\"$regex\": \"^gig\"}}, {\"extension\": {\"$eq\": \"pdf\"}},
               {\"name\": {\"$not\": {\"$regex\": \"york\"}}}]}, \"do\": {\"action\": \"move\", \"to\": \"~/Gigs\"}}"})",
          R"({"response": {"success": "yes", "summary": "So", "rules": {"conditions": {"match": "any",
               "conditions": [{"match": "all", "filters": [{"field": "name", "op": "prefix", "value": "gig r"},
               {"field": "ext", "op": "eq", "value": "pdf"}]}, {"field": "name", "op": "is", "value": "x"}]},
               "action": "MOVE", "params": {"destination": "~/Gigs"}}}})",
      })
    EXPECT_EQ(moved_by(reply), "gig Rome.pdf -> ~/Gigs. ") << reply;
}

// Which files are meant, and one of the ways to write that.
struct Wish {
  std::function<bool(const std::string&)> takes;
  std::string text;
};

Wish any_wish(std::mt19937& chance, int depth) {
  const auto form = [&](std::initializer_list<const char*> forms, const std::string& inside) {
    static const Pattern kInside("[?]");
    return kInside.replace_all(forms.begin()[chance() % forms.size()], [&](auto&) { return inside; });
  };
  if (depth == 0 || chance() % 3 == 0) {
    const std::string word = std::vector{"a", "b", "c"}[chance() % 3];
    const bool is_not = chance() % 3 == 0;
    const auto takes = [=](const std::string& name) { return (name.find(word) != name.npos) != is_not; };
    if (is_not)
      return {takes,
              form({R"({"field": "name", "op": "contains", "value": "?", "negate": true})",
                    R"({"field": "name", "op": "not_contains", "value": "?"})",
                    R"({"not": {"file.name": {"contains": "?"}}})", R"({"name_not_contains": "?"})",
                    R"({"name": {"not": {"contains": "?"}}})", R"({"unless": [{"name_contains": "?"}]})",
                    R"({"fact": "name", "contains": "?", "not": "yes"})"},
                   word)};
    return {takes, form({R"({"field": "name", "op": "contains", "value": "?"})", R"({"name_contains": "?"})",
                         R"({"file.name": {"contains": "?"}})", R"({"field": "name", "contains": "?"})"},
                        word)};
  }
  const std::vector<Wish> parts = {any_wish(chance, depth - 1), any_wish(chance, depth - 1)};
  const std::string list = parts[0].text + ", " + parts[1].text;
  const auto count = [=](const std::string& name) {
    return std::ranges::count_if(parts, [&](const Wish& part) { return part.takes(name); });
  };
  switch (chance() % 4) {
    case 0:
      return {[=](const std::string& name) { return count(name) == 2; },
              form({"[?]", R"({"and": [?]})", R"({"conditions": [?]})", R"({"match": "all", "rules": [?]})",
                    R"({"operator": "ALL", "children": [?]})"},
                   list)};
    case 1:
      return {[=](const std::string& name) { return count(name) > 0; },
              form({R"({"or": [?]})", R"({"any_of": [?]})", R"({"match": "any", "filters": [?]})",
                    R"({"operator": "ANY", "conditions": [?]})"},
                   list)};
    case 2:
      return {[=](const std::string& name) { return count(name) == 0; },
              form({R"({"none": [?]})", R"({"operator": "NONE", "conditions": [?]})", R"({"exclude": [?]})"},
                   list)};
    default:  // A list of exceptions means each of them.
      return {[=](const std::string& name) { return parts[0].takes(name) && !parts[1].takes(name); },
              form({R"({"when": ?})", R"({"conditions": ?})"},
                   fmt::format(fmt::runtime(parts[1].text[0] == '[' ? R"({}, "not": {{"and": {}}})"
                                                                    : R"({}, "unless": {})"),
                               parts[0].text, parts[1].text))};
  }
}

TEST(GeneratedRules, TakeTheFilesThatAreMeantOrAreRefused) {
  const std::vector<std::string> names = {"-", "a", "b", "c", "ab", "ac", "bc", "abc"};
  int refused = 0;
  for (int seed = 0; seed < 2000; ++seed) {
    std::mt19937 chance(seed);
    const Wish wish = any_wish(chance, 3);
    try {
      const auto reply = parse_rule_generation_result(
          fmt::format(R"({{"rule": {{"conditions": {}, "actions": [{}]}}}})", wish.text, kMove));
      PatternBudget budget;
      const ReadyConditions conditions(check_generated_rule(reply).at(0).conditions, LocalTime(), budget);
      for (const std::string& name : names) {
        FileMetadata file;
        file.name = name;
        ASSERT_EQ(conditions.group_matches(file), wish.takes(name))
            << seed << " " << name << " " << wish.text;
      }
    } catch (const Error&) {
      ++refused;
    }
  }
  EXPECT_LT(refused, 400);
}

TEST(GeneratedRules, NeverLoseAnException) {
  const std::pair<const char*, const char*> kCases[] = {
      {R"("rule": {GIGS, ACTIONS})", "YorkRome"},
      {R"("rule": {"conditions": {"operator": "AND", GIGS, "unless": [YORK]}, ACTIONS})", "Rome"},
      {R"("rule": {"conditions": {"operator": "OR", GIGS, "except": YORK}, ACTIONS})", "Rome"},
      {R"("rule": {GIGS, "Exclude": {"operator": "ALL", "conditions": [YORK]}, ACTIONS})", "Rome"},
      {R"("rule": {"unless": [YORK], ACTIONS})", "Rome"},
      {R"("rule": {"when": {GIGS}, "not": YORK, ACTIONS})", "Rome"},
      {R"("rule": {GIGS, "unless": [], "exclude": null, "limit": "none", ACTIONS})", "YorkRome"},
      {R"("rule": {GIGS, "id": 7, "notes": ["Not York"], "confidence": 0.9, ACTIONS}, "message": "So")",
       "YorkRome"},
      {R"("rule": {GIGS, "unless": "York", ACTIONS})", "?"},
      {R"("rule": {GIGS, "unless": [YORK], "except": [YORK], ACTIONS})", "Rome"},
      {R"("rule": {"skip_if": [YORK], ACTIONS})", "?"},
      {R"("rule": {GIGS, "also": [YORK], ACTIONS})", "?"},
      {R"("rule": {GIGS, "limit": 1, ACTIONS})", "?"},
      {R"("rule": {"conditions": [{"operator": "EXCEPT", "conditions": [YORK]}], ACTIONS})", "Rome"},
      {R"("rule": {"conditions": [{"operator": "XOR", "conditions": [YORK]}], ACTIONS})", "?"},
      {R"("rule": {"conditions": [{"field": "name", "op": "has", "value": "gig", "but_not": "York"}], ACTIONS})",
       "Rome"},
      {R"("rule": {"conditions": [{"field": "file.name", "comparator": "contains", "value": "York", "not": true}], ACTIONS})",
       "Rome"},
      {R"("rule": {"conditions": {"operator": "ANY", "children": [{GIGS, "only": YORK}]}, ACTIONS})", "?"},
      {R"("rule": {GIGS, "actions": [{"type": "MOVE", "to": "Gigs", "if": YORK}]})", "?"},
      {R"("rule": {GIGS, "actions": [{"type": "MOVE", "to": "Gigs", "except": ["York"]}]})", "?"},
      {R"("rule": {GIGS, "actions": [{"type": "MOVE", "params": {"to": "Gigs", "folder": "Rome"}}]})", "?"},
      {R"("rule": {GIGS, "actions": [{"type": "MOVE", "to": "Gigs", "name": "{file.stem} York"}]})", "?"},
      {R"("rule": {GIGS, "Conditions": [YORK], ACTIONS})", "?"},
      {R"("rule": {GIGS, ACTIONS}, "except": ["York"])", "?"},
      {R"("rule": {GIGS, ACTIONS}, "rules": [{"conditions": YORK, ACTIONS}])", "?"},
  };
  for (const auto& [form, files] : kCases) {
    const std::string text = Pattern("GIGS|YORK|ACTIONS").replace_all(form, [](const PatternMatch& word) {
      if (word.groups[0] == "GIGS") return fmt::format(R"("conditions": [{}])", kGig);
      return word.groups[0] == "YORK" ? std::string(kYork) : fmt::format(R"("actions": [{}])", kMove);
    });
    EXPECT_EQ(taken_by("{" + text + "}"), files) << text;
  }
}

void collect_objects(json::Value& value, std::vector<json::Value::Object*>& objects) {
  if (auto* list = value.get<json::Value::Array>())
    for (json::Value& element : *list) collect_objects(element, objects);
  auto* const members = value.get<json::Value::Object>();
  if (!members) return;
  objects.push_back(members);
  for (auto& [key, member] : *members) collect_objects(member, objects);
}

TEST(GeneratedRules, NeverLoseWhatIsAskedOfAFileWhereverItStands) {
  const json::Value york = json::parse(kYork);
  const json::Value kForms[] = {
      york, json::Value::Array{york}, "York", json::Value::Array{"York"},
      json::Value::Object{{"operator", "OR"}, {"conditions", json::Value::Array{york}}}};
  const std::vector<const char*> kExceptions = {"unless",  "Except", "exclude", "not",
                                                "but_not", "skipIf", "only",    "limits"};
  const std::vector<const char*> kConditions = {"when", "field", "key", "items", "size", "name_contains"};
  int read = 0;
  for (int seed = 0; seed < 1000; ++seed) {
    std::mt19937 chance(seed);
    const bool is_exception = chance() % 3 > 0;
    const auto& keys = is_exception ? kExceptions : kConditions;
    json::Value reply =
        bent(json::parse(fmt::format(R"({{"success": true, "summary": "s", "rules": [{{"name": "Gigs",
            "conditions": {{"operator": "{}", "conditions": [{}]}}, "actions": [{}]}}]}})",
                                     is_exception && chance() % 2 ? "ANY" : "ALL", kGig, kMove)),
             chance);
    std::vector<json::Value::Object*> objects;
    collect_objects(reply, objects);
    auto& object = *objects[chance() % objects.size()];
    if (!object.emplace(keys[chance() % keys.size()], kForms[chance() % std::size(kForms)]).second) continue;
    const std::string taken = taken_by(json::to_json_string(reply));
    ASSERT_THAT(taken, testing::AnyOf(is_exception ? "Rome" : "York", "?"))
        << seed << json::to_json_string(reply);
    read += taken == "Rome";
  }
  EXPECT_GT(read, 50);
}

TEST(GeneratedRules, AreReadWithoutWhatStandsAroundThem) {
  const std::string rule = fmt::format(R"({{"conditions": {}, "actions": [{}], "name": "N"}})", kPdfs, kMove);
  for (const std::string& text :
       {rule, "Well, {it} is " + rule + " Enjoy {it}.", "[" + rule + "]",
        R"({"Name": "N", "Actions": [)" + std::string(kMove) + "]}", "```json\n" + rule + "\n```",
        R"({"success": true, "confidence": "high", "rule": )" + rule + "}"}) {
    const auto rules = parse_rule_generation_result(text).all_rules();
    ASSERT_EQ(rules.size(), 1u) << text;
    EXPECT_EQ(rules[0].name, "N");
  }
  EXPECT_THROW(parse_rule_generation_result(rule.substr(0, rule.size() - 3)), json::ReadError);
}

TEST(GeneratedRules, SeveralDestinationsBecomeSeveralRulesOrAreRefused) {
  const auto check = [](const char* op) {
    const std::string group = fmt::format(
        R"({{"operator": "{}", "conditions": [{{"field": "ext", "op": "is", "value": ".pdf"}}, {{"field": "mime", "op": "prefix", "value": "image"}}]}})",
        op);
    return check_generated_rule(parse_rule_generation_result(
        reply(group, std::string(kMove) + R"(, {"type": "move", "params": {"to": "My/Images/"}})")));
  };
  const auto split = check("or");
  ASSERT_EQ(split.size(), 2u);
  EXPECT_EQ(split[1].name, "N to Images");
  EXPECT_EQ(split[1].conditions.conditions.at(0).field, "file.type");
  EXPECT_EQ(*split[1].actions.at(0).params.text_at("/destination"), "My/Images/");
  EXPECT_THAT([&] { check("ALL"); }, ThrowsMessage<Error>(HasSubstr("to 2 different destinations")));
}

TEST(GeneratedRules, ProblemsAreNamedForTheModel) {
  const char* kExample = R"("rename_examples": {"from": "2020_11 Acme.csv", "to": "Acme 2020"})";
  const auto name_is = [](const char* one, const char* other) {
    return fmt::format(
        R"([{{"field": "name", "op": "is", "value": "{}"}}, {{"field": "name", "op": "prefix", "value": "{}"}}])",
        one, other);
  };
  const std::pair<std::string, const char*> kCases[] = {
      {reply(kPdfs, kMove), nullptr},
      {reply(kPdfs, ""), "\"N\": has no actions"},
      {reply("[]", kMove), "its conditions match EVERY file (a rule"},
      {reply("[]", kMove, R"("description": "No DUPES")"), "\"rule 1\": claims to match duplicates"},
      {reply(R"([{"field": "name", "op": "has", "value": "e"}])", kMove), "nearly every file"},
      {reply(name_is("Report.pdf", "scan"), kMove), R"(file.name to match both "report.pdf" and "scan")"},
      {reply(name_is("Report.pdf", " REP"), kMove), nullptr},
      {reply(kPdfs, R"({"type": "MOVE", "params": {"to": "{YYYY}"}})"), "{YYYY}"},
      {reply(kPdfs, std::string(kMove) + "," + rename_with(R"({"pattern": "{file.stem}"})")),
       "Action 2 (Rename) does not change any file name: its pattern"},
      {reply(kPdfs, rename_with(R"({"find": "Acme\\.csv", "replace": ""})"), kExample),
       R"(it leaves "2020_11 Acme.csv" unchanged. find runs on the name WITHOUT)"},
      {reply(kPdfs, rename_with(R"({"find": " ", "replace": "-"})"), kExample),
       R"(into "2020_11-Acme.csv", but the example says "Acme 2020.csv")"},
      {reply(kPdfs, rename_with(R"({"pattern": "Acme {file.modified.year}"})"), kExample),
       "takes a date from the file's timestamps"},
      {reply(kPdfs, rename_with(R"({"pattern": "Invoice"})")), "would give several files the same name"},
      {reply(name_is("scan.pdf", "s"), rename_with(R"({"pattern": "Invoice"})")), nullptr},
      {reply(name_is("scan*.pdf", "s"), rename_with(R"({"pattern": "Invoice"})")),
       "would give several files the same name"},
  };
  for (const auto& [text, problem] : kCases) {
    if (problem)
      EXPECT_THAT(problems_in(text), testing::Contains(HasSubstr(problem))) << text;
    else
      EXPECT_THAT(problems_in(text), IsEmpty()) << text;
  }
}

TEST(GeneratedRules, EveryExampleOfTheSystemPromptPassesTheChecks) {
  const auto check_each = [](const char* pattern, auto as_reply) {
    const auto examples = Pattern(pattern).find_all(rule_generation_system_prompt());
    EXPECT_THAT(examples, Not(IsEmpty())) << pattern;
    for (const PatternMatch& example : examples) {
      const std::string text(example.groups[0]);
      EXPECT_THAT(problems_in(as_reply(text)), IsEmpty()) << text;
    }
  };
  const auto action = [](const char* type) {
    return [=](const std::string& params) {
      return reply(kPdfs, fmt::format(R"({{"type": "{}", "params": {}}})", type, params));
    };
  };
  check_each(R"((?m)^\{"success": true.*$)", [](const std::string& whole) { return whole; });
  check_each(R"(\{"field": .*?("|null|true|\])\})",
             [](const std::string& one) { return reply("[" + one + "]", kMove); });
  check_each(R"(\{"destination": .*?"\})", action("MOVE"));
  check_each(R"re(\{"(pattern|find)": .*?"\})re", action("RENAME"));
  check_each(R"(\{"tags": .*?"\})", action("TAG"));
}

TEST(GeneratedRules, TheExamplesOfTheSystemPromptTakeWhatTheyAreFor) {
  // Whether the example of this begin takes a file of this name or text.
  const auto takes = [](const char* begin, const char* text) {
    const Pattern pattern(fmt::format(R"(\{{"field": "{}.*?("|null|true|\])\}})", begin));
    const auto example = pattern.find(rule_generation_system_prompt());
    if (!example) throw std::runtime_error(begin);
    const auto rule = parse_rule_generation_result(reply(fmt::format("[{}]", example->groups[0]), kMove));
    FileMetadata file;
    file.name = file.content_preview.emplace(text);
    PatternBudget budget;
    return ReadyConditions(rule.rule->conditions, LocalTime(), budget).group_matches(file).value();
  };
  const std::tuple<const char*, const char*, bool> kCases[] = {
      {"file.content", "INVOICE\nAcme Ltd", true},
      {"file.content", "  Invoice for Ann Lee, 3 May. Total 20", true},
      {"file.content", "Acme Ltd\n12 High Street\n  Invoice \nAnn Lee", true},
      {"file.content", "Acme Ltd, invoice No. 12", true},
      {"file.content", "Blue Cafe\nTAX INVOICE\nTea", true},
      {"file.content", "ACME INVOICE #2041", true},
      {"file.content", "Dear Ann,\nyour invoice is late.\nInvoices are due at once.", false},
      {"file.content", "Minutes: who sends the invoice?", false},
      {R"(file.name", "comparator": "regex", "value": "\(scan)", "beach.jpg", true},
      {R"(file.name", "comparator": "regex", "value": "\(scan)", "Scandinavia 2024.jpg", true},
      {R"(file.name", "comparator": "regex", "value": "\(scan)", "Scan_0003.jpg", false},
      {R"(file.name", "comparator": "regex", "value": "\(scan)", "logo.jpg", false},
      {R"(file.name", "comparator": "regex", "value": "-WA)", "IMG-20250223-WA0017.jpg", true},
      {R"(file.name", "comparator": "regex", "value": "-WA)", "IMG-20250223.jpg", false},
  };
  for (const auto& [example, text, is_taken] : kCases) EXPECT_EQ(takes(example, text), is_taken) << text;
}

class RuleWriter : public WithModel {
 protected:
  AIRuleGenerationResult write(const std::vector<std::string>& replies) {
    json::Value::Array script;
    for (const std::string& text : replies) script.push_back(json::Value::Object{{"text", text}});
    server.play(json::to_json_string(json::Value(script)));
    return generate_rule_from_prompt(models, "Tidy up", std::nullopt, quorva::Run());
  }

  const std::string everything = reply("[]", kMove);
};

TEST_F(RuleWriter, ARepairCountsOnlyWhenItHasFewerProblems) {
  const auto repaired = write({everything, reply(kPdfs, kMove)});
  EXPECT_THAT(question(),
              AllOf(HasSubstr(everything), HasSubstr("\n- \"N\": its conditions match EVERY file")));
  EXPECT_EQ(repaired.rule->conditions.conditions.at(0).field, "file.extension");
  EXPECT_THAT(repaired.warnings, IsEmpty());
  EXPECT_FALSE(repaired.matches_every_file || repaired.rules);

  for (const std::string& useless :
       {reply(kPdfs, ""), std::string("Sorry."), std::string(R"({"success": true})")}) {
    const auto kept = write({everything, useless});
    EXPECT_EQ(kept.matches_every_file, true) << useless;
    EXPECT_THAT(kept.warnings, IsEmpty()) << "The page tells it without an error";
  }
}

TEST_F(RuleWriter, ADraftThatNobodyCanReadIsAskedForOnceMore) {
  const auto written = write({reply("\"PDFs\"", kMove), reply(kPdfs, kMove)});
  EXPECT_THAT(question(), AllOf(HasSubstr("\"PDFs\""), HasSubstr("expected struct Condition")));
  EXPECT_EQ(written.rule->conditions.conditions.at(0).field, "file.extension");
}

TEST_F(RuleWriter, ARuleThatSaysMoreIsWrittenOnceMoreOrRefused) {
  const std::string odd = reply(kPdfs, kMove, R"("unless": "York")");
  const auto written = write({odd, reply(kPdfs, kMove, R"("name": "Not York")")});
  EXPECT_THAT(question(),
              AllOf(HasSubstr("Tidy up"), HasSubstr(odd), HasSubstr("\"unless\", which is no part")));
  EXPECT_EQ(written.rule->name, "Not York");
  EXPECT_THAT([&] { write({odd, odd}); }, ThrowsMessage<Error>(HasSubstr("\"unless\", which is no part")));
}

TEST_F(RuleWriter, AModelThatMendsOneFaultIsToldOfTheNext) {
  const char* const odd = R"([{"field": "name", "op": "has", "value": "Bill", "but": "Bay"}])";
  const char* const odd_action = R"({"MOVE": "Docs", "copy_to": "Bay"})";
  const auto written =
      write({reply(odd, odd_action), reply(odd, kMove), reply(kPdfs, kMove, R"("name": "Bills")")});
  EXPECT_THAT(question(), AllOf(HasSubstr("\"but\", which"), HasSubstr("\"copy_to\", which")));
  EXPECT_EQ(written.rule->name, "Bills");
}

TEST_F(RuleWriter, TheDesktopsOwnFoldersAreMeantInAnyLanguage) {
  const std::string home = sandbox.path();
  setenv("HOME", home.c_str(), 1);
  sandbox.write("Bilder/a.jpg", "");
  const std::pair<std::string, std::string> kCases[] = {
      {"~/Dokumente/Bills", "{DOCUMENTS}/Bills"},
      {home + "/Téléchargements", "{DOWNLOADS}"},
      {"~/Документы/{file.created.year}", "{DOCUMENTS}/{file.created.year}"},
      {"~/Bilder/Trips", "~/Bilder/Trips"},
      {"~/Scans", "~/Scans"},
  };
  for (const auto& [said, meant] : kCases) {
    const std::string move = fmt::format(R"({{"type": "MOVE", "destination": "{}"}})", said);
    EXPECT_EQ(*write({reply(kPdfs, move)}).rule->actions.at(0).params.text_at("/destination"), meant);
  }
}

TEST_F(RuleWriter, TheModelKnowsTheFilesAndTheFoldersThatAreMeant) {
  const std::string home = sandbox.path();
  setenv("HOME", home.c_str(), 1);
  for (const char* file : {"Inbox/TT-4101.pdf", "Documents/Garden/2026/plan.txt", "Pictures/Trip/a.jpg",
                           "Office/Invoices/1.pdf", "Of/1.pdf"})
    sandbox.write(file, "");
  server.play(R"([{"text": "Sorry."}])");
  EXPECT_ANY_THROW(generate_rule_from_prompt(models, "Into my documents", home + "/Inbox", quorva::Run()));
  EXPECT_THAT(question(),
              AllOf(HasSubstr(R"(files in {path.applied}: ["TT-4101.pdf"])"),
                    HasSubstr(R"({DOCUMENTS}: ["Garden","Garden/2026"])"), Not(HasSubstr("Trip"))));

  server.play(R"([{"text": "Sorry."}])");
  EXPECT_ANY_THROW(generate_rule_from_prompt(models, "To office/Paid", home + "/Inbox", quorva::Run()));
  EXPECT_THAT(question(), HasSubstr(R"(home folder: ["~/Office","~/Office/Invoices"])"));

  server.play(R"([{"text": "Sorry."}])");
  const auto first_words = [](const std::string&) { return "Delivery note"; };
  EXPECT_ANY_THROW(
      generate_rule_from_prompt(models, "Sort", home + "/Inbox", quorva::Run(), {first_words, {}}));
  EXPECT_THAT(question(), HasSubstr(R"(first words: ["TT-4101.pdf: Delivery note"])"));

  server.play(R"([{"text": "Sorry."}])");
  EXPECT_ANY_THROW(
      generate_rule_from_prompt(models, "Sort", std::nullopt, quorva::Run(), {{}, {"/x/Arztbrief.pdf"}}));
  EXPECT_THAT(question(), HasSubstr(R"(from any folder: ["Arztbrief.pdf"])"));
}

TEST_F(RuleWriter, WhatIsNoRuleIsRefusedWithItsReason) {
  const std::string idle = reply(kPdfs, rename_with(R"({"pattern": "{file.stem}"})"));
  const std::pair<std::vector<std::string>, const char*> kCases[] = {
      {{"I cannot."}, "Failed to parse AI rule result: "},
      {{R"({"summary": " No copies. "})"}, "did not turn into an automation. No copies. Say what"},
      {{everything, R"({"success": false, "summary": "Which files?"})"}, "Which files?"},
      {{everything, R"({"success": false})"}, "This would apply to every file in the folder."},
      {{idle, idle}, "That rename would leave every file name exactly as it is"},
  };
  for (const auto& given : kCases) {
    EXPECT_THAT([&] { write(given.first); }, ThrowsMessage<Error>(HasSubstr(given.second)));
  }
}

TEST_F(RuleWriter, WhatShallBeCopiedIsNeverMoved) {
  const auto with = [](const char* type, const char* folder) {
    return reply(kPdfs, fmt::format(R"({{"type": "{}", "params": {}}})", type, folder));
  };
  const std::string copy = with("COPY", R"({"to": "Backup"})"), move = with("MOVE", R"({"to": "Backup"})");
  for (const std::string& again : {copy, move})
    EXPECT_THAT([&] { write({copy, again}); }, ThrowsMessage<Error>(HasSubstr("has type 'COPY'")));
  EXPECT_THAT(
      [&] {
        write({copy, R"({"success": false, "summary": "No copies."})"});
      },
      ThrowsMessage<Error>(HasSubstr("No copies.")));
  EXPECT_EQ(write({with("DELETE", "{}"), move}).rule->actions.at(0).action_type, "MOVE");
}

TEST_F(RuleWriter, ARefinementKeepsTheRulesThatItIsNotAbout) {
  const auto to = [](const char* folder, const char* number) {
    return fmt::format(
        R"({{"name": "{0}", {1}"conditions": [{{"field": "ext", "op": "is", "value": ".{0}"}}], "actions": [{{"type": "MOVE", "params": {{"destination": "{0}"}}}}]}})",
        folder, number);
  };
  const auto names_after = [&](const std::string& changes) {
    answer(fmt::format(R"({{"success": true, "rules": [{}]}})", changes));
    const Rule first = rule_of({{"file.extension", "equals", ".pdf"}}, {move_to("Docs")});
    const GeneratedRule other{.name = "Zips", .conditions = first.conditions, .actions = first.actions};
    std::string names;
    for (const GeneratedRule& rule :
         refine_rule(models, first, {{other}}, "Finances, not Money", quorva::Run()).all_rules())
      names += fmt::format("{}{} ", *rule.name, rule.number.value_or(0));
    return names;
  };
  const std::pair<std::string, const char*> kCases[] = {
      {to("Money", R"("number": 1, )"), "Money1 Zips2 "},
      {to("Money", R"("number": "2", )"), "Tidy1 Money2 "},
      {to("Zips", ""), "Tidy1 Zips2 "},
      {to("Music", ""), "Tidy1 Zips2 Music0 "},
      {R"({"number": 1, "actions": []})", "Zips2 "},
      {to("A", R"("number": 2, )") + "," + to("B", R"("number": 1, )"), "B1 A2 "},
  };
  for (const auto& [changes, names] : kCases) EXPECT_EQ(names_after(changes), names) << changes;
  EXPECT_THROW(names_after(R"({"number": 1, "actions": []}, {"number": 2, "actions": []})"), Error);
}

TEST_F(RuleWriter, WhatFilesSayIsSentOnlyWithConsent) {
  FileMetadata letter;
  letter.content_preview = "Dear Ann";
  for (const bool may_send : {true, false}) {
    answer(R"({"suggestions": []})");
    suggest_rules(models, {letter}, may_send, quorva::Run());
    EXPECT_EQ(question().find("Dear Ann") != std::string::npos, may_send);
  }
}

TEST(PackRecords, TakeTheFirstKeyThatIsThereAndOnlyItsOwnType) {
  EXPECT_EQ(
      json::to_json_string(read_rule_pack_json(json::parse(
          R"({"id": 42, "title": null, "name": "N", "creator": {}, "author": "A", "rule_count": 7.0, "votes": 3})"))),
      R"({"id":"42","name":"Untitled","description":null,"author":"A","rules_count":null,"votes":3,"user_voted":null,"created_at":null,"has_imported":false,"update_available":false,"is_own":false})");
  EXPECT_THAT(read_notifications_json(json::parse(
                  R"({"results": [{"id": 4.5, "old_version": 3, "is_read": "true", "read": true}]})")),
              ElementsAre(testing::FieldsAre("", "A pack you imported has an update (v3 to v0)", false, "")));
}

}  // namespace
}  // namespace quorva::rules
