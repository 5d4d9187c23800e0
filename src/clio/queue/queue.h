// The upload queue at work: one item after another, for as long as the program runs, and on after the next
// start. What somebody has queued waits while they aren't signed in. The pages hear of the end of each. Any
// thread may call; the commands throw Error.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <map>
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
  // Of the item that has just had its turn. A pending one waits, with all others, until there is a way to
  // Clio: `error` tells why there is none. None of this when a job that is resumed had nothing left.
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

  // The job belongs to whoever is signed in, and to their Clio account of now. Answers its id.
  std::string enqueue(std::string source_root, bool archive_enabled, std::vector<EnqueueDecision> decisions);
  void resume(const std::string& job_id);

 private:
  std::string owner() const { return uploader_.keeper.tokens().account(); }  // Of what may go on now.
  std::optional<ClioUploadQueueItem> claim();
  ItemOutcome take_turn(const ClioUploadQueueItem& item, const Run& run);
  void rest_after(const ClioUploadQueueItem& item, const ItemOutcome& outcome, const Run& run);
  void end(const ClioUploadQueueItem& item, const ItemOutcome& outcome, const Run& run);
  void wake();
  void rest();

  Uploader& uploader_;
  Database& db_;
  Events& events_;

  // Only for the thread that works.
  int64_t done_ = 0;  // Items that got through.
  struct Waiting {
    int64_t done;   // How many had by its first try.
    int tries = 0;  // Since others did, each while Clio answered.
  };
  std::map<std::string, Waiting> waiting_;  // By their ids, those that didn't.
  std::chrono::seconds pause_{0};

  std::mutex mutex_;
  std::condition_variable woken_;
  bool is_woken_ = false;
};

}  // namespace quorva::clio
