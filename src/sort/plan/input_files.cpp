#include "sort/plan/input_files.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

constexpr size_t kMostSubfolders = 60;

// So many folders have all files above them in common.
size_t common_depth(std::span<const json::Value> files) {
  std::optional<std::vector<std::string_view>> common;
  for (const json::Value& file : files) {
    const std::string_view path = text_of(file, "path");
    if (path.empty()) continue;
    const std::vector<std::string_view> folders = folders_of(path);
    if (!common) common = folders;
    common->resize(std::ranges::mismatch(*common, folders).in1 - common->begin());
  }
  return common ? common->size() : 0;
}

bool folder_depth_order(const std::string& one, const std::string& other) {
  const auto depth = [](const std::string& folder) { return std::ranges::count(folder, '/'); };
  return std::pair(depth(one), std::string_view(one)) < std::pair(depth(other), std::string_view(other));
}

}  // namespace

std::vector<std::string_view> folders_of(std::string_view path) {
  std::vector<std::string_view> names = split(path, '/');
  names.pop_back();
  std::erase(names, "");
  return names;
}

std::string_view text_of(const json::Value& file, std::string_view key) {
  const json::Value* value = file.find(key);
  const std::string* text = value ? value->get<std::string>() : nullptr;
  return text ? std::string_view(*text) : std::string_view();
}

void add_relative_dirs(std::span<json::Value> files) {
  if (std::ranges::any_of(files,
                          [](const json::Value& file) { return !text_of(file, "relativeDir").empty(); }))
    return;
  const size_t common = common_depth(files);
  for (json::Value& file : files) {
    const std::vector<std::string_view> folders = folders_of(text_of(file, "path"));
    if (folders.size() <= common) continue;
    std::string below = join_segments(std::span(folders).subspan(common));
    (*file.get<json::Value::Object>())["relativeDir"] = std::move(below);
  }
}

std::vector<std::string> existing_subfolders(std::span<const json::Value> files) {
  const size_t common = common_depth(files);
  std::set<std::string> found;
  for (const json::Value& file : files) {
    const std::vector<std::string_view> folders = folders_of(text_of(file, "path"));
    for (size_t depth = common + 1; depth <= folders.size(); ++depth)
      found.insert(join_segments(std::span(folders).subspan(common, depth - common)));
  }
  std::vector<std::string> subfolders(found.begin(), found.end());
  std::ranges::sort(subfolders, folder_depth_order);
  subfolders.resize(std::min(subfolders.size(), kMostSubfolders));
  return subfolders;
}

std::map<std::string, std::string> relative_dir_by_path(std::span<const json::Value> files) {
  std::map<std::string, std::string> dirs;
  for (const json::Value& file : files) {
    const json::Value* path = file.find("path");
    const json::Value* dir = file.find("relativeDir");
    if (!path || !dir || !path->get<std::string>() || !dir->get<std::string>()) continue;
    dirs[*path->get<std::string>()] = *dir->get<std::string>();
  }
  return dirs;
}

std::string relative_ref_key(const json::Value& file) {
  std::string_view name = text_of(file, "name");
  if (name.empty()) name = text_of(file, "path");
  name = trim(name.substr(name.rfind('/') + 1));
  std::string_view dir = text_of(file, "relativeDir");
  if (dir.empty()) return std::string(name);
  while (dir.ends_with('/')) dir.remove_suffix(1);
  return std::string(dir).append("/").append(name);
}

}  // namespace quorva
