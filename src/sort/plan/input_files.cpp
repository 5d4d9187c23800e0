/*
 * Works out from whole paths how files lie to each other. common_depth counts the leading folders
 * that they share, and the functions for relative folders and subfolders cut these off.
 * add_relative_dirs writes its result into the JSON of the files, where relative_dir_by_path and
 * relative_ref_key read it, so it has to run before them if the folders are to come from the
 * paths.
 */
#include "sort/plan/input_files.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

// So many folders have all files above them in common.
size_t common_depth(std::span<const InputFile> files) {
  // Unset until a file has a path, which is not the same as having nothing in common.
  std::optional<std::vector<std::string_view>> common;
  for (const InputFile& file : files) {
    const std::string_view path = file.path();
    if (path.empty()) continue;
    const std::vector<std::string_view> folders = folders_of(path);
    if (!common) common = folders;
    // Can only shrink: "/a/b/x" and "/a/c/y" leave "a", so the depth is 1. A single file has all
    // its own folders in common.
    common->resize(std::ranges::mismatch(*common, folders).in1 - common->begin());
  }
  return common ? common->size() : 0;
}

bool folder_depth_order(const std::string& one, const std::string& other) {
  const auto depth = [](const std::string& folder) { return std::ranges::count(folder, '/'); };
  // The number of slashes decides first, then the text: "Z" comes before "A/B".
  return std::pair(depth(one), std::string_view(one)) < std::pair(depth(other), std::string_view(other));
}

}  // namespace

std::vector<std::string_view> folders_of(std::string_view path) {
  std::vector<std::string_view> names = split(path, '/');
  // The last name is the file. A path that ends with a slash has an empty one there, so all its
  // folders stay.
  names.pop_back();
  std::erase(names, "");
  return names;
}

void add_relative_dirs(std::span<InputFile> files, std::string_view sorted_folder) {
  if (std::ranges::any_of(files, [](const InputFile& file) { return !file.relative_dir().empty(); })) return;
  // The slash keeps "Docs2/a.txt" from lying in "Docs".
  const std::string above = std::string(sorted_folder) + "/";
  const bool lie_in_it = !sorted_folder.empty() && std::ranges::all_of(files, [&](const InputFile& file) {
    return file.path().starts_with(above);
  });
  // One file outside the sorted folder is enough to measure all of them by what they share.
  const size_t common = lie_in_it ? folders_of(above).size() : common_depth(files);
  for (InputFile& file : files) {
    const std::vector<std::string_view> folders = folders_of(file.path());
    // A file directly in that folder gets no entry, and its relative_dir() stays empty.
    if (folders.size() <= common) continue;
    std::string below = join_segments(std::span(folders).subspan(common));
    (*file.facts().get<json::Value::Object>())["relativeDir"] = std::move(below);
  }
}

std::vector<std::string> existing_subfolders(std::span<const InputFile> files,
                                             std::span<const std::string> others) {
  const size_t common = common_depth(files);
  std::set<std::string> found(others.begin(), others.end());
  for (const InputFile& file : files) {
    const std::vector<std::string_view> folders = folders_of(file.path());
    // Adds the folders on the way, too: "a/b/c" with one in common gives "b" and "b/c". The set
    // drops those that other files or `others` brought already.
    for (size_t depth = common + 1; depth <= folders.size(); ++depth)
      found.insert(join_segments(std::span(folders).subspan(common, depth - common)));
  }
  std::vector<std::string> subfolders(found.begin(), found.end());
  std::ranges::sort(subfolders, folder_depth_order);
  // Sorted before it is cut, so the deepest folders are the ones that go.
  subfolders.resize(std::min(subfolders.size(), kMostSubfolders));
  return subfolders;
}

std::map<std::string, std::string> relative_dir_by_path(std::span<const InputFile> files) {
  std::map<std::string, std::string> dirs;
  for (const InputFile& file : files) {
    // Asks the JSON itself, since relative_dir() can't tell an empty folder from a missing one. An
    // empty one is recorded here.
    const json::Value* path = file.facts().find("path");
    const json::Value* dir = file.facts().find("relativeDir");
    if (!path || !dir || !path->get<std::string>() || !dir->get<std::string>()) continue;
    dirs[*path->get<std::string>()] = *dir->get<std::string>();
  }
  return dirs;
}

std::string relative_ref_key(const InputFile& file) {
  std::string_view name = file.name();
  if (name.empty()) name = file.path();
  // Without a slash, rfind gives npos, and adding 1 makes it 0: the name stays whole.
  name = name.substr(name.rfind('/') + 1);
  std::string_view dir = file.relative_dir();
  if (dir.empty()) return std::string(name);
  while (dir.ends_with('/')) dir.remove_suffix(1);
  return std::string(dir).append("/").append(name);
}

}  // namespace quorva
