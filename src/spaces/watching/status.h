// What the pages learn of the watcher: its status when they ask, and an event for each change of the index.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "base/phrase.h"
#include "bridge/events.h"
#include "spaces/on_change/events.h"

namespace quorva::spaces {

struct WatcherStatus {
  uint64_t active_spaces = 0;  // Without the unwatched ones.
  uint64_t queue_depth = 0;    // All paths that wait, due or not.
  std::optional<std::string> currently_indexing;
  uint64_t files_indexed_since_launch = 0;
  uint64_t events_dropped_since_launch = 0;
  // Why a Space that should be watched is not, or only in part; by its id.
  std::map<std::string, Sentence> unwatched;
  static const json::Record record;
};

struct RenamedFile {
  std::string old_path;
  std::string new_path;
  std::string space_id;
  static const json::Record record;
};

inline constexpr Event<void> kStatusChanged{"watcher-status-changed"};  // `unwatched` is another.
inline constexpr Event<WatchedFile> kFileIndexed{"watcher-file-indexed"};
inline constexpr Event<WatchedFile> kFileRemoved{"watcher-file-removed"};
inline constexpr Event<RenamedFile> kFileRenamed{"watcher-file-renamed"};

}  // namespace quorva::spaces
