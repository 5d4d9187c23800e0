// Where the files of a sort lie to each other.
#pragma once

#include <cstddef>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/input_file.h"

namespace quorva {

// The names of the folders above the file.
std::vector<std::string_view> folders_of(std::string_view path);

// Gives files their folder below the sorted one, or else below the one that all have in common: without it,
// equal names in two folders cannot be told apart. Does nothing when one of them has a folder already.
void add_relative_dirs(std::span<InputFile> files, std::string_view sorted_folder = {});

// Of the files that have both; of equal paths the last counts.
std::map<std::string, std::string> relative_dir_by_path(std::span<const InputFile> files);

// The folders between the one that all files have in common and each of them, and `others` that lie there,
// too; the shallow ones first. No more than can be shown to a model that writes them all anew.
inline constexpr size_t kMostSubfolders = 60;
std::vector<std::string> existing_subfolders(std::span<const InputFile> files,
                                             std::span<const std::string> others = {});

// What a model is asked to call the file: "Letters/plan.txt".
std::string relative_ref_key(const InputFile& file);

}  // namespace quorva
