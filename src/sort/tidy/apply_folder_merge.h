// Merges look-alike folders as the person has approved it: the files of each go into the one that stays, in
// the same subfolders, and what becomes empty goes. History knows every file.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "db/engine/database.h"
#include "sort/tidy/folder_merge.h"

namespace quorva {

// `session_id` is an entry of History with which this run goes on. Throws a ConsolidationError.
ConsolidationResult apply_consolidation_plan(Database& db, const FolderConsolidationPlan& plan,
                                             const std::filesystem::path& folder,
                                             const std::optional<std::string>& session_id);

}  // namespace quorva
