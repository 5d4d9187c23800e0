/*
 * Goes through three standard folders in a fixed order and suggests those in which a sort would
 * find files. Protected paths are dropped before anything is counted, and a folder without such
 * files is left out.
 */
#include "files/read/onboarding_folders.h"

#include <filesystem>

#include "files/paths/protected_folders.h"
#include "files/read/folder_scan.h"
#include "files/read/walk.h"
#include "os/user_folders.h"

namespace quorva {
namespace {

// As many as a sort of the folder would take.
uint64_t count_sortable_files(const std::filesystem::path& folder) {
  uint64_t count = 0;
  // Subfolders are shown at this depth but not entered. What can't be read arrives as an entry
  // that is no file, so a folder that can't be listed counts 0 and isn't suggested.
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    if (entry.kind == FileKind::kFile && is_scanned_name(entry.name(), entry.kind)) ++count;
    return WalkStep::kOn;
  });
  return count;
}

}  // namespace

std::vector<OnboardingFolder> suggest_onboarding_folders() {
  constexpr std::pair<const char*, UserFolder> kFolders[] = {{"Downloads", UserFolder::kDownloads},
                                                             {"Desktop", UserFolder::kDesktop},
                                                             {"Documents", UserFolder::kDocuments}};
  std::vector<OnboardingFolder> suggested;
  for (const auto& [name, folder] : kFolders) {
    const std::filesystem::path path = user_folder(folder);
    if (classify_protected_folder(path))
      continue;  // Whoever has no such folder has the home folder in its place.
    const uint64_t count = count_sortable_files(path);
    if (count > 0) suggested.push_back({name, path.native(), count});
  }
  return suggested;
}

const json::Record OnboardingFolder::record{
    "OnboardingFolder",
    json::field("name", &OnboardingFolder::name),
    json::field("path", &OnboardingFolder::path),
    json::field("fileCount", &OnboardingFolder::file_count),
};

}  // namespace quorva
