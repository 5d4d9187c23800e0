// Merges look-alike folders as the person has approved it: the files of each go into the one that stays, in
// the same subfolders, and what becomes empty goes, unless it is watched. History knows every file.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sort/apply/watchers.h"
#include "sort/tidy/folder_merge.h"

namespace quorva {

// `session_id` is an entry of History with which this run goes on. Throws a ConsolidationError.
ConsolidationResult apply_consolidation_plan(Database& db, const FolderConsolidationPlan& plan,
                                             const std::filesystem::path& folder,
                                             const std::vector<Watcher>& watchers,
                                             const std::optional<std::string>& session_id);

}  // namespace quorva
