/*
 * Cuts and joins paths as plain text, without a look at the disk. folder_of and name_of return
 * views into their argument, so it must outlive them. The other functions climb with folder_of,
 * which stays at "/" once it is there.
 */
#include "rules/language/folders.h"

#include <algorithm>

#include "base/text.h"

namespace quorva::rules {
namespace {

// The slash behind the folder is needed, or "/a" would hold "/ab/c".
bool holds(std::string_view folder, std::string_view path) {
  return folder == "/" || (path.starts_with(folder) && path.substr(folder.size()).starts_with('/'));
}

}  // namespace

std::string_view folder_of(std::string_view path) {
  const size_t separator = path.rfind('/');
  return path.substr(0, separator == std::string_view::npos ? 0 : std::max<size_t>(separator, 1));
}

std::string_view name_of(std::string_view path) {
  // Without a separator rfind gives npos, and npos + 1 is 0, so the whole text is the name.
  return path.substr(path.rfind('/') + 1);
}

std::string path_in(std::string_view folder, std::string_view name) {
  return std::string(folder).append(folder.ends_with('/') ? "" : "/").append(name);
}

std::string normal_path(std::string_view path) {
  std::string normal = "/";
  for (const std::string_view name : split(path, '/')) {
    if (name == "..") {
      normal.resize(folder_of(normal).size());
    } else if (!name.empty() && name != ".") {
      normal.append(normal.size() > 1 ? "/" : "").append(name);
    }
  }
  return normal;
}

std::optional<std::string> common_parent_dir(const std::vector<std::string>& paths) {
  std::string_view common;
  for (const std::string& path : paths) {
    // A relative path would never be held, and the climb below would not end. With absolute ones
    // it ends at "/" at the latest: "/a/b/x" and "/a/c/y" give "/a".
    if (!path.starts_with('/')) continue;
    if (common.empty()) common = folder_of(path);
    while (!holds(common, path)) common = folder_of(common);
  }
  return common.empty() ? std::nullopt : std::optional<std::string>(common);
}

}  // namespace quorva::rules
