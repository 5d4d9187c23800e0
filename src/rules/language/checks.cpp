/*
 * Judges a rule without any real file. rule_problems gathers what makes a rule unusable, from its
 * actions and then its conditions, each with a path to the place; rule_warnings throws if there
 * are any, and otherwise lists what is allowed but may surprise. Whether conditions take every
 * file is found by trying them on a few invented files with unlikely names and extreme sizes. The
 * helpers for warnings read fields and comparators without checking them, so they may only run on
 * a rule that has no problems.
 */
#include "rules/language/checks.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/error.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/skip_rules.h"
#include "rules/language/comparisons.h"
#include "rules/language/condition_values.h"
#include "rules/language/field_words.h"
#include "rules/language/find_replace.h"
#include "rules/language/placeholders.h"
#include "rules/language/problems.h"
#include "rules/language/tag_change.h"
#include "rules/language/values.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

using Texts = std::vector<std::string>;
using Problems = std::vector<RuleProblem>;

constexpr std::string_view kExtractedKinds[] = {"sender",     "recipient", "person",  "organization",
                                                "document",   "financial", "date",    "date.year",
                                                "date.month", "date.day",  "location"};

// type_identity_t keeps the list out of type deduction, so T comes from `value` alone.
template <class T>
bool is_one_of(const T& value, std::initializer_list<std::type_identity_t<T>> choices) {
  return std::ranges::count(choices, value) > 0;
}

// --- Problems ---

// Takes the problems of one action.
struct ActionProblems {
  // People count from 1 and paths from 0: a bad pattern in the second action has n = 2 and the
  // place "actions/1/pattern".
  void add(std::string_view param, const Phrase& phrase, Sentence::Facts facts = {}) {
    facts.emplace_back("n", place + 1);
    all.push_back({{phrase, std::move(facts)}, fmt::format("actions/{}/{}", place, param)});
  }

  size_t place;
  Problems& all;
};

// Stops at the first action that has such a variable, so a rule gets at most one problem of this
// kind, however many actions share the mistake.
void check_square_brackets(const std::vector<Action>& actions, Problems& problems) {
  for (size_t i = 0; i < actions.size(); ++i) {
    const Action& action = actions[i];
    const auto found =
        find_square_bracket_variable(first_param_str(action, template_keys(action)).value_or(""));
    if (!found) continue;
    const bool moves = action_kind(action) == ActionKind::kMove;
    Sentence part = moves ? kMoveKind : kRenameKind;
    // Shows the action type as the rule has it, in place of the phrase's own text.
    part.text = action.action_type;
    problems.push_back({square_bracket_problem(std::move(part), *found),
                        fmt::format("actions/{}/{}", i, moves ? "destination" : "pattern")});
    return;
  }
}

void check_variables(std::string_view param, const Phrase& kind, const std::vector<TemplatePiece>& pieces,
                     ActionProblems& problems) {
  const Texts unknown = unknown_placeholders(pieces);
  if (unknown.empty()) return;
  problems.add(param, kUnknownVariables,
               {{"kind", kind},
                {"variables", fmt::to_string(fmt::join(unknown, ", "))},
                {"supported", kSupportedVariables}});
}

void check_move(const Action& action, ActionProblems& problems) {
  const auto destination = first_param_str(action, kMoveDestinationKeys);
  if (!destination) return problems.add("destination", kNeedsDestination);
  check_variables("destination", kMoveKind, parse_destination(*destination), problems);
}

void check_rename(const Action& action, ActionProblems& problems) {
  try {
    // Called only for the error it may throw; the result isn't needed. The pattern is checked
    // afterwards in any case, so one action can get a problem for each.
    parse_find_replace(action);
  } catch (const Error& error) {
    Sentence cause = error.sentence();
    if (!cause.text.ends_with('.')) cause.text += '.';
    problems.add("find", kFindReplaceFails, {{"cause", std::move(cause)}});
  }
  const auto pattern = first_param_str(action, kRenamePatternKeys);
  if (!pattern) {
    // A RENAME may do without a pattern if it has a find text, as ReadyAction then uses the file's
    // stem.
    if (!find_param_str(action)) problems.add("pattern", kNeedsPattern);
  } else if (pattern->find_first_of("/\\") != std::string_view::npos) {
    // canonicalize_rule has turned folders outside braces into a MOVE, so in a canonical rule only
    // a separator within braces gets here.
    problems.add("pattern", kPatternHasFolder);
  } else {
    check_variables("pattern", kRenameKind, parse_template(*pattern), problems);
  }
}

void check_tag(const Action& action, ActionProblems& problems) {
  try {
    const auto has_brace = [](const std::string& tag) { return tag.find('{') != std::string::npos; };
    // One opening brace in a tag is enough; whether a known variable follows makes no difference.
    if (std::ranges::any_of(parse_tag_params(action.params).tags, has_brace))
      problems.add("tags", kTagHasVariable);
  } catch (const Error& error) {
    problems.add("tags", kTagFails, {{"cause", error.sentence()}});
  }
}

void check_action(const Action& action, ActionProblems problems) {
  const auto kind = action_kind(action);
  if (kind == ActionKind::kMove) return check_move(action, problems);
  if (kind == ActionKind::kRename) return check_rename(action, problems);
  if (kind == ActionKind::kTag) return check_tag(action, problems);
  problems.add("type", kUnknownAction, {{"type", ascii_upper(action.action_type)}});
}

// `place` tells which condition it is.
std::optional<Sentence> condition_problem(const Condition& condition, const Sentence& place) {
  // Field, comparator and value are checked in this order and the first fault ends it, so a
  // condition gives at most one problem.
  const auto field = parse_field(condition.field);
  if (!field) return Sentence(kUnknownField, {{"condition", place}, {"field", condition.field}});
  const auto comparator = parse_comparator(condition.comparator);
  if (!comparator)
    return Sentence(kUnknownComparator, {{"condition", place}, {"comparator", condition.comparator}});
  try {
    PatternBudget unused;
    // Built only to see whether it throws. It is not applied to a file, so an empty time and an
    // unused budget will do.
    make_comparison(*field, *comparator, condition, LocalTime(), unused);
    return std::nullopt;
  } catch (const Error& error) {
    const quorva::Fact name{"field", field_in_words(condition.field)};
    if (error.is(kNoValue)) return Sentence(kLacksValue, {{"condition", place}, name});
    return Sentence(kConditionFails, {{"condition", place}, name, {"cause", error.sentence()}});
  }
}

// The top group has no number.
void check_group(const ConditionGroup& group, std::optional<size_t> number, const std::string& place,
                 Problems& problems) {
  // The second condition in the first child group reads as group 1, condition 2, and its place is
  // "conditions/children/0/conditions/1". Deeper down, the number counts only within the parent
  // group, while the place keeps the whole path.
  for (size_t i = 0; i < group.conditions.size(); ++i) {
    const Sentence which = number ? Sentence(kGroupedPlace, {{"group", *number}, {"n", i + 1}})
                                  : Sentence(kConditionPlace, {{"n", i + 1}});
    if (auto problem = condition_problem(group.conditions[i], which))
      problems.push_back({std::move(*problem), fmt::format("{}/conditions/{}", place, i)});
  }
  for (size_t i = 0; i < group.children.size(); ++i)
    check_group(group.children[i], i + 1, fmt::format("{}/children/{}", place, i), problems);
}

// Needs at least one problem, because it starts from back(). Sentences are nested from the end: of
// A, B and C it first makes (B, C) and then (A, (B, C)), so they read in the order found.
Error refusal(const Problems& problems) {
  Texts places;
  for (const RuleProblem& problem : problems) places.push_back(problem.place);
  Sentence all = problems.back().sentence;
  for (size_t i = problems.size() - 1; i-- > 0;)
    all = Sentence(kSeveralProblems, {{"first", problems[i].sentence}, {"others", std::move(all)}});
  return Error(kRuleRefused,
               {{"problems", std::move(all)}, {"places", fmt::to_string(fmt::join(places, " "))}});
}

// --- Warnings ---

std::optional<Sentence> unknown_entity_kinds_warning(const std::vector<Action>& actions) {
  Texts unknown;
  for (const Action& action : actions) {
    for (const TemplateVariable& variable : action_variables(action)) {
      if (variable.kind != TemplateVariable::Kind::kEntity) continue;
      if (std::ranges::count(kExtractedKinds, canonical_entity_kind(variable.name)) > 0) continue;
      // Compared in canonical form, so a placeholder used in several actions or spellings is named
      // once.
      const std::string placeholder = "{" + variable.canonical() + "}";
      if (std::ranges::count(unknown, placeholder) == 0) unknown.push_back(placeholder);
    }
  }
  if (unknown.empty()) return std::nullopt;
  return Sentence(kUnknownEntityKinds, {{"count", unknown.size()},
                                        {"variables", fmt::to_string(fmt::join(unknown, ", "))},
                                        {"known", fmt::to_string(fmt::join(kExtractedKinds, ", "))}});
}

bool looks_for_unfinished_files(const ConditionGroup& group) {
  const auto names_one = [](const Condition& condition) {
    const auto field = parse_field(condition.field);
    const auto comparator = parse_comparator(condition.comparator);
    const bool is_of_name = field && is_one_of(field->fact, {Fact::kExtension, Fact::kName});
    // Only conditions that ask for a name or extension count; one that excludes it, by its
    // comparator or by `negate`, does not look for such files.
    if (!is_of_name || without_not(*comparator) != comparator || comparator == Comparator::kExists)
      return false;
    // Makes a whole file name out of the value: an extension "tmp" is tested as "a.tmp". The "a"
    // in front keeps a value that begins with a dot from passing as hidden for that alone.
    const std::string begin = field->fact == Fact::kExtension ? "a." : "a";
    return condition.negate != true &&
           std::ranges::any_of(
               condition_values(*field, *comparator, condition.value),
               [&](const std::string& value) { return is_hidden_or_junk_name(begin + value); });
  };
  return std::ranges::any_of(group.conditions, names_one) ||
         std::ranges::any_of(group.children, looks_for_unfinished_files);
}

// A name may have a comma, so "invoice, receipt" is no list there.
void warn_of_commas(const ConditionGroup& group, std::vector<Sentence>& warnings) {
  // Needs text on both sides of the comma or semicolon, so "invoice, receipt" matches and
  // "invoice," does not.
  static const FixedPattern kBetweenWords(R"([^\s,;，、；]\s*[,;，、；]\s*[^\s,;，、；])");
  for (const Condition& condition : group.conditions) {
    const auto field = parse_field(condition.field);
    const Comparator comparator = without_not(*parse_comparator(condition.comparator));
    if (field->is_date() || field->is_number() ||
        is_one_of(comparator, {Comparator::kExists, Comparator::kRegex, Comparator::kBetween}))
      continue;
    const Texts values = condition_values(*field, comparator, condition.value);
    // More than one value means that the text was already taken as a list, and there is nothing to
    // warn of.
    if (values.size() == 1 && kBetweenWords->find(values[0]))
      warnings.push_back({kIsOneText, {{"value", values[0]}}});
  }
  for (const ConditionGroup& child : group.children) warn_of_commas(child, warnings);
}

bool drops_the_name(const Action& action) {
  // With find and replace alone, the rest of the name stays, so only a written pattern can drop
  // it.
  if (action_kind(action) != ActionKind::kRename || !first_param_str(action, kRenamePatternKeys))
    return false;
  return std::ranges::none_of(action_variables(action), [](const TemplateVariable& variable) {
    return variable.is(Fact::kName) || variable.is(Fact::kStem);
  });
}

// A file that is called like no other. What a condition says of it, it says of every file.
FileMetadata odd_file(const std::string& text, uint64_t size) {
  // The text goes into name, extension, path and MIME type alike, so a condition on any of these
  // meets the same unlikely characters.
  FileMetadata file;
  file.name = text + "." + text;
  file.extension = "." + text;
  file.path = "/" + text + "/" + file.name;
  file.mime_type = text + "/" + text;
  file.size = size;
  return file;
}

// One in which each letter stands, but no two of them side by side.
FileMetadata file_with_all_letters(uint64_t size) {
  std::string letters = "\uE000";
  for (char letter = 'a'; letter <= 'z'; ++letter) letters.append(1, letter).append("\uE000");
  FileMetadata file = odd_file(letters, size);
  // odd_file leaves the preview unset; it is filled here so that conditions on content can hold
  // too.
  file.content_preview = letters + " " + letters;
  return file;
}

bool holds_for_all(const Condition& condition, const std::vector<FileMetadata>& files) {
  const auto field = parse_field(condition.field);
  // Negated conditions are turned away because the test proves nothing for them: a name without
  // "invoice" is true of every invented file, yet not of every real one.
  const auto comparator = parse_comparator(condition.comparator);
  if (!field || !comparator || without_not(*comparator) != *comparator || condition.negate.value_or(false))
    return false;
  try {
    PatternBudget budget;
    const Comparison compare = make_comparison(*field, *comparator, condition, LocalTime(), budget);
    // Only a clear yes counts; a comparison that can't be decided for a file does not.
    return std::ranges::all_of(files, [&](const FileMetadata& file) { return compare(file) == true; });
  } catch (const Error&) {  // It takes none, which rule_problems tells.
    return false;
  }
}

// Under ALL every member must take all files, and a group without members does so. Under ANY one
// member has to do it alone, and an empty group takes none. NONE is never taken to match
// everything.
template <class Test>
bool group_takes_all(const ConditionGroup& group, Test takes_all) {
  const auto child_takes_all = [&](const ConditionGroup& child) { return group_takes_all(child, takes_all); };
  switch (parse_group_operator(group.op)) {
    case GroupOperator::kAll:
      return std::ranges::all_of(group.conditions, takes_all) &&
             std::ranges::all_of(group.children, child_takes_all);
    case GroupOperator::kAny:
      return std::ranges::any_of(group.conditions, takes_all) ||
             std::ranges::any_of(group.children, child_takes_all);
    case GroupOperator::kNone:
      break;
  }
  return false;
}

constexpr uint64_t kLargest = 1'000'000'000'000'000;

}  // namespace

// The order of the calls is the order in which a refusal lists the problems: square brackets, then
// the actions one by one, then the conditions.
std::vector<RuleProblem> rule_problems(const ConditionGroup& conditions, const std::vector<Action>& actions) {
  Problems problems;
  check_square_brackets(actions, problems);
  for (size_t i = 0; i < actions.size(); ++i) check_action(actions[i], {i, problems});
  check_group(conditions, std::nullopt, "conditions", problems);
  return problems;
}

std::vector<Sentence> rule_warnings(const Rule& rule) {
  const Problems problems = rule_problems(rule.conditions, rule.actions);
  // Must come before the helpers below, some of which use parsed fields and comparators without a
  // check.
  if (!problems.empty()) throw refusal(problems);

  std::vector<Sentence> warnings;
  if (rule.actions.empty()) warnings.emplace_back(kHasNoActions);
  // Asked first, because an empty ALL group would also pass as matching every file and get the
  // wrong warning.
  if (rule.conditions.is_empty()) {
    warnings.emplace_back(kHasNoConditions);
  } else if (group_matches_every_file(rule.conditions)) {
    warnings.emplace_back(kConditionsTakeAll);
  }
  if (looks_for_unfinished_files(rule.conditions)) warnings.emplace_back(kUnfinishedStay);
  warn_of_commas(rule.conditions, warnings);
  if (uses_entity_variables(rule.actions)) warnings.emplace_back(kUsesEntities);
  if (auto warning = unknown_entity_kinds_warning(rule.actions)) warnings.push_back(std::move(*warning));
  for (size_t i = 0; i < rule.actions.size(); ++i) {
    if (drops_the_name(rule.actions[i])) warnings.push_back({kDropsName, {{"n", i + 1}}});
  }
  return warnings;
}

bool group_matches_every_file(const ConditionGroup& group) {
  return group_takes_all(group, condition_matches_every_file);
}

bool group_matches_nearly_every_file(const ConditionGroup& group) {
  // Size 1 in place of 0 lets "larger than 0" pass here. A name that contains "e" holds for both
  // files as well, while the files of condition_matches_every_file have no letters and fail it.
  static const std::vector<FileMetadata> kFiles = {file_with_all_letters(1), file_with_all_letters(kLargest)};
  return group_takes_all(group, [](const Condition& condition) {
    return condition_matches_every_file(condition) || holds_for_all(condition, kFiles);
  });
}

bool condition_matches_every_file(const Condition& condition) {
  // A condition has to hold for both, so neither "larger than 0" nor an upper limit below kLargest
  // passes. One text is a single character, the other has spaces, which catches conditions that
  // depend on length or words.
  static const std::vector<FileMetadata> kFiles = {odd_file("\uE000", 0),
                                                   odd_file("\uE000 \uE001 \uE002 \uE003", kLargest)};
  return holds_for_all(condition, kFiles);
}

// Written dates are entities too, but are left out here; uses_written_dates answers for them.
bool uses_entity_variables(const std::vector<Action>& actions) {
  return std::ranges::any_of(actions, [](const Action& action) {
    return std::ranges::any_of(action_variables(action), [](const TemplateVariable& variable) {
      return variable.kind == TemplateVariable::Kind::kEntity && !variable.is_written_date();
    });
  });
}

bool uses_written_dates(const std::vector<Action>& actions) {
  return std::ranges::any_of(actions, [](const Action& action) {
    return std::ranges::any_of(action_variables(action), &TemplateVariable::is_written_date);
  });
}

}  // namespace quorva::rules
