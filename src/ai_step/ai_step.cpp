/*
 * Joins the watcher, the clock and the pages to one QueueWorker and the database. Files that the
 * watcher leaves over are queued, and each tick goes through the Spaces and lets the worker take
 * up what is due; flush_queue() does the same at once for one Space. Work in the background logs
 * its Errors and goes on, while what pages call throws them.
 */
#include "ai_step/ai_step.h"

#include "ai_step/plan/preview.h"
#include "ai_step/queue/breaker.h"
#include "ai_step/queue/enqueue.h"
#include "ai_step/store/stored_runs.h"
#include "base/log.h"
#include "files/move/running_operations.h"

namespace quorva::ai_step {
namespace {

constexpr std::chrono::seconds kTickPause{30};
constexpr std::chrono::hours kFlushedRowsStay{2};  // The breaker counts them for one.

// In the background nobody could be told. Files stay where they are, and the next tick tries again.
template <class Work>
void logging_failure(const char* what, Work work) {
  // Stopped is no Error and passes through, which is how a stop during a tick reaches
  // keep_ticking().
  try {
    work();
  } catch (const Error& error) {
    log_warn("AI step: could not {}: {}", what, error.what());
  }
}

void log_outcome(const std::string& space_id, const AiStepTickOutcome& outcome) {
  if (const auto* stored = std::get_if<Stored>(&outcome)) {
    log_info("AI step ticker: Space {} -> run {}", space_id, stored->run_id);
  } else if (const auto* skipped = std::get_if<Skipped>(&outcome)) {
    log_debug("AI step ticker: Space {} -> {}", space_id,
              skipped->reason.fixed.text());  // It may say so all day.
  }
}

}  // namespace

AiStep::AiStep(Database& db, LLMService& models, const spaces::SpaceState& spaces, HasUnread has_unread,
               rules::AutomationGuards& guards, Events& events)
    : db_(db),
      models_(models),
      spaces_(spaces),
      has_unread_(std::move(has_unread)),
      guards_(guards),
      events_(events),
      worker_(db, models, spaces, guards, events) {
  logging_failure("close the runs that were cut off", [&] { fail_interrupted_runs(db_); });
}

spaces::LeftoverTaker AiStep::leftover_taker(const Run& run) {
  // Both callbacks hold `this`, so the AiStep must outlive the taker. The run is copied, since the
  // caller's may be gone by the time a file comes.
  const auto is_active = [this](const std::string& space_id) {
    // Stays false when the settings can't be read, so the Space counts as off then.
    bool is_on = false;
    logging_failure("read its settings", [&] { is_on = queueing_ai_step_config(db_, space_id).has_value(); });
    return is_on;
  };
  const auto take = [this, run](const spaces::Space& space, const spaces::Leftover& file) {
    logging_failure("queue a file", [&] {
      enqueue_ai_step_leftover(db_, events_, space, {file.path, file.rule_folder}, run);
    });
  };
  return {is_active, take};
}

void AiStep::keep_ticking(const Run& run) {
  // Lives as long as the ticking, so that what one tick notes, such as a cooldown, is there for
  // the next.
  AiStepTickState state;
  try {
    while (run.wait_for(kTickPause)) ai_step_tick(state, run);
  } catch (const Stopped&) {
    // The program ends. What waited goes on waiting.
  }
}

void AiStep::ai_step_tick(AiStepTickState& state, const Run& run) {
  logging_failure("tidy its queue", [&] { purge_flushed_queue(db_, wall_now() - kFlushedRowsStay); });
  for (const spaces::Space& listed : spaces_.all()) {
    const std::optional<spaces::Space> space = spaces_.find(listed.id);  // The run before may have been long.
    if (!space || has_unread_(space->id)) continue;
    // Each Space is guarded by itself, so a failure in one does not keep the others from their
    // turn.
    logging_failure("work on a queue", [&] {
      log_outcome(space->id, worker_.check_ai_step_for_space(*space, Urgency::kWhenDue, state, run));
    });
  }
}

AiStepConfig AiStep::set_config(const std::string& space_id, AiStepConfigInput input) {
  const spaces::Space space = ensure_space_exists(space_id);
  input.allowed_folders = folders_inside(space.folder_path, std::move(input.allowed_folders));
  return save_ai_step_config(db_, space.id, input);
}

AiStepStatus AiStep::status(const std::string& space_id) const {
  AiStepStatus status = ai_step_status(db_, space_id);
  status.no_answer = worker_.why_unanswered(space_id);
  return status;
}

CombinedPreview AiStep::preview(const std::string& space_id, const std::vector<std::string>& paths,
                                const Run& run) {
  return preview_rules_then_ai_run(db_, models_, ensure_space_exists(space_id), paths, run);
}

AiStepApplyResult AiStep::apply(const ApplyRequest& request, const Run& run) {
  // Held by name until the run is applied; an unnamed value would end at once, before the files
  // move.
  const auto moving = begin_file_operation(db_, FileOperationKind::kAutomation);
  return apply_ai_step_run(db_, spaces_, guards_, request, run);
}

void AiStep::dismiss(const std::string& run_id, const Run& run) {
  // Claimed before the Space is looked up, so a run is settled even when its Space is gone; then
  // nothing is counted.
  const CombinedPreview preview = claim_pending_run(db_, run_id, AiStepRunStatus::kDismissed);
  const std::optional<spaces::Space> space = spaces_.find(preview.space_id);
  // A run that moves nothing can't be approved, so dismissing it says nothing against the model.
  const bool is_rejection = preview.trigger == AiStepTrigger::kWatcher && preview.moves_files();
  // Only runs that the watcher started count. A person may ask for previews and dismiss them
  // freely.
  if (space && is_rejection) count_failure(db_, events_, *space, run);
}

std::optional<AiStepRunSummary> AiStep::flush_queue(const std::string& space_id, const Run& run) {
  AiStepTickState state;  // A person who asks waits for no cooldown.
  const AiStepTickOutcome outcome =
      worker_.check_ai_step_for_space(ensure_space_exists(space_id), Urgency::kNow, state, run);
  if (const auto* stored = std::get_if<Stored>(&outcome)) {
    return summary_of(load_ai_step_run(db_, stored->run_id).preview);
  }
  if (const auto* skipped = std::get_if<Skipped>(&outcome)) throw Error(skipped->reason);
  if (const auto* capped = std::get_if<Capped>(&outcome))
    throw Error(capped->cap == DailyCap::kTokens ? kTokensUsedUp : kFilesUsedUp);
  if (std::holds_alternative<Failed>(outcome)) throw Error(kNotSorted);
  // The outcomes in which files waited have been answered or thrown by now, so this one means an
  // empty queue.
  return std::nullopt;
}

spaces::Space AiStep::ensure_space_exists(const std::string& id) const {
  // A copy, so the caller's Space stays as it is when the list changes during long work.
  std::optional<spaces::Space> space = spaces_.find(id);
  if (!space) throw Error(kSpaceGone);
  return std::move(*space);
}

}  // namespace quorva::ai_step
