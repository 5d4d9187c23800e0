/*
 * Reads fields of files given as JSON objects and works out where each file lies below the folders
 * that they share. add_relative_dirs writes "relativeDir" into the files, while
 * relative_dir_by_path and relative_ref_key only read it. So input that comes without it has to
 * pass through add_relative_dirs first.
 */
#include "sort/input_files.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "sort/folder_templates.h"

namespace quorva {
namespace {

// The names of the folders above the file.
std::vector<std::string_view> folders_of(std::string_view path) {
  std::vector<std::string_view> names = split(path, '/');
  names.pop_back();
  // Without the empty names, a slash at the front or a doubled one doesn't count as a folder.
  std::erase(names, "");
  return names;
}

}  // namespace

// The view points into the file's own string, so it must not outlive that value or a change to it.
std::string_view text_of(const json::Value& file, std::string_view key) {
  const json::Value* value = file.find(key);
  const std::string* text = value ? value->get<std::string>() : nullptr;
  return text ? std::string_view(*text) : std::string_view();
}

void add_relative_dirs(std::span<json::Value> files) {
  const auto has = [](std::string_view key) {
    return [key](const json::Value& file) { return !text_of(file, key).empty(); };
  };
  // One file that has it already is enough to leave them all as they came.
  if (std::ranges::any_of(files, has("relativeDir"))) return;
  const auto first = std::ranges::find_if(files, has("path"));
  if (first == files.end()) return;

  const std::string path(text_of(*first, "path"));
  std::vector<std::string_view> common = folders_of(path);
  for (const json::Value& file : files) {
    if (!has("path")(file)) continue;
    const std::vector<std::string_view> folders = folders_of(text_of(file, "path"));
    // "/a/b/x.pdf" and "/a/c/y.pdf" leave only "a" here, so the files get "b" and "c" below.
    common.resize(std::ranges::mismatch(common, folders).in1 - common.begin());
  }
  for (json::Value& file : files) {
    const std::vector<std::string_view> folders = folders_of(text_of(file, "path"));
    // A file right in the shared folder gets no "relativeDir", nor does one without a path.
    if (folders.size() <= common.size()) continue;
    std::string below = join_segments(std::span(folders).subspan(common.size()));
    (*file.get<json::Value::Object>())["relativeDir"] = std::move(below);
  }
}

std::map<std::string, std::string> relative_dir_by_path(std::span<const json::Value> files) {
  std::map<std::string, std::string> dirs;
  for (const json::Value& file : files) {
    const json::Value* path = file.find("path");
    const json::Value* dir = file.find("relativeDir");
    if (!path || !dir || !path->get<std::string>() || !dir->get<std::string>()) continue;
    // Of two files with the same path, the later one wins.
    dirs[*path->get<std::string>()] = *dir->get<std::string>();
  }
  return dirs;
}

std::string relative_ref_key(const json::Value& file) {
  std::string_view name = text_of(file, "name");
  if (name.empty()) name = text_of(file, "path");
  // Without a slash, rfind gives npos, and npos + 1 is 0, so the whole name stays.
  name = trim(name.substr(name.rfind('/') + 1));
  std::string_view dir = text_of(file, "relativeDir");
  if (dir.empty()) return std::string(name);
  while (dir.ends_with('/')) dir.remove_suffix(1);
  return std::string(dir).append("/").append(name);
}

}  // namespace quorva
