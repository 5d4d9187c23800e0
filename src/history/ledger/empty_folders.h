// What an undo leaves empty goes. A folder that holds anything, also something hidden, stays.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

#include "base/phrase.h"

namespace quorva {

// For Activity, when the folder's move is undone. The person may have removed it before.
inline constexpr Phrase kEmptyFolderGone{
    "undo.empty_folder_gone", "Quorva had made this folder. It was empty, and is no longer there."};

// Answers how many it has removed.
uint32_t remove_empty_parent_dirs(std::vector<std::filesystem::path> folders);

}  // namespace quorva
