#include "rules/run/own_output.h"

#include <fmt/format.h>

#include "db/ledger/file_operations.h"
#include "history/ledger/placed_by.h"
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

bool already_processed_by_rule(Database& db, const std::string& rule_id, const FileMetadata& file) {
  return was_placed_by(db, file.path, file.size,
                       [&](std::string_view prompt) { return is_prompt_of(rule_id, prompt); });
}

bool is_place_of_own_output(Database& db, const std::string& rule_id, const std::string& path) {
  const std::optional<LastMoveInto> move = operations_into_path(db, path);
  return move && is_prompt_of(rule_id, move->prompt.value_or(""));
}

NameBeforeRule name_before_rule(Database& db, const std::string& rule_id, const std::string& path) {
  NameBeforeRule before{std::string(name_of(path))};
  std::string name = before.name;  // That it had at the place that is looked at.
  bool is_own = false;             // The newest rename.
  bool is_of_other_rule = false;
  for (auto move = operations_into_path(db, path); move;  // Each is earlier than the one before.
       move = operations_into_path(db, move->source_path, move->created_at)) {
    if (move->session_type == "undo" || move->session_type == "revert") break;
    const std::string prompt = move->prompt.value_or("");
    const bool renames = name_of(move->source_path) != name;
    name = name_of(move->source_path);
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

bool was_only_renamed_by_rule(Database& db, const std::string& path) {
  const std::optional<LastMoveInto> move = operations_into_path(db, path);
  return move && move->prompt.value_or("").starts_with(kPromptPrefix) &&
         folder_of(move->source_path) == folder_of(path);
}

}  // namespace quorva::rules
