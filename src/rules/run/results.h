// What runs and previews of rules answer.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "json/record.h"

namespace quorva::rules {

enum class ActionStatus { kSuccess, kSkipped, kFailed };
enum class RunStatus { kSuccess, kPartial, kNoMatch, kSkipped, kNeedsConfirmation };

// --- Runs ---

struct RuleActionLog {
  std::string file_path;  // Where the file was before this action.
  std::string
      action_type;  // Also "METADATA" for a file that can't be taken, "RULE" for the rule's own output.
  ActionStatus status = ActionStatus::kSuccess;
  json::Value details;  // "from" and "to", "before" and "after", a "reason" or an "error".
  static const json::Record record;
};

json::Value::Object error_details(const Sentence& why);  // "error", and "errorPhrase" when it is a phrase.

struct BroadMatchConfirmation {
  int32_t files_to_change = 0;
  int32_t files_evaluated = 0;
  int32_t destination_folders = 0;
  int32_t new_folders = 0;
  static const json::Record record;
};

struct FileCounts {
  int32_t evaluated = 0;
  int32_t matched = 0;
  int32_t processed = 0;  // Some action succeeded. Another may have failed.
  int32_t skipped = 0;    // There was nothing to do; with those of the next line.
  int32_t already_processed = 0;
  int32_t failed = 0;
  int32_t missing = 0;
  static const json::Record record;
};

struct RuleRunResult {
  std::string rule_id;
  std::string session_id;  // The entry of History; empty when nothing moved.
  std::string rule_name;
  FileCounts files;
  RunStatus status = RunStatus::kSuccess;
  std::optional<Sentence> error_message;
  std::vector<RuleActionLog> action_logs;
  std::vector<std::string> matched_paths;
  std::vector<std::string> missing_paths;
  std::optional<BroadMatchConfirmation> broad_match;
  static const json::Record record;

  // Not for pages. The log also names places between two actions, at which no file ever lay.
  struct Move {
    std::string from;
    std::string to;
  };
  std::vector<Move> moves;
  std::vector<std::string> changed_paths;  // As the rule has found them.
};

struct RulesRunResult {
  std::vector<RuleRunResult> results;
  int32_t rules_run = 0;
  FileCounts files;                       // Of all rules together.
  int32_t files_changed = 0;              // Each counts once, however many rules have changed it.
  std::optional<Sentence> error_message;  // Of the last rule that could not be loaded or run.
  static const json::Record record;
};

// --- Previews ---

struct ActionDescription {
  std::string action_type;
  Sentence description;
  json::Value details;                          // The action's parameters, filled in for this file.
  std::optional<std::string> target_path = {};  // The folder of a MOVE.
  bool skipped = false;
  static const json::Record record;
};

struct FileActionPreview {
  std::string file_path;
  std::vector<ActionDescription> actions;
  static const json::Record record;
};

struct ConditionStat {
  std::string field;
  std::string comparator;
  json::Value value;
  Sentence group;  // "Group 2"; empty at the top.
  int32_t matched = 0;
  int32_t total = 0;
  std::vector<Sentence> sample_values = {};  // Of files that did not match.
  std::optional<bool> negate = {};           // Then these counts are of the files for which it does not hold.
  static const json::Record record;
};

struct RuleDryRunResult {
  std::string rule_id;
  std::string rule_name;
  int32_t files_evaluated = 0;
  int32_t files_matched = 0;
  std::vector<FileActionPreview> actions_preview;
  std::vector<Sentence> warnings;
  std::vector<ConditionStat> condition_stats;
  static const json::Record record;
};

struct DryRunDestination {
  std::string path;
  int32_t file_count = 0;
  bool creates_folder = false;
  std::vector<std::string> sample_names;
  std::vector<std::string> file_paths;  // Where they lie today: the first ones by name.
  static const json::Record record;
};

struct RulesDryRunSummary {
  int32_t rules_run = 0;
  int32_t files_matched = 0;
  int32_t files_moved = 0;
  int32_t files_changed_in_place = 0;
  int32_t source_folder_count = 0;
  std::vector<DryRunDestination> destinations;  // The fullest ones.
  int32_t destination_count = 0;
  bool destinations_truncated = false;
  bool rules_evaluated = false;
  std::vector<Sentence> warnings;
  static const json::Record record;
};

}  // namespace quorva::rules

namespace quorva {

template <>
inline constexpr auto json::names_of<rules::ActionStatus> =
    json::names<rules::ActionStatus>({{rules::ActionStatus::kSuccess, "success"},
                                      {rules::ActionStatus::kSkipped, "skipped"},
                                      {rules::ActionStatus::kFailed, "failed"}});
template <>
inline constexpr auto json::names_of<rules::RunStatus> =
    json::names<rules::RunStatus>({{rules::RunStatus::kSuccess, "success"},
                                   {rules::RunStatus::kPartial, "partial"},
                                   {rules::RunStatus::kNoMatch, "no_match"},
                                   {rules::RunStatus::kSkipped, "skipped"},
                                   {rules::RunStatus::kNeedsConfirmation, "needs_confirmation"}});

}  // namespace quorva
