#include "rules/run/own_output.h"

#include <fmt/format.h>

#include <algorithm>

#include "db/ledger/file_operations.h"
#include "files/read/fingerprint.h"

namespace quorva::rules {
namespace {

constexpr int kMostMovesBack = 16;
constexpr std::string_view kPromptPrefix = "Rule: ";

}  // namespace

std::string history_prompt(const Rule& rule) {
  return fmt::format("{}{} ({})", kPromptPrefix, rule.name, rule.id.value_or(""));
}

bool already_processed_by_rule(Database& db, const std::string& rule_id, const FileMetadata& file) {
  std::vector<std::string> hashes;  // That it had on the way.
  std::optional<LastMoveInto> move = operations_into_path(db, file.path, std::nullopt);
  for (int back = 0; move && back < kMostMovesBack; ++back) {
    if (move->file_size && std::cmp_not_equal(*move->file_size, file.size)) return false;
    if (move->session_type == "undo" || move->session_type == "revert") return false;
    if (move->file_hash) hashes.push_back(*move->file_hash);
    const std::string prompt = move->prompt.value_or("");
    if (prompt.starts_with(kPromptPrefix) && prompt.ends_with("(" + rule_id + ")")) {
      // Only now is it opened. One that can't be, because it lies in the cloud, is judged by its size.
      const auto now = file_content_fingerprint(file.path);
      return !now || std::ranges::count(hashes, now->hash) == std::ssize(hashes);
    }
    move = operations_into_path(db, move->source_path, move->created_at);
  }
  return false;
}

}  // namespace quorva::rules
