// The upload queue at work: one item after another, for as long as the program runs, and on after the next
// start. The pages hear of the end of each. Any thread may call; the commands throw Error.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "bridge/events.h"
#include "clio/queue/jobs.h"
#include "clio/upload/uploader.h"

namespace quorva::clio {

struct ClioQueueProgress {
  std::string job_id;
  JobState state = JobState::kRunning;
  ItemCounts counts;
  // Of the item that has just ended. None when a job that is resumed had nothing left.
  std::optional<std::string> file_path = {};
  std::optional<ItemStatus> status = {};
  std::optional<Sentence> error = {};
  static const json::Record record;
};
inline constexpr Event<ClioQueueProgress> kClioQueueProgress{"clio-queue-progress"};

class Queue {
 public:
  Queue(Uploader& uploader, Events& events) : uploader_(uploader), db_(uploader.db), events_(events) {}

  void take_up_after_start();  // Before anything else: what was in flight at the last end is pending again.
  void work(const Run& run);   // Until the run is stopped.

  // The job belongs to the account that is connected now. Answers its id.
  std::string enqueue(std::string source_root, bool archive_enabled, std::vector<EnqueueDecision> decisions);
  void resume(const std::string& job_id);

 private:
  std::optional<ClioUploadQueueItem> claim();
  void end(const ClioUploadQueueItem& item, const ItemOutcome& outcome, const Run& run);
  void wake();
  void rest();

  Uploader& uploader_;
  Database& db_;
  Events& events_;

  std::mutex mutex_;
  std::condition_variable woken_;
  bool is_woken_ = false;
};

}  // namespace quorva::clio
