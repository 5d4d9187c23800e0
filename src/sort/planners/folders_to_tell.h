// Which of many folders a question names. A model uses those that it knows, and makes the others anew.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "sort/plan/input_file.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {

inline constexpr size_t kMostFoldersToTell = 400;  // A folder takes some 8 tokens.

// All of them while there is room. Else the upper ones, and those below that share a word with these files.
std::vector<std::string> folders_to_tell(std::vector<std::string> folders, std::span<const InputFile> files,
                                         const FileContexts& contexts, size_t room);

}  // namespace quorva
