// What the system tells about a file without reading it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

namespace quorva {

// A file that has a size but nothing on this disk: its content
// lies with a cloud service, and reading it would fetch it.
bool is_cloud_placeholder(const std::filesystem::path& file);

// When the file was created, in whole seconds since 1970. Not every file system keeps it.
std::optional<int64_t> birth_epoch(const std::filesystem::path& file);

}  // namespace quorva
