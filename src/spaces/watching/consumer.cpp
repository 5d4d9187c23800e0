/*
 * Takes events from the queue and brings the index and the rules up to date with them. Two threads
 * run the same loop, one for rules and one for reading. A changed file is first indexed without
 * reading; if its rules need more, the event goes back marked kAsked, the reading thread reads the
 * file and returns it as kDone, and then the rules run. If they don't need it, they run at once
 * and the reading follows as kUnread. Work that is stopped goes back to the queue.
 */
#include "spaces/watching/consumer.h"

#include <utility>

#include "base/log.h"
#include "base/panic.h"
#include "base/paths.h"
#include "db/ledger/recent_moves.h"
#include "documents/text/readable_types.h"
#include "files/move/running_operations.h"
#include "files/paths/drives.h"
#include "rules/run/moved_folders.h"
#include "spaces/watching/index_changes.h"
#include "spaces/watching/rule_folders.h"
#include "spaces/watching/watchable.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;
using Kind = WatchEvent::Kind;
using Reading = WatchEvent::Reading;

constexpr auto kReportInterval = 300s;
constexpr auto kRecentEdit = 60s;
constexpr auto kOwnMovesPause = 250ms;

// A download from a cloud or a restore writes a file and gives it its old time back.
bool is_no_edit(const WatchEvent& event) {
  // Both times must lie more than 60 s before the event. Seen at 12:00:00 and modified at
  // 11:58:00, a file created at 11:50 is no edit, but one created at 11:59:30 is. Without a
  // creation time the modified one counts for both, and without details the event is handled as an
  // edit.
  const auto details = own_file_details(event.path);
  const auto is_old = [&](WallTime time) { return event.seen_at - time > kRecentEdit; };
  return details && is_old(details->modified) && is_old(details->created.value_or(details->modified));
}

}  // namespace

WatchEventConsumer::WatchEventConsumer(Database& db, const SpaceState& spaces, EventQueue& queue,
                                       FileIndexing& indexing, OnChangeAutomations& automations,
                                       Events& events)
    : db_(db),
      spaces_(spaces),
      queue_(queue),
      indexing_(indexing),
      automations_(automations),
      events_(events),
      saved_(db) {}

void WatchEventConsumer::consume(const Run& run, Work work) {
  while (!run.stopped()) {
    // This run ends after five minutes, so that `take` comes back empty-handed and the reading
    // thread can report. The outer loop then goes on with a fresh one unless `run` itself has
    // stopped.
    const Run until_report = run.child(kReportInterval);
    while (const auto taken = queue_.take(until_report, work)) {
      try {
        work == Work::kReading ? read(*taken) : handle_watch_event(*taken);
      } catch (const Stopped&) {
        queue_.put_back(*taken);  // Its Space is paused or gone, or its drive is away.
      } catch (const std::exception&) {
        // The event isn't put back, or a file that fails each time would come round forever.
        write_panic_log();  // The other files are not to blame.
      }
      set_current(work, std::nullopt);
    }
    if (work == Work::kReading) indexing_.watcher_outcome_analytics(run);
  }
}

void WatchEventConsumer::add_to(WatcherStatus& status) const {
  const std::lock_guard lock(mutex_);
  // Each thread has its own slot. When both are at a file, the one in the later slot is shown.
  for (const auto& path : current_) {
    if (path) status.currently_indexing = path;
  }
  status.files_indexed_since_launch = files_indexed_;
}

void WatchEventConsumer::handle_watch_event(const SpaceEvent& taken) {
  wait_for_own_moves(taken);
  const WatchEvent& event = taken.event;
  // Before any handling, since run_automations() asks `saved_` whether the file is new.
  saved_.follow(event);
  switch (event.kind) {
    case Kind::kIndex:
      return handle_change(taken);
    case Kind::kModified:
      if (!is_no_edit(event)) handle_change(taken);
      return;
    case Kind::kDelete:
      return handle_delete(taken);
    case Kind::kRename:
      return handle_rename(taken);
    case Kind::kFolderRename:
      follow_folder_rename(db_, event.from, event.path);
      // Unless the person has put another folder there, for what comes from now on.
      if (!file_facts(event.from)) {
        rules::follow_moved_folder(db_, event.from, event.path, rules::Follow::kWhileOldNameIsFree,
                                   roots_of_rules(spaces_));
      }
      return;
    case Kind::kWatchBegun:
      if (const auto space = spaces_.find(taken.space_id)) {
        // Moves of rule folders that nobody watched are queued like fresh ones, and so take the
        // same way as those that a watch reports.
        for (const TreeEvent& move : missed_moves_of_rule_folders(db_, *space, taken.run))
          queue_.add(taken.space_id, move);
      }
      return;
    case Kind::kUnread:
      return;  // Those are for the thread that reads.
  }
}

// The index follows a sort or an undo only at its end. Until then a file that it has moved away would seem
// deleted, and lose its row.
void WatchEventConsumer::wait_for_own_moves(const SpaceEvent& taken) {
  // Both must hold: a path that isn't in the ledger goes on at once, even in the middle of a sort.
  // Stopped makes consume() put the event back.
  while (are_files_moving() && is_path_in_ledger(db_, taken.event.path)) {
    if (!taken.run.wait_for(kOwnMovesPause)) throw Stopped();
  }
}

void WatchEventConsumer::handle_change(const SpaceEvent& taken) {
  auto file = file_of(taken);
  if (!file) return;
  // A file that is still being written, or that has to wait for another one in the queue, is tried
  // again later. Rules that ran now could move it away half finished.
  if (unfinished_.is_unfinished(file->path, file->facts) ||
      may_grow(file->path, file->facts, is_arrival(taken.event)) ||
      unfinished_.must_wait_for_file(file->path, file->facts, [&](const std::string& path) {
        return queue_.holds(taken.space_id, path);
      }))
    return queue_.put_off(taken);
  set_current(Work::kRules, file->path);
  // An event that comes back from reading gets an outcome that is neither empty nor kIndexed. So
  // it isn't asked for, read or announced a second time.
  const bool was_read = taken.event.reading == Reading::kDone;
  const auto outcome = was_read ? FileIndexing::Outcome::kNotIndexed : indexing_.index_without_reading(*file);
  // The same content needs no rules again, but a rename does: they may go by the name.
  if (outcome == FileIndexing::Outcome::kOnlyTouched && taken.event.kind != Kind::kRename) return;
  // The card is asked for only before the reading. Otherwise a file for which none can be made
  // would go back and forth between the two threads without end.
  const bool is_unread = !outcome || (!was_read && indexing_.lacks_card(*file));
  if (is_unread && automations_.need_reading(*file, taken.run)) {
    SpaceEvent asked = taken;
    asked.event.reading = Reading::kAsked;
    if (asked.event.kind == Kind::kRename) asked.event.kind = Kind::kIndex;  // The index has followed it.
    return queue_.put_back(asked);
  }
  if (outcome) tell_outcome(*outcome, taken, *file);
  // When the rules have put the file off, its event comes again and sees to the reading then.
  if (run_automations(taken, *file) && !outcome) read_later(taken, file->path);
}

void WatchEventConsumer::read_later(const SpaceEvent& taken, const std::string& path,
                                    const std::string& moved_from) {
  // A `moved_from` that isn't empty keeps the file out of Debouncer::arrivals(), so the next start
  // doesn't run rules on what was only moved.
  queue_.put_back({taken.space_id, {Kind::kUnread, path, moved_from}, taken.run, taken.lane});
}

void WatchEventConsumer::read(const SpaceEvent& taken) {
  const auto file = file_of(taken);
  if (!file) return;
  set_current(Work::kReading, file->path);
  // A file can be in the index and still lack the card that its rules need. Then the short way is
  // skipped, as it would find nothing left to do.
  const bool needs_card = taken.event.reading == Reading::kAsked && indexing_.lacks_card(*file);
  const auto outcome =  // Another Space may have read it.
      needs_card ? std::nullopt : indexing_.index_without_reading(*file);
  tell_outcome(outcome ? *outcome : indexing_.read(*file, taken.run), taken, *file);
  // The rules are already done with a kUnread file, so it ends here. The others go back for them.
  if (taken.event.kind == Kind::kUnread) return;
  SpaceEvent read = taken;
  // After a stop the event keeps its kAsked and is read again; marked as done, it would reach the
  // rules without what they need.
  if (!taken.run.stopped()) read.event.reading = Reading::kDone;
  queue_.put_back(read);
}

void WatchEventConsumer::tell_outcome(FileIndexing::Outcome outcome, const SpaceEvent& taken,
                                      const ChangedFile& file) {
  if (outcome != FileIndexing::Outcome::kIndexed) return;
  ++files_indexed_;
  events_.send(kFileIndexed, {file.path, taken.space_id});
}

void WatchEventConsumer::handle_delete(const SpaceEvent& taken) {
  const std::string& path = taken.event.path;
  // The file is gone, so only its name can tell whether the index may have it. Other types count
  // only when their name is known.
  const bool may_be_indexed = is_text_extractable(path) || is_ocr_candidate(path);
  if (!may_be_indexed && !is_name_known(db_, path)) return;
  indexing_.forget(path);
  events_.send(kFileRemoved, {path, taken.space_id});
}

void WatchEventConsumer::handle_rename(const SpaceEvent& taken) {
  const WatchEvent& event = taken.event;
  // Before file_of(), which may find nothing: even then the index keeps its entry under the new
  // path.
  follow_rename(db_, event.from, event.path);
  const auto file = file_of(taken);
  if (!file) return;
  indexing_.learn_names(file->space, {file->path});
  events_.send(kFileRenamed, {event.from, event.path, taken.space_id});
  // From "/in/a.pdf" to "/in/b.pdf" is an arrival and runs the rules; from "/in/a.pdf" to
  // "/in/old/a.pdf" isn't, unless the file was also written.
  if (event.was_written || is_arrival(event)) return handle_change(taken);
  // Whoever only moves a file to another folder has chosen its place.
  if (!indexing_.index_without_reading(*file)) read_later(taken, file->path, event.from);
}

// Nothing for what is gone, or no regular file.
std::optional<ChangedFile> WatchEventConsumer::file_of(const SpaceEvent& taken) const {
  const std::string& path = taken.event.path;
  const auto facts = file_facts(path);
  auto space = spaces_.find(taken.space_id);
  // The list changes a moment before the watches do.
  if (space && space->paused) throw Stopped();
  // It is pulled before its watch hears of that, and then all of its files seem to be gone.
  if (!facts && space && is_drive_away(db_, space->folder_path)) throw Stopped();
  // A Space that no longer exists gives nothing, whereas a paused one throws above, so that its
  // event is kept.
  if (!facts || facts->kind != FileKind::kFile || !space || !space->wants_watching()) return std::nullopt;
  const bool is_placed = taken.event.kind == Kind::kUnread;  // A rule may have put it anywhere.
  if (!is_placed && (!is_within(path, space->folder_path) || lies_in_checkout(path, space->folder_path)))
    return std::nullopt;
  return ChangedFile{std::move(*space), path, *facts};
}

bool WatchEventConsumer::run_automations(const SpaceEvent& taken, ChangedFile& file) {
  using Outcome = OnChangeAutomations::Outcome;
  file.is_new = saved_.is_new(file.path);
  const Outcome outcome = automations_.automations_after_event(file, taken.run);
  if (outcome == Outcome::kPutOff) queue_.put_off(taken);
  // The file counts as missed until its target is back. The answer is still true, so the caller
  // can have it read.
  if (outcome == Outcome::kTargetAway) {
    add_waiting_files(db_, taken.space_id, {file.path}, kMissedFiles);
    events_.send(kStatusChanged);
  }
  return outcome != Outcome::kPutOff;
}

void WatchEventConsumer::set_current(Work work, std::optional<std::string> path) {
  const std::lock_guard lock(mutex_);
  // The value of `work` is the index, and the array has two places: a third kind of work would
  // need a larger one.
  current_[static_cast<size_t>(work)] = std::move(path);
}

}  // namespace quorva::spaces
