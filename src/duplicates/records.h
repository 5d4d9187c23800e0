// What pages send to and hear from the search for equal files.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bridge/events.h"
#include "duplicates/scanned_file.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

// Why one of several equal files is the one that stays.
enum class KeeperReason { kCopyName, kLocation, kOldest, kPath, kCompanions };
template <>
inline constexpr auto json::names_of<KeeperReason> =
    json::names<KeeperReason>({{KeeperReason::kCopyName, "copy_name"},
                               {KeeperReason::kLocation, "location"},
                               {KeeperReason::kOldest, "oldest"},
                               {KeeperReason::kPath, "path"},
                               {KeeperReason::kCompanions, "companions"}});

enum class DuplicatesPhase { kWalking, kComparing, kMoving };
template <>
inline constexpr auto json::names_of<DuplicatesPhase> =
    json::names<DuplicatesPhase>({{DuplicatesPhase::kWalking, "walking"},
                                  {DuplicatesPhase::kComparing, "comparing"},
                                  {DuplicatesPhase::kMoving, "moving"}});

// --- Searching: scan_duplicates ---

struct DuplicateFile {
  std::string path;
  std::string rel_path;  // Within the folder that was searched.
  std::string name;
  std::optional<int64_t> modified_ms;
  std::optional<int64_t> created_ms;
  static const json::Record record;
};

// Files that hold the same.
struct DuplicateGroup {
  uint64_t id = 0;  // Its place in the list.
  uint64_t size = 0;
  std::vector<DuplicateFile> files;
  uint64_t keeper_index = 0;  // The copy that should stay.
  KeeperReason keeper_reason = KeeperReason::kPath;
  static const json::Record record;

  std::vector<ScannedFile> scanned;  // In the order of `files`. Pages don't get it.
};

struct DuplicateScanResult {
  std::string scan_id;
  std::string root_path;
  uint64_t files_scanned = 0;
  std::vector<DuplicateGroup> groups;
  uint64_t duplicate_files = 0;  // Without those that stay.
  uint64_t bytes_reclaimable = 0;
  uint64_t skipped_cloud_only = 0;
  uint64_t skipped_unreadable = 0;
  uint64_t skipped_packages = 0;
  uint64_t hard_links_ignored = 0;  // More names of a file that was found already.
  bool cancelled = false;
  uint64_t duration_ms = 0;
  static const json::Record record;
};

// --- Setting aside: move_duplicates ---

// What happens to one group of equal files. All are places in lists of the last scan, counted from 0.
struct DuplicateSelection {
  uint64_t group_id = 0;
  uint64_t keeper_index = 0;                          // The copy that stays.
  std::optional<std::vector<uint64_t>> skip_indexes;  // Copies that are not moved either.
  static const json::Record record;
};

struct DuplicateMoveError {
  std::string path;
  Sentence message;
  static const json::Record record;
};

struct DuplicateMoveResult {
  std::optional<std::string> session_id;  // Its entry in History, if there is one.
  uint64_t moved = 0;
  uint64_t bytes_moved = 0;
  uint64_t skipped_changed = 0;  // Since the search, or the copy that should stay has.
  uint64_t failed = 0;
  bool cancelled = false;
  std::string duplicates_folder;
  uint64_t duration_ms = 0;
  std::vector<DuplicateMoveError> errors;
  static const json::Record record;
};

// --- While either runs ---

struct DuplicateScanProgress {
  DuplicatesPhase phase = DuplicatesPhase::kWalking;
  uint64_t processed = 0;  // Files.
  uint64_t total = 0;
  uint64_t bytes_processed = 0;
  uint64_t bytes_total = 0;
  static const json::Record record;
};

struct DuplicatesProgress {
  std::string task_id;
  DuplicateScanProgress progress;
  static const json::Record record;
};
inline constexpr Event<DuplicatesProgress> kDuplicatesProgress{"duplicates-progress"};

}  // namespace quorva
