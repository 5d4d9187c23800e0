/*
 * Feeds written model replies to the rule generator and checks which rules come out, which are
 * refused and what the model is asked next. The free tests take the steps one by one:
 * parse_rule_generation_result reads a reply, check_generated_rule brings it into shape and
 * rename_rule_problems adds what is wrong with its renames. The RuleWriter tests run the whole way
 * against a scripted server; its answers have to be set before the call, and question shows
 * afterwards what was sent. The helpers at the top build replies from short pieces of JSON.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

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

// This condition and the action below pass the checks together, so a test writes just the part
// that it is about.
constexpr const char* kPdfs = R"([{"field": "ext", "op": "is", "value": ".pdf"}])";
constexpr const char* kMove = R"({"type": "MOVE", "params": {"destination": "Docs"}})";

std::string rename_with(std::string_view params) {
  return fmt::format(R"({{"type": "RENAME", "params": {}}})", params);
}

// more takes the place of the whole name entry, so a caller that passes it gets a rule without a
// name unless it writes one. The checks then speak of "rule 1".
std::string reply(std::string_view conditions, std::string_view actions,
                  std::string_view more = R"("name": "N")", std::string_view op = "ALL") {
  return fmt::format(
      R"({{"success": true, "rule": {{"conditions": {{"operator": "{}", "conditions": {}}}, "actions": [{}], {}}}}})",
      op, conditions, actions, more);
}

// Reads, checks and tries the renames in this order, since each step works on the result of the
// one before. A reply that cannot be read throws instead of giving a list.
std::vector<std::string> problems_in(std::string_view text) {
  std::vector<std::string> texts;
  for (const Sentence& problem :
       rename_rule_problems(check_generated_rule(parse_rule_generation_result(text))))
    texts.push_back(problem.text);
  return texts;
}

// Holds a child group, a negated condition, a flag, an order index and a rename example, so that a
// part lost on the way shows. The value 12 is a text and must not become a number.
constexpr const char* kAsked = R"({"success": true, "summary": "s", "rules": [{"name": "Bills",
    "trigger_type": "on_change", "conditions": {"operator": "ANY", "conditions": [
      {"field": "file.name", "comparator": "contains", "value": "12"}], "children": [{"operator": "NONE",
        "conditions": [{"field": "file.extension", "comparator": "in", "value": [".pdf"], "negate": true}]}]},
    "actions": [{"action_type": "MOVE", "params": {"destination": "{path.applied}/Bills"},
                 "continue_on_error": true, "order_index": 1}],
    "rename_examples": [{"from": "a", "to": "b"}]}]})";

TEST(GeneratedRules, MeanTheSameWhateverStandsAroundThemAndHoweverTheirKeysAreSpelled) {
  // Two replies mean the same if their rules give the same JSON.
  const auto told = [](const std::string& text) {
    return json::to_json_string(parse_rule_generation_result(text).all_rules());
  };
  const std::string asked = kAsked, wanted = told(asked);
  EXPECT_THAT(wanted, AllOf(HasSubstr(R"("value":"12")"), HasSubstr(R"("trigger_type":"on_change")")));
  // From the first [ to the last ] is the list of rules. Without these two brackets it is the one
  // rule inside.
  const std::string list = asked.substr(asked.find('['), asked.rfind(']') + 1 - asked.find('['));
  const std::string rule = list.substr(1, list.size() - 2);
  const auto with = [&](const char* from, const char* to) {
    // If there were nothing to replace, the case would compare the reply with itself and pass for
    // no reason.
    EXPECT_NE(asked.find(from), asked.npos) << from;
    return Pattern(from).replace_all(asked, [&](auto&) { return to; });
  };
  // Fences, thoughts with braces of their own, talk around the reply, a bare list or rule, other
  // spellings of keys and values, a comment and a trailing comma must all leave the rule
  // unchanged.
  for (const std::string& text : {
           "```json\n" + asked + "\n```",
           "<think>{\"rule\": {}}</think> Well, {it} is " + asked + " Enjoy {it}.",
           list,
           rule,
           R"({"success": "yes", "rule": )" + rule + "}",
           with("action_type", "Action Type"),
           with("continue_on_error", "continueOnError"),
           with("\"conditions\"", "\"Conditions\""),
           with("on_change", "On Change"),
           with("true, \"order", "\"true\", /* so */ \"order"),
           with("\"}", "\",}"),
       })
    EXPECT_EQ(told(text), wanted) << text;
  EXPECT_THROW(told(asked.substr(0, asked.size() - 3)), json::ReadError) << "Half a rule takes more files.";
}

// Gathers the value itself, if it is an object, and the objects inside it at any depth. The
// pointers lead into the given tree, which has to outlive them.
void collect_objects(json::Value& value, std::vector<json::Value::Object*>& objects) {
  if (auto* list = value.get<json::Value::Array>())
    for (json::Value& element : *list) collect_objects(element, objects);
  auto* const members = value.get<json::Value::Object>();
  if (!members) return;
  objects.push_back(members);
  for (auto& [key, member] : *members) collect_objects(member, objects);
}

// A rule that has lost its "unless" takes files that the person keeps out.
TEST(GeneratedRules, NeverLoseWhatWasNotAskedForWhereverItStands) {
  json::Value asked = json::parse(kAsked);
  std::vector<json::Value::Object*> objects;
  collect_objects(asked, objects);
  // Reply, rule, two groups, two conditions, action, params and rename example make nine. Another
  // number means that a level was missed and goes untested.
  EXPECT_EQ(objects.size(), 9u);
  for (json::Value::Object* object : objects) {
    // The key stands in one object at a time and is taken out again below, so the error is owed to
    // that place alone.
    object->emplace("unless", "York");
    const std::string text = json::to_json_string(asked);
    EXPECT_THAT([&] { parse_rule_generation_result(text); }, ThrowsMessage<Error>(HasSubstr("\"unless\"")))
        << text;
    object->erase("unless");
  }
  // Conditions and conditions are the same key once case is ignored. The rule would then have two
  // groups, and neither may be dropped in silence.
  const std::string twice = reply(kPdfs, kMove, R"("Conditions": {"conditions": []})");
  EXPECT_THROW(parse_rule_generation_result(twice), json::ReadError);
  // A bare list has no operator, so nothing says whether one condition is enough or all must hold.
  const std::string bare = fmt::format(R"({{"conditions": {}, "actions": [{}]}})", kPdfs, kMove);
  EXPECT_THAT([&] { parse_rule_generation_result(bare); },
              ThrowsMessage<Error>(HasSubstr("a list in the place of one ConditionGroup")));
}

TEST(GeneratedRules, SeveralDestinationsBecomeSeveralRulesOrAreRefused) {
  // Two kinds of files and two destinations. With "or", each condition goes with the move at the
  // same position; with ALL, one file would have to end up in both folders.
  const auto check = [](const char* op) {
    const char* const kinds =
        R"([{"field": "ext", "op": "is", "value": ".pdf"}, {"field": "mime", "op": "prefix", "value": "image"}])";
    const std::string moves =
        std::string(kMove) + R"(, {"type": "move", "params": {"destination": "My/Images/"}})";
    return check_generated_rule(parse_rule_generation_result(reply(kinds, moves, R"("name": "N")", op)));
  };
  const auto split = check("or");
  ASSERT_EQ(split.size(), 2u);
  // The name comes from the last folder of My/Images/, while the destination itself stays as it
  // was written.
  EXPECT_EQ(split[1].name, "N to Images");
  EXPECT_EQ(split[1].conditions.conditions.at(0).field, "file.type");
  EXPECT_EQ(*split[1].actions.at(0).params.text_at("/destination"), "My/Images/");
  EXPECT_THAT([&] { check("ALL"); }, ThrowsMessage<Error>(HasSubstr("to 2 different destinations")));
}

TEST(GeneratedRules, ProblemsAreNamedForTheModel) {
  // The new name has no extension here. The check gives it that of the old one, so the message
  // speaks of "Acme 2020.csv".
  const char* kExample = R"("rename_examples": {"from": "2020_11 Acme.csv", "to": "Acme 2020"})";
  const auto name_is = [](const char* one, const char* other) {
    return fmt::format(
        R"([{{"field": "name", "op": "is", "value": "{}"}}, {{"field": "name", "op": "prefix", "value": "{}"}}])",
        one, other);
  };
  // A null stands for a reply without problems. Names are compared without regard to case and
  // outer blanks, so report.pdf can begin with " REP" but not with scan. A fixed new name is
  // refused where several files may match: for scan*.pdf, but not for scan.pdf.
  const std::pair<std::string, const char*> kCases[] = {
      {reply(kPdfs, kMove), nullptr},
      {reply(kPdfs, ""), "\"N\": has no actions"},
      {reply("[]", kMove), "its conditions match EVERY file (a rule"},
      {reply("[]", kMove, R"("description": "No DUPES")"), "\"rule 1\": claims to match duplicates"},
      {reply(R"([{"field": "name", "op": "has", "value": "e"}])", kMove), "nearly every file"},
      {reply(name_is("Report.pdf", "scan"), kMove), R"(file.name to match both "report.pdf" and "scan")"},
      {reply(name_is("Report.pdf", " REP"), kMove), nullptr},
      {reply(kPdfs, R"({"type": "MOVE", "params": {"destination": "{YYYY}"}})"), "{YYYY}"},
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
  // as_reply makes a whole reply of a piece of the prompt. A pattern that finds nothing fails too,
  // or a reworded prompt would leave its examples untested.
  const auto check_each = [](const char* pattern, auto as_reply) {
    const auto examples = Pattern(pattern).find_all(rule_generation_system_prompt());
    EXPECT_THAT(examples, Not(IsEmpty())) << pattern;
    for (const PatternMatch& example : examples) {
      const std::string text(example.groups[0]);
      EXPECT_THAT(problems_in(as_reply(text)), IsEmpty()) << text;
    }
  };
  const auto action = [](const char* type) {
    // The function is returned and outlives this call, so it keeps a copy of the pointer; a
    // reference to the parameter would dangle.
    return [=](const std::string& params) {
      return reply(kPdfs, fmt::format(R"({{"type": "{}", "params": {}}})", type, params));
    };
  };
  check_each(R"((?m)^\{"success": true.*$)", [](const std::string& whole) { return whole; });
  // The lazy part runs to the first closing brace after a text, null, true or a list, which is
  // where a condition ends.
  check_each(R"(\{"field": .*?("|null|true|\])\})",
             [](const std::string& one) { return reply("[" + one + "]", kMove); });
  check_each(R"(\{"destination": .*?"\})", action("MOVE"));
  check_each(R"re(\{"(pattern|find)": .*?"\})re", action("RENAME"));
  check_each(R"(\{"tags": .*?"\})", action("TAG"));
}

TEST(GeneratedRules, TheExamplesOfTheSystemPromptTakeWhatTheyAreFor) {
  // Whether the example of this begin takes a file of this name or text.
  const auto takes = [](const char* begin, const char* text) {
    // begin becomes part of a pattern, so a bracket in it is written \( in the cases. It may run
    // past the field name to pick one of several examples on file.name.
    const Pattern pattern(fmt::format(R"(\{{"field": "{}.*?("|null|true|\])\}})", begin));
    const auto example = pattern.find(rule_generation_system_prompt());
    if (!example) throw std::runtime_error(begin);
    const auto rule = parse_rule_generation_result(reply(fmt::format("[{}]", example->groups[0]), kMove));
    FileMetadata file;
    // The text serves as name and as content, so the same helper tries examples on either field.
    file.name = file.content_preview.emplace(text);
    PatternBudget budget;
    return ReadyConditions(rule.rule->conditions, LocalTime(), budget).group_matches(file).value();
  };
  // Invoice counts as a line of its own, at the start or before a number, but not inside a running
  // sentence. Scandinavia passes where Scan_0003 does not, so the first letters alone do not
  // decide.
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
  // The texts are played in this order: the first answers the request and is the draft, the second
  // answers the question about its problems.
  AIRuleGenerationResult write(const std::vector<std::string>& replies) {
    json::Value::Array script;
    for (const std::string& text : replies) script.push_back(json::Value::Object{{"text", text}});
    server.play(json::to_json_string(json::Value(script)));
    return generate_rule_from_prompt(models, "Tidy up", std::nullopt, quorva::Run());
  }

  // Without conditions the rule matches every file. That is one problem, enough to make the writer
  // ask again.
  const std::string everything = reply("[]", kMove);
};

TEST_F(RuleWriter, ARepairCountsOnlyWhenItHasFewerProblems) {
  const auto repaired = write({everything, reply(kPdfs, kMove)});
  // The second question carries the draft itself and its problems, one to a line, so the model
  // sees what it is to change.
  EXPECT_THAT(question(),
              AllOf(HasSubstr(everything), HasSubstr("\n- \"N\": its conditions match EVERY file")));
  EXPECT_EQ(repaired.rule->conditions.conditions.at(0).field, "file.extension");
  EXPECT_THAT(repaired.warnings, IsEmpty());
  EXPECT_FALSE(repaired.matches_every_file || repaired.rules);

  // One reply has as many problems as the draft, one is no JSON and one holds no rule. In each
  // case the draft stays and is marked as matching every file.
  for (const std::string& useless :
       {reply(kPdfs, ""), std::string("Sorry."), std::string(R"({"success": true})")}) {
    const auto kept = write({everything, useless});
    EXPECT_EQ(kept.matches_every_file, true) << useless;
    EXPECT_THAT(kept.warnings, IsEmpty()) << "The page tells it without an error";
  }
}

TEST_F(RuleWriter, ADraftThatNobodyCanReadIsAskedForOnceMore) {
  // The conditions are a text here in place of a list. The reader's own message goes to the model
  // along with the draft.
  const auto written = write({reply("\"PDFs\"", kMove), reply(kPdfs, kMove)});
  EXPECT_THAT(question(), AllOf(HasSubstr("\"PDFs\""), HasSubstr("expected struct Condition")));
  EXPECT_EQ(written.rule->conditions.conditions.at(0).field, "file.extension");
}

TEST_F(RuleWriter, ARuleThatSaysMoreIsWrittenOnceMoreOrRefused) {
  // unless stands in the rule and copy_to in the params, yet one message names both. The question
  // repeats the request, so the model can write the rule anew from it.
  const std::string odd =
      reply(kPdfs, R"({"type": "MOVE", "params": {"destination": "Docs", "copy_to": "Bay"}})",
            R"("unless": "York")");
  const auto written = write({odd, reply(kPdfs, kMove, R"("name": "Not York")")});
  EXPECT_THAT(question(), AllOf(HasSubstr("Tidy up"), HasSubstr(odd), HasSubstr("\"unless, copy_to\"")));
  EXPECT_EQ(written.rule->name, "Not York");
  EXPECT_THAT([&] { write({odd, odd}); }, ThrowsMessage<Error>(HasSubstr("\"unless, copy_to\"")));
}

TEST_F(RuleWriter, TheModelKnowsTheFilesAndTheFoldersThatAreMeant) {
  const std::string home = sandbox.path();
  // The home folder and {DOCUMENTS} are looked up through HOME, so it has to lead into the sandbox
  // before the folders are listed.
  setenv("HOME", home.c_str(), 1);
  for (const char* file : {"Inbox/TT-4101.pdf", "Documents/Garden/2026/plan.txt", "Pictures/Trip/a.jpg",
                           "Office/Invoices/1.pdf", "Of/1.pdf"})
    sandbox.write(file, "");
  // The reply is useless on purpose and makes the call throw. What counts is the question that
  // went out before.
  server.play(R"([{"text": "Sorry."}])");
  EXPECT_ANY_THROW(generate_rule_from_prompt(models, "Into my documents", home + "/Inbox", quorva::Run()));
  EXPECT_THAT(question(),
              AllOf(HasSubstr(R"(files in {path.applied}: ["TT-4101.pdf"])"),
                    HasSubstr(R"({DOCUMENTS}: ["Garden","Garden/2026"])"), Not(HasSubstr("Trip"))));

  server.play(R"([{"text": "Sorry."}])");
  // office finds Office without regard to case, along with its subfolder. The folder Of, whose
  // name is just the beginning of the word, is not listed.
  EXPECT_ANY_THROW(generate_rule_from_prompt(models, "To office/Paid", home + "/Inbox", quorva::Run()));
  EXPECT_THAT(question(), HasSubstr(R"(home folder: ["~/Office","~/Office/Invoices"])"));

  server.play(R"([{"text": "Sorry."}])");
  // Stands in for the reader of a file's text; what it returns is put behind the file name in the
  // question.
  const auto first_words = [](const std::string&) { return "Delivery note"; };
  EXPECT_ANY_THROW(
      generate_rule_from_prompt(models, "Sort", home + "/Inbox", quorva::Run(), {first_words, {}}));
  EXPECT_THAT(question(), HasSubstr(R"(first words: ["TT-4101.pdf: Delivery note"])"));

  server.play(R"([{"text": "Sorry."}])");
  // No folder is given here, so the files passed along are the sample, and the list shows their
  // names without /x.
  EXPECT_ANY_THROW(
      generate_rule_from_prompt(models, "Sort", std::nullopt, quorva::Run(), {{}, {"/x/Arztbrief.pdf"}}));
  EXPECT_THAT(question(), HasSubstr(R"(from any folder: ["Arztbrief.pdf"])"));
}

TEST_F(RuleWriter, WhatIsNoRuleIsRefusedWithItsReason) {
  // {file.stem} gives a file the name it already has, so this rename does nothing and the checks
  // object to it.
  const std::string idle = reply(kPdfs, rename_with(R"({"pattern": "{file.stem}"})"));
  // The last reply's summary is the reason told, if it has one. Without it the problem of the
  // first draft is told instead.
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
  // COPY asks for the file to stay where it is, and a move would take it away. So even a MOVE that
  // has no problem of its own is refused after a COPY, whereas a DELETE may be answered with a
  // MOVE.
  const std::string copy = with("COPY", R"({"destination": "Backup"})"),
                    move = with("MOVE", R"({"destination": "Backup"})");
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
  // number is either empty or a finished piece of JSON with its comma. The folder also serves as
  // the name and the extension of the rule.
  const auto to = [](const char* folder, const char* number) {
    return fmt::format(
        R"({{"name": "{0}", {1}"conditions": {{"conditions": [{{"field": "ext", "op": "is", "value": ".{0}"}}]}}, "actions": [{{"type": "MOVE", "params": {{"destination": "{0}"}}}}]}})",
        folder, number);
  };
  // The edited rule has number 1 and other has number 2. The text lists names and numbers of the
  // result, with 0 for a rule that has no number because it is new.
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
  // A number tells which rule is meant, even if it is written as a text; without one, an equal
  // name does. A new name is added at the end and an empty list of actions removes the rule. The
  // result follows the numbers, not the reply: A for 2 and B for 1 give B1 A2.
  const std::pair<std::string, const char*> kCases[] = {
      {to("Money", R"("number": 1, )"), "Money1 Zips2 "},
      {to("Money", R"("number": "2", )"), "Tidy1 Money2 "},
      {to("Zips", ""), "Tidy1 Zips2 "},
      {to("Music", ""), "Tidy1 Zips2 Music0 "},
      {R"({"number": 1, "actions": []})", "Zips2 "},
      {to("A", R"("number": 2, )") + "," + to("B", R"("number": 1, )"), "B1 A2 "},
  };
  for (const auto& [changes, names] : kCases) EXPECT_EQ(names_after(changes), names) << changes;
  // Removing both would leave nothing to save, so it is an error and not an empty result.
  EXPECT_THROW(names_after(R"({"number": 1, "actions": []}, {"number": 2, "actions": []})"), Error);
}

TEST_F(RuleWriter, WhatFilesSayIsSentOnlyWithConsent) {
  FileMetadata letter;
  letter.content_preview = "Dear Ann";
  // Sending is checked as well as holding back, since a question that lacked the text in both runs
  // would satisfy the second alone.
  for (const bool may_send : {true, false}) {
    answer(R"({"suggestions": []})");
    suggest_rules(models, {letter}, may_send, quorva::Run());
    EXPECT_EQ(question().find("Dear Ann") != std::string::npos, may_send);
  }
}

TEST(PackRecords, TakeTheFirstKeyThatIsThereAndOnlyItsOwnType) {
  // title is there, though null, so name is not asked and Untitled stands in. The empty creator
  // gives way to author. The number 42 becomes a text, but 7.0 is not taken for a whole number.
  EXPECT_EQ(
      json::to_json_string(read_rule_pack_json(json::parse(
          R"({"id": 42, "title": null, "name": "N", "creator": {}, "author": "A", "rule_count": 7.0, "votes": 3})"))),
      R"({"id":"42","name":"Untitled","description":null,"author":"A","rules_count":null,"votes":3,"user_voted":null,"created_at":null,"has_imported":false,"update_available":false,"is_own":false})");
  // is_read comes first and is a text, so it gives false and read is not asked. 4.5 is no id and
  // leaves it empty, and the new version that is absent becomes v0.
  EXPECT_THAT(read_notifications_json(json::parse(
                  R"({"results": [{"id": 4.5, "old_version": 3, "is_read": "true", "read": true}]})")),
              ElementsAre(testing::FieldsAre("", "A pack you imported has an update (v3 to v0)", false, "")));
}

}  // namespace
}  // namespace quorva::rules
