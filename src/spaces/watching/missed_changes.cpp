/*
 * Requests from other threads collect in a map, one entry for each Space, and a single looping
 * thread takes them all at once. It follows files that moved, learns the names of those that came,
 * and drops what is gone only after every requested folder was searched. While no request waits it
 * takes a nap, in which it reads the words of queued files and goes on with readings that were cut
 * off; a new request stops that nap. The mutex guards the requests and the nap, whereas the queue
 * and the cut-off list belong to the looping thread and have no lock.
 */
#include "spaces/watching/missed_changes.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <variant>

#include "base/log.h"
#include "base/paths.h"
#include "files/read/walk.h"
#include "knowledge/reading/edited_files.h"
#include "knowledge/reading/ingest_walk.h"
#include "knowledge/reading/known_names.h"
#include "knowledge/reading/missing_cards.h"
#include "knowledge/reading/missing_facts.h"
#include "knowledge/reading/moved_files.h"
#include "knowledge/reading/permission.h"
#include "os/file_facts.h"
#include "os/system_error.h"
#include "spaces/watching/status.h"
#include "spaces/watching/waiting_files.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr auto kNothingToDo = 24h;
// What was moved from one Space to another is looked for in both.
constexpr auto kGathering = 3s;
constexpr auto kUntilThereIsRoom = 1min;

// Other errors don't count: read_words() drops such a file from its queue and keeps only one that
// met a full disk.
bool lacked_room(const IngestFileOutcome& outcome) {
  const auto* error = std::get_if<IngestError>(&outcome);
  return error && error->reason.code == kDiskFull.code;
}

// New ones, and those that were moved there. An edit alone is no arrival.
std::vector<std::string> files_that_came(const std::string& folder, WallTime since, WallTime until,
                                         const Run& run) {
  std::vector<std::string> came;
  walk(folder, {}, [&](const WalkEntry& entry) {
    if (run.stopped()) return WalkStep::kStop;
    if (entry.error || entry.name().starts_with('.')) return WalkStep::kSkip;
    const auto facts = entry.kind == FileKind::kFile ? file_facts(entry.path) : std::nullopt;
    // The window includes its start and excludes its end. A folder has no facts here, so the walk
    // goes on below it.
    if (!facts || facts->changed < since || facts->changed >= until) return WalkStep::kOn;
    const auto details = own_file_details(entry.path);
    const bool is_new = details && details->created.value_or(since) >= since;
    // With a window from 9:00 to 12:00, a file made at 8:00 and edited at 10:00 is left out, as
    // its contents are newer than the start. One last edited at 8:00 whose changed time is 10:00
    // was moved and counts. Where the disk gives no time of creation, the file counts as new.
    if (is_new || facts->modified < since) came.push_back(entry.path);
    return WalkStep::kOn;
  });
  // A walk that was cut short has seen only a part, so its list is not passed on as if it were
  // whole.
  return run.stopped() ? std::vector<std::string>() : came;
}

}  // namespace

void MissedChanges::look_for(const std::string& space_id, const std::string& folder,
                             std::optional<WallTime> watched_since) {
  const std::lock_guard lock(mutex_);
  // This outlives the request: ask_for() gives the same start to later requests that come without
  // a time.
  if (watched_since) watched_since_[space_id] = *watched_since;
  Folder& known = ask_for(space_id, folder);
  // Requests for one Space merge until they are taken, so a later one without a time must not undo
  // this.
  known.is_newly_watched = known.is_newly_watched || watched_since;
}

void MissedChanges::look_into(const std::string& space_id, const std::string& folder,
                              const std::string& moved_in) {
  const std::lock_guard lock(mutex_);
  // The slash keeps "/S/Bills/" from matching "/S/Bills 2/a.pdf" when learn_files_of() compares
  // the starts of paths.
  ask_for(space_id, folder).moved_in.push_back(moved_in + '/');
}

MissedChanges::Folder& MissedChanges::ask_for(const std::string& space_id, const std::string& folder) {
  Folder& known = folders_[space_id];
  known.path = folder;
  if (const auto since = watched_since_.find(space_id); since != watched_since_.end())
    known.watched_since = since->second;
  nap_.stop("asked");
  return known;
}

void MissedChanges::read_what_is_lost(const std::vector<Space>& watched) {
  const std::lock_guard lock(mutex_);
  // With this flag learn_files_of() no longer asks whether a file came before the watch. The flag
  // below makes the looping thread load the cut-off readings anew, because that list is for it
  // alone.
  for (const Space& space : watched) ask_for(space.id, space.folder_path).has_lost_rows = true;
  has_new_begun_ = true;
}

void MissedChanges::keep_looking(const Run& run) {
  while (!run.stopped()) look_over(wait_for_folders(run), run);
}

MissedChanges::Folders MissedChanges::wait_for_folders(const Run& run) {
  std::unique_lock lock(mutex_);
  if (folders_.empty()) {
    // The nap is stored under the same lock that found no requests. One that comes a moment later
    // therefore finds this nap and stops it.
    const Run nap = nap_ = run.child();
    const bool has_new_begun = std::exchange(has_new_begun_, false);
    lock.unlock();
    if (has_new_begun) cut_off_ = begun_readings(db_);
    // Words come first, so slow work with the model doesn't keep new files from being found by
    // their contents.
    read_words(nap);
    finish_readings(nap, run);
    nap.wait_for(kNothingToDo);
  } else {
    lock.unlock();
  }
  // This also holds for a request that was already there, so that both ends of a move between
  // Spaces can land in the same round.
  run.wait_for(kGathering);
  lock.lock();
  return std::exchange(folders_, {});
}

// Nothing is forgotten before it was looked for in all of them.
void MissedChanges::look_over(const Folders& folders, const Run& run) {
  for (const auto& [id, folder] : folders) {
    if (!spaces_.find(id)) continue;
    const bool is_wanted = is_reading_wanted(db_, folder.path);
    if (is_wanted) remember_wanted_reading(db_, folder.path);
    for (const MovedFile& file : follow_moved_files(db_, folder.path, id, run))
      events_.send(kFileRenamed, {file.from, file.to, id});
    const auto heard = heard_until(db_, folder.path);
    // Without a known start this is the zero time, so nothing counts as missed and the mark below
    // stays as it is.
    const WallTime since = folder.watched_since.value_or(WallTime());
    if (may_read_files_of(id)) {
      learn_files_of(id, folder, is_wanted, heard, run);
    } else if (heard && *heard < since) {
      // Even where contents may not be read, the gap is reported: heard until 9:00 and watched
      // since 12:00 gives the files of those three hours. A Space without a mark has no known gap
      // and reports none.
      remember_missed(id, files_that_came(folder.path, *heard, since, run));
    }
    // The mark moves only after a full look. After a stop it stays, and the next start searches
    // the same gap again.
    if (!run.stopped() && heard.value_or(WallTime()) < since) note_heard_until(db_, folder.path, since);
  }
  for (const auto& [id, folder] : folders) {
    const std::vector<std::string> gone = forget_gone_files(ingestion_, folder.path, run);
    for (const std::string& path : gone) events_.send(kFileRemoved, {path, id});
    // This request bears no time, so it doesn't repeat the search for edits. The rounds end once
    // one finds nothing gone.
    if (!gone.empty()) look_for(id, folder.path);  // They may have moved since they were looked for.
  }
  for (const auto& [id, folder] : folders) {
    const auto space = spaces_.find(id);
    // A Space is newly watched only if a time came with the request, so watched_since holds a
    // value below. The Space is looked up again because it may have changed during the passes
    // above.
    if (!folder.is_newly_watched || !space || !space->kg_ingest) continue;
    read_edited_files(ingestion_, folder.path, *folder.watched_since, {OcrLabel::kWatcher, device_id_, {}},
                      run);
  }
}

void MissedChanges::learn_files_of(const std::string& space_id, const Folder& folder, bool is_wanted,
                                   std::optional<WallTime> heard_until, const Run& run) {
  auto [files, added] = learn_names_below(
      db_, folder.path, [&](const Connection&) { return spaces_.find(space_id).has_value(); }, run);
  for (const std::string_view moved_in :
       folder.moved_in)  // Photos are found by when and where they were taken.
    read_missing_facts(db_, std::string(moved_in.substr(0, moved_in.size() - 1)), run);
  // Of those that came since the watch began, its events tell.
  const auto came_before_watch = [&](const std::string& path, WallTime since = {}) {
    const auto facts = file_facts(path);
    return folder.watched_since && facts && facts->changed < *folder.watched_since && facts->changed >= since;
  };
  const auto was_moved_in = [&](const std::string& path) {
    return std::ranges::any_of(folder.moved_in,
                               [&](const std::string& moved_in) { return path.starts_with(moved_in); });
  };
  // A folder that was never read is read when the person asks for it.
  std::erase_if(files, [&](const std::string& path) {
    return !was_moved_in(path) && !(is_wanted && (folder.has_lost_rows || came_before_watch(path)));
  });
  // Where reading is wanted, all that came before the watch counts. Otherwise only what came after
  // the mark does, and without a mark the highest time lets nothing through.
  const WallTime new_since = is_wanted ? WallTime() : heard_until.value_or(WallTime::max());
  std::erase_if(added, [&](const std::string& path) {
    return was_moved_in(path) || !came_before_watch(path, new_since);
  });
  remember_missed(space_id, added);
  std::unordered_set<std::string_view> waiting;  // Since an earlier look.
  // A Space can be looked over again while its files still wait, and they would then be queued
  // twice.
  for (const UnreadFile& file : unread_) waiting.insert(file.path);
  std::erase_if(files, [&](const std::string& path) { return waiting.contains(path); });
  try {
    for (std::string& path : choose_unread(db_, files)) unread_.push_back({space_id, std::move(path)});
  } catch (const DatabaseError& error) {
    log_warn("[ingest] new files are found by their names alone: {}", error.what());
  }
}

void MissedChanges::remember_missed(const std::string& space_id, const std::vector<std::string>& paths) {
  if (paths.empty()) return;
  add_waiting_files(db_, space_id, paths, kMissedFiles);
  events_.send(kStatusChanged);
}

void MissedChanges::note_as_heard(const std::vector<Space>& watched) {
  // The time is taken before the work, so a file that comes during the loop is still newer than
  // the mark.
  const WallTime now = wall_now();
  std::unique_lock lock(mutex_);
  const auto watched_since = watched_since_;
  lock.unlock();
  for (const Space& space : watched) {
    const auto since = watched_since.find(space.id);  // What came before is still to be looked for.
    // A missing mark compares as less than any time. With a watch since 12:00, a mark of 9:00
    // stays until look_over() has raised it to 12:00; to move it sooner would hide the gap.
    if (since != watched_since.end() && heard_until(db_, space.folder_path) >= since->second)
      note_heard_until(db_, space.folder_path, now);
  }
}

// What a stop cuts off is read again, and so is what the disk has no room for.
void MissedChanges::read_words(const Run& run) {
  for (; !unread_.empty() && !run.stopped(); unread_.pop_front()) {
    const UnreadFile file = unread_.front();
    if (!may_read_files_of(file.space_id)) continue;
    const auto outcome = ingestion_.read_words(file.path, {OcrLabel::kWatcher, device_id_, {}}, run);
    // This leaves before the loop removes the front, so the same file is first in the next nap.
    if (run.stopped()) return;
    if (std::holds_alternative<IngestSummary>(outcome))
      events_.send(kFileIndexed, {file.path, file.space_id});  // Pages count it.
    if (!lacked_room(outcome)) continue;
    // The copy is added before the loop removes the front, so the file goes to the end of the
    // queue and others get their turn. It stays there even if the wait is stopped.
    unread_.push_back(file);
    run.wait_for(kUntilThereIsRoom);
  }
}

// Where the model fails, the next start tries again. What it is thinking about when the nap ends it finishes.
void MissedChanges::finish_readings(const Run& nap, const Run& run) {
  std::vector<std::string> waiting;
  for (const std::string& folder : std::exchange(cut_off_, {})) {
    const auto may_go_on = [&] { return !nap.stopped() && may_finish_reading(folder); };
    const ReadingOrder order{OcrLabel::kIngestDirectory, device_id_, {}};
    // The call gets the longer run and not the nap, so a new request doesn't break off an answer
    // of the model; the nap is heeded through may_go_on.
    const bool is_finished =
        may_go_on() && read_missing_cards(ingestion_, folder, order, may_go_on, events_, run);
    if (is_finished) forget_begun_reading(db_, folder);
    // Only folders that were held up stay in the list for the next nap. One that failed leaves it,
    // but its record in the database remains.
    if (!is_finished && !may_go_on()) waiting.push_back(folder);
  }
  cut_off_ = std::move(waiting);
}

bool MissedChanges::may_finish_reading(const std::string& folder) const {
  return is_content_analysis_enabled(db_) && std::ranges::any_of(spaces_.all(), [&](const Space& space) {
           return space.kg_ingest && !space.paused && is_within(folder, space.folder_path);
         });
}

// Unlike may_finish_reading(), this lets a paused Space through. It is asked again for each queued
// file, since the settings may change while files wait.
bool MissedChanges::may_read_files_of(const std::string& space_id) const {
  const auto space = spaces_.find(space_id);
  return space && space->kg_ingest && is_content_analysis_enabled(db_);
}

}  // namespace quorva::spaces
