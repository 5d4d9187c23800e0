// Reading what a file holds, piece by piece. It never waits for the other end of a pipe, and never fetches
// anything from a cloud.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "os/file_descriptor.h"

namespace quorva {

// Empty when it is no regular file whose content lies on this computer.
FileDescriptor open_content(const std::filesystem::path& file);

// As many bytes as fit, fewer only at the end of the file; nothing when the disk fails.
std::optional<std::string_view> read_piece(int file, std::vector<char>& bytes);

}  // namespace quorva
