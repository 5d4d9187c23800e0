// The settings of a Space's AI step: what a person may save, and how much room they leave for today. All of
// these throw Error.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "db/ai_step.h"

namespace quorva::ai_step {

AiStepConfig config_or_default(Database& db, const std::string& space_id);
// Only when the step is on and has an instruction.
std::optional<AiStepConfig> active_ai_step_config(Database& db, const std::string& space_id);
// Also when the step has turned itself off: what comes meanwhile waits until a person turns it on again.
std::optional<AiStepConfig> queueing_ai_step_config(Database& db, const std::string& space_id);

// Every field replaces what is stored; only a cap that is left out stays.
struct AiStepConfigInput {
  bool enabled = false;
  std::string prompt = {};
  std::vector<std::string> allowed_folders = {};
  std::optional<std::string> fallback_folder = {};
  bool auto_apply = false;
  bool refine_rule_folders = false;
  bool rule_folders_exclusive = true;
  std::optional<int64_t> daily_file_cap = {};
  std::optional<int64_t> daily_token_cap = {};
  static const json::Record record;
};
inline constexpr Phrase kFolderOutside{
    "ai_step.folder_outside",
    "“{folder}” lies outside this folder, so the AI can't use it. Nothing was saved."};
inline constexpr Phrase kNoPrompt{
    "ai_step.no_prompt", "Write an instruction for the AI before turning the step on.",
    Fixed("AI_STEP_PROMPT_REQUIRED: tell the AI step how to sort the files your rules leave over.")};
inline constexpr Phrase kNothingApproved{"ai_step.nothing_approved",
                                         "Approve one batch by hand before turning on auto-apply.",
                                         Fixed("AI_STEP_AUTO_APPLY_NEEDS_APPROVAL: approve one AI step batch "
                                               "by hand before turning on automatic apply.")};

// The allowed folders as ways from the Space's folder, `root`. People also paste full paths. Throws for one
// that leads elsewhere: without it the AI might use more folders than the person said, or all.
std::vector<std::string> folders_inside(const std::string& root, std::vector<std::string> written);

// Turning the step on resets its circuit breaker. Throws kNoPrompt and kNothingApproved.
AiStepConfig save_ai_step_config(Database& db, const std::string& space_id, const AiStepConfigInput& input);

inline constexpr size_t kMostFilesInRun = 100;

enum class DailyCap { kTokens, kFiles };
struct RoomToday {
  size_t files = 0;  // That the model may still be asked about.
  std::optional<DailyCap> reached;
};
RoomToday room_today(Database& db, const AiStepConfig& config);

struct AiStepStatus {
  AiStepConfig config;
  AiStepUsage usage_today;
  int64_t queued = 0;
  uint64_t pending_reviews = 0;
  std::optional<Sentence> no_answer = {};  // Why no model could be asked the last time.
  static const json::Record record;
};
AiStepStatus ai_step_status(Database& db, const std::string& space_id);

}  // namespace quorva::ai_step

namespace quorva {

template <>
inline constexpr auto json::names_of<ai_step::DailyCap> = json::names<ai_step::DailyCap>(
    {{ai_step::DailyCap::kTokens, "tokens"}, {ai_step::DailyCap::kFiles, "files"}});

}  // namespace quorva
