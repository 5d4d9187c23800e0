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

std::string name_before_rule(Database& db, const std::string& rule_id, const std::string& path) {
  std::string name(name_of(path));
  std::optional<LastMoveInto> move = operations_into_path(db, path);
  while (move) {  // Each is earlier than the one before.
    if (move->session_type == "undo" || move->session_type == "revert") break;
    const bool is_own = is_prompt_of(rule_id, move->prompt.value_or(""));
    if (!is_own && name_of(move->source_path) != name) break;  // The name that it has now is another's.
    name = name_of(move->source_path);
    move = operations_into_path(db, move->source_path, move->created_at);
  }
  return name;
}

bool was_only_renamed_by_rule(Database& db, const std::string& path) {
  const std::optional<LastMoveInto> move = operations_into_path(db, path);
  return move && move->prompt.value_or("").starts_with(kPromptPrefix) &&
         folder_of(move->source_path) == folder_of(path);
}

}  // namespace quorva::rules
