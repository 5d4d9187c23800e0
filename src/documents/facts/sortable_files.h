// The files of a folder with what is known about each: what a sort is planned from.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "documents/facts/file_metadata.h"
#include "files/read/folder_scan.h"

namespace quorva {

struct FileScanResult {
  std::vector<FileMetadata> files;
  uint64_t total_scanned = 0;  // Also those beyond the cap.
  bool truncated = false;
  uint64_t cap = 0;
  WalkErrorSummary walk_errors;
  // Folders below it with something that this sort doesn't take, such as a hidden file.
  std::vector<std::string> never_empty;
  uint64_t beyond_cap_in_folders = 0;  // Files below it, but not directly in it.
  uint64_t unfinished = 0;             // Downloads that aren't, and stay where they are.
  static const json::Record record;
};

enum class FileOrder {
  kByName,       // Folder by folder.
  kNewestFirst,  // Then the newest also stay when there are too many.
};

// Throws Error as scan_folder() does.
FileScanResult get_files_for_sorting(const std::filesystem::path& folder, const ScanOptions& options,
                                     FileOrder order);

}  // namespace quorva
