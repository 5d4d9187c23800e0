// Carries out a plan that the person has approved: copies its files to a backup, then moves them, each known
// to History. A stop puts back what has moved.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "sort/apply/apply_records.h"
#include "sort/apply/watchers.h"
#include "sort/plan/plan.h"

namespace quorva {

struct SortRequest {
  std::vector<SortingPlan> plan;
  std::filesystem::path folder;
  std::optional<std::string> prompt;
  std::optional<std::string> session_id;  // An entry of History with which this run goes on.
  BackupMode backup_mode = BackupMode::kAuto;
  bool is_unattended = false;                     // No person has approved this plan.
  std::vector<std::string> lasting_folders = {};  // See LedgerRun::Entry.
  // The person's own, from the sorted folder on: they go when the plan has left them empty. An undo makes
  // them again. Those that something watches stay.
  std::vector<std::string> emptied_folders = {};
  std::vector<Watcher> watchers = {};
};

// Throws Error, most often an ApplyError, when nothing was moved.
SortApplyResult run_apply_sort(Database& db, SortRequest request, const Run& run);

// Tells before that whether there will be a backup.
BackupPreflight preflight_sort_backup(Database& db, const std::vector<SortingPlan>& plan,
                                      const std::filesystem::path& folder);

}  // namespace quorva
