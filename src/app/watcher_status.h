// What the folder watchers are doing. Whoever runs them gives this to the command table; without it, the
// pages' question is refused.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "json/record.h"

namespace quorva {

struct WatcherStatus {
  uint64_t active_spaces = 0;
  uint64_t queue_depth = 0;
  std::optional<std::string> currently_indexing;
  uint64_t files_indexed_since_launch = 0;
  uint64_t events_dropped_since_launch = 0;
  static const json::Record record;
};

struct WatcherState {
  std::function<WatcherStatus()> counters;
};

}  // namespace quorva
