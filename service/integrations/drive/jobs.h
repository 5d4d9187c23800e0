// The ledger of sorts in Drive: each job has the files of its preview, and what became of each.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "service/integrations/drive/drive.h"

namespace quorva::service::integrations {

// A run stores the status that is true should it be killed, and the final one at its end.
enum class JobStatus { kPreview, kPartial, kApplied, kUndoPartial, kUndone };
std::string_view word_for(JobStatus status);  // As pages know it: "undo_partial".

struct DriveJob {
  std::string id;
  std::string user;  // The Google account whose files these are.
  std::string folder_id;
  std::string folder_name;
  JobStatus status;
  std::string created_at;
  std::optional<std::string> applied_at;
  std::optional<std::string> undone_at;
};

// Stored by number: add new ones at the end.
enum class Fate {
  kPlanned,
  kSkipped,
  kFailed,
  kMoving,  // The move is sent, or about to be. Only Drive knows whether it took place.
  kMoved,
  kReturning,  // The same on the way back.
  kRestored,
};

struct JobFile {
  std::string id;
  std::string old_parent;  // As the preview saw it.
  std::string old_name;
  Fate fate = Fate::kPlanned;
  std::string new_parent = {};  // From kMoving on.
  std::string new_name = {};

  // Whether it lies where the move puts it. A file that was only renamed shows that by its name alone.
  bool has_arrived(const DriveFile& now) const {
    return now.lies_in(new_parent) && (new_parent != old_parent || now.name == new_name);
  }
};

void create_job_tables(const Connection& db);

// Answers its id. Previews that nobody has applied for a day go.
std::string add_job(const Connection& db, const Grant& grant, const DriveFile& folder,
                    const std::vector<JobFile>& files);
DriveJob find_job(const Connection& db, const std::string& account, const std::string& id);  // Throws 404.
std::vector<DriveJob> applied_jobs(const Connection& db, const Grant& grant,
                                   uint64_t most);  // The last one first.
void set_status(const Connection& db, const DriveJob& job, JobStatus status);

std::vector<JobFile> files_of(const Connection& db, const DriveJob& job);
void store(const Connection& db, const DriveJob& job, const JobFile& file);
uint64_t count_files(const Connection& db, const DriveJob& job, Fate fate);

// The id that a folder was given before it was made.
std::optional<std::string> folder_id_of(const Connection& db, const DriveJob& job, const std::string& parent,
                                        const std::string& name);
void store_folder_id(const Connection& db, const DriveJob& job, const std::string& parent,
                     const std::string& name, const std::string& id);
bool has_made_folders(const Connection& db, const DriveJob& job);

}  // namespace quorva::service::integrations
