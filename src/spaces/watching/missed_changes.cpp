#include "spaces/watching/missed_changes.h"

#include <utility>

#include "knowledge/reading/edited_files.h"
#include "knowledge/reading/known_names.h"
#include "knowledge/reading/moved_files.h"
#include "knowledge/reading/permission.h"
#include "spaces/watching/status.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr auto kNothingToDo = 24h;
// What was moved from one Space to another is looked for in both.
constexpr auto kGathering = 3s;

}  // namespace

void MissedChanges::look_for(const std::string& space_id, const std::string& folder,
                             std::optional<WallTime> watched_since) {
  const std::lock_guard lock(mutex_);
  Folder& known = folders_[space_id];
  known.path = folder;
  if (watched_since) known.watched_since = watched_since;
  nap_.stop("asked");
}

void MissedChanges::keep_looking(const Run& run) {
  while (!run.stopped()) look_over(wait_for_folders(run), run);
}

MissedChanges::Folders MissedChanges::wait_for_folders(const Run& run) {
  std::unique_lock lock(mutex_);
  if (folders_.empty()) {
    const Run nap = nap_ = run.child();
    lock.unlock();
    nap.wait_for(kNothingToDo);
  } else {
    lock.unlock();
  }
  run.wait_for(kGathering);
  lock.lock();
  return std::exchange(folders_, {});
}

// Nothing is forgotten before it was looked for in all of them.
void MissedChanges::look_over(const Folders& folders, const Run& run) {
  for (const auto& [id, folder] : folders) {
    for (const MovedFile& file : follow_moved_files(db_, folder.path, id, run))
      events_.send(kFileRenamed, {file.from, file.to, id});
    const auto space = spaces_.find(id);
    if (space && space->kg_ingest && is_content_analysis_enabled(db_))
      learn_names_below(db_, folder.path, run);
  }
  for (const auto& [id, folder] : folders) {
    for (const std::string& path : forget_gone_files(db_, folder.path, run))
      events_.send(kFileRemoved, {path, id});
  }
  for (const auto& [id, folder] : folders) {
    const auto space = spaces_.find(id);
    if (!folder.watched_since || !space || !space->kg_ingest) continue;
    read_edited_files(ingestion_, folder.path, *folder.watched_since, {OcrLabel::kWatcher, device_id_, {}},
                      run);
  }
}

}  // namespace quorva::spaces
