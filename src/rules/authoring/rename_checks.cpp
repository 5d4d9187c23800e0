/*
 * Tries out the renames of a drafted rule and words what is wrong with them. rename_problems takes
 * each RENAME action in turn, first against the model's own examples and then, if those show
 * nothing, for a pattern that gives many files one name. has_idle_rename asks only whether some
 * rename changes nothing, by the same test with which the examples begin. The rule itself is not
 * altered.
 */
#include "rules/authoring/rename_checks.h"

#include <algorithm>
#include <set>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "rules/authoring/draft_problems.h"
#include "rules/language/condition_values.h"
#include "rules/language/placeholders.h"
#include "rules/language/sample_names.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

// Single digits are left out: "Report 3 2024-05" gives "2024" and "05".
constinit const FixedPattern kDigitRun(R"(\d{2,})");

bool is_idle_rename(const GeneratedRule& rule, const Action& action) {
  if (action_kind(action) != ActionKind::kRename) return false;
  std::vector<std::string> names;
  for (const RenameExample& example : rule.rename_examples) names.push_back(example.from);
  return rename_changes_nothing(names, action);
}

// The views point into the text, which has to outlive the set. The set's order is what
// std::ranges::includes needs from both sides.
std::set<std::string_view> digit_runs(std::string_view text) {
  std::set<std::string_view> runs;
  for (const PatternMatch& match : kDigitRun->find_all(text)) runs.insert(match.groups[0]);
  return runs;
}

// All numbers of the new name stand in the old one, yet the pattern takes them from the file's dates.
bool takes_wrong_date(const Action& rename, std::string_view from, std::string_view expected) {
  const auto is_file_date = [](const TemplateVariable& variable) {
    return std::ranges::any_of(std::array{Fact::kCreated, Fact::kModified, Fact::kOpened, Fact::kTaken},
                               [&](Fact date) { return variable.is(date); });
  };
  const auto wanted = digit_runs(name_stem(expected));
  // For "2020_11 Acme.csv" to "Acme_2020_11.csv", both sides hold "11" and "2020", so a pattern
  // with a file date is wrong. An empty set is included in any other, so without the middle test
  // an example with no numbers would count too.
  return std::ranges::any_of(action_variables(rename), is_file_date) && !wanted.empty() &&
         std::ranges::includes(digit_runs(from), wanted);
}

std::vector<Sentence> example_problems(const GeneratedRule& rule, const Action& rename, size_t n) {
  const quorva::Fact hint{"hint",
                          find_param_str(rename)
                              ? " find runs on the name WITHOUT its extension."
                              : " To drop, keep or reorder part of the current name, use find/replace."};
  const std::vector<RenameExample>& examples = rule.rename_examples;
  // Comes first and returns, so an idle rename is reported once and not again for each example.
  if (is_idle_rename(rule, rename)) {
    if (examples.empty()) return {{kKeepsAllNames, {{"n", n}, hint}}};
    return {{kKeepsName, {{"n", n}, {"from", examples[0].from}, hint}}};
  }
  std::vector<Sentence> problems;
  for (const auto& [from, to] : examples) {
    const std::string expected = build_renamed_file_name(to, from);
    // Without a preview there is no name to compare with the expected one, and only the check for
    // a wrong date is left.
    const std::optional<std::string> given = rename_preview_name(rename, from);
    if (given && given != from && given != expected) {
      problems.push_back(
          {kGivesOtherName, {{"n", n}, {"from", from}, {"to", *given}, {"expected", expected}, hint}});
    } else if (!given && takes_wrong_date(rename, from, expected)) {
      problems.push_back({kTakesWrongDate, {{"n", n}, {"from", from}, {"expected", expected}}});
    }
  }
  return problems;
}

// A prefix fits many names, so starts_with doesn't count, nor does a value such as "report*".
bool names_one_file(const Condition& condition) {
  const bool is_name = condition.field == "file.name" || condition.field == "file.stem";
  const auto name = is_name && condition.comparator != "starts_with" ? only_value(condition) : std::nullopt;
  return name && name->find_first_of("*?") == name->npos;  // With a wildcard, it is a pattern for many names.
}

std::optional<Sentence> collision_problem(const ConditionGroup& group, const Action& rename, size_t n) {
  const auto pattern = first_param_str(rename, kRenamePatternKeys);
  const auto is_old_name = [](const TemplateVariable& variable) {
    return variable.is(Fact::kStem) || variable.is(Fact::kName);
  };
  // A rename without a pattern is not judged here, and a pattern that holds the old name or stem
  // keeps files apart.
  if (!pattern || std::ranges::any_of(action_variables(rename), is_old_name)) return std::nullopt;
  // Under ALL, one condition that names a single file is enough to limit the rule. Under ANY, the
  // other conditions could still let more files in.
  if (group.op == "ALL" && std::ranges::any_of(group.conditions, names_one_file)) return std::nullopt;
  return Sentence(kGivesOneName, {{"n", n}, {"pattern", *pattern}});
}

}  // namespace

std::vector<Sentence> rename_problems(const GeneratedRule& rule) {
  std::vector<Sentence> problems;
  for (size_t place = 0; place < rule.actions.size(); ++place) {
    const Action& action = rule.actions[place];
    if (action_kind(action) != ActionKind::kRename) continue;
    std::vector<Sentence> found = example_problems(rule, action, place + 1);
    // Actions are counted from 1 in the texts, so a RENAME after a MOVE is action 2. The collision
    // is reported only if the examples gave no problem, so one rename never gets both.
    if (auto collision = collision_problem(rule.conditions, action, place + 1); collision && found.empty())
      found.push_back(std::move(*collision));
    std::ranges::move(found, std::back_inserter(problems));
  }
  return problems;
}

bool has_idle_rename(const GeneratedRule& rule) {
  return std::ranges::any_of(rule.actions,
                             [&](const Action& action) { return is_idle_rename(rule, action); });
}

}  // namespace quorva::rules
