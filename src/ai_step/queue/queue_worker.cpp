/*
 * Takes one Space from a look at its queue to a stored run, and from there to moved files or a
 * notice that a person should look. check_ai_step_for_space does the tests, claims the Space and
 * measures the day's room; run_ai_step_for_space picks the batch, asks the model and stores the
 * preview; hand_on then applies or announces it by its run id, so storing has to come first. The
 * claim lasts through all of this, while other Spaces can run on other threads. Those threads
 * share busy_spaces_ and unanswered_ under mutex_; cooldowns, cap notices and the loop table
 * belong to each caller's state.
 */
#include "ai_step/queue/queue_worker.h"

#include "ai_step/apply/apply_run.h"
#include "ai_step/folders/filed_folders.h"
#include "ai_step/folders/folder_keys.h"
#include "ai_step/plan/run_draft.h"
#include "ai_step/queue/batch.h"
#include "ai_step/queue/breaker.h"
#include "ai_step/queue/events.h"
#include "ai_step/store/stored_runs.h"
#include "analytics/track.h"
#include "base/local_date.h"
#include "base/log.h"
#include "files/move/running_operations.h"
#include "files/paths/drives.h"
#include "os/read_lease.h"
#include "rules/language/folders.h"
#include "rules/run/stored_rules.h"
#include "spaces/on_change/events.h"
#include "spaces/watching/status.h"
#include "spaces/watching/waiting_files.h"

namespace quorva::ai_step {
namespace {

// Makes a queue due at once. The size of a batch is limited elsewhere, by kMostFilesInRun and the
// room left today.
constexpr int64_t kFullBatch = 25;
constexpr std::chrono::minutes kQuietTime{5};
constexpr std::chrono::minutes kCooldown{5};

// The quiet time counts from the newest file, so each arrival starts it again: with 24 waiting and
// the newest four minutes old nothing is due, but a 25th file makes the queue due at once. kNow
// passes over both tests, yet a queue without a newest file is not due even then.
bool is_due(const AiStepQueueStatus& queue, Urgency urgency) {
  if (!queue.newest) return false;
  return urgency == Urgency::kNow || queue.waiting >= kFullBatch || wall_now() - *queue.newest >= kQuietTime;
}

bool files_on_change(const spaces::Space& space) {
  return space.auto_run_on_change && !space.paused;
}

// A file that no rule has placed gets a leftover row whatever the answer was. One that lies in a
// rule's folder gets a row only if the model wants it elsewhere.
void add_rows(CombinedPreview& preview, const std::vector<AiSortRow>& sorted_files) {
  for (const AiSortRow& sorted : sorted_files) {
    if (!sorted.file.rule_folder) {
      ++preview.counts.leftovers;
      add_leftover_row(preview, sorted);
      continue;
    }
    // Compares full paths: a file in the root's Bills folder with the target Bills is already
    // there, so it adds no row and does not count as refined.
    if (same_path(rules::folder_of(sorted.file.path), rules::path_in(preview.root_path, sorted.target)))
      continue;
    ++preview.counts.refined_rows;
    PreviewRow& row = add_row(preview, sorted.file.path, PreviewRowKind::kRule);
    row.label = "AI";
    row.ai_refined = row.moves = true;
    row.rule_folder = sorted.file.rule_folder;
    set_target(row, preview.root_path, sorted);
  }
}

// Only kSome holds a row back; other answers let it pass. Rows that stay where they are need no
// look.
bool is_being_written(const PreviewRow& row) {
  return row.moves && look_for_writers(row.source_path) == Writers::kSome;
}

// While they still lie where the preview says.
std::vector<PlacedFileIdentity> identities_of_moving_files(const CombinedPreview& preview) {
  std::vector<PlacedFileIdentity> files;
  for (const PreviewRow& row : preview.rows) {
    // A file whose identity can't be read is left out, so the list can be shorter than the number
    // of moving rows.
    if (auto file = row.moves ? placed_file_identity(row.source_path) : std::nullopt) files.push_back(*file);
  }
  return files;
}

// Empty unless exactly one row moves. It is worked out from the preview, where a row without a
// target folder stands for the root itself.
std::string place_of_only_file(const CombinedPreview& preview) {
  if (std::ranges::count_if(preview.rows, &PreviewRow::moves) != 1) return "";
  const PreviewRow& row = *std::ranges::find_if(preview.rows, &PreviewRow::moves);
  return rules::path_in(row.target_folder.value_or(preview.root_path), row.file_name);
}

}  // namespace

AiStepTickOutcome QueueWorker::check_ai_step_for_space(const spaces::Space& space, Urgency urgency,
                                                       AiStepTickState& state, const Run& run) {
  const AiStepQueueStatus queue = queue_status(db_, space.id);
  const auto cooldown = state.cooldown_until.find(space.id);
  // The cooldown holds back kNow as well. It goes by the steady clock, so setting the computer's
  // time neither shortens nor stretches it; an entry whose time is over has no effect.
  const bool cools_down = cooldown != state.cooldown_until.end() && steady_now() < cooldown->second;
  if (!is_due(queue, urgency) || cools_down) return NotDue{};

  const std::optional<AiStepConfig> config = active_ai_step_config(db_, space.id);
  if (!config) return Skipped{kNotActive};
  if (!files_on_change(space)) return Skipped{kNotOnChange};
  if (is_drive_away(db_, space.folder_path)) return Skipped{kSpaceDriveAway};  // Its files seem to be gone.
  // Held until this method returns or throws, so it covers the model's answer and the moves too.
  const std::shared_ptr<void> turn = claim(space.id);  // First, or two runs could share the last room.
  if (!turn) return Skipped{kSpaceBusy};

  const RoomToday room = room_today(db_, *config);
  if (room.reached) {
    tell_cap(space, *room.reached, queue.waiting, state, run);
    return Capped{*room.reached};
  }
  // With a cap of 120 files and 50 used, the run may take 70; with 500 free it still takes no more
  // than 100.
  return run_ai_step_for_space(space, *config, std::min(room.files, kMostFilesInRun), state, run);
}

std::shared_ptr<void> QueueWorker::claim(const std::string& space_id) {
  const std::lock_guard lock(mutex_);
  // The insert is test and claim in one step: it reports false when the id was there already.
  if (!busy_spaces_.insert(space_id).second) return nullptr;
  // The pointer only has to be non-null; the work is in its deleter, which frees the Space when
  // the last owner lets go, also while an exception unwinds. The worker must outlive it.
  return {this, [this, space_id](void*) {
            const std::lock_guard lock(mutex_);
            busy_spaces_.erase(space_id);
          }};
}

void QueueWorker::tell_cap(const spaces::Space& space, DailyCap cap, int64_t waiting, AiStepTickState& state,
                           const Run& run) {
  const std::string today = local_date_today();
  // Writes today's date and gets back the one before it. The first call of a day finds another
  // date or an empty one and goes on; later calls find today and stop. There is one date per
  // Space, so the second cap reached on a day is not told either.
  if (std::exchange(state.capped_notice_day[space.id], today) == today) return;
  events_.send(kCapped, {cap, space.id, space.name, waiting});
  analytics_track(
      run, kRunUsageEvent,
      json::Value::Object{
          {"trigger", "watcher"}, {"outcome", "daily_cap_" + word_for(cap)}, {"capped", waiting}});
}

AiStepTickOutcome QueueWorker::run_ai_step_for_space(const spaces::Space& space, const AiStepConfig& config,
                                                     size_t budget, AiStepTickState& state, const Run& run) {
  const std::string& root = space.folder_path;
  const std::vector<rules::Rule> rules = rules::load_rules_in_order(db_, space.rule_ids).rules;
  Leftovers batch{root, reserved_rule_folders(root, rules),
                  next_batch(db_, space, config, filed_folders(root, config, rules), budget, state.loops)};
  leave_to_rules(space, take_files_of_rules(db_, batch.files, root, rules, run));
  // Ends without a stored run and without a cooldown.
  if (batch.files.empty()) return Skipped{kNothingLeft};

  CombinedPreview preview = new_pending_run(space, config, AiStepTrigger::kWatcher);
  preview.counts.files = batch.files.size();
  // The queue is counted again because leave_to_rules may just have marked some of it: 130 waiting
  // and a batch of 100 leave 30. Files can leave the queue meanwhile, hence the floor of zero.
  preview.counts.carried_over =
      std::max<int64_t>(queue_status(db_, space.id).waiting - std::ssize(batch.files), 0);
  add_rows(preview, ask_model(db_, models_, batch, config, preview, run));
  // Comes before the test for failure, so that the reason is also kept for a run that ends there.
  note_answer(preview);

  // A run that did not happen is not stored, and its batch is not marked as flushed.
  if (!preview.ai_step.ran || !store(preview, batch.files)) {
    state.cooldown_until[space.id] = steady_now() + kCooldown;
    log_warn("AI step for Space {} failed", space.id);  // The model's reason may name a file.
    // Only a model that was asked and failed counts towards the breaker. A question that stayed
    // unanswered, or a run that could not be stored, brings just the cooldown.
    const bool has_failed = !preview.ai_step.ran && !preview.ai_step.is_unanswered;
    const bool tripped = has_failed && count_failure(db_, events_, space, run);
    report_ai_step_run(run, preview, tripped ? std::optional<std::string>(kTripByFailures) : std::nullopt);
    return Failed{};
  }
  report_ai_step_run(run, preview);
  hand_on(preview, state.loops, run);
  // Says that the run was stored, not whether its files were moved.
  return Stored{preview.run_id};
}

// They came before the rule, so only the person sends it to them.
void QueueWorker::leave_to_rules(const spaces::Space& space, const std::vector<LeftoverEntry>& files) {
  if (files.empty()) return;
  std::vector<std::string> paths;
  for (const LeftoverEntry& file : files) paths.push_back(file.path);
  // Added here before the queue lets them go: an error in between leaves them in both lists, not
  // in neither.
  spaces::add_waiting_files(db_, space.id, paths, spaces::kMissedFiles);
  mark_queue_flushed(db_, space.id, files);
  events_.send(spaces::kStatusChanged);
  events_.send(kQueued, {space.id});
}

void QueueWorker::note_answer(const CombinedPreview& preview) {
  const std::string& id = preview.space_id;
  {
    const std::lock_guard lock(mutex_);
    // Erased first, since emplace would keep an older reason. An answer thus clears the entry, and
    // a new reason replaces it.
    unanswered_.erase(id);
    if (!preview.ai_step.is_unanswered) return;
    unanswered_.emplace(id, *preview.ai_step.error);
  }
  // Sent after the lock is released, so a listener can call why_unanswered on this thread without
  // blocking on mutex_.
  events_.send(kQueued, {id});
}

std::optional<Sentence> QueueWorker::why_unanswered(const std::string& space_id) const {
  const std::lock_guard lock(mutex_);
  const auto reason = unanswered_.find(space_id);
  return reason == unanswered_.end() ? std::nullopt : std::optional(reason->second);
}

bool QueueWorker::store(const CombinedPreview& preview, const std::vector<LeftoverEntry>& batch) {
  try {
    // Both or neither: a run stored without the flush would have its files sorted again, and a
    // flush without the run would lose them from the queue.
    Connection(db_).transaction([&] {
      store_ai_step_run(db_, preview);
      mark_queue_flushed(db_, preview.space_id, batch);
    });
    return true;
  } catch (const DatabaseError& error) {
    log_warn("AI step: could not store the run for Space {}: {}", preview.space_id, error.what());
    return false;
  }
}

void QueueWorker::hand_on(const CombinedPreview& preview, spaces::AutomationLoopTable& loops,
                          const Run& run) {
  if (!preview.moves_files()) {  // The model left every file where it is: there is nothing to look at.
    // Nothing moves, so neither auto_apply nor an approved batch is asked for.
    apply_ai_step_run(db_, spaces_, guards_, {preview.run_id}, run);
    return;
  }
  std::shared_ptr<void> moving;
  if (may_apply_unasked(preview)) {
    // The operation is held in `moving` until this method returns, so it spans the apply.
    moving = wait_for_undo_then_begin(db_, FileOperationKind::kAutomation, run).operation;
    if (!moving) throw Stopped();
  }
  const std::optional<spaces::Space> space = spaces_.find(preview.space_id);
  if (!space) return;
  // Asked a second time because settings may have changed during the wait. A permission that was
  // lost meanwhile turns the run into one for review, and so does one gained only now, as no
  // operation was begun for it.
  if (moving && may_apply_unasked(preview)) return apply_unasked(*space, preview, loops, run);
  events_.send(kReviewReady, {preview.rows.size(), preview.run_id, space->id, space->name});
}

// By what holds now: a model can think for minutes, and an undo can take as long.
bool QueueWorker::may_apply_unasked(const CombinedPreview& preview) const {
  const std::optional<spaces::Space> space = spaces_.find(preview.space_id);
  const std::optional<AiStepConfig> config = active_ai_step_config(db_, preview.space_id);
  // The preview's paths hold only for the root they were made with. Looking for writers comes
  // last, after the cheaper tests, and stops at the first file in use.
  return space && files_on_change(*space) && space->folder_path == preview.root_path && config &&
         config->auto_apply && config->approved_batches > 0 &&
         std::ranges::none_of(preview.rows, is_being_written);
}

void QueueWorker::apply_unasked(const spaces::Space& space, const CombinedPreview& preview,
                                spaces::AutomationLoopTable& loops, const Run& run) {
  // Taken before the apply, as the files are looked up at their source paths and will have left
  // them afterwards.
  const std::vector<PlacedFileIdentity> files = identities_of_moving_files(preview);
  AiStepApplyResult result;
  try {
    result = apply_ai_step_run(db_, spaces_, guards_, {.run_id = preview.run_id, .is_unattended = true}, run);
  } catch (const DatabaseError& error) {
    // Made into a failed result, so that it takes the same way through message and breaker as
    // other failures.
    result = {.run_id = preview.run_id, .status = AiStepRunStatus::kFailed, .error = error.sentence()};
  } catch (const Error& error) {
    // Else a person has applied or dismissed it while this waited for an undo.
    if (error.is(kDriveAway))
      events_.send(kReviewReady, {preview.rows.size(), preview.run_id, space.id, space.name});
    return;
  }
  // Before the reports, so that a stop is not counted as a failure.
  if (run.stopped()) throw Stopped();

  for (const RefusedFile& file : result.refused) {
    spaces::emit_automation_failed(events_, space, file.path, file.reason);
  }
  if (result.status == AiStepRunStatus::kFailed) {
    log_warn("AI step auto-apply failed for Space {}", space.id);
    const auto moving = std::ranges::find_if(preview.rows, &PreviewRow::moves);
    const PreviewRow& first = moving == preview.rows.end() ? preview.rows.front() : *moving;
    // If the run failed for the same reason as its first refused file, the loop above has told it
    // already.
    const bool is_told = !result.refused.empty() && result.error->text == result.refused.front().reason.text;
    if (!is_told) {
      spaces::emit_automation_failed(events_, space, first.source_path, *result.error);
    }
    count_failure(db_, events_, space, run);
  } else if (result.ai_files_moved > 0) {
    for (const PlacedFileIdentity& file : files) loops.automation_pass_record(file, steady_now());
    log_info("AI step for Space {} auto-applied {} files", space.id, result.ai_files_moved);
    events_.send(kApplied, {true, result.ai_files_moved, result.run_id, result.ai_session_id, space.id,
                            space.name, place_of_only_file(preview)});
  }
}

}  // namespace quorva::ai_step
