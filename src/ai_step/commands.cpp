/*
 * Puts the AI step's phrases, events and commands into the command table. The lambda of each
 * command takes its parameters in the order of the names listed in front of it, and does its work
 * inside with_database_code, so that a database failure comes out as an Error with the phrase
 * kDatabaseFailed. Reading the settings or the stored runs goes straight to the Database; the
 * other commands go through the AiStep object.
 */
#include "ai_step/commands.h"

#include "ai_step/ai_step.h"
#include "ai_step/plan/leftover_sort.h"
#include "ai_step/plan/preview.h"
#include "ai_step/queue/events.h"
#include "ai_step/store/stored_runs.h"

namespace quorva::ai_step {
namespace {

constexpr uint64_t kUsualListedRuns = 50;

constexpr Phrase kDatabaseFailed{"ai_step.database_failed", "The local database could not save this: {cause}",
                                 Fixed("AI_STEP_DB: {cause}")};

// Turns a DatabaseError from the work into an Error that has its sentence as {cause}; other
// exceptions pass unchanged. Only what runs within the lambda is covered, so a new command has to
// make its calls in there. The result type follows the lambda, which may also return nothing, as
// the one for dismissing does.
template <class Work>
auto with_database_code(Work work) {
  try {
    return work();
  } catch (const DatabaseError& error) {
    throw Error(kDatabaseFailed, {{"cause", error.sentence()}});
  }
}

void add_config_commands(CommandTable& table) {
  table.quick("get_ai_step_config", {"db", "spaceId"}, [](Database& db, std::string space_id) {
    return with_database_code([&] { return config_or_default(db, space_id); });
  });
  table.quick("set_ai_step_config", {"aiStep", "spaceId", "config"},
              [](AiStep& step, std::string space_id, AiStepConfigInput config) {
                return with_database_code([&] { return step.set_config(space_id, config); });
              });
  table.quick("get_ai_step_status", {"aiStep", "spaceId"}, [](AiStep& step, std::string space_id) {
    return with_database_code([&] { return step.status(space_id); });
  });
}

void add_run_commands(CommandTable& table) {
  table.task("preview_rules_then_ai", {"aiStep", "spaceId", "filePaths", ""},
             [](AiStep& step, std::string space_id, std::vector<std::string> paths, Run run) {
               return with_database_code([&] { return step.preview(space_id, paths, run); });
             });
  table.task("flush_ai_step_queue", {"aiStep", "spaceId", ""},
             [](AiStep& step, std::string space_id, Run run) {
               return with_database_code([&] { return step.flush_queue(space_id, run); });
             });
  // A missing limit becomes 50, while an explicit 0 is handed on as 0, since value_or replaces
  // only an absent value.
  table.quick("list_rules_then_ai_runs", {"db", "spaceId", "status", "limit"},
              [](Database& db, std::string space_id, std::optional<std::string> status,
                 std::optional<uint64_t> limit) {
                return with_database_code([&] {
                  return list_ai_step_runs(db, space_id, status, limit.value_or(kUsualListedRuns));
                });
              });
  table.quick("get_rules_then_ai_run", {"db", "runId"}, [](Database& db, std::string run_id) {
    return with_database_code([&] { return load_ai_step_run(db, run_id); });
  });
  // The "..." stands in the place of the whole ApplyRequest, where the other commands name each
  // argument.
  table.task("apply_rules_then_ai", {"aiStep", "...", "taskId?"},
             [](AiStep& step, ApplyRequest request, Run run) {
               return with_database_code([&] { return step.apply(request, run); });
             });
  table.quick("dismiss_rules_then_ai", {"aiStep", "runId", ""},
              [](AiStep& step, std::string run_id, Run run) {
                with_database_code([&] { step.dismiss(run_id, run); });
              });
}

}  // namespace

void add_commands(CommandTable& table) {
  table.phrases({kSpaceGone, kNoPrompt, kNothingApproved, kFolderOutside, kDatabaseFailed});
  table.phrases({kRunGone, kRunSettled, kDriveAway, kRulesChanged, kNoBackup, kApplyStopped});
  table.phrases({kNotSorted, kTokensUsedUp, kFilesUsedUp, kNotActive, kNotOnChange, kSpaceDriveAway,
                 kSpaceBusy, kNothingLeft});
  // Sorting the leftovers throws kNamesNoFile, and gives kOnlyForRules and kNotSure as reasons in
  // its rows.
  table.phrases({kModelDidNotRun, kNamesNoFile, kOnlyForRules, kNotSure});
  table.event(kQueued);
  table.event(kReviewReady);
  table.event(kApplied);
  table.event(kCapped);
  table.event(kDisabled);
  add_config_commands(table);
  add_run_commands(table);
}

}  // namespace quorva::ai_step
