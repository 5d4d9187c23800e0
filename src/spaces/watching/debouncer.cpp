/*
 * Merges the raw events of a file tree so that at most one event waits for each path, and hands it
 * out once the path has been quiet. `waiting_` is sorted by due time and `by_path_` points into
 * it, so the two must change together, which take_out(), put() and move_folder() see to. A new
 * event usually takes out the one that waits, combines both and puts the result back with a later
 * time. Renames of folders wait in a list of their own and go first. No lock is taken here, so
 * callers must not overlap.
 */
#include "spaces/watching/debouncer.h"

#include <utility>

#include "base/paths.h"
#include "spaces/watching/watchable.h"

namespace quorva::spaces {
namespace {

using Kind = WatchEvent::Kind;

// A file that was moved is met at its new place before it is forgotten here, or a model would read it again.
constexpr std::chrono::seconds kTimeToArrive{1};

// Later than all times: the files to be read, and in front those whose rules wait for that.
constexpr SteadyTime kUnreadAtEnd = SteadyTime::max();
// One tick before the end, so a search from here finds the asked files first and then the rest.
// Both are only places in the order, not times to wait for.
constexpr SteadyTime kUnread = kUnreadAtEnd - SteadyTime::duration(1);

bool counts(std::string_view path) {
  // Without a slash, rfind gives npos, and adding 1 makes it 0: the whole path is then the name.
  return is_watchable_name(path.substr(path.rfind('/') + 1));
}

void follow_folder(std::string& path, const std::string& from, const std::string& to) {
  // Only what lies below the folder: for "/a/b" to "/a/c", "/a/b/x" becomes "/a/c/x" and "/a/b"
  // itself stays.
  if (path.size() > from.size() && is_within(path, from)) path.replace(0, from.size(), to);
}

}  // namespace

bool is_arrival(const WatchEvent& event) {
  // From "/in/a.part" to "/in/a.pdf" is an arrival, from "/in/a.pdf" to "/out/a.pdf" isn't.
  const bool has_new_name = event.kind == Kind::kRename && last_name(event.from) != last_name(event.path);
  return event.kind == Kind::kIndex || has_new_name;
}

// The next start takes it for an arrival, and its rules would take away what a person has only moved.
bool is_remembered(const WatchEvent& event) {
  return is_arrival(event) || (event.kind == Kind::kUnread && event.from.empty());
}

void Debouncer::add(const TreeEvent& event, Now now) {
  using enum TreeEvent::Kind;
  if (event.kind == kFolderMoved) return move_folder(event.from, event.path, now);
  // A move from a name that doesn't count falls through to arrive(), as when a download drops its
  // temporary name. One to such a name is a removal.
  if (event.kind == kMoved && counts(event.from)) {
    return counts(event.path) ? move(event.from, event.path, now) : remove(event.from, now);
  }
  if (!counts(event.path)) return;
  if (event.kind == kWritten) return write(event.path, now);
  if (event.kind == kRemoved) {
    remove(event.path, now);
    // If a delete now waits here, arrive() hands this mark on to a file that comes back to the
    // path.
    if (const auto left = by_path_.find(event.path); left != by_path_.end())
      left->second->second.event.was_gone = true;
    return;
  }
  arrive(event.path, event.kind == kCreated, now);
}

void Debouncer::put_off(const std::string& path, Now now) {
  const auto later = by_path_.find(path);
  // A waiting kModified is raised to an arrival, as it could be dismissed as no edit and the rules
  // would never run. Other events that wait are kept.
  if (later == by_path_.end() || later->second->second.event.kind == Kind::kModified)
    arrive(path, false, now);
}

void Debouncer::put_back(WatchEvent event, Now now) {
  if (event.kind == Kind::kFolderRename || event.kind == Kind::kWatchBegun)
    return folder_renames_.push_front(std::move(event));
  // What came in the meantime is newer and wins, but an arrival that was put back must not be lost
  // in a mere change.
  if (by_path_.contains(event.path)) {
    if (is_arrival(event)) put_off(event.path, now);
    return;
  }
  // put() stamps `seen_at` with this time. The first one is kept, since the test for edits
  // compares it with the file's own times.
  now.wall = event.seen_at;
  put({std::move(event)}, now);
}

std::optional<SteadyTime> Debouncer::next_due(Work work) const {
  if (work == Work::kReading) {
    const auto unread = waiting_.lower_bound(kUnread);
    // The difference is 0 or 1 tick, a time long past, so files to be read are due at once.
    return unread == waiting_.end() ? std::nullopt : std::optional(SteadyTime(unread->first - kUnread));
  }
  if (!folder_renames_.empty()) return SteadyTime();
  const auto first = waiting_.begin();
  return first == waiting_.end() || first->first >= kUnread ? std::nullopt : std::optional(first->first);
}

// Needs a next_due() for the same work that has a value, since an empty list isn't checked for.
// Folder renames go first because the waiting paths already have the new folder in them, and the
// index has to follow before they are handled.
WatchEvent Debouncer::take(Work work) {
  if (work == Work::kReading) return take_out(waiting_.lower_bound(kUnread)->second.event.path)->event;
  if (folder_renames_.empty()) return take_out(waiting_.begin()->second.event.path)->event;
  WatchEvent event = std::move(folder_renames_.front());
  folder_renames_.pop_front();
  return event;
}

std::vector<std::string> Debouncer::arrivals() const {
  std::vector<std::string> paths;
  for (const auto& [due, waiting] : waiting_) {
    if (is_remembered(waiting.event)) paths.push_back(waiting.event.path);
  }
  return paths;
}

bool Debouncer::holds(std::string_view path) const {
  const auto found = by_path_.find(path);
  // The rules are done with a kUnread file, so nobody has to wait for it.
  return found != by_path_.end() && found->second->second.event.kind != Kind::kUnread;
}

void Debouncer::arrive(const std::string& path, bool name_was_free, Now now) {
  const auto before = take_out(path);
  // The new file has replaced one that was renamed to this path, so that one's first name has to
  // go from the index.
  if (before && before->event.kind == Kind::kRename) delete_unless_taken(before->event.from, now);
  put({{.kind = Kind::kIndex, .path = path, .was_gone = before && before->event.was_gone},
       before ? before->name_was_free : name_was_free},
      now);
}

void Debouncer::write(const std::string& path, Now now) {
  Waiting file = take_out(path).value_or(Waiting{{Kind::kModified, path}});
  if (file.event.kind == Kind::kDelete) file.event.kind = Kind::kIndex;  // Its arrival was lost.
  if (file.event.kind == Kind::kUnread) file.event.kind = Kind::kModified;
  file.event.was_written = true;
  // What was read before the write is out of date, so it has to be asked for again.
  file.event.reading = WatchEvent::Reading::kNotAsked;
  put(std::move(file), now);
}

void Debouncer::remove(const std::string& path, Now now) {
  // A file that was created and removed before its time came leaves no event at all, as its name
  // was free.
  tell_loss_of(take_out(path).value_or(Waiting{{Kind::kDelete, path}}), now);
}

void Debouncer::move(const std::string& from, const std::string& to, Now now) {
  const std::optional<Waiting> before = take_out(from);
  const Kind was = before ? before->event.kind : Kind::kModified;
  // The rules haven't seen the file yet, so it arrives at the new place instead of being followed
  // there.
  if (was == Kind::kIndex || was == Kind::kDelete) {
    tell_loss_of(*before, now);
    return arrive(to, false, now);
  }
  const std::string origin = was == Kind::kRename ? before->event.from : from;
  if (was == Kind::kRename) delete_unless_taken(from, now);  // It may have replaced a file on its way.
  const bool was_written = before && before->event.was_written;
  const auto replaced = take_out(to);
  if (replaced && replaced->event.kind == Kind::kRename) delete_unless_taken(replaced->event.from, now);
  // From a to b to c becomes one rename from a to c. Back at a, nothing is left to tell unless the
  // file was written on the way.
  if (origin != to) {
    put({{Kind::kRename, to, origin, was_written}}, now);
  } else if (was_written) {
    write(to, now);
  }
}

void Debouncer::move_folder(const std::string& from, const std::string& to, Now now) {
  // Events are changed in place and keep their due times, as only the path differs. Erasing
  // another entry leaves `file` valid.
  for (auto file = waiting_.begin(); file != waiting_.end(); ++file) {
    WatchEvent& event = file->second.event;
    follow_folder(event.from, from, to);
    std::string path = event.path;
    follow_folder(path, from, to);
    if (path == event.path) continue;
    take_out(path);  // Of a folder that was there before.
    by_path_.erase(event.path);
    event.path = std::move(path);
    by_path_.emplace(event.path, file);
  }
  folder_renames_.push_back({Kind::kFolderRename, to, from, false, now.wall});
}

std::optional<Debouncer::Waiting> Debouncer::take_out(const std::string& path) {
  const auto found = by_path_.find(path);
  if (found == by_path_.end()) return std::nullopt;
  const List::iterator place = found->second;
  by_path_.erase(found);
  // `path` may be this event's own string, so it isn't used after the move.
  Waiting taken = std::move(place->second);
  waiting_.erase(place);
  return taken;
}

// Nothing else may wait for its path.
void Debouncer::put(Waiting waiting, Now now) {
  using enum WatchEvent::Reading;
  SteadyTime due = now.steady + kDebounceTime;
  // A move that is reported as a removal and an arrival gets the arrival handled first, a second
  // before the delete.
  if (waiting.event.kind == Kind::kDelete) due += kTimeToArrive;
  if (waiting.event.kind == Kind::kUnread) due = kUnreadAtEnd;
  if (waiting.event.reading == kAsked) due = kUnread;
  if (waiting.event.reading == kDone) due = now.steady;
  waiting.event.seen_at = now.wall;
  const auto place = waiting_.emplace(due, std::move(waiting));
  // If another event still waited for the path, emplace would keep its entry, and the new event
  // couldn't be found by path.
  by_path_.emplace(place->second.event.path, place);
}

// The index may know it under its first name, and under its last one a file that it had replaced.
void Debouncer::tell_loss_of(const Waiting& lost, Now now) {
  if (lost.event.kind == Kind::kRename) delete_unless_taken(lost.event.from, now);
  if (!lost.name_was_free) delete_unless_taken(lost.event.path, now);
}

void Debouncer::delete_unless_taken(const std::string& path, Now now) {
  const auto next = by_path_.find(path);
  if (next == by_path_.end()) return put({{Kind::kDelete, path}}, now);
  // The index may still know the lost file by this path. If the event that waits here is lost as
  // well, it now leads to a delete.
  next->second->second.name_was_free = false;
}

}  // namespace quorva::spaces
