// Gives files and folders that a person chose new names where they lie. Nothing is replaced.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "files/paths/watched_folders.h"
#include "sort/apply/apply_records.h"

namespace quorva {

// All lie below the folder. Folders that Spaces or automations watch keep their names. Throws Error, most
// often an ApplyError, when nothing was renamed because it can't be.
RenameResult run_apply_renames(Database& db, const WatchedFolders& spaces,
                               const std::filesystem::path& folder, const std::vector<RenameRequest>& renames,
                               const std::optional<std::string>& prompt, const Run& run);

}  // namespace quorva
