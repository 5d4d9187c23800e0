#include "rules/run/own_output.h"

#include <fmt/format.h>

#include "rules/language/folders.h"

namespace quorva::rules {
namespace {

constexpr std::string_view kPromptPrefix = "Rule: ";

bool is_prompt_of(const std::string& rule_id, std::string_view prompt) {
  return prompt.starts_with(kPromptPrefix) && prompt.ends_with("(" + rule_id + ")");
}

}  // namespace

std::string history_prompt(const Rule& rule) {
  return fmt::format("{}{} ({})", kPromptPrefix, rule.name, rule.id.value_or(""));
}

bool already_processed_by_rule(PlacedBy& past, const std::string& rule_id, const FileMetadata& file) {
  return past.was_placed_by(file.path, file.size,
                            [&](std::string_view prompt) { return is_prompt_of(rule_id, prompt); });
}

bool is_place_of_own_output(PlacedBy& past, const std::string& rule_id, const std::string& path) {
  const std::vector<HistoryStep> moves = past.moves_to(path);
  return !moves.empty() && is_prompt_of(rule_id, moves.front().session.prompt.value_or(""));
}

NameBeforeRule name_before_rule(PlacedBy& past, const std::string& rule_id, const std::string& path) {
  NameBeforeRule before{std::string(name_of(path))};
  std::string name = before.name;  // That it had at the place that is looked at.
  bool is_own = false;             // The newest rename.
  bool is_of_other_rule = false;
  for (const HistoryStep& move : past.moves_to(path)) {
    const std::string prompt = move.session.prompt.value_or("");
    const std::string& source = move.operation.source_path;
    const bool renames = name_of(source) != name;
    name = name_of(source);
    if (!renames) continue;
    if (is_prompt_of(rule_id, prompt)) {
      is_own = true;
      before = {name, is_of_other_rule};
    } else if (is_own || !prompt.starts_with(kPromptPrefix)) {
      break;  // The name that it had then is another's.
    } else {
      is_of_other_rule = true;
    }
  }
  return before;
}

bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path) {
  const std::vector<HistoryStep> moves = past.moves_to(path);
  return !moves.empty() && moves.front().session.prompt.value_or("").starts_with(kPromptPrefix) &&
         folder_of(moves.front().operation.source_path) == folder_of(path);
}

}  // namespace quorva::rules
