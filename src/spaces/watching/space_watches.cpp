/*
 * Keeps a watch on the folder of each Space and starts it anew when a regular look finds that the
 * folder has come back or was replaced by another. Events about files go to the queue; those that
 * leave doubt about what lies in the tree become requests to look the Space over. One mutex guards
 * the watches and another the problems and the nap. Where both are needed, that of the watches is
 * taken first, and hear() takes only the other.
 */
#include "spaces/watching/space_watches.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/thread.h"
#include "files/paths/ask_disk.h"
#include "files/paths/drives.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "os/system_error.h"
#include "spaces/list/space_state.h"
#include "spaces/watching/watchable.h"
#include "spaces/watching/why_unwatched.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr auto kLookForGoneFolder = 5s;
constexpr auto kLookAtWatchedFolder = 30s;
constexpr auto kNothingToLookAt = 24h;
constexpr auto kLongestWaitForDisks = 2s;
constexpr auto kCoarseClock = 20ms;  // So far behind are the times of files.

std::optional<Phrase> reason_to_refuse(const std::string& folder) {
  if (const auto reason = protection_of(folder)) return reason;
  // The path is tested as given and with its links resolved, so a link to such a folder is refused
  // too.
  if (is_app_library_folder(folder) || is_app_library_folder(resolve_links(folder))) return kPackageFolder;
  return std::nullopt;
}

Sentence unreadable(const std::string& folder, const Error& error) {
  return {kFolderUnreadable, {{"folder", folder}, {"cause", error.sentence()}}};
}

}  // namespace

void SpaceWatches::start_space_watchers(const Folders& folders) {
  const std::lock_guard lock(mutex_);
  std::vector<decltype(watches_)::iterator> started;
  for (const auto& [id, folder] : folders) {
    // A Space that already has a watch keeps it, so a repeated call changes nothing for it.
    const auto [watch, is_new] = watches_.try_emplace(id, Watch{folder});
    if (!is_new) continue;
    // All disks are asked before any is waited for. They share one deadline, so ten silent ones
    // take two seconds together and not twenty.
    watch->second.answer = ask_disk_for(folder);
    started.push_back(watch);
  }
  const auto end = std::chrono::steady_clock::now() + kLongestWaitForDisks;  // The real one: disks go by it.
  for (const auto& watch : started) {
    auto& [id, space] = *watch;
    if (space.answer.wait_until(end) == std::future_status::ready) {
      begin(id, space);
    } else {
      // The watch stays in the map with a problem that may pass, so keep_looking() begins it once
      // the disk has answered.
      set_problem(id, Problem{{kDriveSilent, {{"folder", space.folder}}}, true});
    }
  }
}

void SpaceWatches::pause_space_watcher(const std::string& id) {
  const std::lock_guard lock(mutex_);
  const auto watch = watches_.find(id);
  if (watch != watches_.end()) watch->second.tree.reset();  // Whose last news is still to be heard.
  queue_.pause(id);
  end(id);
}

void SpaceWatches::stop_space_watcher(const std::string& id) {
  const std::lock_guard lock(mutex_);
  queue_.close(id);
  end(id);
}

void SpaceWatches::end(const std::string& id) {
  if (watches_.erase(id) == 0) return;
  queue_.wait_until_done_with(id);
  // set_problem() leaves an entry even where there is no problem, and add_to() would count it as
  // an active Space. It is therefore removed afterwards.
  set_problem(id, std::nullopt);
  const std::lock_guard status(status_mutex_);
  problems_.erase(id);
  log_info("Stopped watching Space {}", id);
}

bool SpaceWatches::has_problem(const std::string& id) const {
  return problem_of(id).has_value();
}

void SpaceWatches::keep_looking(const Run& run) {
  while (!run.stopped()) {
    const Run nap = run.child();
    std::unique_lock status(status_mutex_);
    // The nap is stored under the same lock that yields its length. A problem set later finds this
    // nap and can shorten it.
    nap_ = nap;
    const Run::Milliseconds time = time_to_next_look();
    status.unlock();
    // A nap that was stopped leads to no look, only to a new and shorter time.
    if (!nap.wait_for(time)) continue;

    std::vector<std::pair<std::string, std::string>> folders;
    std::unique_lock lock(mutex_);
    for (const auto& [id, watch] : watches_) {
      // A disk that hasn't answered yet is passed over, or the look would hang on it and hold up
      // the others.
      if (watch.has_answer()) folders.emplace_back(id, watch.folder);
    }
    lock.unlock();
    for (const auto& [id, folder] : folders) look_at(id, folder);
  }
}

void SpaceWatches::add_to(WatcherStatus& status) const {
  const std::lock_guard lock(status_mutex_);
  for (const auto& [id, problem] : problems_) {
    if (problem) status.unwatched.emplace(id, problem->reason);
  }
  // Entries without a problem are the active ones: five entries, two of them with a problem, make
  // three.
  status.active_spaces = problems_.size() - status.unwatched.size();
}

void SpaceWatches::begin(const std::string& id, Watch& watch) {
  queue_.pause(id);
  watch.tree.reset();
  const std::optional<Problem> problem = open_tree(watch);
  set_problem(id, problem);
  if (problem) return;
  // A file that comes just after the start may bear a slightly older time. Set back by 20 ms,
  // 12:00:00.015 becomes 11:59:59.995, and such a file isn't taken for one that came before the
  // watch.
  const WallTime watched_since = wall_now() - kCoarseClock;
  // The queue opens before the tree starts, so it is ready for the first event. The look for
  // earlier changes is asked for last, when events already tell of new ones.
  queue_.open(id);
  queue_.tell_watch_began(id);
  try {
    watch.tree->start([this, id, folder = watch.folder](const TreeEvent& event) { hear(id, folder, event); });
    log_info("Started watching Space {}", id);
    missed_.look_for(id, watch.folder, watched_since);
  } catch (const Error& error) {
    set_problem(id, Problem{{kNoWatcher, {{"cause", error.sentence()}}}, true});
  }
}

// Problems marked as passing are tried again at each look. The others, such as a refused folder or
// too many subfolders, stay until the Space is stopped and started again.
std::optional<SpaceWatches::Problem> SpaceWatches::open_tree(Watch& watch) {
  const std::string& folder = watch.folder;
  if (!folder.starts_with('/')) return Problem{{kNoFullPath, {{"folder", folder}}}};
  if (const auto reason = reason_to_refuse(folder)) return Problem{{kWatchRefused, {{"reason", *reason}}}};
  const Sentence away(kFolderAway, {{"folder", folder}});
  const auto facts = file_facts_behind_links(folder);
  // The error number must be read before another call can overwrite it.
  if (!facts && errno == ENOENT) return Problem{away, true};
  if (!facts) return Problem{unreadable(folder, system_error()), true};
  if (is_drive_away(db_, folder)) return Problem{away, true};
  try {
    watch.tree = std::make_unique<TreeWatch>(folder, watched_subfolders());
  } catch (const WatchError& error) {
    if (error.kind == WatchError::Kind::kNoWatcher)
      return Problem{{kNoWatcher, {{"cause", error.sentence()}}}};
    if (error.kind == WatchError::Kind::kLimit)
      return Problem{{kTooManyFolders, {{"folder", folder}, {"reason", kFolderLimit}}}};
    return Problem{unreadable(folder, error), true};
  }
  // These facts were taken before the tree was opened. If the folder was swapped in between,
  // look_at() sees the difference.
  watch.root = *facts;
  remember_drive_of(db_, folder);
  return std::nullopt;
}

// On the thread that reads the events.
void SpaceWatches::hear(const std::string& id, const std::string& folder, const TreeEvent& event) {
  switch (event.kind) {
    case TreeEvent::Kind::kOverflow:
      log_warn("Watcher: the system's queue overflowed; looking space {} over", id);
      // Events were lost, so the whole Space is looked over. No time is given, as the watch itself
      // goes on.
      missed_.look_for(id, folder);
      return queue_.count_overflow();
    case TreeEvent::Kind::kFolderCame:
      return missed_.look_into(id, folder, event.path);
    case TreeEvent::Kind::kFolderLeft:
      return missed_.look_for(id, folder);
    case TreeEvent::Kind::kLimitReached:
      return set_problem(id, Problem{{kTooManyFolders, {{"folder", folder}, {"reason", kFolderLimit}}}});
    case TreeEvent::Kind::kGone:
      // The watch stays in the map, and the passing problem makes keep_looking() look every five
      // seconds for the folder's return.
      queue_.pause(id);
      return set_problem(id, Problem{{kFolderAway, {{"folder", folder}}}, true});
    default:
      return queue_.add(id, event);
  }
}

void SpaceWatches::look_at(const std::string& id, const std::string& folder) {
  const auto facts =
      file_facts_behind_links(folder);  // Without the lock: a share may take minutes to answer.
  const std::lock_guard lock(mutex_);
  const auto known = watches_.find(id);
  // While the disk was asked without the lock, the Space may have been stopped or given another
  // folder; the answer is then of no use.
  if (known == watches_.end() || known->second.folder != folder) return;
  Watch& watch = known->second;
  const auto problem = problem_of(id);
  // A folder that can't be found counts as another one too, and begin() then sets the problem that
  // fits.
  const bool is_another_folder = watch.tree && !(facts && facts->is_same_file(watch.root));
  if (is_another_folder || (problem && problem->may_pass)) begin(id, watch);
}

// The caller holds the status mutex. One passing problem is enough for the short time; with no
// Spaces at all, only a stopped nap ends the wait early.
Run::Milliseconds SpaceWatches::time_to_next_look() const {
  if (problems_.empty()) return kNothingToLookAt;
  const bool is_one_gone =
      std::ranges::any_of(problems_, [](const auto& one) { return one.second && one.second->may_pass; });
  return is_one_gone ? kLookForGoneFolder : kLookAtWatchedFolder;
}

std::optional<SpaceWatches::Problem> SpaceWatches::problem_of(const std::string& id) const {
  const std::lock_guard lock(status_mutex_);
  const auto found = problems_.find(id);
  return found == problems_.end() ? std::nullopt : found->second;
}

void SpaceWatches::set_problem(const std::string& id, std::optional<Problem> problem) {
  std::unique_lock lock(status_mutex_);
  const Run::Milliseconds time_before = time_to_next_look();
  const bool is_news = std::exchange(problems_[id], problem) != problem;
  // The looping thread is woken only if its wait has become too long, as when the first passing
  // problem cuts it from 30 seconds to 5.
  if (time_to_next_look() < time_before) nap_.stop("sooner");
  // The event goes out without the lock, so whoever hears it can ask add_to() for the new state at
  // once.
  lock.unlock();
  if (!is_news) return;
  if (problem) log_warn("Space {} is not watched, or only in part", id);  // The reason names its folder.
  events_.send(kStatusChanged);
}

}  // namespace quorva::spaces
