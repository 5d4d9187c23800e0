// What an undo leaves empty goes. A folder that holds anything, also something hidden, stays.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

namespace quorva {

// Answers how many it has removed.
uint32_t remove_empty_parent_dirs(std::vector<std::filesystem::path> folders);

}  // namespace quorva
