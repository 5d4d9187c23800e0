// Shows files to the person: in their file manager, or in the program that they open such files with.
#pragma once

#include <filesystem>

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kNoLongerThere{"files.no_longer_there", "That file is no longer at {file}"};
inline constexpr Phrase kFileGone{"files.gone", "File not found: {file}"};
inline constexpr Phrase kFileNotShown{"files.not_shown", "{cause}",
                                      Fixed("Failed to show the file in its folder: {cause}")};
inline constexpr Phrase kFileNotOpened{"files.not_opened", "{cause}", Fixed("Failed to open file: {cause}")};
inline constexpr Phrase kFolderNotOpened{"folder.not_opened", "{cause}",
                                         Fixed("Failed to open folder: {cause}")};

// Opens the file's folder with the file selected; where the desktop has nobody who can select, just the
// folder. Returns once that was begun. Throws Error.
void reveal_in_file_manager(const std::filesystem::path& file);

// Opens the file, or its folder when it is gone. Returns once that was begun. Throws Error.
void open_file(const std::filesystem::path& file);

}  // namespace quorva
