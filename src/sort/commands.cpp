#include "sort/commands.h"

#include <fmt/format.h>

#include "account/analytics.h"
#include "base/panic.h"
#include "sort/apply_error.h"
#include "sort/apply_moves.h"
#include "sort/apply_renames.h"
#include "sort/apply_sort.h"
#include "sort/progress.h"

namespace quorva {
namespace {

// Pages read every refusal of such a command as an ApplyError.
template <class Work>
auto with_apply_errors(std::string_view name, Work work) {
  try {
    return work();
  } catch (const RecordError&) {
    throw;
  } catch (const Error& error) {
    throw apply_error(ApplyInternalError{error.what()});
  } catch (const std::exception& fault) {
    write_panic_log();
    throw apply_error(ApplyInternalError{fmt::format("{} task failed: {}", name, fault.what())});
  }
}

void add_apply_commands(CommandTable& table) {
  table
      .disk_task("apply_sort",
                 {"db", "analytics", "plan", "basePath", "prompt", "sessionId", "taskId?", "backupMode"},
                 [](Database& db, AnalyticsService& analytics, std::vector<SortingPlan> plan,
                    std::string base_path, std::optional<std::string> prompt,
                    std::optional<std::string> session_id, Run run, std::optional<std::string> backup_mode) {
                   return with_apply_errors("Sort", [&] {
                     return run_apply_sort(db, analytics,
                                           {.plan = std::move(plan),
                                            .folder = std::move(base_path),
                                            .prompt = std::move(prompt),
                                            .session_id = std::move(session_id),
                                            .backup_mode = backup_mode.value_or("auto")},
                                           run);
                   });
                 })
      .refuses_with<ApplyError>();
  table
      .disk_task("apply_moves", {"db", "spaces", "basePath", "moves", "prompt", "taskId?"},
                 [](Database& db, WatchedFolders& spaces, std::string base_path,
                    std::vector<MoveRequest> moves, std::optional<std::string> prompt, Run run) {
                   return with_apply_errors(
                       "Move", [&] { return run_apply_moves(db, spaces, base_path, moves, prompt, run); });
                 })
      .refuses_with<ApplyError>();
  table
      .disk_task("apply_renames", {"db", "basePath", "renames", "prompt", "taskId?"},
                 [](Database& db, std::string base_path, std::vector<RenameRequest> renames,
                    std::optional<std::string> prompt, Run run) {
                   return with_apply_errors(
                       "Rename", [&] { return run_apply_renames(db, base_path, renames, prompt, run); });
                 })
      .refuses_with<ApplyError>();
  table.disk_task("preflight_sort_backup", {"db", "plan", "basePath"},
                  [](Database& db, std::vector<SortingPlan> plan, std::string base_path) {
                    return preflight_sort_backup(db, plan, base_path);
                  });
}

}  // namespace

void add_sort_commands(CommandTable& table) {
  table.event(kSortProgress);
  add_apply_commands(table);
}

}  // namespace quorva
