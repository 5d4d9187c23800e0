// Shows files in the person's file manager.
#pragma once

#include <filesystem>

namespace quorva {

// Opens the file's folder with the file selected; where the desktop has nobody who can select, just the
// folder. Returns once that was begun. Throws Error.
void reveal_in_file_manager(const std::filesystem::path& file);

}  // namespace quorva
