/*
 * Moves the files of a stored job to where the plan puts them, and back again. Either way a Mover
 * takes one file at a time: it compares Drive with the ledger, stores what it is about to do,
 * sends the move and stores the outcome. Attempts decides whether a failure costs one file or ends
 * the run. The job gets its partial status before the first file and the final one after a run
 * without failures or a stop, so a run cut short leaves a job that can be repeated.
 */
#include "service/integrations/drive/moves.h"

#include <map>

#include "base/text.h"
#include "service/integrations/drive/target_folders.h"

namespace quorva::service::integrations {
namespace {

// Lets one file fail without the others. But when Drive is silent about several in a row, it is gone, and
// waiting for it at each of 2,000 files would take hours.
class Attempts {
 public:
  explicit Attempts(const Phrase& how_to_go_on) : how_to_go_on_(how_to_go_on) {}

  // A refusal is an answer as well, so it sets the count back. Silent, silent, refused, silent
  // stands at 1; a third silence in a row throws. Exceptions of other kinds pass through and end
  // the run.
  template <class Step>
  bool succeeds(Step step) {
    try {
      const bool is_done = step();
      silences_ = 0;
      return is_done;
    } catch (const DriveRefuses&) {
      silences_ = 0;
    } catch (const NoAnswer& silence) {
      if (++silences_ == kMostSilences) throw Refusal(502, how_to_go_on_, {{"cause", silence.sentence()}});
    }
    return false;
  }

 private:
  static constexpr int kMostSilences = 3;
  const Phrase how_to_go_on_;
  int silences_ = 0;
};

class Mover {
 public:
  Mover(Database& db, Drive& drive, const DriveJob& job) : db_(db), drive_(drive), job_(job) {}

  // These answer false, or throw, when the file has failed.
  bool move(JobFile& file, const PlanRow& row);
  bool move_back(JobFile& file);

  void set_fate(JobFile& file, Fate fate) {
    file.fate = fate;
    store(db_, job_, file);
  }

 private:
  void send_move(JobFile& file, const DriveFile& now);
  bool can_take_files(const std::string& folder);

  Database& db_;
  Drive& drive_;
  const DriveJob& job_;
  // Built from the three references above, so it must stay declared after them.
  TargetFolders targets_{db_, drive_, job_};
  std::map<std::string, bool> can_take_files_;
};

bool Mover::move(JobFile& file, const PlanRow& row) {
  const std::optional<DriveFile> now = drive_.find(file.id);
  // Has to come before the next check. A file that arrived just before its run was killed is no
  // longer in its old folder; it would be marked kSkipped there, and undo passes over skipped
  // files.
  if (file.fate == Fate::kMoving && now && file.has_arrived(*now)) {
    set_fate(file, Fate::kMoved);
    return true;
  }
  if (!now || !now->lies_in(file.old_parent) || now->name != file.old_name) {
    set_fate(file, Fate::kSkipped);  // The person has been at it since the preview.
    return true;
  }
  const std::optional<std::string> target =
      row.target_folder.empty() ? file.old_parent : targets_.id_of(row.target_folder);
  // The fate is left as it was; apply_job marks the file as failed.
  if (!target) return false;
  file.new_parent = *target;
  file.new_name = trim(row.renamed_file.value_or(""));
  if (file.new_name.empty()) file.new_name = file.old_name;
  if (file.new_parent == file.old_parent && file.new_name == file.old_name) {
    set_fate(file, Fate::kSkipped);
  } else {
    send_move(file, *now);
  }
  return true;
}

void Mover::send_move(JobFile& file, const DriveFile& now) {
  // Stored together with the new parent and name before the request goes out. If no answer comes,
  // the fate stays kMoving, and the next apply or undo knows where to look for the file.
  set_fate(file, Fate::kMoving);
  try {
    drive_.move(now, file.new_parent, file.new_name);
  } catch (const DriveRefuses&) {
    // It may have refused a second try, after the answer to the first was lost.
    const std::optional<DriveFile> after = drive_.find(file.id);
    if (!after || !file.has_arrived(*after)) {
      set_fate(file, Fate::kFailed);
      throw;
    }
  }
  set_fate(file, Fate::kMoved);
}

// Goes by where the file is now. At its new place it is sent back; in its old folder it needs no
// move; anywhere else it is left alone and counts as failed.
bool Mover::move_back(JobFile& file) {
  const std::optional<DriveFile> now = drive_.find(file.id);
  if (!now) return false;
  if (file.has_arrived(*now)) {
    if (!can_take_files(file.old_parent)) return false;
    set_fate(file, Fate::kReturning);
    // A name given by the person since the move is kept. After "Scan.pdf" became "Bill.pdf", a
    // file still called "Bill.pdf" is "Scan.pdf" again, but "Bill paid.pdf" stays so.
    drive_.move(*now, file.old_parent, now->name == file.new_name ? file.old_name : now->name);
  } else if (!now->lies_in(file.old_parent)) {
    return false;  // The person has put it there.
  }
  // kReturning means that an undo brought it back, this one or one cut short before. With kMoving
  // or kMoved it lies in its old folder without an undo's doing, so it is not counted as restored.
  set_fate(file, file.fate == Fate::kReturning ? Fate::kRestored : Fate::kSkipped);
  return true;
}

// What is moved into a folder in the trash is deleted with it after 30 days.
bool Mover::can_take_files(const std::string& folder) {
  // Remembered for the run, since many files may share one old folder. A folder that is not found
  // can take none.
  if (!can_take_files_.contains(folder)) {
    const std::optional<DriveFile> found = drive_.find(folder);
    can_take_files_[folder] = found && !found->is_trashed;
  }
  return can_take_files_[folder];
}

}  // namespace

Applied apply_job(Database& db, Drive& drive, const DriveJob& job, std::span<const PlanRow> rows,
                  const Run& run) {
  if (job.status == JobStatus::kUndoPartial || job.status == JobStatus::kUndone) {
    throw Refusal(409, refusals::kDriveSortUndone);
  }
  drive.folder(job.folder_id);                            // Or the new folders would be made in the trash.
  std::map<std::string, std::optional<JobFile>> waiting;  // Nothing once its row was taken.
  for (JobFile& file : files_of(db, job)) waiting[file.id] = file;
  set_status(db, job, JobStatus::kPartial);

  Mover mover(db, drive, job);
  Attempts attempts(refusals::kDriveLostWhileSorting);
  uint64_t strangers = 0;
  bool was_stopped = false;
  for (const PlanRow& row : rows) {
    if ((was_stopped = run.stopped())) break;
    const auto place = waiting.find(row.file_id);
    if (place == waiting.end()) {
      ++strangers;
      continue;
    }
    // Takes the file out of the map but leaves its key, so a second row for the same file is
    // passed over and not counted as a stranger. Files skipped or failed in an earlier run are
    // tried again.
    std::optional<JobFile> file = std::exchange(place->second, std::nullopt);
    if (!file || file->fate == Fate::kMoved) continue;
    const bool is_done = attempts.succeeds([&] { return mover.move(*file, row); });
    // kMoving must stay, because the move may have taken place. Marked kFailed, the file would be
    // passed over by undo.
    if (!is_done && file->fate != Fate::kMoving) mover.set_fate(*file, Fate::kFailed);
  }

  std::vector<std::string> failed;
  // Read afresh from the ledger, so that failures of earlier runs count as well. Strangers are not
  // in it and do not keep the job from becoming kApplied.
  for (JobFile& file : files_of(db, job)) {
    if (file.fate == Fate::kFailed || file.fate == Fate::kMoving) failed.push_back(std::move(file.old_name));
  }
  if (failed.empty() && !was_stopped) set_status(db, job, JobStatus::kApplied);
  // Braces are evaluated in order, so failed.size() is read before the list is moved away. 3
  // stored failures and 2 strangers give 5 failed, with 3 names.
  return {.moved = count_files(db, job, Fate::kMoved),
          .skipped = count_files(db, job, Fate::kSkipped),
          .failed = failed.size() + strangers,
          .failed_files = std::move(failed),
          .was_stopped = was_stopped};
}

Undone undo_job(Database& db, Drive& drive, const DriveJob& job, const Run& run) {
  if (job.status == JobStatus::kPreview) throw Refusal(409, refusals::kDriveSortNotApplied);
  const uint64_t before = count_files(db, job, Fate::kRestored);
  if (job.status == JobStatus::kUndone) return {.restored_total = before};
  // From here on apply_job refuses this job, even if the undo stops halfway.
  set_status(db, job, JobStatus::kUndoPartial);

  Mover mover(db, drive, job);
  Attempts attempts(refusals::kDriveLostWhileUndoing);
  std::vector<std::string> failed;
  bool was_stopped = false;
  for (JobFile& file : files_of(db, job)) {
    const bool may_be_away =
        file.fate == Fate::kMoving || file.fate == Fate::kMoved || file.fate == Fate::kReturning;
    // Comes before the look at the stop, so a stop that arrives when no movable file is left does
    // not make the undo partial.
    if (!may_be_away) continue;
    if ((was_stopped = run.stopped())) break;
    if (!attempts.succeeds([&] { return mover.move_back(file); })) failed.push_back(std::move(file.old_name));
  }

  if (failed.empty() && !was_stopped) set_status(db, job, JobStatus::kUndone);
  const uint64_t total = count_files(db, job, Fate::kRestored);
  // With 4 files restored by earlier runs and 10 now, this run restored 6.
  return {total - before, total, std::move(failed), was_stopped};
}

}  // namespace quorva::service::integrations
