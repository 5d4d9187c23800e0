// Folders in which programs, games or code environments live: moving files there would break them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/task.h"
#include "files/paths/skip_rules.h"
#include "json/record.h"

namespace quorva {

struct ProgramFolderScanResult {
  std::vector<std::string> folders;  // Right in the searched one.
  uint64_t root_libraries = 0;       // Parts of programs that lie right in the searched folder.
  bool cancelled = false;
  static const json::Record record;
};

// Throws what check_search_root does. A stopped search answers what it had found.
ProgramFolderScanResult scan_program_folders(const std::filesystem::path& folder, uint32_t max_depth,
                                             const Run& run);

// --- For searches that leave programs alone ---

inline constexpr ScanRefusals kSetAsideRefusals{
    .not_found = {"set_aside.not_found", "I can’t find {folder} anymore.",
                  Fixed("set_aside_error:not_found")},
    .is_protected = {"set_aside.protected", "Quorva doesn’t move files in {folder}: it is {reason}.",
                     Fixed("set_aside_error:protected:{reason}")},
    .inside_duplicates = {"set_aside.inside_duplicates",
                          "{folder} already holds files that were set aside. Choose the folder above it.",
                          Fixed("set_aside_error:inside_duplicates")}};
inline constexpr Phrase kInProgramFolder{
    "set_aside.program_folder",
    "{folder} is inside a folder that holds installed software, like a Steam library. Moving files there can "
    "break the programs, so I won’t set anything aside in it.",
    Fixed("set_aside_error:program_folder")};
void check_search_root(const std::filesystem::path& folder);  // Throws one of them.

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
