#include "spaces/on_change/run_outcome.h"

#include <algorithm>

#include "base/text.h"
#include "files/paths/file_paths.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/stored_rules.h"

namespace quorva::spaces {
namespace {

using rules::ActionStatus;
using rules::RuleActionLog;
using rules::RuleRunResult;

bool says_something(const std::string* text) {
  return text && !trim(*text).empty();
}

const std::string* error_of(const RuleActionLog& log) {
  const json::Value* error = log.status == ActionStatus::kFailed ? log.details.find("error") : nullptr;
  return error ? error->get<std::string>() : nullptr;
}

// Each rule got only this file, under whatever name the one before had given it.
bool has_claimed(Database& db, const RuleRunResult& result) {
  if (result.matched_paths.empty()) return false;
  try {
    return rules::load_rule(db, result.rule_id).stop_on_match;
  } catch (const Error&) {
    return true;  // In doubt the file stays.
  }
}

}  // namespace

bool has_succeeded(const RuleRunResult& result, std::string_view action_type) {
  return std::ranges::any_of(result.action_logs, [&](const RuleActionLog& log) {
    return log.status == ActionStatus::kSuccess && log.action_type == action_type;
  });
}

std::string first_failure_text(const rules::RulesRunResult& ran) {
  for (const RuleRunResult& result : ran.results) {
    for (const RuleActionLog& log : result.action_logs) {
      if (const std::string* error = error_of(log); says_something(error)) return *error;
    }
    if (result.error_message && says_something(&result.error_message->text))
      return result.error_message->text;
  }
  return ran.error_message && says_something(&ran.error_message->text) ? ran.error_message->text : "";
}

std::optional<Leftover> leftover_of(Database& db, const Space& space, const std::string& path,
                                    const rules::RulesRunResult& ran) {
  const std::optional<std::string> place = rules::leftover_paths({path}, ran).at(path);
  if (!place) return std::nullopt;
  if (std::ranges::any_of(ran.results, [](const auto& result) { return has_succeeded(result, "MOVE"); })) {
    const auto folder = relative_path_under(std::filesystem::path(*place).parent_path(), space.folder_path);
    if (!folder || folder->empty()) return std::nullopt;
    return Leftover{*place, folder->native()};
  }
  const bool is_claimed =
      std::ranges::any_of(ran.results, [&](const auto& result) { return has_claimed(db, result); });
  if (is_claimed || ran.error_message) return std::nullopt;
  return Leftover{*place, std::nullopt};
}

}  // namespace quorva::spaces
