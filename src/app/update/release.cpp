/*
 * Finds out whether the running program belongs to a release and whether that release's folder can
 * be replaced as a whole. The program's path leads to the folder, whose release.json gives the key
 * and the file list; the folder is then tested against the disk and against that list. The first
 * hindrance found becomes the reason in the answer.
 */
#include "app/update/release.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "base/error.h"
#include "os/file_store.h"

namespace quorva::update {
namespace fs = std::filesystem;
namespace {

struct ReleaseFile {
  std::string key;
  std::vector<std::string> files;
  static const json::Record record;
};
const json::Record ReleaseFile::record{
    "ReleaseFile",
    json::field("key", &ReleaseFile::key),
    json::field("files", &ReleaseFile::files),
};

// A folder on which a disk is mounted cannot be renamed.
bool can_be_swapped(const fs::path& folder) {
  struct stat own, above;
  const fs::path parent = folder.parent_path();
  // Renaming changes an entry of the parent, so that must be writable too. Different device
  // numbers mean that the folder is a mount point.
  return access(folder.c_str(), W_OK) == 0 && access(parent.c_str(), W_OK) == 0 &&
         stat(folder.c_str(), &own) == 0 && stat(parent.c_str(), &above) == 0 && own.st_dev == above.st_dev;
}

// The walk also meets release.json, so the list has to name that file as well. Paths are compared
// relative to the folder, such as "bin/quorva".
bool holds_only_its_files(const Release& release) {
  std::error_code unreadable;
  for (fs::recursive_directory_iterator entry(release.folder, unreadable), end; !unreadable && entry != end;
       entry.increment(unreadable)) {
    // Folders themselves don't count. The status is that of a link, not of its target, so a link
    // to a folder has to be in the list like a file.
    if (fs::is_directory(entry->symlink_status(unreadable))) continue;
    const std::string name = entry->path().lexically_relative(release.folder);
    if (std::ranges::find(release.files, name) == release.files.end()) return false;
  }
  // An error ends the loop early. A folder that was not read to its end counts as one with other
  // files.
  return !unreadable;
}

std::optional<Hindrance> hindrance_of(const fs::path& program) {
  const std::optional<Release> release = release_of(program);
  if (!release) return Hindrance::kNotARelease;
  if (!can_be_swapped(release->folder)) return Hindrance::kReadOnly;
  if (!holds_only_its_files(*release)) return Hindrance::kOtherFiles;
  return std::nullopt;
}

}  // namespace

const json::Record SelfUpdateCheck::record{
    "SelfUpdateCheck",
    json::field("viable", &SelfUpdateCheck::viable),
    json::field("reason", &SelfUpdateCheck::reason),
    json::field("appPath", &SelfUpdateCheck::app_path),
};

// For /opt/quorva/bin/quorva the folder is /opt/quorva. A program that doesn't stand in "bin" is
// no release, and nothing is read for it.
std::optional<Release> release_of(const fs::path& program) {
  if (program.parent_path().filename() != "bin") return std::nullopt;
  const fs::path folder = program.parent_path().parent_path();
  try {
    const std::optional<std::string> text = read_file(folder / "release.json");
    if (!text) return std::nullopt;
    auto stored = json::from_json<ReleaseFile>(std::string_view(*text));
    return Release{folder, std::move(stored.key), std::move(stored.files)};
  } catch (const Error&) {
    return std::nullopt;  // Unreadable or damaged. Without its key and its list, it must not be replaced.
  }
}

SelfUpdateCheck check_self_update(const fs::path& program) {
  const std::optional<Hindrance> hindrance = hindrance_of(program);
  return {!hindrance, hindrance, program.string()};
}

}  // namespace quorva::update
