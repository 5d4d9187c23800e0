// Folders whose names nearly say the same, such as "Invoice" and "Invoices", become one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

struct FolderCluster {
  std::vector<std::string> folders;
  std::vector<uint64_t> file_counts;  // Of the folders, in their order.
  std::vector<std::string> sample_names;
  std::string suggested_canonical;
  uint64_t canonical_index = 0;  // Which of the folders takes in the others.
  static const json::Record record;
};

struct FolderConsolidationPlan {
  std::vector<FolderCluster> clusters;
  static const json::Record record;
};

struct ConsolidationResult {
  uint32_t clusters_merged = 0;
  uint32_t files_moved = 0;
  uint32_t folders_removed = 0;
  std::vector<Sentence> not_moved;  // Files that stayed, each with its reason.
  std::string status_message;
  std::optional<std::string> session_id;  // Its entry in History, if there is one.
  static const json::Record record;
};

// Why folders were not merged, or not to the end. What had moved until then stays: an undo of the entry in
// History brings it back.
struct ConsolidationError {
  Sentence message;
  std::string step;  // That failed: "start", "session", "backup", "create_dir", "move" or "ledger".
  std::optional<std::string> session_id;
  std::optional<bool> recovery_incomplete;  // The entry can be undone only after the next start.
  std::optional<int32_t> os_error;
  std::optional<uint32_t> files_moved;
  std::optional<uint32_t> planned;
  static const json::Record record;
};

inline constexpr Phrase kMergeDenied{"merge.denied", "Quorva isn’t allowed to move {file}: {cause}",
                                     Fixed("Permission denied moving {file}: {cause}")};
inline constexpr Phrase kMergeFailed{"merge.failed", "{file} could not be moved: {cause}",
                                     Fixed("Failed to merge {file}: {cause}")};
inline constexpr Phrase kMergeWithoutFolder{"merge.no_folder",
                                            "The folder {folder} could not be created: {cause}",
                                            Fixed("Failed to create target folder {folder}: {cause}")};
inline constexpr Phrase kMergeNotContinued{"merge.not_continued",
                                           "Merging the folders could not go on: {cause}",
                                           Fixed("Cannot continue folder merges: {cause}")};
inline constexpr Phrase kMergeNotRecorded{"merge.not_recorded",
                                          "Merged folders could not be recorded in Activity: {cause}",
                                          Fixed("Cannot record folder merges: {cause}")};
inline constexpr Phrase kMergeWithoutBackup{
    "merge.no_backup", "The folders could not be backed up, so they were not merged: {cause}",
    Fixed("Folder merge backup failed: {cause}")};
inline constexpr Phrase kMergeLeftOpen{"merge.left_open",
                                       "Activity could not finish its record of the merge.",
                                       Fixed("Could not finalize folder merge recovery: {details}")};

}  // namespace quorva
