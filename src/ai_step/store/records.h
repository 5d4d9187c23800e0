// A run of the AI step, as it is stored and as pages see it: what the rules would do with some files, what
// the model proposes for the rest, and what became of that.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "json/record.h"
#include "llm/service.h"
#include "rules/run/results.h"

namespace quorva::ai_step {

enum class AiStepTrigger { kManual, kWatcher };  // A preview that a page asked for, or a batch of the queue.

// Pending, then dismissed; or pending, applying, and then applied or failed.
enum class AiStepRunStatus { kPending, kApplying, kApplied, kFailed, kDismissed };

enum class PreviewRowKind { kRule, kAi, kFallback };

enum class AiStepSkipReason { kDisabled, kNoPrompt, kNoLeftovers, kDailyCapTokens, kDailyCapFiles, kFailed };

// A file's size and time, which differ once it was edited or replaced. Nothing when it is gone.
std::optional<std::string> file_stamp(const std::string& path);

struct PreviewRow {
  std::string row_id = {};  // "r0", "r1", ...
  std::string source_path;
  std::string file_name;
  PreviewRowKind kind = PreviewRowKind::kRule;
  std::string label = {};
  std::vector<std::string> rule_names = {};
  std::vector<rules::ActionDescription> rule_actions = {};
  bool rules_pending = false;  // The rules have yet to run on this file.
  std::optional<std::string> target_folder = {};
  std::optional<std::string> target_relative = {};
  bool ai_refined = false;  // The model chose a subfolder of `rule_folder`.
  std::optional<std::string> rule_folder = {};
  std::optional<Sentence> reason = {};  // Also in the model's own words.
  bool moves = false;
  std::optional<std::string> file_stamp = {};  // From before the model was asked about the file.
  static const json::Record record;

  bool is_moved_by_ai() const { return moves && (kind != PreviewRowKind::kRule || ai_refined); }
};

struct PreviewCounts {
  uint64_t files = 0;
  uint64_t rule_rows = 0;
  uint64_t ai_rows = 0;
  uint64_t fallback_rows = 0;
  uint64_t refined_rows = 0;
  uint64_t leftovers = 0;
  uint64_t carried_over = 0;  // Left for the next run.
  uint64_t capped_by_daily = 0;
  uint64_t skipped_already_filed = 0;
  uint64_t skipped_ai_output = 0;
  static const json::Record record;
};

// The model's part in a run.
struct AiStepSummary {
  bool ran = false;
  std::optional<AiStepSkipReason> skipped_reason;
  std::optional<LLMStrategy> engine;
  uint64_t files_sent = 0;
  uint64_t tokens = 0;
  uint64_t ms = 0;
  std::optional<Sentence> error;
  bool is_unanswered = false;  // No model could be asked, which is no fault of the step. Not stored.
  static const json::Record record;
};

struct CombinedPreview {
  std::string run_id;
  std::string space_id;
  AiStepTrigger trigger = AiStepTrigger::kManual;
  AiStepRunStatus status = AiStepRunStatus::kPending;
  std::string created_at;
  std::string root_path;
  std::vector<std::string> rule_ids;
  std::string fallback_folder;
  std::optional<std::string> rules_stamp = {};  // Of the rules that the rows show.
  std::vector<PreviewRow> rows = {};
  PreviewCounts counts = {};
  AiStepSummary ai_step = {};
  std::vector<Sentence> warnings = {};
  static const json::Record record;

  bool moves_files() const { return std::ranges::any_of(rows, &PreviewRow::moves); }
};

// A file that the model would have put where nobody would look for it, or where it does harm.
struct RefusedFile {
  std::string path;
  Sentence reason;
  static const json::Record record;
};

struct AiStepApplyResult {
  std::string run_id;
  AiStepRunStatus status = AiStepRunStatus::kApplied;
  std::vector<std::string> rule_session_ids = {};  // Entries of History, oldest first.
  std::optional<std::string> ai_session_id = {};
  uint32_t rule_files_processed = 0;
  uint32_t rule_files_failed = 0;
  uint32_t ai_files_moved = 0;
  uint32_t ai_files_skipped = 0;
  uint32_t ai_files_failed = 0;
  uint32_t files_missing = 0;
  std::vector<Sentence> held = {};        // Files that stay with another, each with its name.
  std::vector<RefusedFile> refused = {};  // They stay: nothing is moved where the model has proposed.
  std::optional<Sentence> error = {};
  bool backup_created = false;
  static const json::Record record;

  bool has_filed() const { return rule_files_processed + ai_files_moved > 0; }
};

struct RulesThenAiRunDetail {
  CombinedPreview preview;
  std::optional<AiStepApplyResult> result;
  static const json::Record record;
};

struct AiStepRunSummary {
  std::string run_id;
  std::string space_id;
  AiStepTrigger trigger = AiStepTrigger::kManual;
  AiStepRunStatus status = AiStepRunStatus::kPending;
  std::string created_at;
  PreviewCounts counts;
  AiStepSummary ai_step;
  static const json::Record record;
};
AiStepRunSummary summary_of(const CombinedPreview& preview);

// The word by which pages and tables know a value of an enumeration.
template <class Enum>
std::string word_for(Enum value) {
  return *json::to_json_value(value).template get<std::string>();
}

}  // namespace quorva::ai_step

namespace quorva {

template <>
inline constexpr auto json::names_of<ai_step::AiStepTrigger> = json::names<ai_step::AiStepTrigger>({
    {ai_step::AiStepTrigger::kManual, "manual"},
    {ai_step::AiStepTrigger::kWatcher, "watcher"},
});
template <>
inline constexpr auto json::names_of<ai_step::AiStepRunStatus> = json::names<ai_step::AiStepRunStatus>({
    {ai_step::AiStepRunStatus::kPending, "pending"},
    {ai_step::AiStepRunStatus::kApplying, "applying"},
    {ai_step::AiStepRunStatus::kApplied, "applied"},
    {ai_step::AiStepRunStatus::kFailed, "failed"},
    {ai_step::AiStepRunStatus::kDismissed, "dismissed"},
});
template <>
inline constexpr auto json::names_of<ai_step::PreviewRowKind> = json::names<ai_step::PreviewRowKind>({
    {ai_step::PreviewRowKind::kRule, "rule"},
    {ai_step::PreviewRowKind::kAi, "ai"},
    {ai_step::PreviewRowKind::kFallback, "fallback"},
});
template <>
inline constexpr auto json::names_of<ai_step::AiStepSkipReason> = json::names<ai_step::AiStepSkipReason>({
    {ai_step::AiStepSkipReason::kDisabled, "disabled"},
    {ai_step::AiStepSkipReason::kNoPrompt, "no_prompt"},
    {ai_step::AiStepSkipReason::kNoLeftovers, "no_leftovers"},
    {ai_step::AiStepSkipReason::kDailyCapTokens, "daily_cap_tokens"},
    {ai_step::AiStepSkipReason::kDailyCapFiles, "daily_cap_files"},
    {ai_step::AiStepSkipReason::kFailed, "failed"},
});

}  // namespace quorva
