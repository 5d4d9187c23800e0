// What stands in the "manifest.json" of a backup. Older versions and other computers wrote some of them, so a
// member that is missing or of another type is no error by itself.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "json/value.h"

namespace quorva {

// In the folder of a backup.
inline constexpr std::string_view kBackupManifest = "manifest.json";
inline constexpr std::string_view kBackupFiles = "files";
inline constexpr std::string_view kBackupGrows = ".unfinished";  // As long as files are being added to it.

std::optional<std::string> text_member(const json::Value& object, std::string_view key);
std::optional<uint64_t> count_member(const json::Value& object, std::string_view key);

// The files that it names, each an object with "path" and more.
const json::Value::Array& manifest_files(const json::Value& manifest);

// A path of a manifest or an archive as one that can't lead out of a folder: without "/" in front, "." and
// "..". Empty when nothing is left.
std::filesystem::path plain_relative_path(const std::filesystem::path& path);

// Where the copy of such a file lies below "files"; empty when the manifest names no usable place.
std::filesystem::path place_in_backup(const json::Value& file);

}  // namespace quorva
