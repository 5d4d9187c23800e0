// What an undo leaves empty goes. A folder that holds anything, also something hidden, stays.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "base/phrase.h"

namespace quorva {

// For Activity, when the folder's move is undone. The person may have removed it before.
inline constexpr Phrase kEmptyFolderGone{
    "undo.empty_folder_gone", "Quorva had made this folder. It was empty, and is no longer there."};

// Answers how many it has removed, and tells the identity of each. See `kGone` in
// db/ledger/renamed_folders.h.
uint32_t remove_empty_parent_dirs(std::vector<std::filesystem::path> folders,
                                  const std::function<void(const std::string& identity)>& after_each);

}  // namespace quorva
