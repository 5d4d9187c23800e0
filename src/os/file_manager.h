// Shows files to the person: in their file manager, or in the program that they open such files with.
#pragma once

#include <filesystem>

namespace quorva {

// Opens the file's folder with the file selected; where the desktop has nobody who can select, just the
// folder. Returns once that was begun. Throws Error.
void reveal_in_file_manager(const std::filesystem::path& file);

// Opens the file, or its folder when it is gone. Returns once that was begun. Throws Error.
void open_file(const std::filesystem::path& file);

}  // namespace quorva
