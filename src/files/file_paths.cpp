#include "files/file_paths.h"

#include <algorithm>

#include "files/folder_tests.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

std::optional<fs::path> rest_behind(const fs::path& path, const fs::path& folder) {
  const auto [rest, folder_rest] = std::mismatch(path.begin(), path.end(), folder.begin(), folder.end());
  // A separator at the end of a folder makes an empty last part.
  if (folder_rest != folder.end() && !folder_rest->empty()) return std::nullopt;
  fs::path relative;
  for (auto part = rest; part != path.end(); ++part) relative /= *part;
  return relative;
}

}  // namespace

std::optional<fs::path> relative_path_under(const fs::path& path, const fs::path& folder) {
  if (auto relative = rest_behind(path.lexically_normal(), folder.lexically_normal())) return relative;
  std::error_code unknown;  // The file itself may be gone; the folders above it tell enough.
  const fs::path resolved = fs::weakly_canonical(path, unknown);
  const fs::path resolved_folder = fs::weakly_canonical(folder, unknown);
  if (resolved.empty() || resolved_folder.empty()) return std::nullopt;
  return rest_behind(resolved, resolved_folder);
}

bool path_inside_duplicates(const fs::path& path, const fs::path& folder) {
  const fs::path from_there = relative_path_under(path, folder).value_or(path);
  return path_is_inside_duplicates_folder(("/" / from_there.parent_path()).native());
}

}  // namespace quorva
