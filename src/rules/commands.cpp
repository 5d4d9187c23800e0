/*
 * Fills the command table with the rule commands, giving each its name, the names of its arguments
 * and a handler. The handlers hold hardly any logic: they pack paths, root and OCR service into a
 * RuleInput, add an account, a guard or a renewed token where one is needed, and call the storage,
 * run or authoring functions. Groups of related commands have a function each, and add_commands
 * calls them after it has listed the phrases. The run handlers share one AutomationGuards object
 * by reference, so it must outlive the table.
 */
#include "rules/commands.h"

#include <iterator>

#include "account/renewal.h"
#include "db/rules.h"
#include "files/paths/watched_folders.h"
#include "knowledge/reading/permission.h"
#include "rules/authoring/draft_problems.h"
#include "rules/authoring/rule_packs.h"
#include "rules/authoring/rule_writer.h"
#include "rules/language/field_words.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"
#include "rules/run/file_actions.h"
#include "rules/run/preview.h"
#include "rules/run/preview_phrases.h"
#include "rules/run/preview_summary.h"
#include "rules/run/rule_run.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/run_phrases.h"
#include "rules/run/run_progress.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

using Texts = std::vector<std::string>;
using Root = std::optional<std::string>;

// Reading takes only the database. Whatever changes a stored rule also passes on the account that
// the tokens hold at the time of the call.
void add_storage_commands(CommandTable& table) {
  table.task("get_rules", {"db"}, list_rules);
  table.task("get_rule", {"db", "ruleId"}, load_rule);
  table.quick("create_rule", {"db", "tokens", "rule"}, [](Database& db, Tokens& tokens, Rule rule) {
    return create_rule(db, std::move(rule), tokens.account());
  });
  table.quick("update_rule", {"db", "tokens", "rule"}, [](Database& db, Tokens& tokens, Rule rule) {
    return update_rule(db, std::move(rule), tokens.account());
  });
  table.quick("delete_rule", {"db", "tokens", "ruleId"},
              [](Database& db, Tokens& tokens, std::string id) { delete_rule(db, id, tokens.account()); });
  table.quick("set_rule_enabled", {"db", "tokens", "ruleId", "enabled"},
              [](Database& db, Tokens& tokens, std::string id, bool enabled) {
                set_rule_enabled(db, id, enabled, tokens.account());
              });
}

// Enough for a preview: lasting_folders stays as it is by default. The input keeps a pointer to
// the OCR service, not a copy, so the service must live as long as the input does.
RuleInput input_of(OcrService& ocr, Texts paths, Root root) {
  return {.paths = std::move(paths), .root = std::move(root), .ocr = &ocr};
}

void add_preview_commands(CommandTable& table) {
  table.task("execute_rule_dry_run", {"db", "ocr", "ruleId", "filePaths", "rootPath", "taskId?"},
             [](Database& db, OcrService& ocr, std::string id, Texts paths, Root root, Run run) {
               return dry_run_rule_by_id(db, id, input_of(ocr, std::move(paths), root), run);
             });
  table.task(
      "execute_rule_draft_dry_run", {"db", "ocr", "rule", "filePaths", "rootPath", "taskId?"},
      [](Database& db, OcrService& ocr, Rule draft, Texts paths, Root root, Run run) {
        // One draft takes the same way as many, as a list of one. front() relies on dry_run_drafts
        // giving back at least one result for it.
        return dry_run_drafts(db, {std::move(draft)}, input_of(ocr, std::move(paths), root), run).front();
      });
  table.task("execute_rule_drafts_dry_run", {"db", "ocr", "rules", "filePaths", "rootPath", "taskId?"},
             [](Database& db, OcrService& ocr, std::vector<Rule> drafts, Texts paths, Root root, Run run) {
               return dry_run_drafts(db, std::move(drafts), input_of(ocr, std::move(paths), root), run);
             });
  table.task("execute_rules_dry_run", {"db", "ocr", "ruleIds", "filePaths", "rootPath", "taskId?"},
             [](Database& db, OcrService& ocr, Texts ids, Texts paths, Root root, Run run) {
               return dry_run_rules(db, ids, input_of(ocr, std::move(paths), root), run);
             });
}

// A watched folder that is missing has only another name, or will be back. Made anew by a rule, it would be
// taken for the old one.
RuleInput input_of(OcrService& ocr, const WatchedFolders& spaces, Texts paths, Root root) {
  // Starts from the plain form, so that a run and a preview get the same paths, root and OCR
  // service. Only runs add the watched folders.
  RuleInput input = input_of(ocr, std::move(paths), std::move(root));
  for (const WatchedFolder& space : spaces.list()) input.lasting_folders.push_back(space.path);
  return input;
}

// Both single-rule commands share one handler and differ only in what they do with a broad rule.
// Running several rules has a handler of its own.
void add_run_commands(CommandTable& table, AutomationGuards& guards) {
  table.event(kRuleProgress);
  // Handlers copy this lambda, and with it the reference, so all runs ask the same `guards`.
  const auto take_guard = [&guards](Database& db, const Texts& ids, const Texts& paths, const Root& root) {
    // Without a root, the guard is taken for the common parent of the paths instead.
    return guards.acquire_automation_run_guard(db, ids, root ? root : common_parent_dir(paths));
  };
  // Makes a handler for one rule. The handler is called long after this function has returned, so
  // it captures `take_guard` and `if_broad` by value; references to these locals would dangle.
  const auto run_one = [=](IfBroad if_broad) {
    return [=](Database& db, OcrService& ocr, WatchedFolders& spaces, std::string id, Texts paths, Root root,
               Run run) {
      // Comes before the next line because that one moves `paths` away. The guard has a name so
      // that it stays in scope until the run has returned.
      const auto guard = take_guard(db, {id}, paths, root);
      return run_automation(db, id, input_of(ocr, spaces, std::move(paths), root), if_broad, run);
    };
  };
  table.task("execute_rule", {"db", "ocr", "spaces", "ruleId", "filePaths", "rootPath", "taskId?"},
             run_one(IfBroad::kAskFirst));
  table.task("execute_rule_confirmed", {"db", "ocr", "spaces", "ruleId", "filePaths", "rootPath", "taskId?"},
             run_one(IfBroad::kRun));
  table.task(
      "execute_rules", {"db", "ocr", "spaces", "ruleIds", "filePaths", "rootPath", "taskId?"},
      [=](Database& db, OcrService& ocr, WatchedFolders& spaces, Texts ids, Texts paths, Root root, Run run) {
        // One guard covers all the ids and is held from before the first rule until the last is
        // done, not taken anew for each.
        const auto guard = take_guard(db, ids, paths, root);
        return run_rules_in_order(db, ids, input_of(ocr, spaces, std::move(paths), root), run);
      });
}

// Writing and refining a rule also get the known files, gathered anew for each call. Explaining a
// rule needs only the model and the rule.
void add_writing_commands(CommandTable& table) {
  table.task("generate_rule_from_prompt", {"llmService", "db", "ocr", "prompt", "folder", ""},
             [](LLMService& models, Database& db, OcrService& ocr, std::string prompt, Root folder, Run run) {
               return generate_rule_from_prompt(models, prompt, folder, run, known_files(db, ocr, run));
             });
  table.task("refine_rule", {"llmService", "db", "ocr", "rule", "others", "refinementPrompt", ""},
             [](LLMService& models, Database& db, OcrService& ocr, Rule rule,
                std::optional<std::vector<GeneratedRule>> others, std::string refinement, Run run) {
               return refine_rule(models, rule, others, refinement, run, known_files(db, ocr, run));
             });
  table.task("explain_rule", {"llmService", "rule", ""}, explain_rule);
  table.task("suggest_rules", {"llmService", "db", "sampleFiles", ""},
             [](LLMService& models, Database& db, std::vector<FileMetadata> samples, Run run) {
               // Read at each call, so a changed setting counts from the next request on. It goes
               // to suggest_rules along with the samples, which are not filtered here.
               const bool may_send_content = is_content_analysis_enabled(db);
               return suggest_rules(models, std::move(samples), may_send_content, run);
             });
}

// Nearly all of these are plain functions wrapped in `renewing`, which deals with the token for
// them.
void add_pack_commands(CommandTable& table) {
  table.task("get_rule_packs", {"tokens", "token"}, renewing(get_rule_packs));
  table.task("get_rule_pack", {"tokens", "token", "packId"}, renewing(get_rule_pack));
  table.task("vote_rule_pack", {"tokens", "token", "packId"}, renewing(vote_rule_pack));
  table.task("unvote_rule_pack", {"tokens", "token", "packId"}, renewing(unvote_rule_pack));
  table.task("import_rule_pack", {"db", "tokens", "token", "packId"},
             [](Database& db, Tokens& tokens, std::string token, std::string pack_id) {
               // Import also needs the database, so it calls with_renewal itself. The inner
               // function must use the token it is handed, not `token`, which may be out of date
               // by then.
               return with_renewal(tokens, token, Run(), [&](const std::string& good_token) {
                 return import_rule_pack(db, good_token, pack_id);
               });
             });
  table.task("publish_rule_pack", {"tokens", "token", "data"}, renewing(publish_rule_pack));
  table.task("get_discovery_notifications", {"tokens", "token"}, renewing(get_discovery_notifications));
  table.task("get_creator", {"tokens", "token", "creatorId"}, renewing(get_creator));
}

}  // namespace

void add_commands(CommandTable& table, AutomationGuards& guards) {
  table.phrases({kHiddenDestination, kFileInTheWay, kNotMoved, kNotRenamed, kFolderNotMade});
  table.phrases({kProtectedDestination, kDestinationInRoot});
  // Whole arrays are listed by their ends, so a phrase added to one of them is listed without a
  // change here. The phrases named singly above and below have to be added by hand.
  table.phrases({std::begin(kRunPhrases), std::end(kRunPhrases)});
  table.phrases({std::begin(kPreviewPhrases), std::end(kPreviewPhrases)});
  table.phrases({std::begin(kRuleProblems), std::end(kRuleProblems)});
  table.phrases({std::begin(kDraftProblems), std::end(kDraftProblems)});
  table.phrases(condition_phrases());
  table.phrases({kRuleDeletionNotKept});
  add_storage_commands(table);
  add_preview_commands(table);
  add_run_commands(table, guards);
  add_writing_commands(table);
  add_pack_commands(table);
}

}  // namespace quorva::rules
