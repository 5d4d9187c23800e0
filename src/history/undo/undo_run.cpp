/*
 * Tells the pages, the log and the usage events about an undo while it runs. The constructor
 * reports the begin and starts a thread that logs a snapshot at each beat. has_ended() or
 * has_failed() then sets the outcome, and the destructor stops the thread, sends that outcome and
 * reports the end. context.running must be set before the constructor, which reads through it, and
 * must stay set until the destructor clears it.
 */
#include "history/undo/undo_run.h"

#include <chrono>
#include <mutex>
#include <utility>

#include "analytics/track.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/text.h"
#include "base/thread.h"

namespace quorva {
namespace {

// With four beats of 15 seconds to an event, a usage event goes out about once a minute, while the
// log gets a line at each beat.
constexpr std::chrono::seconds kBeat{15};
constexpr int kBeatsPerEvent = 4;
constexpr size_t kLongestReason = 300;

// The next undo may begin before the end of this one is told. Pages would take it for over.
std::mutex one_at_a_time;

// The destructor's stop() has to make wait_for() answer false, or its join() would hang.
void watch_undo(const RunningUndoState& undo, const Run& heartbeat) {
  for (int beat = 1; heartbeat.wait_for(kBeat); ++beat) {
    const RunningUndo now = running_undo_snapshot(undo);
    log_info("Undo {}: {} of {} files, stage {}, {}s in, {}s since the count moved",
             now.session_id.value_or("(sweep)"), now.processed, now.total, now.stage, now.elapsed_ms / 1000,
             now.since_progress_ms / 1000);
    if (beat % kBeatsPerEvent != 0) continue;
    analytics_track(heartbeat, "undo_heartbeat",
                    json::Value::Object{{"kind", json::to_json_value(now.kind)},
                                        {"undo_session_id", json::to_json_value(now.session_id)},
                                        {"stage", now.stage},
                                        {"processed", now.processed},
                                        {"total", now.total},
                                        {"elapsed_ms", now.elapsed_ms},
                                        {"since_progress_ms", now.since_progress_ms}});
  }
}

}  // namespace

RunningUndo running_undo_snapshot(const RunningUndoState& state) {
  // Read once, so that the count, the stage and the time of the last change belong together.
  const RunningUndoState::Progress progress = state.progress();
  return {.kind = state.kind,
          .task_id = state.task_id,
          .session_id = state.session_id,
          .started_at = time_text(state.started_at),
          .elapsed_ms = millis_since(state.started),
          .processed = progress.processed,
          .total = progress.total,
          .stage = std::string(progress.stage),
          .since_progress_ms = millis_since(progress.last_change)};
}

// The outcome "panicked" is sent when neither has_ended() nor has_failed() is reached, as when
// work() throws something other than Error.
AnnouncedUndo::AnnouncedUndo(UndoContext& context)
    : context_(context), outcome_{{"outcome", "panicked"}}, heartbeat_(context.run.tracker()) {
  const RunningUndo now = running_undo_snapshot(*context.running);
  // Waits while an undo that ends still holds the lock, so that pages hear of that end before they
  // hear of this begin.
  std::unique_lock telling(one_at_a_time);
  report(context.run, kUndoRunChanged,
         {.running = true,
          .kind = now.kind,
          .task_id = now.task_id,
          .session_id = now.session_id,
          .started_at = now.started_at,
          .elapsed_ms = now.elapsed_ms,
          .processed = now.processed,
          .total = now.total,
          .stage = now.stage,
          .since_progress_ms = now.since_progress_ms});
  telling.unlock();
  try {
    // The thread uses members of this object, so the destructor must join it before they go.
    heartbeat_thread_ = start_thread("undo-heartbeat", [this] { watch_undo(*context_.running, heartbeat_); });
  } catch (const Error&) {
    // Then nobody watches; the undo runs all the same.
  }
}

AnnouncedUndo::~AnnouncedUndo() {
  // The watcher reads through context_.running, so it has to be gone before that is cleared below.
  heartbeat_.stop("the undo has ended");
  if (heartbeat_thread_.joinable()) heartbeat_thread_.join();

  const RunningUndo last = running_undo_snapshot(*context_.running);
  outcome_["kind"] = json::to_json_value(last.kind);
  outcome_["undo_session_id"] = json::to_json_value(last.session_id);
  outcome_["total"] = last.total;
  outcome_["duration_ms"] = last.elapsed_ms;
  analytics_track(context_.run, "undo_engine_finished", std::move(outcome_));

  // Held over both steps: an undo that begins as soon as running is null then waits in its
  // constructor until this end is told.
  const std::lock_guard telling(one_at_a_time);
  context_.running = nullptr;  // The next one may begin.
  report(context_.run, kUndoRunChanged, {});
}

void AnnouncedUndo::has_ended(const json::Value& result) {
  constexpr std::pair<const char*, const char*> kCounts[] = {{"filesRestored", "files_restored"},
                                                             {"filesSkipped", "files_skipped"},
                                                             {"filesFailed", "files_failed"},
                                                             {"sessionsRestored", "sessions_restored"}};
  // A result without this key counts as completed, as does one where it is false.
  const json::Value* cancelled = result.find("cancelled");
  outcome_ = {{"outcome", cancelled && *cancelled == json::Value(true) ? "stopped" : "completed"}};
  for (const auto& [key, property] : kCounts) {
    // A count that the result lacks is left out, not sent as 0.
    if (const json::Value* count = result.find(key)) outcome_[property] = *count;
  }
}

void AnnouncedUndo::has_failed(std::string_view reason) {
  outcome_ = {{"outcome", "failed"}, {"raw_error", std::string(first_characters(reason, kLongestReason))}};
}

}  // namespace quorva
