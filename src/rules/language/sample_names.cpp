/*
 * Tries a rename on sample names by planning it for a made-up file, and tells from the results
 * whether it would leave the names as they are.
 */
#include "rules/language/sample_names.h"

#include <algorithm>

#include "files/paths/file_names.h"
#include "rules/language/actions.h"
#include "rules/language/folders.h"

namespace quorva::rules {

std::optional<std::string> rename_preview_name(const Action& action, const std::string& sample_name) {
  const auto is_of_the_name = [](const TemplateVariable& variable) {
    return variable.is(Fact::kName) || variable.is(Fact::kStem) || variable.is(Fact::kExtension);
  };
  if (action_kind(action) != ActionKind::kRename) return std::nullopt;
  // A sample has no dates or entities. An action without variables passes too, since all_of is
  // true for an empty list.
  if (!std::ranges::all_of(action_variables(action), is_of_the_name)) return std::nullopt;

  FileMetadata file;
  file.name = sample_name;
  file.path = path_in("/sample", sample_name);
  if (const auto extension = name_extension(sample_name); !extension.empty())
    file.extension.append(".").append(extension);
  try {
    PatternBudget budget;
    const ActionPlan plan = plan_rule_actions({ReadyAction(action)}, {file, {}, {}}, budget, nullptr);
    // One action and one file went in, so the first prepared entry is the new name.
    return plan.failure ? std::nullopt : std::optional(plan.prepared.front().text);
  } catch (const SlowPattern&) {  // A preview of real files will say so.
    return std::nullopt;
  }
}

bool rename_changes_nothing(std::vector<std::string> sample_names, const Action& action) {
  if (sample_names.empty()) {
    // A text to find may simply not occur in the invented names, which would prove nothing.
    if (find_param_str(action)) return false;
    sample_names = {"2020_11 Acme.csv", "Report final.pdf"};
  }
  // An empty preview equals no name, so a rename that can't be previewed counts as a change.
  return std::ranges::all_of(
      sample_names, [&](const std::string& name) { return rename_preview_name(action, name) == name; });
}

}  // namespace quorva::rules
