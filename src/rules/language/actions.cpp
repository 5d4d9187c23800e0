/*
 * Works out what the actions of a rule do to a file, in two stages. A ReadyAction reads its
 * parameters once for the whole run and keeps an error as its `problem` instead of throwing.
 * plan_rule_actions then goes through the actions in order for one file, carrying path, name and
 * tags along, so that each action starts from what the earlier ones left. A single failure empties
 * the plan.
 */
#include "rules/language/actions.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "rules/language/canonical.h"
#include "rules/language/destination.h"
#include "rules/language/folders.h"
#include "rules/language/new_name.h"
#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

std::string_view template_text(const Action& action) {
  return trim(first_param_str(action, template_keys(action)).value_or(""));
}

// Throws for parameters that are of no use; the constructor of ReadyAction catches that. Find and
// replace must be read before the pattern, because they decide whether an empty pattern is
// allowed: with them it becomes "{file.stem}", without them it is an error.
void read_parameters(ReadyAction& ready) {
  const Action& action = ready.action;
  if (!ready.kind) throw Error(kUnrunnableAction, {{"type", action.action_type}});
  if (ready.kind == ActionKind::kTag) {
    ready.tags = parse_tag_params(action.params);
    return;
  }
  if (ready.kind == ActionKind::kRename) ready.find_replace = parse_find_replace(action);
  const std::string_view text = template_text(action);
  ready.pieces = ready.kind == ActionKind::kMove
                     ? parse_destination(text)
                     : parse_template(text.empty() && ready.find_replace ? "{file.stem}" : text);
  if (!ready.pieces.empty()) return;
  throw Error(ready.kind == ActionKind::kMove ? kNoDestination : kNoPattern);
}

// `name` is what earlier RENAMEs have made of the file's.
PreparedAction prepare_rename(const ReadyAction& rename, TemplateValues values, const std::string& name,
                              PatternBudget& budget) {
  // Find and replace work on the stem of the current name, so the extension is left out of the
  // search. If the text isn't found, the name stays and the plan goes on.
  if (rename.find_replace) {
    values.replaced_stem = rename.find_replace->apply(name_stem(name), budget);
    if (!values.replaced_stem) return {.text = name, .finds_nothing = true};
  } else if (name != values.file.name) {
    values.replaced_stem = name_stem(name);
  }
  return {new_file_name(fill_template(rename.pieces, ActionKind::kRename, values), name)};
}

// `path` is where earlier actions have left the file.
PreparedAction prepare(const ReadyAction& action, const TemplateValues& values, const std::string& path,
                       const std::string& name, PatternBudget& budget) {
  // An action of unknown kind has a problem too, but it is passed over here and comes to nothing,
  // so the others still run.
  if (action.kind && action.problem) throw Error(*action.problem);
  if (action.kind == ActionKind::kRename) return prepare_rename(action, values, name, budget);
  if (action.kind != ActionKind::kMove) return {};
  const FilledTemplate destination = fill_template(action.pieces, ActionKind::kMove, values);
  return {destination.text(), destination_folder(destination, path, values.places)};
}

}  // namespace

// `kind` is worked out from `action`, which is declared before it and so is already filled.
ReadyAction::ReadyAction(Action written) : action(std::move(written)), kind(action_kind(action)) {
  canonicalize_action(action);
  try {
    read_parameters(*this);
  } catch (const Error& error) {
    problem = error.sentence();
  }
}

// A MOVE keeps the name and a RENAME keeps the folder: "/in/a.pdf" moved to "/out" is
// "/out/a.pdf", and renamed to "b.pdf" it is "/out/b.pdf".
std::string path_after_action(const ReadyAction& action, const PreparedAction& prepared,
                              const std::string& path) {
  if (action.kind == ActionKind::kMove) return path_in(prepared.folder, name_of(path));
  const bool renames = action.kind == ActionKind::kRename && !prepared.finds_nothing;
  return renames ? path_in(folder_of(path), prepared.text) : path;
}

ActionPlan plan_rule_actions(const std::vector<ReadyAction>& actions, const TemplateValues& values,
                             PatternBudget& budget,
                             const std::function<void(const std::string&)>& check_folder) {
  ActionPlan plan;
  std::string path = values.file.path;
  std::string name = values.file.name;
  std::vector<std::string> tags = values.file.finder_tags;
  for (size_t i = 0; i < actions.size(); ++i) {
    try {
      PreparedAction& prepared = plan.prepared.emplace_back(prepare(actions[i], values, path, name, budget));
      if (actions[i].kind == ActionKind::kRename) name = prepared.text;
      if (actions[i].kind == ActionKind::kMove) check_folder(prepared.folder);
      if (actions[i].kind == ActionKind::kTag) {
        // The new tags are worked out from the old ones before the exchange, which then hands back
        // the old ones to compare.
        const auto before = std::exchange(tags, actions[i].tags.applied_to(tags));
        prepared.changes_tags = tags != before;
      }
      path = path_after_action(actions[i], prepared, path);
    } catch (const SlowPattern&) {
      // Handlers are tried in order, so the special cases stand before the general Error.
      throw;
    } catch (const UnfilledTemplate& error) {
      return {{}, ActionPlan::Failure{i, error.sentence(), true}};
    } catch (const Error& error) {
      return {{}, ActionPlan::Failure{i, error.sentence(), false}};
    }
  }
  return plan;
}

FactsInFile facts_needed(const std::vector<Action>& actions) {
  FactsInFile needed;
  for (const Action& action : actions) {
    for (const TemplateVariable& variable : action_variables(action)) {
      if (variable.kind == TemplateVariable::Kind::kField) needed.add(variable.field.fact);
    }
  }
  return needed;
}

}  // namespace quorva::rules
