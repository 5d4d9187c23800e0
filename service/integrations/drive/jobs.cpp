/*
 * Keeps the sorts in SQLite tables: the jobs, the files of their previews, and the folder ids set
 * aside for them. add_job writes a job with its files at the preview; during apply and undo,
 * set_status and store overwrite those rows step by step, so a later run can take up from them
 * what a killed one left. The functions keep no state between calls, and a DriveJob that was read
 * earlier does not change when set_status is called.
 */
#include "service/integrations/drive/jobs.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "base/clock.h"

namespace quorva::service::integrations {
namespace {

// Indexed by JobStatus, so the order must match the enum: kUndoPartial is 3, "undo_partial". The
// status column holds these words too, so rewording one would cut off the rows already stored with
// it.
constexpr std::array<std::string_view, 5> kStatusWords{"preview", "partial", "applied", "undo_partial",
                                                       "undone"};
// read_job takes these columns by position, so both must change together.
constexpr std::string_view kSelectJobs =
    "SELECT id, user, folder_id, folder_name, status, created_at, applied_at, undone_at FROM drive_jobs";

DriveJob read_job(const Row& row) {
  const auto status = JobStatus(std::ranges::find(kStatusWords, row.text(4)) - kStatusWords.begin());
  return {row.text(0), row.text(1), row.text(2),       row.text(3),
          status,      row.text(5), row.maybe_text(6), row.maybe_text(7)};
}

}  // namespace

std::string_view word_for(JobStatus status) {
  return kStatusWords.at(size_t(status));
}

// IF NOT EXISTS lets this run at each start, but a column added here does not reach a table that
// is already there. new_parent and new_name hold "" until a move is about to be sent.
void create_job_tables(const Connection& db) {
  db.batch(R"(
    CREATE TABLE IF NOT EXISTS drive_jobs (
      id TEXT PRIMARY KEY,
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      user TEXT NOT NULL,
      folder_id TEXT NOT NULL,
      folder_name TEXT NOT NULL,
      status TEXT NOT NULL,
      created_at TEXT NOT NULL,
      applied_at TEXT,
      undone_at TEXT
    );
    CREATE TABLE IF NOT EXISTS drive_job_files (
      job TEXT NOT NULL REFERENCES drive_jobs (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      old_parent TEXT NOT NULL,
      old_name TEXT NOT NULL,
      fate INTEGER NOT NULL,
      new_parent TEXT NOT NULL,
      new_name TEXT NOT NULL,
      PRIMARY KEY (job, id)
    ) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS drive_job_folders (
      job TEXT NOT NULL REFERENCES drive_jobs (id) ON DELETE CASCADE,
      parent TEXT NOT NULL,
      name TEXT NOT NULL,
      id TEXT NOT NULL,
      PRIMARY KEY (job, parent, name)
    );
  )");
}

std::string add_job(const Connection& db, const Grant& grant, const DriveFile& folder,
                    const std::vector<JobFile>& files) {
  const DriveJob job{random_uuid(),       grant.user,   folder.id, folder.name,
                     JobStatus::kPreview, stored_now(), {},        {}};
  // The job and its files go in together or not at all. If some were missing, apply_job would
  // count their rows as strangers.
  db.transaction([&] {
    // Clears out old previews of all accounts. A job whose apply has begun has its applied_at and
    // is kept. The times are compared as text, so both must be written in one form that sorts by
    // time.
    db.run("DELETE FROM drive_jobs WHERE applied_at IS NULL AND created_at < ?",
           time_text(wall_now() - std::chrono::days(1)));
    db.run(
        "INSERT INTO drive_jobs (id, account, user, folder_id, folder_name, status, created_at)"
        " VALUES (?, ?, ?, ?, ?, ?, ?)",
        job.id, grant.account, job.user, job.folder_id, job.folder_name, word_for(job.status),
        job.created_at);
    for (const JobFile& file : files) store(db, job, file);
  });
  return job.id;
}

// The account is part of the condition, so a job of another account looks the same as one that
// does not exist.
DriveJob find_job(const Connection& db, const std::string& account, const std::string& id) {
  auto job = db.first(fmt::format("{} WHERE account = ? AND id = ?", kSelectJobs), read_job, account, id);
  if (!job) throw Refusal(404, refusals::kNoDriveSort);
  return std::move(*job);
}

// Matches the Google user as well, so after connecting another one, the jobs of the first are not
// listed.
std::vector<DriveJob> applied_jobs(const Connection& db, const Grant& grant, uint64_t most) {
  return db.all(
      fmt::format(
          "{} WHERE account = ? AND user = ? AND applied_at IS NOT NULL ORDER BY applied_at DESC LIMIT ?",
          kSelectJobs),
      read_job, grant.account, grant.user, most);
}

// applied_at keeps its first value: kPartial at 10:00 and kApplied at 10:05 leave 10:00. undone_at
// is set for kUndone and cleared by any other status.
void set_status(const Connection& db, const DriveJob& job, JobStatus status) {
  db.run(
      "UPDATE drive_jobs SET status = ?1, applied_at = COALESCE(applied_at, ?2),"
      " undone_at = IIF(?3, ?2, NULL) WHERE id = ?4",
      word_for(status), stored_now(), status == JobStatus::kUndone, job.id);
}

std::vector<JobFile> files_of(const Connection& db, const DriveJob& job) {
  return db.all(
      "SELECT id, old_parent, old_name, fate, new_parent, new_name FROM drive_job_files WHERE job = ?",
      [](const Row& row) {
        return JobFile{row.text(0), row.text(1), row.text(2), Fate(row.integer(3)), row.text(4), row.text(5)};
      },
      job.id);
}

// Replaces the whole row of this job and file id, so the file must be passed complete, not just
// with the changed fields.
void store(const Connection& db, const DriveJob& job, const JobFile& file) {
  db.run(
      "INSERT OR REPLACE INTO drive_job_files (job, id, old_parent, old_name, fate, new_parent, new_name)"
      " VALUES (?, ?, ?, ?, ?, ?, ?)",
      job.id, file.id, file.old_parent, file.old_name, int(file.fate), file.new_parent, file.new_name);
}

uint64_t count_files(const Connection& db, const DriveJob& job, Fate fate) {
  // COUNT gives one row even when nothing matches, so there is a value to dereference.
  return *db.first(
      "SELECT COUNT(*) FROM drive_job_files WHERE job = ? AND fate = ?",
      [](const Row& row) { return uint64_t(row.integer(0)); }, job.id, int(fate));
}

std::optional<std::string> folder_id_of(const Connection& db, const DriveJob& job, const std::string& parent,
                                        const std::string& name) {
  return db.first(
      "SELECT id FROM drive_job_folders WHERE job = ? AND parent = ? AND name = ?",
      [](const Row& row) { return row.text(0); }, job.id, parent, name);
}

void store_folder_id(const Connection& db, const DriveJob& job, const std::string& parent,
                     const std::string& name, const std::string& id) {
  db.run("INSERT OR REPLACE INTO drive_job_folders (job, parent, name, id) VALUES (?, ?, ?, ?)", job.id,
         parent, name, id);
}

// True as soon as an id is stored for a folder, which happens before the folder is made.
bool has_made_folders(const Connection& db, const DriveJob& job) {
  return db.exists("SELECT 1 FROM drive_job_folders WHERE job = ?", job.id);
}

}  // namespace quorva::service::integrations
