// Folders that were moved as a whole, and that a person has renamed since. The system keeps a number (inode)
// and the time of birth of each, whatever it is called.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/clock.h"

namespace quorva {

// Nothing where the file system keeps no time of birth: there, a new folder may get the number of an old one.
std::optional<std::string> folder_identity(const std::filesystem::path& folder);

std::optional<WallTime> folder_birth(const std::filesystem::path& folder);

// Where it lies now: there, or under another name beside it.
std::optional<std::filesystem::path> find_folder(const std::filesystem::path& place,
                                                 const std::string& identity);

}  // namespace quorva
