/*
 * Prepares the rules that an AI has proposed, and says what is wrong with them.
 * check_generated_rule brings each rule into canonical form and then splits one that moves files
 * to several destinations. rename_rule_problems runs the checks on a list of rules and puts the
 * rule's label on each problem. Several destinations that cannot be split throw an Error, while
 * the problems found by the checks are returned as sentences.
 */
#include "rules/authoring/draft_checks.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "rules/authoring/draft_problems.h"
#include "rules/authoring/rename_checks.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/condition_values.h"
#include "rules/language/field_words.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

void make_canonical(GeneratedRule& generated) {
  // canonicalize_rule works on a Rule, so the two parts are moved into one and back again. The
  // other fields of the generated rule are not touched.
  Rule rule;
  rule.conditions = std::move(generated.conditions);
  rule.actions = std::move(generated.actions);
  canonicalize_rule(rule);
  generated.conditions = std::move(rule.conditions);
  generated.actions = std::move(rule.actions);
}

// Counts different texts: two moves to the same folder are one destination, "Bills" and "bills"
// are two, and a move without a destination adds none.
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
  // A slash at either end, or a doubled one, leaves empty parts. "Sorted\Bills\" gives "Sorted",
  // "Bills" and "", and so "Bills"; a move without a destination gives "Files".
  std::erase(folders, "");
  return folders.empty() ? "Files" : std::string(folders.back());
}

std::vector<GeneratedRule> one_rule_for_each_destination(const GeneratedRule& rule) {
  std::vector<Action> moves = rule.actions;
  std::erase_if(moves, [](const Action& action) { return action_kind(action) != ActionKind::kMove; });
  const size_t destinations = count_destinations(moves);
  if (destinations < 2) return {rule};

  const ConditionGroup& group = rule.conditions;
  // Condition and move are paired by their place, which needs as many of one as of the other and
  // no nested groups. It must be ANY, because a condition taken out of an ALL group would match
  // more files than the group did. Moves are counted here, not destinations: three moves to two
  // folders become three rules.
  if (group.op != "ANY" || group.conditions.size() != moves.size() || !group.children.empty()) {
    throw Error(kSeveralDestinations, {{"destinations", destinations}});
  }
  std::vector<GeneratedRule> rules;
  for (size_t place = 0; place < moves.size(); ++place) {
    // A rule without a name that moves to "Bills" becomes "Sort to Bills". Only the first part
    // keeps the number, so that no two parts share it.
    rules.push_back(
        {.name = fmt::format("{} to {}", rule.name.value_or("Sort"), last_folder_of(moves[place])),
         .description = rule.description,
         .conditions = {.conditions = {group.conditions[place]}},
         .actions = {moves[place]},
         .trigger_type = rule.trigger_type,
         .rename_examples = {},
         .number = place == 0 ? rule.number : std::nullopt});
  }
  return rules;
}

// What an `equals` or a `starts_with` asks of its field.
struct Demand {
  std::string_view field;
  std::string text;
  bool is_whole;

  // Whether every value that meets the other demand meets this one too. A start "inv" allows the
  // start "invoice" and the whole text "invoice", but not the other way round, so callers have to
  // ask in both directions.
  bool allows(const Demand& other) const {
    return is_whole ? other.is_whole && other.text == text : other.text.starts_with(text);
  }
};

std::vector<Demand> demands_of(const ConditionGroup& group) {
  std::vector<Demand> demands;
  // Only in an ALL group must one file meet all conditions at once. In another group, different
  // values for a field do not clash.
  if (group.op != "ALL") return demands;
  for (const Condition& condition : group.conditions) {
    if (const auto text = only_value(condition))
      demands.push_back({condition.field, to_lower(trim(*text)), condition.comparator != "starts_with"});
  }
  return demands;
}

// Compares each pair within a group once, and returns the first clash. For one field, "pdf" and
// "jpg" as whole texts clash, while the starts "inv" and "invoice" do not. Nested groups are
// searched on their own, whatever the op of the outer one, and are not compared with it.
std::optional<Sentence> all_group_contradiction(const ConditionGroup& group) {
  const std::vector<Demand> demands = demands_of(group);
  for (auto one = demands.begin(); one != demands.end(); ++one) {
    for (auto other = one + 1; other != demands.end(); ++other) {
      if (one->field != other->field || one->allows(*other) || other->allows(*one)) continue;
      return Sentence(kContradiction,
                      {{"field", field_in_words(one->field)}, {"one", one->text}, {"other", other->text}});
    }
  }
  for (const ConditionGroup& child : group.children) {
    if (auto found = all_group_contradiction(child)) return found;
  }
  return std::nullopt;
}

bool speaks_of_duplicates(const GeneratedRule& rule) {
  const std::string words = ascii_lower(rule.name.value_or("") + " " + rule.description.value_or(""));
  // Parts of words count, so "Deduplicate" and "dupes" are found as well. The answer only chooses
  // between two sentences in problems_of.
  return words.find("duplicate") != words.npos || words.find("dupe") != words.npos;
}

std::vector<Sentence> problems_of(const GeneratedRule& rule) {
  std::vector<Sentence> problems;
  if (rule.is_dropped()) return problems;
  if (rule.actions.empty()) problems.emplace_back(kDraftHasNoActions);
  // Only the stronger of the two findings is reported: a rule that takes every file is not also
  // said to take nearly every file.
  if (group_matches_every_file(rule.conditions)) {
    problems.emplace_back(speaks_of_duplicates(rule) ? kClaimsDuplicates : kDraftTakesEveryFile);
  } else if (group_matches_nearly_every_file(rule.conditions)) {
    problems.emplace_back(kDraftTakesNearlyEveryFile);
  }
  if (const auto contradiction = all_group_contradiction(rule.conditions)) problems.push_back(*contradiction);
  for (RuleProblem& problem : rule_problems(rule.conditions, rule.actions))
    problems.push_back(std::move(problem.sentence));
  std::ranges::move(rename_problems(rule), std::back_inserter(problems));
  return problems;
}

}  // namespace

std::vector<GeneratedRule> check_generated_rule(const AIRuleGenerationResult& reply) {
  std::vector<GeneratedRule> checked;
  for (GeneratedRule& rule : reply.all_rules()) {
    // Has to come before the split, so that the split and the parts it makes rest on the canonical
    // form.
    make_canonical(rule);
    std::ranges::move(one_rule_for_each_destination(rule), std::back_inserter(checked));
  }
  return checked;
}

std::vector<Sentence> rename_rule_problems(const std::vector<GeneratedRule>& rules) {
  std::vector<Sentence> labelled;
  for (size_t place = 0; place < rules.size(); ++place) {
    // Without a name, the label is the place in this list counted from one, so the first is "rule
    // 1". After a split, that may differ from the place in the AI's reply.
    const std::string label = rules[place].name.value_or(fmt::format("rule {}", place + 1));
    for (Sentence& problem : problems_of(rules[place]))
      labelled.push_back({kDraftProblem, {{"rule", label}, {"cause", std::move(problem)}}});
  }
  return labelled;
}

}  // namespace quorva::rules
