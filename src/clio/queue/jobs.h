// The upload queue as the database holds it: a *job* for each batch that a person has approved, an *item* for
// each of its files. `owner` is that person's account; whoever names another one finds nothing. All of these
// throw Error.
//
//   job:   running <-> paused, running -> done
//   item:  pending -> in_flight -> done, failed or skipped
//          in_flight -> pending while there is no way to Clio, and at the next start
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/sentence.h"
#include "os/file_facts.h"

namespace quorva::clio {

enum class JobState { kRunning, kPaused, kDone };
enum class ItemStatus { kDone, kFailed, kSkipped, kPending };  // After its turn. A pending one gets another.

struct EnqueueDecision {
  std::string file_path;
  std::string file_name;
  int64_t matter_id = 0;
  std::optional<float> confidence = {};
  std::optional<std::string> file_hash = {};
  std::optional<std::string> category_id = {};
  std::optional<std::string> document_name = {};
  static const json::Record record;
};

struct NewJob {
  std::string source_root;
  bool archive_enabled = false;
  std::string owner;    // See Tokens::account.
  std::string account;  // See ClioAuth. Empty when none is connected.
  std::vector<EnqueueDecision> decisions;
};

struct ItemCounts {
  int64_t total = 0;
  int64_t pending = 0;
  int64_t in_flight = 0;
  int64_t done = 0;
  int64_t failed = 0;
  int64_t skipped = 0;
  static const json::Record record;
};

struct ClioUploadJob {
  std::string job_id;
  JobState state = JobState::kRunning;
  std::string source_root;
  bool archive_enabled = false;
  ItemCounts counts;
  static const json::Record record;
};

struct ClioItemReport {
  std::string file_path;
  std::string matter_id;
  std::optional<std::string> document_name;
  std::optional<ItemStatus> status;  // None until it has ended.
  std::optional<Sentence> error;
  static const json::Record record;
};

struct ClioJobReport {
  ClioUploadJob job;
  std::vector<ClioItemReport> items;  // In the order in which they were queued.
  static const json::Record record;
};

struct ClioUploadQueueItem {
  std::string id;
  std::string job_id;
  std::string file_path;
  int64_t matter_id = 0;
  std::optional<float> confidence;
  std::optional<std::string> category_id;
  std::optional<std::string> document_name;
  std::optional<std::string> file_stamp;  // When it was queued.
  std::optional<int64_t> clio_doc_id;     // Then it is uploaded, and the program ended before the rest.

  // Of its job:
  std::string source_root;
  bool archive_enabled = false;
  std::string owner;
  std::optional<std::string> account;
};

struct ItemOutcome {
  ItemStatus status = ItemStatus::kDone;
  std::optional<Sentence> error = {};  // Of one that is done: why it was not archived.
  std::optional<int64_t> clio_doc_id = {};
};

// An item may wait for hours, while a scanner gives its name to another file. This tells them apart.
std::string file_stamp_of(const FileFacts& facts);

// All or nothing. Answers its id. Copies come last: of equal files only the first is uploaded.
std::string enqueue_clio_uploads(Database& db, NewJob job);

// Jobs from before they had an owner belong to the first account that signs in.
void claim_clio_jobs(const Connection& db, std::string_view owner);

// The oldest pending item of a running job, which is in flight then. Those that had no turn yet come first.
std::optional<ClioUploadQueueItem> claim_next_clio_upload(const Connection& db, std::string_view owner);
void note_item_document(const Connection& db, std::string_view item_id, int64_t clio_doc_id);
// Stores what its turn has brought. With the last item a running job is done, too.
void end_item(const Connection& db, const ClioUploadQueueItem& item, const ItemOutcome& outcome);
// At the start. A job that has nothing left is done then, also a paused one.
int64_t requeue_in_flight_uploads(const Connection& db);

// A job that is done stays so. One that is resumed with nothing left is done.
void pause_job(const Connection& db, std::string_view job_id);
bool resume_job(const Connection& db, std::string_view job_id);  // Whether it was paused.

std::optional<ClioUploadJob> clio_job_counts(const Connection& db, std::string_view job_id);
std::optional<ClioJobReport> clio_get_job(const Connection& db, std::string_view owner,
                                          std::string_view job_id);
std::optional<ClioUploadJob> latest_active_clio_job(const Connection& db, std::string_view owner);

}  // namespace quorva::clio

namespace quorva {

template <>
inline constexpr auto json::names_of<clio::JobState> =
    json::names<clio::JobState>({{clio::JobState::kRunning, "running"},
                                 {clio::JobState::kPaused, "paused"},
                                 {clio::JobState::kDone, "done"}});
template <>
inline constexpr auto json::names_of<clio::ItemStatus> =
    json::names<clio::ItemStatus>({{clio::ItemStatus::kDone, "done"},
                                   {clio::ItemStatus::kFailed, "failed"},
                                   {clio::ItemStatus::kSkipped, "skipped"},
                                   {clio::ItemStatus::kPending, "pending"}});

}  // namespace quorva
