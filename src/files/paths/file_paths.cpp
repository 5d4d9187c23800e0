#include "files/paths/file_paths.h"

#include <algorithm>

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

}  // namespace quorva
