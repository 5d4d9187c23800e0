#include "sort/planners/look_alikes.h"

#include <algorithm>
#include <iterator>
#include <system_error>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_paths.h"

namespace quorva {
namespace fs = std::filesystem;

LookAlikes::LookAlikes(fs::path sorted_folder, std::string_view wish)
    : sorted_folder_(std::move(sorted_folder)), wish_(to_lower(wish)) {}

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
  if (fs::exists(sorted_folder_ / *folder.begin(), missing)) return false;
  for (fs::path above = sorted_folder_.parent_path(); above.has_relative_path(); above = above.parent_path())
    if (fs::is_directory(above / folder, missing)) return true;
  return false;
}

}  // namespace quorva
