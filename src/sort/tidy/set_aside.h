// Files that a person sets aside, such as old or large ones. Here they are only found: pages show them, and
// what the person picks moves like any other file.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "json/record.h"

namespace quorva {

struct SetAsideCriteria {
  std::optional<int64_t> modified_before_ms;  // Since 1970.
  std::optional<uint64_t> larger_than_bytes;
  std::optional<std::vector<std::string>> extensions;  // "pdf"; an empty list matches nothing.
  bool include_subfolders = false;
  std::optional<std::string> into_folder;  // Where they will go: it isn't searched.
  static const json::Record record;
};

struct SetAsideMatch {
  std::string path;
  std::string rel_path;
  uint64_t size = 0;
  std::optional<int64_t> modified_ms;
  bool cloud_only = false;
  static const json::Record record;
};

struct SetAsideFolder {
  std::string rel_dir;
  uint64_t files = 0;  // In it and below, also those that don't match.
  static const json::Record record;
};

struct SetAsideScanResult {
  std::string root_path;
  uint64_t files_scanned = 0;
  uint64_t files_in_subfolders = 0;
  std::vector<SetAsideMatch> matches;
  uint64_t total_matches = 0;
  uint64_t total_bytes = 0;
  uint64_t local_bytes = 0;  // The part that lies on this disk.
  std::vector<SetAsideFolder> folders;
  uint64_t skipped_programs = 0;
  uint64_t root_libraries = 0;
  uint64_t skipped_packages = 0;
  uint64_t skipped_unreadable = 0;
  bool cancelled = false;
  uint64_t duration_ms = 0;
  static const json::Record record;
};

inline constexpr Phrase kBadFolderName{"set_aside.bad_folder_name", "“{name}” can’t be a folder’s name.",
                                       Fixed("set_aside_error:bad_folder_name")};

// Throws what check_search_root of program_folders.h does, and kBadFolderName. A stopped search answers what
// it had found.
SetAsideScanResult scan_set_aside(const std::filesystem::path& folder, const SetAsideCriteria& criteria,
                                  const Run& run);

// Those of the paths that still are what was looked for.
std::vector<std::string> recheck_set_aside(const std::filesystem::path& folder,
                                           const SetAsideCriteria& criteria,
                                           const std::vector<std::string>& paths);

}  // namespace quorva
