// Tells the person, before a plan is applied, whether its files will be backed up and how large that is.
#pragma once

#include <filesystem>
#include <vector>

#include "db/database.h"
#include "sort/apply_records.h"
#include "sort/plan.h"

namespace quorva {

BackupPreflight preflight_sort_backup(Database& db, const std::vector<SortingPlan>& plan,
                                      const std::filesystem::path& folder);

}  // namespace quorva
