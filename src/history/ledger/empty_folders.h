// What an undo leaves empty goes. A folder that holds anything, also something hidden, stays.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

namespace quorva {

// Both answer how many they have removed.
uint32_t remove_empty_parent_dirs(std::vector<std::filesystem::path> folders);
// Also those above them, but never the root or what lies outside.
uint32_t remove_empty_dirs_under_root(const std::vector<std::filesystem::path>& folders,
                                      const std::filesystem::path& root);

}  // namespace quorva
