// Moves one file or folder from where it is now back to an earlier place that History shows. What had led
// farther counts as undone afterwards. Where its folder lies elsewhere today, the file goes there.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"
#include "history/undo/undo_preflight.h"
#include "history/undo/undo_records.h"
#include "json/record.h"

namespace quorva {

inline constexpr Phrase kHasNotLainThere{
    "revert.has_not_lain_there",
    "Activity doesn’t show that {file} has ever been in {place}, so it stays where it is.",
    Fixed("History doesn't know that {file} has ever been in {place}, so it stays where it is.")};
inline constexpr Phrase kFolderLiesElsewhere{"revert.folder_lies_elsewhere",
                                             "Its old folder has been moved, so it goes to {place}."};
inline constexpr Phrase kLiesThereAlready{"revert.lies_there_already", "It lies there already."};

// How a file differs from the one that the program last put there.
struct FileChange {
  bool content_changed = false;  // Though its size is the same.
  uint64_t current_size = 0;
  std::optional<int64_t> recorded_size;
  static const json::Record record;
};
// Both answer nothing when it is the same, or when that can't be told.
std::optional<FileChange> check_file_unchanged(Database& db, const std::string& path);
std::optional<FileChange> check_file_unchanged(const LastMoveInto& move, const std::string& path);

struct FileRevertPreflight {
  bool can_proceed = false;
  std::optional<FileChange> change_detail;
  std::optional<PathConflict> conflict_detail;
  bool destination_conflict = false;
  bool file_changed = false;
  bool file_exists = false;
  std::vector<Sentence> warnings;
  static const json::Record record;
};
FileRevertPreflight preflight_file_revert(Database& db, const std::string& current_path,
                                          const std::string& target_path, bool require_unchanged,
                                          const WatchedFolders& spaces = {});

struct FileRevertResult {
  std::optional<std::string> error;  // Always none: a failure is thrown.
  std::optional<std::string> restored_to;
  bool skipped = false;
  bool success = false;
  static const json::Record record;
};
// When the target is taken, `resolution` decides. Without one the file gets another name beside it.
// Throws Error when the file stays where it is, and Stopped when that is due to the run.
FileRevertResult execute_file_revert(Database& db, const std::string& current_path,
                                     const std::string& target_path,
                                     const std::optional<UndoAction>& resolution, bool require_unchanged,
                                     const WatchedFolders& spaces = {}, const Run& run = {});

}  // namespace quorva
