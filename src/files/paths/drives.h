// The lasting mark of drives: an unmounted one may leave an empty folder behind, or none, and only this tells
// such a folder from one that was emptied or deleted. Kept in the settings, so it outlives the program. Any
// thread may call; both ask the disk, which can take long for a share.
#pragma once

#include <filesystem>

#include "base/phrase.h"
#include "db/engine/database.h"

namespace quorva {

// What is put into an empty mount point disappears beneath the drive when that is back.
inline constexpr Phrase kDriveAway{"folder.drive_away",
                                   "The drive of {folder} is not connected. Connect it, then try again."};

// Whether the folder lies on a drive that was seen and isn't mounted now. False when the mark can't be read.
bool is_drive_away(Database& db, const std::filesystem::path& folder);

// For every folder that will be asked about, while it can be read. The drive that holds the home folder is
// none that goes away. A mark that can't be stored is logged.
void remember_drive_of(Database& db, const std::filesystem::path& folder);

// The person has chosen this folder as it is now: no drive is expected there any more.
void expect_no_drive_at(Database& db, const std::filesystem::path& folder);

}  // namespace quorva
