// The AI step of all Spaces, as the watcher, the clock and the pages reach it. Any thread may call.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "ai_step/apply/apply_run.h"
#include "ai_step/queue/queue_worker.h"
#include "spaces/on_change/leftovers.h"

namespace quorva::ai_step {

inline constexpr Phrase kSpaceGone{"ai_step.space_gone", "This folder is no longer in your list.",
                                   Fixed("AI_STEP_SPACE_NOT_FOUND: that Space no longer exists.")};
inline constexpr Phrase kNotSorted{
    "ai_step.not_sorted", "The AI step could not sort these files. Try again, or choose another model.",
    Fixed("AI_STEP_FAILED: the AI step could not sort these files.")};
inline constexpr Phrase kTokensUsedUp{"ai_step.tokens_used_up",
                                      "Today's AI usage limit for this folder is used up. It resets "
                                      "tomorrow, or you can raise the limit below.",
                                      Fixed("AI_STEP_DAILY_CAP: tokens")};
inline constexpr Phrase kFilesUsedUp{
    "ai_step.files_used_up",
    "Today's file limit for the AI step is used up. It resets tomorrow, or you can raise the limit below.",
    Fixed("AI_STEP_DAILY_CAP: files")};

class AiStep {
 public:
  // Whether new files of a Space are still to be read. In the background the step waits for that.
  using HasUnread = std::function<bool(const std::string& space_id)>;
  // Made at the start, once History has recovered: it closes the runs that a kill has cut off.
  AiStep(Database& db, LLMService& models, const spaces::SpaceState& spaces, HasUnread has_unread,
         rules::AutomationGuards& guards, Events& events);

  // --- In the background. What fails here is logged. ---

  spaces::LeftoverTaker leftover_taker(const Run& run);  // For the watcher.
  void keep_ticking(const Run& run);                     // A tick every 30 s, until the run is stopped.
  void ai_step_tick(AiStepTickState& state, const Run& run);

  // --- For pages. These throw Error with a code in front that begins with "AI_STEP_". ---

  AiStepConfig set_config(const std::string& space_id, AiStepConfigInput input);
  AiStepStatus status(const std::string& space_id) const;
  CombinedPreview preview(const std::string& space_id, const std::vector<std::string>& paths, const Run& run);
  AiStepApplyResult apply(const ApplyRequest& request, const Run& run);  // Refused during an undo.
  void dismiss(const std::string& run_id, const Run& run);
  // Works on the queue now. Nothing when no file waits. Throws kNotSorted, one of the two caps, or why it was
  // skipped (queue/queue_worker.h).
  std::optional<AiStepRunSummary> flush_queue(const std::string& space_id, const Run& run);

 private:
  spaces::Space ensure_space_exists(const std::string& id) const;

  Database& db_;
  LLMService& models_;
  const spaces::SpaceState& spaces_;
  const HasUnread has_unread_;
  rules::AutomationGuards& guards_;
  Events& events_;
  QueueWorker worker_;
};

}  // namespace quorva::ai_step
