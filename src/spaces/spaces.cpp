/*
 * Keeps the watches on folders in line with a list of Spaces, and carries the files that wait over
 * from one run of the program to the next. A change takes `changing_`, alters the list and then
 * lets the watches follow it. At the start, stored files go back to the queue before the watches
 * and the lent threads begin; from then on one of those threads writes down what waits. Files that
 * came while nobody watched are on a second stored list, from which they can be shown, forgotten
 * or queued like new ones.
 */
#include "spaces/spaces.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "db/index/file_graph.h"
#include "db/index/search_index.h"
#include "files/paths/ask_disk.h"
#include "files/paths/drives.h"
#include "history/ledger/told_folder.h"
#include "os/file_facts.h"
#include "rules/run/moved_folders.h"
#include "spaces/watching/consumer.h"
#include "spaces/watching/index_changes.h"
#include "spaces/watching/missed_changes.h"
#include "spaces/watching/rule_folders.h"
#include "spaces/watching/space_watches.h"
#include "spaces/watching/status.h"
#include "spaces/watching/waiting_files.h"

namespace quorva::spaces {
using namespace std::chrono_literals;
namespace {

constexpr auto kTimeToGather = 100ms;
constexpr auto kTimeToFile = 10s;  // For a file that comes alone.
// Long lists are stored less often, so a burst of any size writes as much in a minute.
constexpr auto kBetweenLooks = 1s;
// With 1,000 files the pause is 1 s + 1 s, so 500 paths are written in a second; with 9,000 it is
// 10 s, so 900. However long the list, it stays below 1,000.
constexpr auto kMorePerFile = 1ms;

size_t count_files(const WaitingFiles& files) {
  size_t count = 0;
  for (const auto& [id, paths] : files) count += paths.size();
  return count;
}

// Where the disk answers; elsewhere all stay.
void leave_out(WaitingFiles& files, const SpaceState& list,
               const std::function<bool(const std::string& path)>& is_out) {
  for (auto& [id, paths] : files) {
    const auto space = list.find(id);
    // A Space that isn't on the list counts as one that doesn't answer, so its files stay. The
    // wait is for each Space: three silent disks can hold the caller for six seconds.
    const bool answers = space && ask_disk_for(space->folder_path).wait_for(2s) == std::future_status::ready;
    if (answers) std::erase_if(paths, is_out);
  }
  std::erase_if(files, [](const auto& space) { return space.second.empty(); });
}

bool is_gone(Database& db, const std::string& folder) {
  // Silence proves nothing: a folder on a disk that hangs is taken as still there, so nothing is
  // moved on its account.
  if (ask_disk_for(folder).wait_for(2s) != std::future_status::ready) return false;
  return !file_facts_behind_links(folder) || is_drive_away(db, folder);
}

// Or none is known.
bool has_files_of(Database& db, const std::string& folder, const std::string& before) {
  // The old folder's part of each path is swapped for the new one: with `before` "/a/old" and
  // `folder` "/b/new", "/a/old/x/y.pdf" is looked for at "/b/new/x/y.pdf". A single hit is enough,
  // as some files may have been deleted since.
  const std::vector<std::string> known = known_paths_below(db, before);
  return known.empty() || std::ranges::any_of(known, [&](const std::string& path) {
           return file_facts(folder + path.substr(before.size())).has_value();
         });
}

}  // namespace

// In the order in which they need each other.
struct Spaces::WatcherState {
  WatcherState(const SpaceState& list, const WatcherTools& tools)
      : notices(tools.db, tools.show_notification),
        automations(tools.db, tools.ingestion.ocr(), list, tools.guards, tools.events, notices),
        indexing(tools.ingestion, list, tools.device_id),
        queue(tools.life),
        consumer(tools.db, list, queue, indexing, automations, tools.events),
        missed(tools.ingestion, tools.device_id, list, tools.events),
        watches(tools.db, queue, missed, tools.events) {}

  // Members are built in the order of these fields, whatever the initializer list says, and
  // destroyed in reverse. With `consumer` above `queue`, it would be handed a reference to an
  // object that isn't built yet.
  WatcherNotices notices;
  OnChangeAutomations automations;
  FileIndexing indexing;
  EventQueue queue;
  WatchEventConsumer consumer;
  MissedChanges missed;
  SpaceWatches watches;
};

Spaces::Spaces(const std::filesystem::path& data_folder, const WatcherTools& tools)
    : db_(tools.db),
      events_(tools.events),
      list_(data_folder),
      watcher_(std::make_unique<WatcherState>(list_, tools)) {}

// Defined here because the header only declares WatcherState, and unique_ptr needs the whole type
// to delete it.
Spaces::~Spaces() = default;

void Spaces::hand_leftovers_to(LeftoverTaker taker) {
  watcher_->automations.hand_leftovers_to(std::move(taker));
}

// The order matters: stored files are read and queued before remember_waiting_files() writes the
// list anew from the queue. The other way round, that write would replace them with an empty list.
void Spaces::start_watching(const InBackground& in_background) {
  WaitingFiles files = read_waiting_files(db_);
  leave_out(files, list_, [this](const std::string& path) { return was_put_back(db_, path); });
  watcher_->queue.bring_back(files);
  SpaceWatches::Folders folders;
  for (const Space& space : list_.all()) {
    if (space.wants_watching()) folders.emplace(space.id, space.folder_path);
  }
  watcher_->watches.start_space_watchers(folders);
  remember_waiting_files();
  // The consumer gets two threads, one for each kind of work, so a long reading doesn't hold up
  // the rules. The bodies use `this`, so they have to end before the Spaces do.
  in_background("watch-events", [this](const Run& run) { watcher_->consumer.consume(run, Work::kRules); });
  in_background("watch-reading", [this](const Run& run) { watcher_->consumer.consume(run, Work::kReading); });
  in_background("watch-waiting", [this](const Run& run) { keep_remembering(run); });
  in_background("watch-lookout", [this](const Run& run) { watcher_->watches.keep_looking(run); });
  in_background("watch-missed", [this](const Run& run) { watcher_->missed.keep_looking(run); });
  in_background("watch-notices", [this](const Run& run) { watcher_->notices.watcher_notices_loop(run); });
}

// The watches end with the program: one whose disk hangs would hold up its end.
void Spaces::stop_watching() {
  const std::vector<Space> spaces = list_.all();
  // All are paused before the first is waited for, or the later ones could take up new files in
  // the meantime.
  for (const Space& space : spaces) watcher_->queue.pause(space.id);
  for (const Space& space : spaces) watcher_->queue.wait_until_done_with(space.id);
  // Only now, since an event that was stopped halfway is put back in the queue and belongs on the
  // list.
  remember_waiting_files();
  note_as_heard();
}

WatcherStatus Spaces::watcher_counters() const {
  WatcherStatus status;
  status.queue_depth = watcher_->queue.depth();
  status.events_dropped_since_launch = watcher_->queue.dropped();
  watcher_->consumer.add_to(status);
  watcher_->watches.add_to(status);
  return status;
}

void Spaces::read_what_is_lost() {
  std::vector<Space> watched = list_.all();
  std::erase_if(watched, [](const Space& space) { return !space.wants_watching(); });
  watcher_->missed.read_what_is_lost(watched);
}

std::vector<AutomationRan> Spaces::early_news() {
  return watcher_->automations.early_news();
}

bool Spaces::has_unread_files(const std::string& id) const {
  return watcher_->queue.has_unread(id);
}

std::vector<std::string> Spaces::missed_files(const std::string& id) const {
  const Space space = list_.get(id);
  // An id without an entry gives an empty list. The stored list stays as it is; what is left out
  // below is judged anew at each call, by what the disk and the rules say then.
  std::vector<std::string> files = read_waiting_files(db_, kMissedFiles)[id];
  std::erase_if(files, [&](const std::string& path) {
    const auto facts = file_facts(path);
    return !facts || watcher_->queue.holds(id, path) ||  // It is filed without a word.
           !watcher_->automations.may_run_on({space, path, *facts});
  });
  return files;
}

void Spaces::forget_missed_files(const std::string& id) {
  {
    const Connection db(db_);
    WaitingFiles missed = read_waiting_files(db_, kMissedFiles);
    // Without an entry nothing is written and nobody is told.
    if (missed.erase(id) == 0) return;
    store_waiting_files(db_, missed, kMissedFiles);
  }
  events_.send(kStatusChanged);
}

void Spaces::file_missed_files() {
  for (const Space& space : list_.all()) {
    // Such a Space keeps its list until it is watched again.
    if (space.paused || watcher_->watches.has_problem(space.id)) continue;
    const std::vector<std::string> files = missed_files(space.id);
    // kArrived and not kCreated: Debouncer::add then doesn't take the name for a free one, and a
    // file that disappears again still leads to a delete in the index.
    for (const std::string& path : files)
      watcher_->queue.add(space.id, {.kind = TreeEvent::Kind::kArrived, .path = path});
    remember_waiting_files();  // First: a power cut must not leave them on neither list.
    // The whole entry goes, also the paths that missed_files() had left out.
    forget_missed_files(space.id);
  }
}

Space Spaces::create_space(Space wanted) {
  const std::lock_guard lock(changing_);
  begin_change();
  // Taken after begin_change(), which may only now read the list, and before the Space is added:
  // an id that is already here means that `add` answered an existing Space, whose drive needs no
  // new note.
  const std::vector<Space> before = list_.all();
  const Space space = list_.add(std::move(wanted));
  if (std::ranges::find(before, space.id, &Space::id) == before.end()) {
    expect_no_drive_at(db_, space.folder_path);
  }
  follow(space);
  return space;
}

void Spaces::update_space(const Space& space) {
  const std::lock_guard lock(changing_);
  begin_change();
  const std::string before = list_.get(space.id).folder_path;
  const bool has_new_folder = before != space.folder_path;
  // The disk is asked only when the folder differs, as that can take two seconds. A new name alone
  // never waits.
  const bool has_moved = has_new_folder && is_gone(db_, before);
  if (has_moved && !has_files_of(db_, space.folder_path, before)) {
    // Thrown before the list is touched, so a refusal leaves the Space as it was.
    throw Error(kOtherFolder, {{"before", before}, {"folder", space.folder_path}});
  }
  list_.replace(space);
  if (has_new_folder) expect_no_drive_at(db_, space.folder_path);
  if (has_moved) {
    follow_moved_folder(before, space);
  } else if (has_new_folder) {
    // The old folder is still there, so this is a different one: its missed files don't concern
    // the new folder, and follow() below starts a watch at the new path.
    watcher_->watches.stop_space_watcher(space.id);
    forget_missed_files(space.id);
  }
  follow(space);
  remember_waiting_files();
}

void Spaces::follow_moved_folder(const std::string& from, const Space& moved) {
  const std::string& to = moved.folder_path;
  WaitingFiles missed = read_waiting_files(db_, kMissedFiles), waiting = watcher_->queue.waiting_files();
  // The namespace is needed, as the method of the same name hides the free function.
  spaces::follow_moved_folder(missed, from, to);
  spaces::follow_moved_folder(waiting, from, to);
  store_waiting_files(db_, missed, kMissedFiles);
  // What waits was copied above, before the watch stops, and comes back here under its new paths.
  const auto begin_anew = [&](const Space& space) {
    watcher_->watches.stop_space_watcher(space.id);
    watcher_->queue.bring_back({{space.id, waiting[space.id]}});
    follow(space);
  };
  // Index, marks, rules and history get the new paths before a watch begins anew, so that what it
  // reports meets entries that already fit.
  follow_folder_rename(db_, from, to);
  move_reading_marks(db_, from, to);
  rules::follow_moved_folder(db_, from, to, rules::Follow::kForGood);
  follow_folder_in_history(db_, from, to);
  begin_anew(moved);
  for (Space inner : list_.all()) {
    if (!is_within(inner.folder_path, from)) continue;
    // For a move from "/a/Scans" to "/b/Scans", the Space "/a/Scans/2024" keeps its last 5
    // characters and becomes "/b/Scans/2024".
    inner.folder_path = to + inner.folder_path.substr(from.size());
    try {
      list_.replace(inner);
    } catch (const Error& error) {
      log_warn("A folder in it keeps its old place: {}", error.what());
      continue;
    }
    begin_anew(inner);
  }
}

void Spaces::set_paused(const std::string& id, bool paused) {
  const std::lock_guard lock(changing_);
  begin_change();
  // Only on the step from running to paused. Pausing twice must not note the folders again, or
  // moves made during the pause would pass for the known state.
  if (paused && !list_.get(id).paused) remember_rule_folders(db_, {list_.get(id)}, list_);
  const Space space = list_.set_paused(id, paused);
  // A resume tries anew what has failed, such as at the system's limit of watches.
  if (watcher_->watches.has_problem(id)) watcher_->watches.pause_space_watcher(id);
  follow(space);
  remember_waiting_files();
}

// The lock ends before the words are cleared, so other changes needn't wait for that. A failure
// there is only logged, because the Space is already off the list.
void Spaces::delete_space(const std::string& id) {
  {
    const std::lock_guard lock(changing_);
    begin_change();
    const Space space = list_.get(id);
    list_.remove(id);
    watcher_->watches.stop_space_watcher(id);
    remember_waiting_files();
    forget_missed_files(id);
    forget_files_of_space(db_, space, list_.all());
  }
  try {
    clear_forgotten_words(db_);
  } catch (const Error& error) {
    log_warn("Words of a deleted folder stay in the index, where no search finds them: {}", error.what());
  }
}

void Spaces::begin_change() {
  // Usually there is nothing to do. When the list is read only now, start_watching() may not have
  // seen its Spaces, so they are followed before the change itself. Callers hold `changing_`.
  if (!list_.read_if_unread()) return;
  for (const Space& space : list_.all()) follow(space);
}

// Also called for Spaces whose watch already runs, such as after a new name, so starting and
// pausing have to bear being repeated.
void Spaces::follow(const Space& space) {
  if (space.wants_watching()) {
    return watcher_->watches.start_space_watchers({{space.id, space.folder_path}});
  }
  watcher_->watches.pause_space_watcher(space.id);
}

// A file that comes alone is filed before it were worth a write.
void Spaces::keep_remembering(const Run& run) {
  const EventQueue& queue = watcher_->queue;
  while (watcher_->queue.wait_for_work(run)) {
    const SteadyTime calm_until = steady_now() + kTimeToFile;
    Run::Milliseconds pause = kTimeToGather;
    while (run.wait_for(pause) && queue.has_work()) {
      const size_t waiting = count_files(queue.waiting_files());
      // A single file is written down only if work has gone on for ten seconds; two or more are
      // stored at the first look, after 100 ms.
      if (waiting > 1 || steady_now() >= calm_until) remember_waiting_files();
      pause = kBetweenLooks + waiting * kMorePerFile;
    }
    if (run.stopped()) return;
    // The queue has run empty, so this clears the stored list. Without it the next start would
    // file the same files again.
    remember_waiting_files();
    note_as_heard();
  }
}

void Spaces::note_as_heard() {
  std::vector<Space> watched = list_.all();
  // A watch with a problem may not have heard everything, so its Space isn't noted as heard up to
  // now.
  std::erase_if(watched, [&](const Space& space) {
    return !space.wants_watching() || watcher_->watches.has_problem(space.id);
  });
  watcher_->missed.note_as_heard(watched);
  remember_rule_folders(db_, watched, list_);
}

void Spaces::remember_waiting_files() {
  // The number is drawn before the queue is read, so a higher one means a newer look. If look 7
  // hangs at a disk while look 8 is stored, 7 finds `stored_look_` at 8 and gives up.
  const uint64_t look = ++looks_;
  WaitingFiles files = watcher_->queue.waiting_files();
  // What an undo has just put back seems to arrive, too, and the next start would no longer know better.
  const auto is_own = [](const std::string& path) {
    // A path that has no facts stays on the list: it can't be told to be an own placing.
    const auto facts = file_facts(path);
    return facts && is_own_placing(path, *facts);
  };
  // Before the lock, since it may wait seconds for a disk and would hold up the other threads that
  // store.
  leave_out(files, list_, is_own);
  const std::lock_guard lock(storing_);
  if (look < stored_look_) return;  // A later one was faster.
  stored_look_ = look;
  store_waiting_files(db_, files);
}

}  // namespace quorva::spaces
