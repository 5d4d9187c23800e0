#include "clio/queue/queue.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "clio/api/client.h"
#include "clio/queue/item_run.h"

namespace quorva::clio {

const json::Record ClioQueueProgress::record{
    "ClioQueueProgress",
    json::field("job_id", &ClioQueueProgress::job_id),
    json::field("state", &ClioQueueProgress::state),
    json::flat(&ClioQueueProgress::counts),
    json::field("file_path", &ClioQueueProgress::file_path),
    json::field("status", &ClioQueueProgress::status),
    json::field("error", &ClioQueueProgress::error),
    json::phrase_field("errorPhrase", &ClioQueueProgress::error),
};

namespace {

constexpr std::chrono::seconds kLongestRest{5};  // Then it looks again: the database may have failed.
constexpr std::chrono::seconds kRetryPause{1};
constexpr std::chrono::seconds kLongestPause{60};
constexpr int kMostTries = 4;

bool clio_answers(Keeper& keeper, const Run& run) {
  try {
    Client(keeper, run).get<json::Value>("/api/v4/users/who_am_i.json?fields=id");
    return true;
  } catch (const Error&) {  // The item has told why.
    return false;
  }
}

}  // namespace

void Queue::take_up_after_start() {
  try {
    const int64_t count = requeue_in_flight_uploads(db_);
    if (count > 0) log_info("clio queue: requeued {} orphaned in_flight rows on startup", count);
  } catch (const Error& error) {
    log_warn("clio queue: requeue_in_flight failed: {}", error.what());
  }
}

void Queue::work(const Run& run) {
  const auto wake_to_stop = run.on_stop([this] { wake(); });
  try {
    while (!run.stopped()) {
      if (const auto item = claim()) {
        const ItemOutcome outcome = take_turn(*item, run);
        end(*item, outcome, run);
        rest_after(*item, outcome, run);
      } else {
        rest();
      }
    }
  } catch (const Stopped&) {
    // The item stays in flight, for the next start.
  }
}

std::string Queue::enqueue(std::string source_root, bool archive_enabled,
                           std::vector<EnqueueDecision> decisions) {
  const std::optional<ClioAuth> auth = uploader_.keeper.connection();
  const std::string job_id = enqueue_clio_uploads(db_, {std::move(source_root), archive_enabled, owner(),
                                                        auth ? auth->account() : "", std::move(decisions)});
  wake();
  return job_id;
}

void Queue::resume(const std::string& job_id) {
  const Connection db(db_);  // No item ends in between, whose event would tell the same.
  if (!resume_job(db, job_id)) return;
  wake();
  const auto job = clio_job_counts(db, job_id);
  if (job && job->state == JobState::kDone)
    events_.send(kClioQueueProgress, {job_id, job->state, job->counts});
}

std::optional<ClioUploadQueueItem> Queue::claim() {
  try {
    return claim_next_clio_upload(db_, owner());
  } catch (const Error& error) {
    log_warn("clio queue: claim_next failed: {}", error.what());
    return std::nullopt;
  }
}

// One that never gets through must not come back for ever: once others do, and Clio answers each time, it has
// failed. With a Wi-Fi that comes and goes, any file may be unlucky a few times.
ItemOutcome Queue::take_turn(const ClioUploadQueueItem& item, const Run& run) {
  const ItemOutcome outcome = run_item(uploader_, item, true, run);
  const auto before = waiting_.find(item.id);
  const bool was_overtaken = before != waiting_.end() && before->second.done < done_;
  if (outcome.status != ItemStatus::kPending || !was_overtaken || !clio_answers(uploader_.keeper, run) ||
      ++before->second.tries < kMostTries)
    return outcome;
  return run_item(uploader_, item, false, run);
}

void Queue::rest_after(const ClioUploadQueueItem& item, const ItemOutcome& outcome, const Run& run) {
  if (outcome.status == ItemStatus::kPending) {
    waiting_.try_emplace(item.id, Waiting{done_});
    pause_ = std::clamp(2 * pause_, kRetryPause, kLongestPause);
    log_info("clio queue: no way to Clio, the next try comes in {} s", pause_.count());
    run.wait_for(pause_);
  } else {
    waiting_.erase(item.id);
    pause_ = {};
    done_ += outcome.status == ItemStatus::kDone;
  }
}

// While the database takes nothing, as on a full disk, the queue waits: it could record no other upload
// either.
void Queue::end(const ClioUploadQueueItem& item, const ItemOutcome& outcome, const Run& run) {
  for (int tries = 0; tries == 0 || run.wait_for(kRetryPause); ++tries) {
    try {
      const Connection db(db_);
      end_item(db, item, outcome);
      const auto job = item.owner == owner() ? clio_job_counts(db, item.job_id) : std::nullopt;
      if (job) {
        events_.send(kClioQueueProgress,
                     {job->job_id, job->state, job->counts, item.file_path, outcome.status, outcome.error});
      }
      return;
    } catch (const Error& error) {
      if (tries == 0) log_warn("clio queue: waits until the end of an item can be stored: {}", error.what());
    }
  }
}

void Queue::wake() {
  const std::lock_guard lock(mutex_);
  is_woken_ = true;
  woken_.notify_one();
}

void Queue::rest() {
  std::unique_lock lock(mutex_);
  woken_.wait_for(lock, kLongestRest, [&] { return is_woken_; });
  is_woken_ = false;
}

}  // namespace quorva::clio
