/*
 * Runs one stored rule from loading it to recording its outcome. run_automation has the plan made
 * first and may end there: by refusing it when names would collide, or by returning a question
 * when it would change a large share of the files. Otherwise execute_plan carries it out and adds
 * to the result that result_of_plan has begun, and the status is derived from the final counts.
 * The order matters, since nothing is carried out or recorded before both checks have passed.
 */
#include "rules/run/rule_run.h"

#include <algorithm>
#include <set>

#include "base/clock.h"
#include "base/log.h"
#include "db/rules.h"
#include "files/backup/session_ids.h"
#include "rules/language/folders.h"
#include "rules/run/execution.h"
#include "rules/run/own_output.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr int32_t kFewestBroadFiles = 200;

using Details = json::Value::Object;

// The result as far as the plan tells it: with the files that nothing will be done to.
RuleRunResult result_of_plan(const Rule& rule, const RulePlan& plan) {
  // The rule must have an id, as one loaded from the database does; it is dereferenced unchecked.
  RuleRunResult result;
  result.rule_id = *rule.id;
  result.rule_name = rule.name;
  result.files.evaluated = plan.choice.evaluated;
  result.files.matched = std::ssize(plan.files);
  const auto log_error = [&](const std::string& path, std::string type, const Sentence& error) {
    result.action_logs.push_back({path, std::move(type), ActionStatus::kFailed, error_details(error)});
  };

  // Missing files don't count as evaluated, unreadable ones do, and as failed too. With 10
  // evaluated in the plan, 1 missing and 2 unreadable, the result says 12 evaluated, 1 missing and
  // 2 failed.
  for (const FileChoice::Untaken& file : plan.choice.untaken) {
    if (file.is_missing) {
      ++result.files.missing;
      result.missing_paths.push_back(file.path);
    } else {
      ++result.files.evaluated;
      ++result.files.failed;
      log_error(file.path, "METADATA", file.reason);
    }
  }
  for (const PlannedFile& file : plan.files) {
    result.matched_paths.push_back(file.path);
    // Such a file stays among the matched ones, but gets no further entries in the log.
    if (file.is_own_output) {
      ++result.files.already_processed;
      ++result.files.skipped;
      result.action_logs.push_back({file.path, "RULE", ActionStatus::kSkipped,
                                    Details{{"reason", "already processed by this automation"}}});
      continue;
    }
    for (const ReadyAction& action : plan.actions) {
      // An action without a kind can't be carried out, and is logged for each file. It doesn't
      // raise the count of failed files here.
      if (!action.kind) log_error(file.path, action.action.action_type, *action.problem);
    }
    if (const auto& failure = file.actions.failure) {
      ++result.files.failed;
      log_error(file.path, plan.actions[failure->action].action.action_type, failure->reason);
    }
  }
  return result;
}

std::optional<BroadMatchConfirmation> check_broad_match(const RulePlan& plan, int32_t evaluated) {
  const auto has = [&](ActionKind kind) {
    return std::ranges::count(plan.actions, kind, &ReadyAction::kind) > 0;
  };
  BroadMatchConfirmation broad{.files_evaluated = evaluated};
  std::set<std::string> folders;
  for (const PlannedFile& file : plan.files) {
    // Counts only files that would really move, be renamed or get other tags, so a rule that has
    // little left to do doesn't ask.
    if (!file.is_acted_on() || (file.target == file.path && !file.actions.changes_tags())) continue;
    ++broad.files_to_change;
    if (has(ActionKind::kMove)) folders.emplace(folder_of(file.target));
  }
  // Asks from 200 files on, and only if they are more than half of those evaluated. 300 of 500
  // asks, as 500 is below 600; 300 of 600 doesn't.
  if (broad.files_to_change < kFewestBroadFiles || evaluated >= 2 * broad.files_to_change)
    return std::nullopt;
  broad.destination_folders = std::ssize(folders);
  // Folders that have no facts on the disk yet are those that the run would have to create.
  broad.new_folders = std::ranges::count_if(
      folders, [](const std::string& folder) { return !file_facts_behind_links(folder); });
  return broad;
}

RuleRunResult as_question(RuleRunResult result, const BroadMatchConfirmation& broad) {
  result.status = RunStatus::kNeedsConfirmation;
  result.error_message =
      Sentence(kChangesMany, {{"changed", broad.files_to_change}, {"total", broad.files_evaluated}});
  result.broad_match = broad;
  // Nothing has been done, so the counts and logs of the planned outcome would mislead. Evaluated,
  // matched and missing files remain, as they hold without a run.
  result.files.skipped = result.files.failed = 0;
  result.action_logs.clear();
  return result;
}

// The first file may lie in any subfolder.
std::string history_folder(const RuleInput& input) {
  if (input.root && input.root->starts_with('/')) return normal_path(*input.root);
  return common_parent_dir(input.paths).value_or("");
}

RunStatus status_of(const FileCounts& files, bool got_files) {
  // The order decides: a failure outweighs all else, even when nothing matched because a file
  // couldn't be read. Without any files given, no match is a success; files that matched but
  // weren't processed make the run skipped.
  if (files.failed > 0) return RunStatus::kPartial;
  if (files.matched == 0) return got_files ? RunStatus::kNoMatch : RunStatus::kSuccess;
  return files.processed == 0 ? RunStatus::kSkipped : RunStatus::kSuccess;
}

void record_run(Database& db, const RuleRunResult& result, SteadyTime begin) {
  const FileCounts& files = result.files;
  log_info("Rule {} ran: {} files matched, {} processed, {} failed", result.rule_id, files.matched,
           files.processed, files.failed);
  try {
    record_rule_execution(
        db, {result.rule_id, *json::to_json_value(result.status).get<std::string>(), files.evaluated,
             files.matched, files.processed, files.failed, millis_since(begin)});
  } catch (const DatabaseError& error) {  // The files have changed, and the caller must hear of it.
    log_warn("Failed to update last_executed_at for rule {}: {}", result.rule_id, error.what());
  }
}

}  // namespace

RuleRunResult run_automation(Database& db, const std::string& rule_id, const RuleInput& input,
                             IfBroad if_broad, const Run& run) {
  const SteadyTime begin = steady_now();
  const Rule rule = load_rule(db, rule_id);
  if (!rule.enabled) throw Error(kTurnedOff, {{"rule", rule.name}});
  // Comes before the planning, which may read the contents of the files.
  refuse_protected_files(input.paths, kRunRefused);

  const RulePlan plan = plan_rule(db, rule, input, run);
  if (const auto collision = find_rename_collision(plan)) throw RefusedPlan(*collision, plan);
  RuleRunResult result = result_of_plan(rule, plan);
  // Returns before an entry for History is made and before last_executed_at is set, so a question
  // leaves no trace of a run.
  if (if_broad == IfBroad::kAskFirst) {
    if (const auto broad = check_broad_match(plan, result.files.evaluated))
      return as_question(std::move(result), *broad);
  }

  if (!plan.files.empty()) {
    // A continued run adds to the entry that was begun earlier for this rule; any other gets a new
    // id.
    const auto continued = input.continued_entries.find(rule_id);
    const bool continues = continued != input.continued_entries.end();
    const LedgerRun::Entry entry{.id = continues ? continued->second : new_session_id(input.is_unattended),
                                 .folder = history_folder(input),
                                 .prompt = input.history_prompt.value_or(history_prompt({&rule, 1})),
                                 .continues = continues,
                                 .is_part = input.history_prompt.has_value(),
                                 .lasting_folders = input.lasting_folders};
    // A kill would leave no time for it at the end.
    Connection(db).try_run("UPDATE rules SET last_executed_at = ?1 WHERE id = ?2", stored_now(), rule_id);
    execute_plan(db, plan, entry, run, result);
  }
  // Has to wait for execute_plan, which fills in the processed and failed counts.
  result.status = status_of(result.files, !input.paths.empty());
  // The status still comes from the counts, so the message is what tells that the run was cut
  // short. The parts of its entry are ended here only for a run that a person has begun and that
  // has got a session.
  if (run.stopped()) {
    result.error_message = Sentence(kStoppedMidway);
    if (!input.is_unattended && !result.session_id.empty()) LedgerRun::end_parts(db, result.session_id, run);
  }
  // Also reached after a stop and when no file matched, so both are recorded as runs.
  record_run(db, result, begin);
  return result;
}

}  // namespace quorva::rules
