// The files of a sort as pages send them: JSON objects with "path", "name", "relativeDir" and whatever else
// is known about them.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "json/value.h"

namespace quorva {

// Empty when the object has no such text.
std::string_view text_of(const json::Value& file, std::string_view key);

// The names of the folders above the file.
std::vector<std::string_view> folders_of(std::string_view path);

// Gives files their folder below the one that all have in common: without it, equal names in two folders
// cannot be told apart. Does nothing when one of them has a folder already.
void add_relative_dirs(std::span<json::Value> files);

// Of the files that have both; of equal paths the last counts.
std::map<std::string, std::string> relative_dir_by_path(std::span<const json::Value> files);

// The folders between the one that all files have in common and each of them, the shallow ones first. At most
// 60: they are there to be shown to a model.
std::vector<std::string> existing_subfolders(std::span<const json::Value> files);

// What a model is asked to call the file: "Letters/plan.txt".
std::string relative_ref_key(const json::Value& file);

}  // namespace quorva
