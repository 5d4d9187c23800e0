/*
 * Rewrites a rule in place into its canonical form. Conditions come first, group by group; then
 * each action gets its canonical type and keys, and a RENAME whose pattern holds a folder is split
 * in two. The split reads the canonical keys, so it must come after canonicalize_action, and the
 * actions are numbered last because it can change how many there are.
 */
#include "rules/language/canonical.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "rules/language/placeholders.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

using Object = json::Value::Object;

constexpr std::string_view kSeparators = "/\\";

Object& params_of(Action& action) {
  if (!action.params.get<Object>()) action.params = Object();
  return *action.params.get<Object>();
}

// The first key of a list is the canonical one and stays.
void remove_other_keys(Object& params, ParamKeys keys) {
  for (const std::string_view key : keys.subspan(1)) params.erase(std::string(key));
}

void canonicalize_template_param(Action& action, ParamKeys keys) {
  // Copied before any key is erased, since the text may lie in one of the parameters that go.
  const std::string text = canonicalize_template_text(trim(first_param_str(action, keys).value_or("")));
  Object& params = params_of(action);
  remove_other_keys(params, keys);
  const std::string key(keys.front());
  // An empty text is written only where the key is missing, so a value that is there but gives no
  // text is left as it was.
  if (!text.empty() || !params.contains(key)) params[key] = text;
}

void canonicalize_find_replace(Action& action) {
  const std::string find(find_param_str(action).value_or(""));
  const std::string replace(replace_param_str(action));
  Object& params = params_of(action);
  remove_other_keys(params, kFindKeys);
  remove_other_keys(params, kReplaceKeys);
  if (find.empty()) return;
  params["find"] = find;
  params["replace"] = replace;
}

// In "x/{a/b}" the result is 1: the second slash stands at depth 1 and is passed over. A stray '}'
// is ignored, and after an unclosed '{' no separator counts.
std::optional<size_t> last_separator_outside_braces(std::string_view pattern) {
  std::optional<size_t> last;
  for (size_t i = 0, depth = 0; i < pattern.size(); ++i) {
    if (pattern[i] == '{') ++depth;
    if (pattern[i] == '}' && depth > 0) --depth;
    if (depth == 0 && kSeparators.find(pattern[i]) != std::string_view::npos) last = i;
  }
  return last;
}

// Whether it says by itself where it lies. A drive does, and is refused when the rule runs.
bool is_anchored(std::string_view folder) {
  if (folder.find_first_of("/\\~") == 0 || has_drive_letter(folder)) return true;
  // front() needs at least one piece, so `folder` must not be empty; split_rename_path checks that
  // first.
  const std::vector<TemplateVariable> first = parse_template(folder).front().variables;
  return !first.empty() && first.front().is_folder();
}

// The actions that stand for a canonical RENAME: itself, unless its pattern has a folder.
std::vector<Action> split_rename_path(Action rename) {
  // "Invoices/2024/{file.stem}" is cut at 13 and gives a MOVE to "{path.applied}/Invoices/2024",
  // then a RENAME to "{file.stem}".
  const std::string pattern(first_param_str(rename, kRenamePatternKeys).value_or(""));
  const auto separator = last_separator_outside_braces(pattern);
  if (!separator) return {std::move(rename)};
  std::string folder(trim(std::string_view(pattern).substr(0, *separator)));
  // Drops separators left at the end. A folder of nothing else becomes empty, and then there is no
  // MOVE.
  folder.erase(folder.find_last_not_of(kSeparators) + 1);
  const std::string_view name = trim(std::string_view(pattern).substr(*separator + 1));

  std::vector<Action> actions;
  if (!folder.empty()) {
    actions.push_back(
        {.action_type = "MOVE",
         .params = Object{{"destination", is_anchored(folder) ? folder : "{path.applied}/" + folder}},
         .continue_on_error = rename.continue_on_error});
  }
  // "Invoices/" leaves no name, so only the MOVE remains, unless a find text still gives the
  // RENAME something to do.
  if (!name.empty() || find_param_str(rename)) {
    params_of(rename)["pattern"] = name;
    actions.push_back(std::move(rename));
  }
  return actions;
}

}  // namespace

void canonicalize_rule(Rule& rule) {
  canonicalize_condition_group(rule.conditions);
  for (Action& action : std::exchange(rule.actions, {})) {
    canonicalize_action(action);
    if (action_kind(action) == ActionKind::kRename) {
      std::ranges::move(split_rename_path(std::move(action)), std::back_inserter(rule.actions));
    } else {
      rule.actions.push_back(std::move(action));
    }
  }
  for (int32_t place = 0; Action & action : rule.actions) action.order_index = place++;
}

void canonicalize_condition_group(ConditionGroup& group) {
  group.op = canonical_group_operator(group.op);
  for (Condition& condition : group.conditions) {
    // The field goes first, because the canonical comparator depends on it.
    condition.field = canonical_field_name(condition.field);
    condition.comparator = canonical_comparator(condition.field, condition.comparator);
  }
  for (ConditionGroup& child : group.children) canonicalize_condition_group(child);
  // Comes after the children have been cleaned, so a group that held only empty groups goes as
  // well.
  std::erase_if(group.children, [](const ConditionGroup& child) { return child.is_empty(); });
}

void canonicalize_action(Action& action) {
  action.action_type = normalize_action_type(action.action_type);
  const auto kind = action_kind(action);
  if (kind == ActionKind::kMove) canonicalize_template_param(action, kMoveDestinationKeys);
  if (kind == ActionKind::kRename) {
    canonicalize_template_param(action, kRenamePatternKeys);
    canonicalize_find_replace(action);
  }
}

}  // namespace quorva::rules
