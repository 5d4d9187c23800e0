// A quick look at a folder, which opens no file. What can't be read is left out.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "json/record.h"

namespace quorva {

struct DirectoryScanResult {
  std::vector<std::string> files;  // The first few.
  uint64_t total_count = 0;
  static const json::Record record;
};

// The visible files with content that lie directly in the folder. Given a file, that file.
DirectoryScanResult scan_directory_fast(const std::filesystem::path& folder, uint64_t max_files);

// The visible files below it whose names have all these words, in any letter case and without accents; the
// first few. Folders of programs are passed over.
std::vector<std::string> find_by_name(const std::filesystem::path& folder, std::string_view words,
                                      uint64_t max_files);

// The tags of the files below it, each once, sorted. Throws Error when there is no such folder.
std::vector<std::string> list_known_finder_tags(const std::filesystem::path& folder, uint32_t max_depth,
                                                bool include_hidden);

}  // namespace quorva
