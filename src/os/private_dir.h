// Folders that only their owner may enter: ~/.quorva and the program's data folder.
#pragma once

#include <filesystem>

namespace quorva {

// Makes the folder and those above it that are missing, closed to others from the first moment. Throws Error.
void make_private_dir(const std::filesystem::path& folder);

// Takes every right of others from the folder and all that lies in it, and answers how many items had one.
// Links are not followed; what cannot be changed is left as it is. `kept` is a folder in it that is closed
// itself, but in which everything keeps its rights.
int harden_private_dir(const std::filesystem::path& folder, const std::filesystem::path& kept = {});

}  // namespace quorva
