#include "rules/authoring/rename_checks.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "rules/language/placeholders.h"
#include "rules/language/sample_names.h"
#include "rules/language/values.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

constinit const FixedPattern kDigitRun(R"(\d{2,})");

bool is_idle_rename(const GeneratedRule& rule, const Action& action) {
  if (action_kind(action) != ActionKind::kRename) return false;
  std::vector<std::string> names;
  for (RenameExample& example : rename_example_pairs(rule)) names.push_back(std::move(example.from));
  return rename_changes_nothing(names, action);
}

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
  return std::ranges::any_of(action_variables(rename), is_file_date) && !wanted.empty() &&
         std::ranges::includes(digit_runs(from), wanted);
}

// Each goes on from "Action 2 (Rename)".
std::vector<std::string> example_problems(const GeneratedRule& rule, const Action& rename) {
  const char* hint = find_param_str(rename)
                         ? " find runs on the name WITHOUT its extension."
                         : " To drop, keep or reorder part of the current name, use find/replace.";
  const std::vector<RenameExample> examples = rename_example_pairs(rule);
  if (is_idle_rename(rule, rename)) {
    const std::string detail = examples.empty() ? "its pattern gives every file the name it already has"
                                                : fmt::format("it leaves \"{}\" unchanged", examples[0].from);
    return {fmt::format("does not change any file name: {}.{}", detail, hint)};
  }
  std::vector<std::string> problems;
  for (const auto& [from, to] : examples) {
    const std::string expected = build_renamed_file_name(to, from);
    const std::optional<std::string> given = rename_preview_name(rename, from);
    if (given && given != from && given != expected) {
      problems.push_back(fmt::format("turns \"{}\" into \"{}\", but the example says \"{}\".{}", from, *given,
                                     expected, hint));
    } else if (!given && takes_wrong_date(rename, from, expected)) {
      problems.push_back(
          fmt::format("takes a date from the file's timestamps, but the example \"{}\" -> \"{}\" takes it "
                      "from the current name. A file's dates are when it was saved, not the date in its "
                      "name: use find/replace with capture groups to move the part of the name into place.",
                      from, expected));
    }
  }
  return problems;
}

bool names_one_file(const Condition& condition) {
  if (condition.negate == true || (condition.field != "file.name" && condition.field != "file.stem"))
    return false;
  if (condition.comparator == "in") return condition_list_values(condition.value).size() == 1;
  const auto* name = condition.value.get<std::string>();
  // With a wildcard, `equals` is a pattern for many names.
  return condition.comparator == "equals" && name && !trim(*name).empty() &&
         name->find_first_of("*?") == name->npos;
}

std::optional<std::string> collision_problem(const ConditionGroup& group, const Action& rename) {
  const auto pattern = first_param_str(rename, kRenamePatternKeys);
  const auto is_old_name = [](const TemplateVariable& variable) {
    return variable.is(Fact::kStem) || variable.is(Fact::kName);
  };
  if (!pattern || std::ranges::any_of(action_variables(rename), is_old_name)) return std::nullopt;
  if (group.op == "ALL" && std::ranges::any_of(group.conditions, names_one_file)) return std::nullopt;
  return fmt::format(
      "pattern '{}' would give several files the same name. If the part that tells the files apart (a date, "
      "number or name) is already in their current names, take it from there with find/replace and capture "
      "groups, keeping the rest of the new name exactly as the user wrote it; otherwise include "
      "{{file.stem}}.",
      *pattern);
}

}  // namespace

std::vector<std::string> rename_problems(const GeneratedRule& rule) {
  std::vector<std::string> problems;
  for (size_t place = 0; place < rule.actions.size(); ++place) {
    const Action& action = rule.actions[place];
    if (action_kind(action) != ActionKind::kRename) continue;
    std::vector<std::string> found = example_problems(rule, action);
    if (const auto collision = collision_problem(rule.conditions, action); collision && found.empty()) {
      found.push_back(*collision);
    }
    for (const std::string& text : found)
      problems.push_back(fmt::format("Action {} (Rename) {}", place + 1, text));
  }
  return problems;
}

bool has_idle_rename(const GeneratedRule& rule) {
  return std::ranges::any_of(rule.actions,
                             [&](const Action& action) { return is_idle_rename(rule, action); });
}

}  // namespace quorva::rules
