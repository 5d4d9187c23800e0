/*
 * Compares paths part by part, first as they are written and then with their links resolved, and
 * finds the existing spelling of folder names. relative_path_under() asks the disk only when the
 * text alone gives no answer. way_as_spelled_there() walks down one name at a time and lists a
 * folder only for a name beyond ASCII that isn't there as written.
 */
#include "files/paths/file_paths.h"

#include <algorithm>

#include "base/composed.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

std::optional<fs::path> rest_behind(const fs::path& path, const fs::path& folder) {
  // Whole names are compared, so "/a/bc" doesn't lie under "/a/b".
  const auto [rest, folder_rest] = std::mismatch(path.begin(), path.end(), folder.begin(), folder.end());
  // A separator at the end of a folder makes an empty last part.
  if (folder_rest != folder.end() && !folder_rest->empty()) return std::nullopt;
  fs::path relative;
  for (auto part = rest; part != path.end(); ++part) relative /= *part;
  return relative;
}

// `name`, or that of the folder which looks the same.
fs::path name_there(const fs::path& folder, const fs::path& name) {
  const bool is_plain = std::ranges::all_of(name.native(), [](unsigned char c) { return c < 0x80; });
  std::error_code unknown;
  // ASCII has no accents to compose. An exact match wins, even a dangling symlink, as the link
  // itself is asked.
  if (is_plain || fs::exists(fs::symlink_status(folder / name, unknown))) return name;
  const std::string wanted = composed(name.native());
  for (fs::directory_iterator entry(folder, unknown), end; !unknown && entry != end;
       entry.increment(unknown)) {
    // Separate from `unknown`, so that one unreadable entry doesn't end the search.
    std::error_code gone;
    if (composed(entry->path().filename().native()) == wanted && entry->is_directory(gone))
      return entry->path().filename();
  }
  return name;
}

}  // namespace

fs::path resolve_links(const fs::path& path) {
  std::error_code unknown;
  return fs::weakly_canonical(path, unknown);
}

std::optional<fs::path> relative_path_under(const fs::path& path, const fs::path& folder) {
  if (auto relative = rest_behind(path.lexically_normal(), folder.lexically_normal())) return relative;
  const fs::path real = resolve_links(path);
  const fs::path real_folder = resolve_links(folder);
  if (real.empty() || real_folder.empty()) return std::nullopt;
  return rest_behind(real, real_folder);
}

fs::path way_as_spelled_there(const fs::path& folder, const fs::path& way) {
  fs::path place = folder, spelled;
  for (const fs::path& name : way) {
    const fs::path there = name_there(place, name);
    place /= there;
    spelled /= there;
  }
  return spelled;
}

}  // namespace quorva
