// Carries out a pending run, once: first the Space's rules, for real, then the model's moves as a sort of
// their own. Each half has its backup and its entries in History.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ai_step/store/records.h"
#include "base/phrase.h"
#include "rules/run/automation_guard.h"
#include "sort/apply/apply_records.h"
#include "spaces/list/space_state.h"

namespace quorva::ai_step {

inline constexpr Phrase kDriveAway{"ai_step.drive_away",
                                   "The drive of this folder is not connected, so nothing was moved."};
inline constexpr Phrase kRulesChanged{
    "ai_step.rules_changed",
    "The rules have changed since this preview, so nothing was moved. Run a new preview.",
    Fixed("The automations have changed since this preview, so nothing was moved. Run a new preview.")};

inline constexpr Phrase kNoBackup{"ai_step.no_backup",
                                  "The backup before moving failed, so the AI moves did not run. Run a new "
                                  "preview to try again, or turn off pre-sort backups in Settings.",
                                  Fixed("{details}")};
inline constexpr Phrase kApplyStopped{
    "ai_step.apply_stopped", "This was stopped while it waited for other work on your files to finish.",
    Fixed("Stopped")};

// Another folder than the one that the model proposed.
struct RowOverride {
  std::string row_id;
  std::string target_relative;
  static const json::Record record;
};

struct ApplyRequest {
  std::string run_id;
  std::optional<std::vector<std::string>> row_ids = {};  // Nothing: all of them.
  std::vector<RowOverride> overrides = {};
  BackupMode backup_mode = BackupMode::kAuto;
  bool is_unattended = false;  // An automatic apply. Pages cannot set it.
  static const json::Record record;
};

// The caller holds a file operation (files/move/running_operations.h), so that no undo comes between the
// halves. An Error means that the run could not be claimed and nothing has changed; what goes wrong after
// that is told in the result. A run whose rules are no longer those that were shown is dismissed.
AiStepApplyResult apply_ai_step_run(Database& db, const spaces::SpaceState& spaces,
                                    rules::AutomationGuards& guards, const ApplyRequest& request,
                                    const Run& run);

}  // namespace quorva::ai_step
