/*
 * Decides what in a Space counts, by the name rules of the folder scan, a few more for editors'
 * copies, and the marks of a checkout.
 */
#include "spaces/watching/watchable.h"

#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "files/read/folder_scan.h"

namespace quorva::spaces {

bool is_watchable_name(std::string_view file_name) {
  const bool is_editors_copy =
      file_name.ends_with('~') || (file_name.starts_with('#') && file_name.ends_with('#'));
  return !is_editors_copy && is_scanned_name(file_name, FileKind::kFile);
}

TreeChoice watched_subfolders() {
  return {.enters =
              [](std::string_view name) {
                return is_reserved_folder_name(name) || is_scanned_name(name, FileKind::kFolder);
              },
          .shuts_its_folder = is_checkout_mark};
}

bool lies_in_checkout(const std::filesystem::path& file, const std::filesystem::path& space_folder) {
  const std::filesystem::path way = relative_path_under(file.parent_path(), space_folder).value_or("");
  std::filesystem::path folder = space_folder;
  for (const std::filesystem::path& name : way) {
    // `folder` grows by one name each round: for /s/a/b/f.txt in /s it asks about /s/a, then
    // /s/a/b. Without a relative path there is nothing to walk, and the answer is false.
    if (is_checkout(folder /= name)) return true;
  }
  return false;
}

}  // namespace quorva::spaces
