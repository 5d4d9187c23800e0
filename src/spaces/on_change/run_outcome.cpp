/*
 * Reads the result of a run for what the next step needs: why it failed, whether its target is
 * away, and whether the file goes on to the AI step. The reasons are searched in the order of the
 * rules, and the check for a lost target builds on the first one found.
 */
#include "spaces/on_change/run_outcome.h"

#include <algorithm>

#include "base/text.h"
#include "files/paths/file_paths.h"
#include "history/ledger/ledger_run.h"
#include "json/sentence.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/stored_rules.h"

namespace quorva::spaces {
namespace {

using rules::ActionStatus;
using rules::RuleActionLog;
using rules::RuleRunResult;

bool says_something(const std::optional<Sentence>& sentence) {
  return sentence && !trim(sentence->text).empty();
}

// The text alone makes an error; the phrase is added to it when the log has one.
std::optional<Sentence> error_of(const RuleActionLog& log) {
  const std::string* text = log.status == ActionStatus::kFailed ? log.details.text_at("/error") : nullptr;
  if (!text) return std::nullopt;
  Sentence error(*text);
  if (const json::Value* phrase = log.details.find("errorPhrase")) json::read_phrase(error, *phrase);
  return error;
}

// Each rule got only this file, under whatever name the one before had given it.
bool has_claimed(Database& db, const RuleRunResult& result) {
  if (result.matched_paths.empty()) return false;
  try {
    // Reads the rule as it is stored now, which may differ from what ran.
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

Sentence first_failure(const rules::RulesRunResult& ran) {
  // For each rule its actions come before its own message, and the message of the whole run comes
  // last. So a failed action of the second rule is told before an error of the run.
  for (const RuleRunResult& result : ran.results) {
    for (const RuleActionLog& log : result.action_logs) {
      if (auto error = error_of(log); says_something(error)) return std::move(*error);
    }
    if (says_something(result.error_message)) return *result.error_message;
  }
  return says_something(ran.error_message) ? *ran.error_message : Sentence();
}

bool is_target_away(const rules::RulesRunResult& ran) {
  // The cause is a sentence nested in the facts of the failure, and is known by its code, whatever
  // its wording. A lost target behind an earlier, different failure isn't seen.
  return std::ranges::any_of(first_failure(ran).facts, [](const Fact& fact) {
    const auto* cause = std::get_if<Sentence>(&fact.value);
    return cause && (cause->code == kTargetDriveAway.code || cause->code == kTargetGone.code);
  });
}

std::optional<Leftover> leftover_of(Database& db, const Space& space, const std::string& path,
                                    const rules::RulesRunResult& ran) {
  const std::optional<std::string> place = rules::leftover_paths({path}, ran).at(path);
  if (!place) return std::nullopt;
  // A successful move is looked at before any claim, so a rule that stops on a match doesn't hold
  // back a file that was moved.
  if (std::ranges::any_of(ran.results, [](const auto& result) { return has_succeeded(result, "MOVE"); })) {
    const auto folder = relative_path_under(std::filesystem::path(*place).parent_path(), space.folder_path);
    // With a Space at /in, /in/Invoices/2024/a.pdf gives "Invoices/2024", while /in/a.pdf gives
    // nothing.
    if (!folder || folder->empty()) return std::nullopt;
    return Leftover{*place, folder->native()};
  }
  const bool is_claimed =
      std::ranges::any_of(ran.results, [&](const auto& result) { return has_claimed(db, result); });
  // A file that wasn't moved is also held back by an error of the run as a whole.
  if (is_claimed || ran.error_message) return std::nullopt;
  return Leftover{*place, std::nullopt};
}

}  // namespace quorva::spaces
