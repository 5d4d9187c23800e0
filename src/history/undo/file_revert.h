// Moves one file or folder from where it is now back to an earlier place that History shows.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "history/undo/undo_preflight.h"
#include "json/record.h"

namespace quorva {

// How a file differs from the one that the program last put there.
struct FileChange {
  bool content_changed = false;  // Though its size is the same.
  uint64_t current_size = 0;
  std::optional<int64_t> recorded_size;
  static const json::Record record;
};
// Nothing when it is the same, or when that can't be told.
std::optional<FileChange> check_file_unchanged(Database& db, const std::string& path);

struct FileRevertPreflight {
  bool can_proceed = false;
  std::optional<FileChange> change_detail;
  std::optional<PathConflict> conflict_detail;
  bool destination_conflict = false;
  bool file_changed = false;
  bool file_exists = false;
  std::vector<std::string> warnings;
  static const json::Record record;
};
FileRevertPreflight preflight_file_revert(Database& db, const std::string& current_path,
                                          const std::string& target_path, bool require_unchanged);

struct FileRevertResult {
  std::optional<std::string> error;  // Always none: a failure is thrown.
  std::optional<std::string> restored_to;
  bool skipped = false;
  bool success = false;
  static const json::Record record;
};
// When the target is taken, `resolution` decides: "skip", "overwrite", or by default another name beside it.
// Throws Error when the file stays where it is.
FileRevertResult execute_file_revert(Database& db, const std::string& current_path,
                                     const std::string& target_path,
                                     const std::optional<std::string>& resolution, bool require_unchanged);

}  // namespace quorva
