// Folders of files, as texts. A run asks these for each of many thousand files, where a
// std::filesystem::path would allocate for every name in it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva::rules {

std::string_view folder_of(std::string_view path);  // "/a" of "/a/b", "/" of "/a", empty of "a".
std::string_view name_of(std::string_view path);
std::string path_in(std::string_view folder, std::string_view name);

// Of an absolute path: without ".", ".." and needless separators. Links are not looked at.
std::string normal_path(std::string_view path);

// The deepest folder that holds all of these files. Only absolute paths count.
std::optional<std::string> common_parent_dir(const std::vector<std::string>& paths);

}  // namespace quorva::rules
