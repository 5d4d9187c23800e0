/*
 * Finds planned folders that would repeat a place outside of the sorted folder which the person's
 * words name. has keeps its answer for each target, so a later change on the disk goes unnoticed
 * by the same object. look compares names first and turns to the disk when all levels of the path
 * occur in the wish.
 */
#include "sort/planners/look_alikes.h"

#include <algorithm>
#include <iterator>
#include <system_error>

#include "base/text.h"
#include "sort/plan/folder_paths.h"

namespace quorva {
namespace fs = std::filesystem;

LookAlikes::LookAlikes(const SortToPlan& sort)
    : sorted_folder_(sort.folder),
      wish_(to_lower(sort.prompt + "\n" + sort.change)),
      is_change_(!sort.change.empty()) {
  for (const std::string& folder : sort.existing_folders) own_.add(folder);
}

bool LookAlikes::has(const std::string& target) {
  if (sorted_folder_.empty()) return false;
  const auto [known, is_new] = known_.try_emplace(target);
  if (is_new) known->second = look(sanitize_target_folder(sorted_folder_, target));
  return known->second;
}

bool LookAlikes::look(const fs::path& folder) const {
  const auto is_named = [&](const fs::path& name) {
    return wish_.find(to_lower(name.native())) != std::string::npos;
  };
  if (std::distance(folder.begin(), folder.end()) < 2 || !std::ranges::all_of(folder, is_named)) return false;
  std::error_code missing;
  const fs::path& first = *folder.begin();
  if (fs::exists(sorted_folder_ / first, missing)) return false;
  const fs::path meant = is_change_ && !own_.has(first.native()) ? first : folder;
  // For a sorted folder /home/a/Desktop this looks in /home/a and then in /home. It ends at the
  // root, which has no relative path.
  for (fs::path above = sorted_folder_.parent_path(); above.has_relative_path(); above = above.parent_path())
    if (fs::is_directory(above / meant, missing)) return true;
  return false;
}

}  // namespace quorva
