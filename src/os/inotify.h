// One inotify instance: the watches of a tree of folders, and their events as the kernel gives them. Only
// watch_inotify.cpp and folder_listings.cpp use it. For one thread.
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "os/file_descriptor.h"

namespace quorva {

class Inotify {
 public:
  using Watch = int;  // The kernel's number for a watched folder.
  struct Event {
    Watch folder;
    uint32_t mask;
    uint32_t cookie;  // The same in both halves of a move.
    std::string name;
    std::chrono::steady_clock::time_point read_at;  // By the real clock.
  };

  explicit Inotify(std::string root);  // Throws WatchError.

  int descriptor() const { return instance_.get(); }
  bool read_into(std::deque<Event>& events);  // False when none was waiting.

  Watch root() const { return root_; }
  bool knows(Watch folder) const { return folder == root_ || places_.contains(folder); }
  std::string path_of(Watch folder, std::string_view name = {}) const;  // Of a known one.
  std::optional<Watch> child(Watch parent, const std::string& name) const;
  std::vector<Watch> children(Watch parent) const;

  // Watches the folder that lies there now. One that is watched already keeps its number.
  std::optional<Watch> add(Watch parent, const std::string& name);
  bool is_full() const { return is_full_; }  // The system's limit was met, and `add` tries no more.

  // Takes all below it along. False when it would come to lie in itself, as with a bind mount.
  bool put(Watch folder, Watch parent, const std::string& name);
  void remove(Watch folder);  // With all below it.
  void close() { instance_.close(); }

 private:
  // A folder knows only its parent and its name, so that a rename changes one entry.
  using ByPlace = std::map<std::pair<Watch, std::string>, Watch>;

  bool is_at_or_above(Watch folder, Watch other) const;

  const std::string root_path_;
  FileDescriptor instance_;
  Watch root_ = -1;
  ByPlace folders_;
  std::unordered_map<Watch, ByPlace::iterator> places_;
  bool is_full_ = false;
};

}  // namespace quorva
