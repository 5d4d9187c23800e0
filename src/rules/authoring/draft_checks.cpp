#include "rules/authoring/draft_checks.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "rules/authoring/rename_checks.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

constexpr const char* kClaimsDuplicates =
    "claims to match duplicates but its conditions match EVERY file, so it would move the user's entire "
    "folder. Rules cannot detect duplicates by content; either match copy-suffixed names only (file.stem "
    "regex \" \\(\\d+\\)$|( copy( \\d+)?)$\") and say so in the summary, or respond with {\"success\": "
    "false} explaining that rules cannot detect duplicates and pointing the user to the Set aside duplicates "
    "option in the Sort options, which finds exact copies and moves the extras into a _Duplicates folder "
    "without deleting anything.";
constexpr const char* kMatchesEveryFile =
    "its conditions match EVERY file (a rule with no conditions matches everything), so it would move every "
    "file in the folder. Add a condition that picks out the files the user asked for, unless they explicitly "
    "asked to act on ALL files; then keep it and say so in the summary.";
constexpr const char* kMatchesNearlyEveryFile =
    "its conditions match nearly every file (a one-character \"contains\" is true of almost any name or "
    "document), so it would move almost the whole folder. Add a condition that picks out the files the user "
    "asked for. If they asked to act on ALL files, use no conditions and say so in the summary; if you "
    "cannot tell which files they meant, respond with {\"success\": false} and ask.";

void make_canonical(GeneratedRule& generated) {
  Rule rule;
  rule.conditions = std::move(generated.conditions);
  rule.actions = std::move(generated.actions);
  canonicalize_rule(rule);
  generated.conditions = std::move(rule.conditions);
  generated.actions = std::move(rule.actions);
}

size_t count_destinations(const std::vector<Action>& moves) {
  std::set<std::string_view> destinations;
  for (const Action& move : moves) {
    if (const auto destination = first_param_str(move, kMoveDestinationKeys))
      destinations.insert(*destination);
  }
  return destinations.size();
}

std::string last_folder_of(const Action& move) {
  const std::string path = replace_each(first_param_str(move, kMoveDestinationKeys).value_or(""), '\\', '/');
  auto folders = split(path, '/');
  std::erase(folders, "");
  return folders.empty() ? "Files" : std::string(folders.back());
}

std::vector<GeneratedRule> one_rule_for_each_destination(const GeneratedRule& rule) {
  std::vector<Action> moves = rule.actions;
  std::erase_if(moves, [](const Action& action) { return action_kind(action) != ActionKind::kMove; });
  const size_t destinations = count_destinations(moves);
  if (destinations < 2) return {rule};

  const ConditionGroup& group = rule.conditions;
  if (group.op != "ANY" || group.conditions.size() != moves.size() || !group.children.empty()) {
    throw Error(
        fmt::format("Generated rule would move each matching file to {} different destinations. A rule "
                    "applies every action to every matched file, so this needs one rule per destination. Try "
                    "describing one group at a time.",
                    destinations));
  }
  std::vector<GeneratedRule> rules;
  for (size_t place = 0; place < moves.size(); ++place) {
    rules.push_back(
        {.name = fmt::format("{} to {}", rule.name.value_or("Sort"), last_folder_of(moves[place])),
         .description = rule.description,
         .conditions = {.conditions = {group.conditions[place]}},
         .actions = {moves[place]},
         .trigger_type = rule.trigger_type,
         .rename_examples = {}});
  }
  return rules;
}

// What an `equals` or a `starts_with` asks of its field.
struct Demand {
  std::string_view field;
  std::string text;
  bool is_whole;

  bool allows(const Demand& other) const {
    return is_whole ? other.is_whole && other.text == text : other.text.starts_with(text);
  }
};

std::vector<Demand> demands_of(const ConditionGroup& group) {
  std::vector<Demand> demands;
  if (group.op != "ALL") return demands;
  for (const Condition& condition : group.conditions) {
    const auto* text = condition.value.get<std::string>();
    const bool is_whole = condition.comparator == "equals";
    if (!text || condition.negate == true || !(is_whole || condition.comparator == "starts_with")) continue;
    demands.push_back({condition.field, to_lower(trim(*text)), is_whole});
  }
  return demands;
}

std::optional<std::string> all_group_contradiction(const ConditionGroup& group) {
  const std::vector<Demand> demands = demands_of(group);
  for (auto one = demands.begin(); one != demands.end(); ++one) {
    for (auto other = one + 1; other != demands.end(); ++other) {
      if (one->field != other->field || one->allows(*other) || other->allows(*one)) continue;
      return fmt::format(
          "its ALL conditions need {} to match both \"{}\" and \"{}\", which no file can, so the rule "
          "matches nothing. When either value will do, put those conditions in a nested ANY group under "
          "\"children\".",
          one->field, one->text, other->text);
    }
  }
  for (const ConditionGroup& child : group.children) {
    if (auto found = all_group_contradiction(child)) return found;
  }
  return std::nullopt;
}

bool speaks_of_duplicates(const GeneratedRule& rule) {
  const std::string words = ascii_lower(rule.name.value_or("") + " " + rule.description.value_or(""));
  return words.find("duplicate") != words.npos || words.find("dupe") != words.npos;
}

std::vector<std::string> problems_of(const GeneratedRule& rule) {
  std::vector<std::string> problems;
  if (rule.actions.empty()) problems.push_back("has no actions; add a MOVE, RENAME or TAG.");
  if (group_matches_every_file(rule.conditions)) {
    problems.push_back(speaks_of_duplicates(rule) ? kClaimsDuplicates : kMatchesEveryFile);
  } else if (group_matches_nearly_every_file(rule.conditions)) {
    problems.push_back(kMatchesNearlyEveryFile);
  }
  if (const auto contradiction = all_group_contradiction(rule.conditions)) problems.push_back(*contradiction);
  for (RuleProblem& problem : rule_problems(rule.conditions, rule.actions))
    problems.push_back(std::move(problem.text));
  std::ranges::move(rename_problems(rule), std::back_inserter(problems));
  return problems;
}

}  // namespace

std::vector<GeneratedRule> check_generated_rule(const AIRuleGenerationResult& reply) {
  std::vector<GeneratedRule> checked;
  for (GeneratedRule& rule : reply.all_rules()) {
    make_canonical(rule);
    std::ranges::move(one_rule_for_each_destination(rule), std::back_inserter(checked));
  }
  return checked;
}

std::vector<std::string> rename_rule_problems(const std::vector<GeneratedRule>& rules) {
  std::vector<std::string> labelled;
  for (size_t place = 0; place < rules.size(); ++place) {
    const std::string label = rules[place].name.value_or(fmt::format("rule {}", place + 1));
    for (const std::string& problem : problems_of(rules[place])) {
      labelled.push_back(fmt::format("\"{}\": {}", label, problem));
    }
  }
  return labelled;
}

std::optional<std::string> rename_noop_message(const std::vector<GeneratedRule>& rules) {
  if (std::ranges::none_of(rules, has_idle_rename)) return std::nullopt;
  return "That rename would leave every file name exactly as it is, so no automation was created. Try "
         "describing the change with an example name, like: rename \"2020_11 Acme.csv\" to "
         "\"Acme_2020_11.csv\".";
}

}  // namespace quorva::rules
