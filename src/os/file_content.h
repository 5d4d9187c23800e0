// Reads people's files. Only regular ones are read: a pipe or a device could hold the program for ever.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>

namespace quorva {

// At most so many bytes from its beginning. Throws Error with the system's reason.
std::string read_beginning(const std::filesystem::path& file, size_t most = SIZE_MAX);

}  // namespace quorva
