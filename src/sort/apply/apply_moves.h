// Puts files and folders that a person chose into folders that they chose, all below one folder. Names stay,
// and nothing is replaced.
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

// Folders that Spaces or automations watch stay where they are. Throws Error, most often an ApplyError, when
// nothing was moved because it can't be.
MoveResult run_apply_moves(Database& db, const WatchedFolders& spaces, const std::filesystem::path& folder,
                           const std::vector<MoveRequest>& moves, const std::optional<std::string>& prompt,
                           const Run& run);

// Why it would refuse a file of the folder, in a sentence; nothing when the file may go there. For moves that
// a model has proposed. Throws Error when nothing in the folder may move.
std::optional<Sentence> why_not_moved(const std::filesystem::path& folder, const MoveRequest& request);

}  // namespace quorva
