// Files that a person sets aside before a sort, such as old or large ones, and the folders of programs that a
// sort leaves alone.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

struct SetAsideCriteria {
  std::optional<int64_t> modified_before_ms;  // Since 1970.
  std::optional<uint64_t> larger_than_bytes;
  std::optional<std::vector<std::string>> extensions;
  bool include_subfolders = false;
  std::optional<std::string> into_folder;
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
  uint64_t files = 0;  // That match.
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

struct ProgramFolderScanResult {
  std::vector<std::string> folders;
  uint64_t root_libraries = 0;
  bool cancelled = false;
  static const json::Record record;
};

}  // namespace quorva
