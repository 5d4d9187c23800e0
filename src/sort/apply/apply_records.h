// What pages send to have files moved or renamed, and what they are told afterwards.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

// --- Applying a plan: apply_sort, preflight_sort_backup ---

// kAuto backs up what is within the size limit, kForce whatever the size, kSkip nothing.
enum class BackupMode { kAuto, kForce, kSkip };
template <>
inline constexpr auto json::names_of<BackupMode> = json::names<BackupMode>({
    {BackupMode::kAuto, "auto"},
    {BackupMode::kForce, "force"},
    {BackupMode::kSkip, "skip"},
});

enum class BackupSkipCause { kByUser, kTooLarge, kNothingToBackUp };
template <>
inline constexpr auto json::names_of<BackupSkipCause> = json::names<BackupSkipCause>({
    {BackupSkipCause::kByUser, "skipped_by_user"},
    {BackupSkipCause::kTooLarge, "too_large"},
    {BackupSkipCause::kNothingToBackUp, "nothing_to_back_up"},
});

struct SortApplyResult {
  std::vector<std::string> new_folders;  // Those that hold files.
  uint64_t folders_created = 0;          // All new ones, as Activity counts them.
  uint32_t folders_removed = 0;          // Emptied ones that the person wanted to go.
  uint32_t moved_files = 0;
  uint32_t renamed_files = 0;     // Those of them that only got a new name, in the folder where they lay.
  uint32_t new_names = 0;         // All that are called otherwise now, also by a number.
  uint32_t skipped_files = 0;     // There was nothing to do, or no file to do it with.
  std::vector<Sentence> skipped;  // Each of these, with its reason.
  uint32_t failed_files = 0;
  std::vector<Sentence> not_moved;  // Each of these, with its reason.
  Sentence status_message;
  bool cancelled = false;
  bool restore_incomplete = false;  // After a stop, some files could not be put back.
  bool backup_created = false;
  std::optional<BackupSkipCause> backup_skip_cause;
  std::optional<uint64_t> backup_total_bytes;
  std::optional<uint64_t> backup_limit_bytes;
  std::optional<std::string> session_id;  // Its entry in History.
  static const json::Record record;
};

struct BackupPreflight {
  uint64_t total_bytes = 0;  // Of the plan's files that are there.
  uint64_t file_count = 0;
  std::optional<uint64_t> limit_bytes;  // None when the user set no limit.
  bool will_back_up = false;
  std::optional<BackupSkipCause> skip_cause;
  std::optional<uint64_t> free_bytes;  // Only looked at when the files are above the limit.
  bool can_override = false;
  std::optional<std::string> override_blocked;  // "too_slow", "unknown_space" or "no_space".
  static const json::Record record;
};

// --- Moving chosen files and folders: apply_moves ---

struct MoveRequest {
  std::string source_path;
  std::string target_folder;
  bool number_if_taken = false;  // A file whose name is taken there gets a number, and doesn't stay for it.
  static const json::Record record;
};

struct MoveResult {
  std::optional<std::string> session_id;
  uint32_t moved_items = 0;
  uint32_t skipped_items = 0;
  uint32_t failed_items = 0;
  std::vector<Sentence> errors;  // One for each item that was refused or failed.
  bool cancelled = false;
  static const json::Record record;
};

// --- Giving files new names where they lie: apply_renames ---

struct RenameRequest {
  std::string source_path;
  std::string new_name;
  bool is_folder = false;  // Else a folder keeps its name.
  static const json::Record record;
};

struct RenameResult {
  std::optional<std::string> session_id;
  uint32_t renamed_files = 0;
  uint32_t skipped_files = 0;
  uint32_t failed_files = 0;
  std::vector<Sentence> errors;
  bool cancelled = false;
  static const json::Record record;
};

}  // namespace quorva
