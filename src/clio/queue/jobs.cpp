/*
 * Keeps the upload queue in two tables, one for jobs and one for their items, and moves both
 * through their states. enqueue_clio_uploads() writes a job with all its items; the worker then
 * claims one item at a time and hands its outcome to end_item(), which also closes running jobs
 * that have nothing left. The rows alone hold the state, so requeue_in_flight_uploads() must run
 * before the first claim: it can't tell an item left over from one that is being worked on.
 */
#include "clio/queue/jobs.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/bytes.h"
#include "base/clock.h"
#include "clio/api/failures.h"
#include "db/or_throw.h"
#include "files/paths/file_names.h"
#include "json/stored_sentence.h"

namespace quorva::clio {

// The last two fields have a default, so a decision that leaves them out can still be read.
const json::Record EnqueueDecision::record{
    "EnqueueDecision",
    json::field("file_path", &EnqueueDecision::file_path),
    json::field("file_name", &EnqueueDecision::file_name),
    json::field("matter_id", &EnqueueDecision::matter_id),
    json::field("confidence", &EnqueueDecision::confidence),
    json::field("file_hash", &EnqueueDecision::file_hash),
    json::field("category_id", &EnqueueDecision::category_id).defaulted(),
    json::field("document_name", &EnqueueDecision::document_name).defaulted(),
};

const json::Record ItemCounts::record{
    "ClioItemCounts",
    json::field("total", &ItemCounts::total),
    json::field("pending", &ItemCounts::pending),
    json::field("in_flight", &ItemCounts::in_flight),
    json::field("done", &ItemCounts::done),
    json::field("failed", &ItemCounts::failed),
    json::field("skipped", &ItemCounts::skipped),
};

const json::Record ClioUploadJob::record{
    "ClioUploadJob",
    json::field("job_id", &ClioUploadJob::job_id),
    json::field("state", &ClioUploadJob::state),
    json::field("source_root", &ClioUploadJob::source_root),
    json::field("archive_enabled", &ClioUploadJob::archive_enabled),
    json::flat(&ClioUploadJob::counts),
};

const json::Record ClioItemReport::record{
    "ClioItemReport",
    json::field("file_path", &ClioItemReport::file_path),
    json::field("matter_id", &ClioItemReport::matter_id),
    json::field("document_name", &ClioItemReport::document_name),
    json::field("status", &ClioItemReport::status),
    json::field("error", &ClioItemReport::error),
    json::phrase_field("errorPhrase", &ClioItemReport::error),
};

// The job lies flat in here, and its counts lie flat in the job, so the field names of all three
// must differ.
const json::Record ClioJobReport::record{
    "ClioJobReport",
    json::flat(&ClioJobReport::job),
    json::field("items", &ClioJobReport::items),
};

namespace {

// kRequeue stores this text and kItemsOfJob hides it by comparing. If it is changed, rows that
// hold the former text show it as an error.
constexpr const char* kOrphaned = "orphaned: app restart";  // No fault of the item: it was only begun twice.

constexpr const char* kInsertJob = R"sql(
INSERT INTO clio_upload_jobs (job_id, source_root, archive_enabled, owner, account, state, total, created_at,
                              updated_at)
  VALUES (?1, ?2, ?3, ?4, ?5, 'running', ?6, ?7, ?7)
)sql";

constexpr const char* kInsertItem = R"sql(
INSERT INTO clio_upload_queue (id, job_id, file_path, file_name, source_root, matter_id, confidence, file_hash,
                               category_id, document_name, file_stamp, status, created_at, updated_at)
  VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, 'pending', ?12, ?12)
)sql";

// Attempts come first, so an item that had a turn goes behind all that had none. Items of one job
// share created_at, and among them rowid keeps the order in which they were inserted. read_item()
// reads the columns by position.
constexpr const char* kNextItem = R"sql(
SELECT q.id, q.job_id, q.file_path, q.matter_id, q.confidence, q.category_id, q.document_name, q.file_stamp,
       q.clio_doc_id, j.source_root, j.archive_enabled, j.owner, j.account
  FROM clio_upload_queue q JOIN clio_upload_jobs j ON j.job_id = q.job_id
  WHERE q.status = 'pending' AND j.state = 'running' AND j.owner = ?
  ORDER BY q.attempts, q.created_at, q.rowid LIMIT 1
)sql";

// Without a new error, text and phrase both stay as they were, so the two keep belonging together.
// A skipped item adds no attempt, any other outcome adds one. clio_doc_id is overwritten even with
// NULL, so an outcome has to carry the id of its document.
constexpr const char* kEndItem = R"sql(
UPDATE clio_upload_queue
  SET status = ?1, clio_doc_id = ?3, updated_at = ?4,
      error_phrase = IIF(?2 IS NULL, error_phrase, ?6), last_error = COALESCE(?2, last_error),
      attempts = attempts + (?1 <> 'skipped')
  WHERE id = ?5
)sql";

// The added attempt puts the item behind those without a turn, so one that brings the program down
// doesn't come first again at the next start. An earlier error is kept.
constexpr const char* kRequeue = R"sql(
UPDATE clio_upload_queue
  SET status = 'pending', attempts = attempts + 1, last_error = COALESCE(last_error, ?), updated_at = ?
  WHERE status = 'in_flight'
)sql";

// Goes over all jobs in the given state, not just one. An item in flight still counts as open.
constexpr const char* kFinishIdleJobs = R"sql(
UPDATE clio_upload_jobs AS j SET state = 'done', updated_at = ?1
  WHERE state = ?2 AND NOT EXISTS (
    SELECT 1 FROM clio_upload_queue q WHERE q.job_id = j.job_id AND q.status IN ('pending', 'in_flight'))
)sql";

// The total is the one stored with the job, the other numbers are counted from its items. Because
// of the LEFT JOIN a job without items still gives a row, with zeros.
constexpr const char* kJobWithCounts = R"sql(
SELECT j.job_id, j.state, j.source_root, j.archive_enabled, j.total,
       COUNT(*) FILTER (WHERE q.status = 'pending'), COUNT(*) FILTER (WHERE q.status = 'in_flight'),
       COUNT(*) FILTER (WHERE q.status = 'done'), COUNT(*) FILTER (WHERE q.status = 'failed'),
       COUNT(*) FILTER (WHERE q.status = 'skipped')
  FROM clio_upload_jobs j LEFT JOIN clio_upload_queue q ON q.job_id = j.job_id
  WHERE j.job_id = ? GROUP BY j.job_id
)sql";

// Pending and in flight both become NULL: the report has no status until an item has ended, and
// ItemStatus has no value for in flight. The first parameter is kOrphaned, the second the job.
constexpr const char* kItemsOfJob = R"sql(
SELECT file_path, CAST(matter_id AS TEXT), document_name, NULLIF(NULLIF(status, 'pending'), 'in_flight'),
       NULLIF(last_error, ?), error_phrase
  FROM clio_upload_queue WHERE job_id = ? ORDER BY rowid
)sql";

std::string now() {
  return time_text(wall_now());
}

// The positions are those of the columns in kNextItem; both must change together.
ClioUploadQueueItem read_item(const Row& row) {
  return {.id = row.text(0),
          .job_id = row.text(1),
          .file_path = row.text(2),
          .matter_id = row.integer(3),
          .confidence = row.maybe_real(4),
          .category_id = row.maybe_text(5),
          .document_name = row.maybe_text(6),
          .file_stamp = row.maybe_text(7),
          .clio_doc_id = row.maybe_integer(8),
          .source_root = row.text(9),
          .archive_enabled = row.flag(10),
          .owner = row.text(11),
          .account = row.maybe_text(12)};
}

// The six counts are filled by position, so the columns of kJobWithCounts must follow the order of
// the fields in ItemCounts.
ClioUploadJob read_job(const Row& row) {
  return {.job_id = row.text(0),
          .state = json::from_json<JobState>(json::Value(row.text(1))),
          .source_root = row.text(2),
          .archive_enabled = row.flag(3),
          .counts = {row.integer(4), row.integer(5), row.integer(6), row.integer(7), row.integer(8),
                     row.integer(9)}};
}

ClioItemReport read_report(const Row& row) {
  const std::optional<std::string> status = row.maybe_text(3), error = row.maybe_text(4);
  // An unended item has neither status text nor, if it was only orphaned, an error, and both stay
  // empty here.
  return {.file_path = row.text(0),
          .matter_id = row.text(1),
          .document_name = row.maybe_text(2),
          .status = status ? std::optional(json::from_json<ItemStatus>(json::Value(*status))) : std::nullopt,
          .error = error ? std::optional(json::stored_sentence(*error, row.maybe_text(5))) : std::nullopt};
}

// Empty for a file that is missing.
std::vector<std::string> stamp_files(const std::vector<EnqueueDecision>& decisions) {
  std::vector<std::string> stamps;
  for (const EnqueueDecision& decision : decisions) {
    const std::optional<FileFacts> facts = file_facts_behind_links(decision.file_path);
    // A missing file gets an entry too, so that each stamp keeps the index of its decision.
    stamps.push_back(facts ? file_stamp_of(*facts) : "");
  }
  return stamps;
}

void finish_idle_jobs(const Connection& db, const char* state) {
  db.run(kFinishIdleJobs, now(), state);
}

bool change_job_state(const Connection& db, std::string_view job_id, const char* from, const char* to) {
  // Changes the job only if it is in the state `from`. Pausing one that is done touches no row and
  // answers false.
  return db.run("UPDATE clio_upload_jobs SET state = ?, updated_at = ? WHERE job_id = ? AND state = ?", to,
                now(), job_id, from) > 0;
}

}  // namespace

std::string file_stamp_of(const FileFacts& facts) {
  // Stored with the item and later compared as a whole, so another format would make all waiting
  // items look changed. A file of the same size with another time of change gets another stamp.
  return fmt::format("{} {} {}", facts.size, time_text(facts.modified), facts.number);
}

std::string enqueue_clio_uploads(Database& database, NewJob job) {
  if (job.decisions.empty()) throw ProgramError("no decisions to enqueue");
  // Moves the copies to the end and keeps the order otherwise: copy, A, B becomes A, B, copy. It
  // must come before the stamps are taken, which are matched to the decisions by index.
  std::ranges::stable_partition(
      job.decisions, [](const EnqueueDecision& file) { return !is_stem_of_copy(name_stem(file.file_name)); });
  const std::vector<std::string> stamps = stamp_files(job.decisions);  // Before the lock: a disk may be slow.
  const std::string job_id = random_uuid();
  // One time for the job and all its items, which leaves their order to rowid.
  const std::string time = stored_now();
  or_throw(kRecordsFailed, {{"step", "insert job"}}, [&] {
    const Connection db(database);
    // If one insert fails, neither the job nor any of its items remains.
    db.transaction([&] {
      db.run(kInsertJob, job_id, job.source_root, job.archive_enabled, job.owner, job.account,
             job.decisions.size(), time);
      for (size_t i = 0; i < job.decisions.size(); ++i) {
        const EnqueueDecision& file = job.decisions[i];
        db.run(kInsertItem, random_uuid(), job_id, file.file_path, file.file_name, job.source_root,
               file.matter_id, file.confidence, file.file_hash, file.category_id, file.document_name,
               stamps[i], time);
      }
    });
  });
  return job_id;
}

void claim_clio_jobs(const Connection& db, std::string_view owner) {
  // Takes only jobs without an owner, and gives them none while nobody is signed in.
  db.run("UPDATE clio_upload_jobs SET owner = ?1 WHERE owner IS NULL AND ?1 <> ''", owner);
}

std::optional<ClioUploadQueueItem> claim_next_clio_upload(const Connection& db, std::string_view owner) {
  const auto item = db.first(kNextItem, read_item, owner);
  if (item)
    db.run("UPDATE clio_upload_queue SET status = 'in_flight', updated_at = ? WHERE id = ?", now(), item->id);
  return item;
}

void note_item_document(const Connection& db, std::string_view item_id, int64_t clio_doc_id) {
  // Called during the upload, before the item has ended, so that the id survives if the program
  // stops before end_item().
  db.run("UPDATE clio_upload_queue SET clio_doc_id = ? WHERE id = ?", clio_doc_id, item_id);
}

void end_item(const Connection& db, const ClioUploadQueueItem& item, const ItemOutcome& outcome) {
  const json::Value status = json::to_json_value(outcome.status);
  // Why one waits is over once it goes on.
  const auto error = outcome.status == ItemStatus::kPending ? std::nullopt : outcome.error;
  const auto text = error ? std::optional(error->text) : std::nullopt;
  const auto phrase = error ? std::optional(json::stored_phrase(*error)) : std::nullopt;
  // In one transaction, so nobody finds the last item ended and its job still running. A paused
  // job isn't closed here, even if this was its last item.
  db.transaction([&] {
    db.run(kEndItem, *status.get<std::string>(), text, outcome.clio_doc_id, now(), item.id, phrase);
    finish_idle_jobs(db, "running");
  });
}

int64_t requeue_in_flight_uploads(const Connection& db) {
  return db.transaction([&] {
    // Closes jobs whose last item had ended while they were paused, too. Those with an item in
    // flight stay open and get it back as pending below. The answer is the number of items
    // requeued.
    for (const char* state : {"running", "paused"}) finish_idle_jobs(db, state);
    return db.run(kRequeue, kOrphaned, now());
  });
}

void pause_job(const Connection& db, std::string_view job_id) {
  // Only keeps further items from being claimed. One that is in flight goes on to its end.
  or_throw(kRecordsFailed, {{"step", "set job state"}},
           [&] { change_job_state(db, job_id, "running", "paused"); });
}

bool resume_job(const Connection& db, std::string_view job_id) {
  return or_throw(kRecordsFailed, {{"step", "set job state"}}, [&] {
    return db.transaction([&] {
      // The job has to be running before finish_idle_jobs() can close it. If its last item ended
      // during the pause, it goes from paused to done within this transaction, and the answer is
      // still true.
      const bool was_paused = change_job_state(db, job_id, "paused", "running");
      finish_idle_jobs(db, "running");
      return was_paused;
    });
  });
}

std::optional<ClioUploadJob> clio_job_counts(const Connection& db, std::string_view job_id) {
  // Doesn't look at the owner, so whoever calls it for a person has to check that first, as
  // clio_get_job() does.
  return or_throw(kRecordsFailed, {{"step", "query counts"}},
                  [&] { return db.first(kJobWithCounts, read_job, job_id); });
}

std::optional<ClioJobReport> clio_get_job(const Connection& db, std::string_view owner,
                                          std::string_view job_id) {
  const bool is_theirs = or_throw(kRecordsFailed, {{"step", "query owner"}}, [&] {
    return db.exists("SELECT 1 FROM clio_upload_jobs WHERE job_id = ? AND owner = ?", job_id, owner);
  });
  // Somebody else's job gives the same answer as one that doesn't exist.
  const std::optional<ClioUploadJob> job = is_theirs ? clio_job_counts(db, job_id) : std::nullopt;
  if (!job) return std::nullopt;
  return ClioJobReport{*job, or_throw(kRecordsFailed, {{"step", "query items"}},
                                      [&] { return db.all(kItemsOfJob, read_report, kOrphaned, job_id); })};
}

std::optional<ClioUploadJob> latest_active_clio_job(const Connection& db, std::string_view owner) {
  // A paused job counts as active too, and the newest wins whether it runs or not.
  const auto job_id = db.first(
      "SELECT job_id FROM clio_upload_jobs WHERE state IN ('running', 'paused') AND owner = ?"
      " ORDER BY created_at DESC LIMIT 1",
      [](const Row& row) { return row.text(0); }, owner);
  return job_id ? clio_job_counts(db, *job_id) : std::nullopt;
}

}  // namespace quorva::clio
