// Folders that only their owner may enter: ~/.quorva and the program's data folder.
#pragma once

#include <filesystem>

namespace quorva {

// Makes the folder and those above it that are missing, closed to others from the first moment. Throws Error.
void make_private_dir(const std::filesystem::path& folder);

// Takes every right of others from the folder and all that lies in it, and answers how many items had one.
// Links are not followed; what cannot be changed is left as it is.
int harden_private_dir(const std::filesystem::path& folder);

}  // namespace quorva
