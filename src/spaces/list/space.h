// A Space: a folder that the program looks after, with its rules and switches. Pages call it a "Folder".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva::spaces {

struct Space {
  std::string id;
  std::string name;
  std::string folder_path;  // As the page gave it, and compared byte for byte.
  std::string prompt;
  std::vector<std::string> rule_ids;
  uint64_t date_created = 0;  // Seconds since 1970, as the next.
  std::optional<uint64_t> last_used;
  bool include_file_content = false;
  bool enable_file_renaming = false;
  bool kg_ingest = false;  // Its files are read into the index.
  std::string visibility = "private";
  bool paused = false;
  bool auto_sort = false;           // Only kept for the pages.
  bool auto_run_on_change = false;  // Its rules run on files that arrive or change.
  std::optional<std::string> extraction_hints;
  static const json::Record record;

  bool wants_watching() const { return !paused && (kg_ingest || auto_run_on_change); }
  bool operator==(const Space&) const = default;
};

}  // namespace quorva::spaces
