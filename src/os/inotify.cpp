/*
 * Keeps a tree of watched folders in step with the kernel's watch numbers. `folders_` finds a
 * number by parent and name, and `places_` leads from a number back to that entry, so both must
 * change together. Events carry only a number and a name, which `path_of` turns into a path by
 * walking up to the root. The root itself is in neither map.
 */
#include "os/inotify.h"

#include <sys/inotify.h>

#include <cerrno>

#include "os/system_error.h"
#include "os/watch.h"

namespace quorva {
namespace {

constexpr uint32_t kOfEveryFolder = IN_CREATE | IN_MODIFY | IN_MOVE | IN_DELETE | IN_ONLYDIR | IN_EXCL_UNLINK;
// No watch above the root would tell of its own removal or move, so it reports these itself.
constexpr uint32_t kOfTheRoot = kOfEveryFolder | IN_DELETE_SELF | IN_MOVE_SELF;
// IN_MASK_ADD: should a bind mount show the root once more, it keeps its own events.
constexpr uint32_t kBelowTheRoot = kOfEveryFolder | IN_DONT_FOLLOW | IN_MASK_ADD;

// A lone "/" stays, while "/data//" becomes "/data".
std::string without_last_slashes(std::string path) {
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

}  // namespace

Inotify::Inotify(std::string root)
    : root_path_(without_last_slashes(std::move(root))), instance_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)) {
  if (!instance_) {
    throw WatchError(WatchError::Kind::kNoWatcher,
                     errno == EMFILE ? Sentence(kWatcherLimit) : system_error().sentence());
  }
  root_ = inotify_add_watch(instance_.get(), root_path_.c_str(), kOfTheRoot);
  if (root_ >= 0) return;
  if (errno == ENOSPC) throw WatchError(WatchError::Kind::kLimit, kFolderLimit);
  throw WatchError(WatchError::Kind::kFolder, system_error().sentence());
}

bool Inotify::read_into(std::deque<Event>& events) {
  // Aligned because the kernel's records are read in place.
  alignas(inotify_event) char buffer[16 * 1024];
  const ssize_t size = ::read(instance_.get(), buffer, sizeof buffer);
  const auto now = std::chrono::steady_clock::now();
  for (ssize_t at = 0; at < size;) {
    const auto& event = *reinterpret_cast<const inotify_event*>(buffer + at);
    events.push_back({event.wd, event.mask, event.cookie, event.len > 0 ? event.name : "", now});
    // `len` counts the zeros that pad the name. For "a.txt" it is 16, so with the 16 bytes of the
    // header the next event starts 32 bytes on.
    at += sizeof event + event.len;
  }
  return size > 0;
}

// With "a" below the root "/data" and "b" below "a", the number of "b" and the name "c.txt" give
// "/data/a/b/c.txt". A number that isn't known makes `at` throw.
std::string Inotify::path_of(Watch folder, std::string_view name) const {
  std::string path = root_path_;
  if (folder != root_) {
    const auto& [parent, own_name] = places_.at(folder)->first;
    path = path_of(parent, own_name);
  }
  if (!name.empty()) (path += '/') += name;
  return path;
}

std::optional<Inotify::Watch> Inotify::child(Watch parent, const std::string& name) const {
  const auto found = folders_.find({parent, name});
  return found == folders_.end() ? std::nullopt : std::optional(found->second);
}

std::vector<Inotify::Watch> Inotify::children(Watch parent) const {
  std::vector<Watch> found;
  // The map is sorted by parent, then name, and the empty name comes first, so one parent's
  // children lie in a row from here.
  for (auto next = folders_.lower_bound({parent, ""}); next != folders_.end() && next->first.first == parent;
       ++next) {
    found.push_back(next->second);
  }
  return found;
}

std::optional<Inotify::Watch> Inotify::add(Watch parent, const std::string& name) {
  if (is_full_) return child(parent, name);
  const Watch folder = inotify_add_watch(instance_.get(), path_of(parent, name).c_str(), kBelowTheRoot);
  if (folder < 0 && errno == ENOSPC) is_full_ = true;
  return folder >= 0 && put(folder, parent, name) ? std::optional(folder) : std::nullopt;
}

bool Inotify::put(Watch folder, Watch parent, const std::string& name) {
  if (is_at_or_above(folder, parent)) return false;
  // The old entry goes before the new place is looked up. Otherwise a folder put where it already
  // is would be found as the one to replace, and `remove` would end its watch and those below it.
  if (const auto old = places_.find(folder); old != places_.end()) {
    folders_.erase(old->second);
    places_.erase(old);
  }
  if (const auto replaced = child(parent, name)) remove(*replaced);
  // Iterators of a `std::map` stay valid while other entries come and go, so `places_` can hold
  // them.
  places_.emplace(folder, folders_.emplace(std::pair(parent, name), folder).first);
  return true;
}

void Inotify::remove(Watch folder) {
  const auto place = places_.find(folder);
  if (place == places_.end()) return;
  // `children` returns a copy, so the maps can shrink during this loop.
  for (const Watch below : children(folder)) remove(below);
  inotify_rm_watch(instance_.get(), folder);  // Fails for a deleted folder, whose watch has gone with it.
  folders_.erase(place->second);
  places_.erase(place);
}

bool Inotify::is_at_or_above(Watch folder, Watch other) const {
  while (other != folder && other != root_) other = places_.at(other)->first.first;
  return other == folder;
}

}  // namespace quorva
