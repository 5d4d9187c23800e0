/*
 * Sets out how the results of runs and previews look as JSON: each record ties the members of a
 * struct to their keys, and a member without a field there doesn't get out. Structs that hold
 * others build on their records, as the result of a run does on its logs and counts. Many
 * sentences go out under two keys, once as text and once as a phrase, and error_details() makes
 * the same pair by hand for the details of a log entry.
 */
#include "rules/run/results.h"

#include "json/sentence.h"

namespace quorva::rules {

// The status goes out under its name from json::names_of, such as "success". The keys within
// "details" depend on the action and are not fixed here.
const json::Record RuleActionLog::record{
    "RuleActionLog",
    json::field("filePath", &RuleActionLog::file_path),
    json::field("actionType", &RuleActionLog::action_type),
    json::field("status", &RuleActionLog::status),
    json::field("details", &RuleActionLog::details),
};

const json::Record BroadMatchConfirmation::record{
    "BroadMatchConfirmation",
    json::field("filesToChange", &BroadMatchConfirmation::files_to_change),
    json::field("filesEvaluated", &BroadMatchConfirmation::files_evaluated),
    json::field("destinationFolders", &BroadMatchConfirmation::destination_folders),
    json::field("newFolders", &BroadMatchConfirmation::new_folders),
};

// RuleRunResult and RulesRunResult take these fields in flat, beside their own and without an
// object around them. A key added here must therefore differ from all keys of those two, such as
// "filesChanged".
const json::Record FileCounts::record{
    "FileCounts",
    json::field("filesEvaluated", &FileCounts::evaluated),
    json::field("filesMatched", &FileCounts::matched),
    json::field("filesProcessed", &FileCounts::processed),
    json::field("filesSkipped", &FileCounts::skipped),
    json::field("filesAlreadyProcessed", &FileCounts::already_processed),
    json::field("filesFailed", &FileCounts::failed),
    json::field("filesMissing", &FileCounts::missing),
};

// `moves` and `changed_paths` have no field, as they are meant for callers within the program.
// "broadMatch" is left out when it is not set.
const json::Record RuleRunResult::record{
    "RuleRunResult",
    json::field("ruleId", &RuleRunResult::rule_id),
    json::field("sessionId", &RuleRunResult::session_id),
    json::field("ruleName", &RuleRunResult::rule_name),
    json::flat(&RuleRunResult::files),
    json::field("status", &RuleRunResult::status),
    json::field("errorMessage", &RuleRunResult::error_message),
    json::phrase_field("errorMessagePhrase", &RuleRunResult::error_message),
    json::field("actionLogs", &RuleRunResult::action_logs),
    json::field("matchedPaths", &RuleRunResult::matched_paths),
    json::field("missingPaths", &RuleRunResult::missing_paths),
    json::field("broadMatch", &RuleRunResult::broad_match).omit_empty(),
};

// The counts stand here for all rules together and again in each entry of "results". A file that
// two rules have changed adds one to "filesChanged", not two.
const json::Record RulesRunResult::record{
    "RulesRunResult",
    json::field("results", &RulesRunResult::results),
    json::field("rulesRun", &RulesRunResult::rules_run),
    json::flat(&RulesRunResult::files),
    json::field("filesChanged", &RulesRunResult::files_changed),
    json::field("errorMessage", &RulesRunResult::error_message),
    json::phrase_field("errorMessagePhrase", &RulesRunResult::error_message),
};

// "description" and "descriptionPhrase" come from the same member, so they can't disagree. Only
// moves set a target folder; other rows go out without "targetPath".
const json::Record ActionDescription::record{
    "ActionDescription",
    json::field("actionType", &ActionDescription::action_type),
    json::field("description", &ActionDescription::description),
    json::phrase_field("descriptionPhrase", &ActionDescription::description),
    json::field("details", &ActionDescription::details),
    json::field("targetPath", &ActionDescription::target_path).defaulted().omit_empty(),
    json::field("skipped", &ActionDescription::skipped).defaulted().omit_empty(),
};

// In a preview of several drafts, the path is the one at which this rule would find the file,
// which may differ from where it lies today.
const json::Record FileActionPreview::record{
    "FileActionPreview",
    json::field("filePath", &FileActionPreview::file_path),
    json::field("actions", &FileActionPreview::actions),
};

// The samples and the group are sentences too, so each has a phrase key beside its text. "negate"
// appears only where it is set.
const json::Record ConditionStat::record{
    "ConditionStat",
    json::field("field", &ConditionStat::field),
    json::field("comparator", &ConditionStat::comparator),
    json::field("value", &ConditionStat::value),
    json::field("group", &ConditionStat::group),
    json::phrase_field("groupPhrase", &ConditionStat::group),
    json::field("matched", &ConditionStat::matched),
    json::field("total", &ConditionStat::total),
    json::field("sampleValues", &ConditionStat::sample_values),
    json::phrase_field("sampleValuePhrases", &ConditionStat::sample_values),
    json::field("negate", &ConditionStat::negate).omit_empty(),
};

// "filesMatched" equals the number of entries in "actionsPreview", since preview_rule() adds one
// for each planned file, even if all its rows are skipped.
const json::Record RuleDryRunResult::record{
    "RuleDryRunResult",
    json::field("ruleId", &RuleDryRunResult::rule_id),
    json::field("ruleName", &RuleDryRunResult::rule_name),
    json::field("filesEvaluated", &RuleDryRunResult::files_evaluated),
    json::field("filesMatched", &RuleDryRunResult::files_matched),
    json::field("actionsPreview", &RuleDryRunResult::actions_preview),
    json::field("warnings", &RuleDryRunResult::warnings),
    json::phrase_field("warningPhrases", &RuleDryRunResult::warnings),
    json::field("conditionStats", &RuleDryRunResult::condition_stats),
};

// "fileCount" is the full number, while the lists are cut: 350 files give a count of 350, 200
// paths and 3 sample names.
const json::Record DryRunDestination::record{
    "DryRunDestination",
    json::field("path", &DryRunDestination::path),
    json::field("fileCount", &DryRunDestination::file_count),
    json::field("createsFolder", &DryRunDestination::creates_folder),
    json::field("sampleNames", &DryRunDestination::sample_names),
    json::field("filePaths", &DryRunDestination::file_paths),
};

// "destinationCount" is taken before the cut: with 55 folders it says 55, "destinations" holds the
// 40 fullest and "destinationsTruncated" is true. "rulesEvaluated" is a flag, whereas "rulesRun"
// is a number.
const json::Record RulesDryRunSummary::record{
    "RulesDryRunSummary",
    json::field("rulesRun", &RulesDryRunSummary::rules_run),
    json::field("filesMatched", &RulesDryRunSummary::files_matched),
    json::field("filesMoved", &RulesDryRunSummary::files_moved),
    json::field("filesChangedInPlace", &RulesDryRunSummary::files_changed_in_place),
    json::field("sourceFolderCount", &RulesDryRunSummary::source_folder_count),
    json::field("destinations", &RulesDryRunSummary::destinations),
    json::field("destinationCount", &RulesDryRunSummary::destination_count),
    json::field("destinationsTruncated", &RulesDryRunSummary::destinations_truncated),
    json::field("rulesEvaluated", &RulesDryRunSummary::rules_evaluated),
    json::field("warnings", &RulesDryRunSummary::warnings),
    json::phrase_field("warningPhrases", &RulesDryRunSummary::warnings),
};

// Returns the bare object, not a finished value, so that a caller can add keys of its own.
json::Value::Object error_details(const Sentence& why) {
  json::Value::Object details{{"error", why.text}};
  // A sentence made of plain text has no code; then "error" stands alone, and readers must not
  // count on the phrase.
  if (!why.code.empty()) details["errorPhrase"] = json::phrase_value(why);
  return details;
}

}  // namespace quorva::rules
