/*
 * Registers the commands, events and phrases for sorting a folder in a CommandTable, one function
 * to a group, with add_sort_commands calling the groups. An entry names its arguments and gives a
 * lambda, which fills in what the page left out and passes the work on to a function that does it.
 * The lambdas keep nothing between calls: what lasts is in the database, the watched folders or
 * the template state handed to them. Applying a sort, moves or renames goes through
 * with_apply_errors, so that their failures reach the page in one shape.
 */
#include "sort/commands.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "analytics/track.h"
#include "base/panic.h"
#include "sort/apply/apply_error.h"
#include "sort/apply/apply_moves.h"
#include "sort/apply/apply_renames.h"
#include "sort/apply/apply_sort.h"
#include "sort/apply/final_names.h"
#include "sort/apply/stay_reasons.h"
#include "sort/plan/progress.h"
#include "sort/plan/reasons.h"
#include "sort/planners/plan_prompts.h"
#include "sort/prepare/prompt_checks.h"
#include "sort/prepare/read_before_sort.h"
#include "sort/preview/plan_iteration.h"
#include "sort/preview/preview.h"
#include "sort/preview/taxonomy_options.h"
#include "sort/templates/saved_templates.h"
#include "sort/tidy/apply_folder_merge.h"
#include "sort/tidy/folder_merge_preview.h"
#include "sort/tidy/program_folders.h"
#include "sort/tidy/set_aside.h"

namespace quorva {
namespace {

// Pages read every refusal of such a command as an ApplyError.
template <class Work>
auto with_apply_errors(std::string_view name, Work work) {
  // RecordError and Stopped leave here unchanged. Their handlers have to stay ahead of the wider
  // ones, which could otherwise turn a stop or a malformed record into an ApplyError.
  try {
    return work();
  } catch (const RecordError&) {
    throw;
  } catch (const Stopped&) {
    throw;
  } catch (const Error& error) {
    // An Error already has a sentence fit for the page, so that is passed on as it is, without the
    // name of the work and without a panic log.
    throw apply_error(ApplyInternalError{error.sentence()});
  } catch (const std::exception& fault) {
    // What gets here is a fault nobody put into words, so it goes to the panic log first. The name
    // is used only now: a fault "bad index" during "Move" becomes "Move task failed: bad index"
    // before ProgramError makes a sentence of it.
    write_panic_log();
    throw apply_error(
        ApplyInternalError{ProgramError(fmt::format("{} task failed: {}", name, fault.what())).sentence()});
  }
}

// C++ keeps no parameter names at run time, so the listed names pair with the lambda's parameters
// by position: "taskId?" is last here because Run is. An argument added to one list has to go to
// the same place in the other.
void add_prompt_check_commands(CommandTable& table) {
  table.task("validate_sort_prompt", {"llmService", "prompt", "fileCount", "choices", "taskId?"},
             [](LLMService& models, std::string prompt, std::optional<uint32_t> file_count,
                std::optional<SortChoices> choices, Run run) {
               // A page may leave out both values: the count is then 0 and the choices are a
               // default SortChoices, so validate_sort_prompt cannot tell a missing count from a
               // real 0.
               return validate_sort_prompt(models, prompt, file_count.value_or(0),
                                           choices.value_or(SortChoices()), run);
             });
  table.task("analyze_sort_settings", {"llmService", "files", "userPrompt", "choices", "taskId?"},
             [](LLMService& models, std::vector<FileMetadata> files, std::string prompt,
                std::optional<SortChoices> choices, Run run) {
               return analyze_sort_settings(models, files, prompt, choices.value_or(SortChoices()), run);
             });
  table.task("analyze_prompt", {"llmService", "files", "userPrompt", "choices", "taskId?"},
             [](LLMService& models, std::vector<FileMetadata> files, std::string prompt,
                std::optional<SortChoices> choices, Run run) {
               return analyze_prompt(models, files, prompt, choices.value_or(SortChoices()), run);
             });
}

// The progress event is registered together with the one command of this group. Its taskId is
// written without the question mark that the prompt checks have.
void add_pre_pass_command(CommandTable& table) {
  table.event(kSortPrepProgress);
  table.task(
      "prepare_files_for_sort", {"ingestion", "watchedFolders", "paths", "deviceId", "taskId"},
      [](Ingestion& ingestion, WatchedFolders& watched, std::vector<std::string> paths, std::string device_id,
         Run run) { return prepare_files_for_sort(ingestion, watched, paths, device_id, run); });
}

void add_taxonomy_command(CommandTable& table) {
  table.phrases({kByType, kByTypeAndYear, kByYear});
  table
      .task("plan_sort_taxonomies",
            {"db", "llmService", "files", "prompt", "contentLanguage", "count", "taskId?"},
            [](Database& db, LLMService& models, std::vector<json::Value> files, std::string prompt,
               std::optional<std::string> language, std::optional<uint32_t> count, Run run) {
              SortToPlan sort;
              // The files arrive as plain JSON values, not as FileMetadata as in the prompt
              // checks, and as_input_files makes the planner's input of them. They are moved, so
              // the lambda's own list must not be read after this.
              sort.files = as_input_files(std::move(files));
              sort.prompt = std::move(prompt);
              sort.language = folder_language(language);
              // Without a count, 3 is passed on. A count of 0 is a value of its own and stays 0.
              return plan_sort_taxonomies(db, models, std::move(sort), count.value_or(3), run);
            })
      .breaks_with("plan context walk failed: {}");
}

// The "..." stands at the place of the PlanChangeRequest, between the models and the run, so the
// fields of the request are not listed here one by one.
void add_iteration_command(CommandTable& table) {
  table.task("iterate_sort", {"db", "llmService", "...", "taskId?"},
             [](Database& db, LLMService& models, PlanChangeRequest request, Run run) {
               return iterate_sort(db, models, std::move(request), run);
             });
}

void add_preview_command(CommandTable& table) {
  // The constants themselves are handed over, not copies of their text, so a change of wording
  // where they are defined reaches the table without an edit here.
  table.phrases({kAlreadyFiled,  kNoAnswer,         kNotMeant,          kUnseen,       kNoContent,
                 kOtherRoots,    kOtherCustomer,    kNameIsNoText,      kNoFolderFits, kNoFolderNamed,
                 kPartOfPage,    kStillDownloading, kBelongsTo,         kUnmatched,    kCloudOnly,
                 kAnalysisOff,   kNoModelUsed,      kServiceOutOfReach, kModelStopped, kNoPlan,
                 kPlanUnreadable});
  table.phrases({kLiesOutside, kNameIsUnclear});
  table.phrases({kTypeSaysSo, kTypeAndYearSaySo, kTypeIsUnknown, kNameSaysSo});
  table.task("preview_sort", {"db", "llmService", "...", "taskId?"},
             [](Database& db, LLMService& models, PreviewRequest request, Run run) {
               return run_sort_preview(db, models, std::move(request), run);
             });
}

// The first three commands change files, and each is both wrapped in with_apply_errors and
// declared with refuses_with<ApplyError>. The two belong together: the wrapper makes the type that
// the declaration promises. The last two only work out an answer ahead of applying and have
// neither.
void add_apply_commands(CommandTable& table) {
  table.phrases({kFileChanged, kStaysWith, kFileNotBackedUp});
  table.phrases({kApplyDenied, kApplyNotFound, kApplyIoFailed, kApplyNoBackup, kApplyToNoFolder, kSortRefused,
                 kMovesRefused, kRenamesRefused, kMovesNotRecorded, kRenamesNotRecorded,
                 kOtherRootsThanAsked});
  table.phrases({kMeantFileGone, kFileInPlace, kFileUnclear, kFileSetAside});
  table.phrases({kFileNotMoved, kLeadsOutside, kFileInTheWay, kSortComplete, kSortWithFailures, kStoppedEarly,
                 kStoppedPutBack, kStoppedPutBackEarlier, kStoppedNotWhole, kStoppedEarlierNotWhole});
  table.phrases({kItemNotMoved, kItemNotRenamed, kItemMoveFailed, kItemRenameFailed, kListedTwiceToMove,
                 kListedTwiceToRename, kStoppedMovesKept, kStoppedRenamesKept});
  table.phrases({kItemGone, kItemOutside, kItemInPackage, kItemNameUnreadable});
  table.phrases({kItemIsLink, kItemSetAside, kItemIsSpace, kItemHoldsSpace, kItemIsAutomated,
                 kItemHoldsAutomated, kTargetMissing, kTargetOutside, kTargetUnusable, kTargetHides,
                 kTargetSetAside, kTargetInPackage, kTargetInItself, kTargetHasName, kFileOnTheWay,
                 kLinkOnTheWay});
  table.phrases({kFileIsLink, kItemIsNoFile, kNewNameEmpty, kNewNameIsPath, kNewNameUnusable, kNewNameHides,
                 kNewNameTaken, kNewNameJustTaken, kStuckBetweenNames});
  // "taskId?" stands in the middle here, since Run comes before the backup mode and the emptied
  // folders among the lambda's parameters.
  table
      .disk_task(
          "apply_sort",
          {"db", "spaces", "plan", "basePath", "prompt", "sessionId", "taskId?", "backupMode",
           "emptiedFolders"},
          [](Database& db, WatchedFolders& spaces, std::vector<SortingPlan> plan, std::string base_path,
             std::optional<std::string> prompt, std::optional<std::string> session_id, Run run,
             std::optional<BackupMode> backup_mode, std::optional<std::vector<std::string>> emptied_folders) {
            // Capturing by reference holds because with_apply_errors calls the work before it
            // returns. The work may run only once, as it moves the plan and the texts out of the
            // parameters.
            return with_apply_errors("Sort", [&] {
              // Designated initializers have to follow the order in which the members are
              // declared. A missing backup mode becomes kAuto and missing emptied folders an empty
              // list, while prompt and session id are passed on as absent. As watchers_of is
              // called inside the guarded work, its failures are turned into an ApplyError too.
              return run_apply_sort(db,
                                    {.plan = std::move(plan),
                                     .folder = std::move(base_path),
                                     .prompt = std::move(prompt),
                                     .session_id = std::move(session_id),
                                     .backup_mode = backup_mode.value_or(BackupMode::kAuto),
                                     .emptied_folders = emptied_folders.value_or(std::vector<std::string>()),
                                     .watchers = watchers_of(db, spaces)},
                                    run);
            });
          })
      .refuses_with<ApplyError>();
  // Unlike apply_sort, this hands over the watched folders themselves and takes neither a session
  // id nor a backup mode.
  table
      .disk_task("apply_moves", {"db", "spaces", "basePath", "moves", "prompt", "taskId?"},
                 [](Database& db, WatchedFolders& spaces, std::string base_path,
                    std::vector<MoveRequest> moves, std::optional<std::string> prompt, Run run) {
                   return with_apply_errors(
                       "Move", [&] { return run_apply_moves(db, spaces, base_path, moves, prompt, run); });
                 })
      .refuses_with<ApplyError>();
  table
      .disk_task("apply_renames", {"db", "spaces", "basePath", "renames", "prompt", "taskId?"},
                 [](Database& db, WatchedFolders& spaces, std::string base_path,
                    std::vector<RenameRequest> renames, std::optional<std::string> prompt, Run run) {
                   // "Rename" shows up only in the text for an unforeseen fault; an Error keeps
                   // its own sentence.
                   return with_apply_errors("Rename", [&] {
                     return run_apply_renames(db, spaces, base_path, renames, prompt, run);
                   });
                 })
      .refuses_with<ApplyError>();
  // Takes the same plan and basePath as apply_sort, so a page can ask with what it is about to
  // apply. The folder's text becomes a std::filesystem::path at the call.
  table.disk_task("preflight_sort_backup", {"db", "plan", "basePath"},
                  [](Database& db, std::vector<SortingPlan> plan, std::string base_path) {
                    return preflight_sort_backup(db, plan, base_path);
                  });
  // Needs no database and no Run: the answer is worked out from the plan, the folder and the list
  // of what is leaving.
  table.disk_task("final_sort_names", {"plan", "basePath", "leaving"},
                  [](std::vector<SortingPlan> plan, std::string base_path, std::vector<std::string> leaving) {
                    return final_names(plan, base_path, leaving);
                  });
}

// Of the date, size and type criteria only whether they were set is reported, not their values,
// and no folder or file name is among the fields. A list of extensions that is given but empty
// still counts as by_type.
void track_set_aside_scan(const Run& run, const SetAsideCriteria& criteria, const SetAsideScanResult& found) {
  analytics_track(run, "set_aside_scanned",
                  json::Value::Object{{"by_date", criteria.modified_before_ms.has_value()},
                                      {"by_size", criteria.larger_than_bytes.has_value()},
                                      {"by_type", criteria.extensions.has_value()},
                                      {"include_subfolders", criteria.include_subfolders},
                                      {"files_scanned", found.files_scanned},
                                      {"matches", found.total_matches},
                                      {"bytes", found.total_bytes},
                                      {"local_bytes", found.local_bytes},
                                      {"skipped_programs", found.skipped_programs},
                                      {"skipped_packages", found.skipped_packages},
                                      {"duration_ms", found.duration_ms},
                                      {"cancelled", found.cancelled}});
}

void add_set_aside_commands(CommandTable& table) {
  table.phrases({kSetAsideRefusals.not_found, kSetAsideRefusals.is_protected,
                 kSetAsideRefusals.inside_duplicates, kInProgramFolder, kBadFolderName});
  table
      .disk_task("scan_set_aside", {"basePath", "taskId", "criteria"},
                 [](std::string folder, Run run, SetAsideCriteria criteria) {
                   // The result is kept in a variable because it is both reported and returned.
                   // Reporting comes after the scan, so a scan that throws is not reported, while
                   // one that returns after being cancelled is, with its cancelled flag.
                   const SetAsideScanResult found = scan_set_aside(folder, criteria, run);
                   track_set_aside_scan(run, criteria, found);
                   return found;
                 })
      .breaks_with("Set-aside scan failed: {}");
  // Takes the criteria again along with the paths, as nothing is kept here from the scan. It has
  // no Run and is not reported to analytics.
  table
      .disk_task("recheck_set_aside", {"basePath", "criteria", "paths"},
                 [](std::string folder, SetAsideCriteria criteria, std::vector<std::string> paths) {
                   return recheck_set_aside(folder, criteria, paths);
                 })
      .breaks_with("Set-aside check failed: {}");
  table
      .disk_task("scan_program_folders", {"basePath", "taskId", "maxDepth"},
                 [](std::string folder, Run run, uint64_t max_depth) {
                   // The cap keeps a huge depth huge: 5000000000 becomes 4294967295, where plain
                   // narrowing to 32 bits would leave 705032704. A depth of 12 stays 12.
                   return scan_program_folders(folder, std::min<uint64_t>(max_depth, UINT32_MAX), run);
                 })
      .breaks_with("Program folder check failed: {}");
}

// Preview and apply are separate commands with nothing held here between them; the page hands the
// plan to be applied back as an argument. Refusals have a type of their own, ConsolidationError,
// so with_apply_errors must not be put around this work.
void add_folder_merge_commands(CommandTable& table) {
  table.phrases({kMergesUnreadable, kMergesInNoFolder, kMergeDenied, kMergeFailed, kMergeWithoutFolder,
                 kMergeNotContinued, kMergeNotRecorded, kMergeWithoutBackup, kMergeLeftOpen});
  table.task("preview_folder_consolidations", {"llmService", "db", "spaces", "basePath", "taskId?"},
             [](LLMService& models, Database& db, WatchedFolders& spaces, std::string folder, Run run) {
               return preview_folder_consolidations(models, folder, watchers_of(db, spaces), run);
             });
  table
      .disk_task("apply_folder_consolidation", {"db", "spaces", "plan", "basePath", "sessionId"},
                 [](Database& db, WatchedFolders& spaces, FolderConsolidationPlan plan, std::string folder,
                    std::optional<std::string> session_id) {
                   return apply_consolidation_plan(db, plan, folder, watchers_of(db, spaces), session_id);
                 })
      .refuses_with<ConsolidationError>();
}

// These commands share one TemplateState, taken by reference, so what one of them changes is what
// the next one sees. They are registered as quick and take no Run.
void add_template_commands(CommandTable& table) {
  table.phrases({kTemplateGone, kTemplatesNotSaved});
  table.quick("get_templates", {"state"}, [](TemplateState& saved) { return saved.get_templates(); });
  table.quick("save_template", {"state", "template"},
              [](TemplateState& saved, Template given) { return saved.save_template(std::move(given)); });
  table.quick("use_template", {"state", "templateId"},
              [](TemplateState& saved, std::string id) { return saved.use_template(id); });
  // The lambda has no return, so the page gets no value back, unlike with the other three.
  table.quick("delete_template", {"state", "templateId"},
              [](TemplateState& saved, std::string id) { saved.delete_template(id); });
}

}  // namespace

// The groups are in an unnamed namespace and can be reached only from here, so a new group does
// nothing until it is called in this list. Progress of the preparation is not among the events
// below, as add_pre_pass_command registers it.
void add_sort_commands(CommandTable& table) {
  table.event(kSortPlanProgress);
  table.event(kSortProgress);
  add_prompt_check_commands(table);
  add_pre_pass_command(table);
  add_taxonomy_command(table);
  add_preview_command(table);
  add_iteration_command(table);
  add_apply_commands(table);
  add_set_aside_commands(table);
  add_folder_merge_commands(table);
  add_template_commands(table);
}

}  // namespace quorva
