/*
 * Carries out readings on several threads and keeps them out of each other's way. The threads of
 * read_files draw from one list; their readings, like those of watcher_ingest_scope and
 * read_words, go through ingest_directory_file_task, which keeps a path from being read twice at
 * once, and ingest_file_bounded, which sets the time limit. read_single_file goes past both and
 * limits its readings by a count of its own. mutex_ guards in_flight_ and single_files_ and is not
 * held while a file is read.
 */
#include "knowledge/reading/ingestion.h"

#include <algorithm>
#include <utility>

#include "analytics/track.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/thread.h"
#include "base/timer.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr size_t kMostAtOnce = 32;
constexpr size_t kSingleFilesAtOnce = 5;  // One full batch.
constexpr std::chrono::seconds kPauseAfterRateLimit{2};
constexpr std::chrono::seconds kSingleFilesWindow{60};

bool is_rate_limited(const IngestFileOutcome& outcome) {
  const auto* error = std::get_if<IngestError>(&outcome);
  return error && error->kind == IngestError::kRateLimited;
}

}  // namespace

// tools_ refers to members of this same object, which must therefore stay where it was built.
Ingestion::Ingestion(Database& database, OcrService& ocr, AskModel ask)
    : cards_(std::move(ask)), writes_(database), tools_{database, ocr, cards_, writes_, left_cards_} {}

void Ingestion::read_files(std::span<const std::string> paths, size_t at_once, const ReadingOrder& order,
                           const ReadingSteps& steps, const Run& run) {
  // With 10 files, 0 asked for gives 1 thread and 100 gives 10. Without files there are none.
  const size_t threads = std::min(std::clamp<size_t>(at_once, 1, kMostAtOnce), paths.size());
  CardPool::Crew crew(cards_, threads);
  // Without are_cut_off, a stop does not reach a reading under way. It takes effect when
  // steps.starts refuses the next file.
  const Run reading = steps.are_cut_off ? run : Run(run.tracker());
  std::mutex steering;
  size_t next = 0;
  const auto read_on = [&](size_t) {
    std::unique_lock lock(steering);
    while (next < paths.size()) {
      const size_t file = next++;
      std::optional<IngestFileOutcome> outcome;
      // The lock is open for the reading alone, so starts and ends run one at a time and may share
      // state without a lock of their own.
      if (const auto choice = steps.starts(file); choice != ReadingSteps::kPassOver) {
        lock.unlock();
        outcome = ingest_directory_file_task(
            order, {paths[file], choice == ReadingSteps::kRead, &crew, {}, true}, reading);
        lock.lock();
      }
      steps.ends(file, outcome);
    }
    crew.leave();
  };
  share_work("reading", threads, read_on, threads);
}

IngestFileOutcome Ingestion::ingest_directory_file_task(const ReadingOrder& order, FileToRead file,
                                                        const Run& run) {
  const std::string key = kg_path::key(file.path);
  // The guard ends with this if, so the mutex is free again before the reading begins.
  if (std::lock_guard lock(mutex_); !in_flight_.insert(key).second) return InFlight();
  IngestFileOutcome outcome = ingest_file_bounded(order, file, run);
  // One more try, with a new time limit, while the path stays in flight. If the wait gives false,
  // the first outcome stands.
  if (is_rate_limited(outcome) && run.wait_for(kPauseAfterRateLimit)) {
    outcome = ingest_file_bounded(order, file, run);
  }
  std::lock_guard lock(mutex_);
  in_flight_.erase(key);
  return outcome;
}

IngestFileOutcome Ingestion::ingest_file_bounded(const ReadingOrder& order, FileToRead file, const Run& run) {
  file.deadline = steady_now() + kPerFileBound;
  const Run bounded = run.child(kPerFileBound);
  IngestFileOutcome outcome = ingest_file_into_graph(tools_, order, file, bounded);
  if (std::holds_alternative<TimedOut>(outcome) && bounded.stop_reason() == Run::kTimeLimit) {
    log_warn("[ingest] a file hit the {}s per-file bound", kPerFileBound.count());
  }
  return outcome;
}

IngestFileOutcome Ingestion::watcher_ingest_scope(const std::string& path, const ReadingOrder& order,
                                                  const Run& run) {
  const CardPool::Crew alone(cards_, 1);
  return ingest_directory_file_task(order, {path, true, &alone, {}}, run);
}

IngestFileOutcome Ingestion::read_words(const std::string& path, const ReadingOrder& order, const Run& run) {
  if (has_card(database(), path)) return IngestSummary();
  return ingest_directory_file_task(order, {path, false, nullptr, {}}, run);
}

IngestFileOutcome Ingestion::read_single_file(const std::string& path, const ReadingOrder& order,
                                              const Run& run) {
  std::unique_lock lock(mutex_);
  // A sixth file waits here. The count holds the place, so that mutex_ can be released for the
  // reading, and a place that is freed wakes one waiter.
  single_file_ended_.wait(lock, [&] { return single_files_ < kSingleFilesAtOnce; });
  ++single_files_;
  lock.unlock();
  IngestFileOutcome outcome = ingest_file_into_graph(tools_, order, {path, true, nullptr, {}}, run);
  lock.lock();
  --single_files_;
  single_file_ended_.notify_one();
  lock.unlock();
  if (const auto* summary = std::get_if<IngestSummary>(&outcome))
    tally_single_file(path, summary->reading, run);
  return outcome;
}

// Single files belong to no run, so all of one minute are told together.
void Ingestion::tally_single_file(const std::string& path, const ReadingRecord& reading, const Run& run) {
  OcrTallies& tallies = tools_.ocr.tallies();
  if (!tallies.onboarding_tally_record(path, reading.needs_ocr, reading.outcome)) return;
  std::lock_guard lock(mutex_);
  // Gets a Run of its own, since that of the reading may be over by then. tallies is a reference
  // and must still exist when the 60 seconds have passed.
  single_files_report_ = call_later(kSingleFilesWindow, [&tallies, later = Run(run.tracker())] {
    for (const auto& [name, facts] : tallies.onboarding_ingest_summary()) analytics_track(later, name, facts);
  });
}

OcrTallies::Rejects Ingestion::track_reading(OcrLabel label, const ReadingTally& tally, const Run& run) {
  OcrTallies& tallies = tools_.ocr.tallies();
  // Taken once, then used for the summary and also given back to the caller.
  OcrTallies::Rejects rejects = tallies.take_ocr_failure_tally(label);
  for (const auto& [name, facts] : tallies.reading_outcome_summary(label, tally, rejects)) {
    analytics_track(run, name, facts);
  }
  return rejects;
}

}  // namespace quorva
