// Which files of a folder a run reads: at most 500, the shallowest first. What is left, the next run finds.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

struct WalkSelection {
  std::vector<std::string> paths;
  size_t without_words = 0;  // So many come first. The others are in the index and only lack their cards.
  // Not selected. At 5,000 files without words the walk goes on for names only, so there may be more.
  size_t left_without_words = 0;
  std::vector<std::string> left;  // Those. Only their words are read in this run.
  size_t left_without_cards = 0;
};

// All files that it meets are afterwards found by their names. With a cutoff, files that gave nothing before
// that time are read once more. Ends early when `run` is stopped.
WalkSelection ingest_walk(Database& database, const std::string& root, uint32_t max_depth,
                          const std::optional<std::string>& refresh_cutoff, const Run& run = Run());

// Those of these files whose words the index lacks and can get, at most 5,000.
std::vector<std::string> choose_unread(Database& database, const std::vector<std::string>& paths);

}  // namespace quorva
