// Opens people's files for reading. Only regular ones: a pipe or a device could hold the program for ever.
// Where the system allows it (O_NOATIME), reading leaves the file's access time alone, which then still tells
// when a person last opened it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>

#include "os/file_descriptor.h"

namespace quorva {

FileDescriptor open_regular_file(const std::filesystem::path& file);  // Throws Error with the reason.
// Empty instead; errno tells why, ESPIPE for a pipe or a device.
FileDescriptor try_open_regular_file(const std::filesystem::path& file);

uint64_t size_of(const FileDescriptor& file);

// So many bytes from that place, fewer at the file's end. Throws Error when the disk fails.
std::string read_at(const FileDescriptor& file, uint64_t place, size_t count);

}  // namespace quorva
