/*
 * Finds the folders that programs live in, so that files there are left where they are.
 * ProgramFolders reduces each finding to the first part of its relative path, and
 * scan_program_folders fills one while it walks. must_stay_together asks a simpler question about
 * a single folder and ends its walk at the first hit.
 */
#include "sort/tidy/program_folders.h"

#include <algorithm>

#include "files/paths/skip_rules.h"
#include "files/read/walk.h"

namespace quorva {
namespace fs = std::filesystem;

const json::Record ProgramFolderScanResult::record{
    "ProgramFolderScanResult",
    json::field("folders", &ProgramFolderScanResult::folders),
    json::field("rootLibraries", &ProgramFolderScanResult::root_libraries),
    json::field("cancelled", &ProgramFolderScanResult::cancelled),
};

namespace {

// "a/b/c" gives "a". Without a slash, find answers npos and the whole path comes back.
std::string_view first_name(std::string_view path) {
  return path.substr(0, path.find('/'));
}

}  // namespace

void check_search_root(const fs::path& folder) {
  check_scan_root(folder, kSetAsideRefusals);
  if (path_has_program_folder(folder))
    throw Error(kInProgramFolder, {{"folder", folder.filename().native()}});
}

// An entry that can't be read doesn't count as a program, and the walk goes on.
bool must_stay_together(const fs::path& folder) {
  bool found = false;
  walk(folder, {}, [&](const WalkEntry& entry) {
    if (entry.error) return WalkStep::kOn;
    const std::string_view name = entry.name();
    if (entry.kind == FileKind::kFolder) {
      // The name is tested for a program before the test for packages, since a skipped folder is
      // not looked into.
      found = is_program_folder_name(name);
      if (!found && (is_app_library_name(name) || is_checkout(entry.path))) return WalkStep::kSkip;
    } else {
      found =
          entry.kind == FileKind::kFile && (is_program_library_file(name) || is_catalog_database_file(name));
    }
    return found ? WalkStep::kStop : WalkStep::kOn;
  });
  return found;
}

void ProgramFolders::add_folder(std::string_view path) {
  names_.emplace(first_name(path));
}

// A library in "games/x/lib" takes out all of "games". One right in the searched folder has no
// such folder to name, so it is just counted.
void ProgramFolders::add_library(std::string_view path) {
  if (first_name(path) == path) {
    ++root_libraries_;
  } else {
    add_folder(path);
  }
}

bool ProgramFolders::hold(std::string_view path) const {
  return names_.contains(first_name(path));
}

ProgramFolderScanResult scan_program_folders(const fs::path& folder, uint32_t max_depth, const Run& run) {
  check_search_root(folder);
  ProgramFolders programs;
  // A depth of 0 is raised to 1, so the entries right in the folder are looked at in any case.
  walk(folder, {.max_depth = std::max(max_depth, 1u), .one_volume = true}, [&](const WalkEntry& entry) {
    if (run.stopped()) return WalkStep::kStop;
    if (entry.error) return WalkStep::kOn;
    const std::string_view path = entry.path_within(folder);
    if (entry.kind == FileKind::kFile && is_program_library_file(entry.name())) programs.add_library(path);
    if (entry.kind != FileKind::kFolder) return WalkStep::kOn;

    // Once something below "games" was found, further folders in it are skipped, as they could add
    // nothing but the same name.
    if (programs.hold(path) || classify_walk_folder(entry.path) != WalkFolder::kEnter) return WalkStep::kSkip;
    if (!is_program_folder_name(entry.name())) return WalkStep::kOn;
    programs.add_folder(path);
    return WalkStep::kSkip;
  });
  return {{programs.names().begin(), programs.names().end()}, programs.root_libraries(), run.stopped()};
}

}  // namespace quorva
