// Folders in which programs, games or code environments live: moving files there would break them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/task.h"
#include "json/record.h"

namespace quorva {

struct ProgramFolderScanResult {
  std::vector<std::string> folders;  // Right in the searched one.
  uint64_t root_libraries = 0;       // Parts of programs that lie right in the searched folder.
  bool cancelled = false;
  static const json::Record record;
};

// Throws a set_aside_error when the folder must be left alone. A stopped search answers what it had found.
ProgramFolderScanResult scan_program_folders(const std::filesystem::path& folder, uint32_t max_depth,
                                             const Run& run);

// --- For searches that leave programs alone ---

// Pages know these texts, such as "set_aside_error:not_found".
Error set_aside_error(std::string_view code);
void check_search_root(const std::filesystem::path& folder);  // Throws it.

// Whether a program or a photo catalog lives anywhere in it: these know their files by their places, so the
// folder can't be mixed with others. Repositories and packages in it don't count, because they stay whole by
// themselves.
bool must_stay_together(const std::filesystem::path& folder);

// What a search has met of programs. A program takes up the whole folder right in the searched one, however
// deep it lies. All paths are relative to the searched folder.
class ProgramFolders {
 public:
  void add_folder(std::string_view path);
  void add_library(std::string_view path);

  bool hold(std::string_view path) const;
  const std::set<std::string, std::less<>>& names() const { return names_; }
  uint64_t root_libraries() const { return root_libraries_; }

 private:
  std::set<std::string, std::less<>> names_;
  uint64_t root_libraries_ = 0;
};

}  // namespace quorva
