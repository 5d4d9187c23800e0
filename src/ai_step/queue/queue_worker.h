// Works off the queues of the Spaces: takes a batch when one is due and the day's caps allow it, asks the
// model, stores the run, and then applies it or announces it for review.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <variant>

#include "ai_step/store/config.h"
#include "ai_step/store/records.h"
#include "base/phrase.h"
#include "bridge/events.h"
#include "rules/run/automation_guard.h"
#include "spaces/list/space_state.h"
#include "spaces/on_change/loop_table.h"

namespace quorva::ai_step {

// What one caller remembers from look to look. Both maps go by the id of the Space.
struct AiStepTickState {
  std::map<std::string, SteadyTime> cooldown_until;      // After a failure.
  std::map<std::string, std::string> capped_notice_day;  // A reached cap is told once a day.
  spaces::AutomationLoopTable loops;
};

struct NotDue {};
struct Skipped {
  Phrase reason;  // One of the next.
};
inline constexpr Phrase kNotActive{"ai_step.not_active", "The AI step is off for this folder.",
                                   Fixed("AI_STEP_NOT_RUN: not_active")};
inline constexpr Phrase kNotOnChange{
    "ai_step.not_on_change", "This folder does not run rules when files are added, so nothing is waiting.",
    Fixed("AI_STEP_NOT_RUN: space_not_on_change")};
inline constexpr Phrase kSpaceDriveAway{
    "ai_step.space_drive_away",
    "The drive with this folder is not connected. Its files wait until it is back.",
    Fixed("AI_STEP_NOT_RUN: drive_away")};
inline constexpr Phrase kSpaceBusy{"ai_step.busy",
                                   "The AI step is already working on this folder. Try again in a moment.",
                                   Fixed("AI_STEP_NOT_RUN: busy")};
inline constexpr Phrase kNothingLeft{"ai_step.nothing_left", "No waiting files are left to sort.",
                                     Fixed("AI_STEP_NOT_RUN: nothing_left")};
struct Capped {
  DailyCap cap;
};
struct Failed {};  // No run was stored, and the files go on waiting.
struct Stored {
  std::string run_id;
};
using AiStepTickOutcome = std::variant<NotDue, Skipped, Capped, Failed, Stored>;

enum class Urgency { kWhenDue, kNow };  // Due: 25 files wait, or none has come for five minutes.

class QueueWorker {
 public:
  QueueWorker(Database& db, LLMService& models, const spaces::SpaceState& spaces,
              rules::AutomationGuards& guards, Events& events)
      : db_(db), models_(models), spaces_(spaces), guards_(guards), events_(events) {}

  // Any thread may call, each with a state of its own. Throws DatabaseError and Stopped.
  AiStepTickOutcome check_ai_step_for_space(const spaces::Space& space, Urgency urgency,
                                            AiStepTickState& state, const Run& run);

  // Nothing when the last question got an answer.
  std::optional<Sentence> why_unanswered(const std::string& space_id) const;

 private:
  std::shared_ptr<void> claim(const std::string& space_id);  // Empty while another run has the Space.
  void tell_cap(const spaces::Space& space, DailyCap cap, int64_t waiting, AiStepTickState& state,
                const Run& run);

  AiStepTickOutcome run_ai_step_for_space(const spaces::Space& space, const AiStepConfig& config,
                                          size_t budget, AiStepTickState& state, const Run& run);
  void leave_to_rules(const spaces::Space& space, const std::vector<LeftoverEntry>& files);
  void note_answer(const CombinedPreview& preview);
  bool store(const CombinedPreview& preview, const std::vector<LeftoverEntry>& batch);
  void hand_on(const CombinedPreview& preview, spaces::AutomationLoopTable& loops, const Run& run);
  bool may_apply_unasked(const CombinedPreview& preview) const;
  void apply_unasked(const spaces::Space& space, const CombinedPreview& preview,
                     spaces::AutomationLoopTable& loops, const Run& run);

  Database& db_;
  LLMService& models_;
  const spaces::SpaceState& spaces_;
  rules::AutomationGuards& guards_;
  Events& events_;

  mutable std::mutex mutex_;  // For the next two.
  std::set<std::string> busy_spaces_;
  std::map<std::string, Sentence> unanswered_;  // By the ids of the Spaces.
};

}  // namespace quorva::ai_step
