/*
 * Gives the previews, results and summaries of AI step runs their JSON form, one table per type,
 * each pairing keys with members. The tables nest: a CombinedPreview carries its rows, counts and
 * AI summary, and a RulesThenAiRunDetail sets such a preview beside the result of applying it.
 * summary_of cuts a preview down to what a list of runs needs, and file_stamp makes a short mark
 * of a file's state from its size and time.
 */
#include "ai_step/store/records.h"

#include <fmt/format.h>

#include "json/sentence.h"
#include "os/file_facts.h"

namespace quorva::ai_step {

// A file of 1024 bytes gives 1024, a colon and the ticks of its modification time. The ticks are
// in the unit of the file clock, so stamps are for comparing with each other, not for reading as a
// date. The contents are not read: equal stamps mean equal size and time. Nothing comes back when
// the facts of the file can't be had.
std::optional<std::string> file_stamp(const std::string& path) {
  const auto facts = file_facts(path);
  if (!facts) return std::nullopt;
  return fmt::format("{}:{}", facts->size, facts->modified.time_since_epoch().count());
}

// `reason` goes out under two keys, as a sentence and as a phrase. Both come from the one member,
// so they can't disagree; the other tables do the same with their errors and warnings.
const json::Record PreviewRow::record{
    "PreviewRow",
    json::field("rowId", &PreviewRow::row_id),
    json::field("sourcePath", &PreviewRow::source_path),
    json::field("fileName", &PreviewRow::file_name),
    json::field("kind", &PreviewRow::kind),
    json::field("label", &PreviewRow::label),
    json::field("ruleNames", &PreviewRow::rule_names).defaulted(),
    json::field("ruleActions", &PreviewRow::rule_actions).defaulted(),
    json::field("rulesPending", &PreviewRow::rules_pending).defaulted(),
    json::field("targetFolder", &PreviewRow::target_folder),
    json::field("targetRelative", &PreviewRow::target_relative),
    json::field("aiRefined", &PreviewRow::ai_refined).defaulted(),
    json::field("ruleFolder", &PreviewRow::rule_folder).defaulted(),
    json::field("reason", &PreviewRow::reason),
    json::phrase_field("reasonPhrase", &PreviewRow::reason),
    json::field("moves", &PreviewRow::moves),
    json::field("fileStamp", &PreviewRow::file_stamp).defaulted(),
};

// For a run from the queue, `files` is the batch and `carriedOver` what goes on waiting: 130
// waiting and a batch of 100 give 100 and 30. There `refinedRows` leaves out files that already
// lie where the model wants them.
const json::Record PreviewCounts::record{
    "PreviewCounts",
    json::field("files", &PreviewCounts::files),
    json::field("ruleRows", &PreviewCounts::rule_rows),
    json::field("aiRows", &PreviewCounts::ai_rows),
    json::field("fallbackRows", &PreviewCounts::fallback_rows),
    json::field("refinedRows", &PreviewCounts::refined_rows),
    json::field("leftovers", &PreviewCounts::leftovers),
    json::field("carriedOver", &PreviewCounts::carried_over),
    json::field("cappedByDaily", &PreviewCounts::capped_by_daily),
    json::field("skippedAlreadyFiled", &PreviewCounts::skipped_already_filed),
    json::field("skippedAiOutput", &PreviewCounts::skipped_ai_output),
};

// is_unanswered has no key here, so the JSON does not tell a model that could not be asked from
// one that failed. Code that needs the difference has to read it from the summary in memory, as
// QueueWorker does right after asking.
const json::Record AiStepSummary::record{
    "AiStepSummary",
    json::field("ran", &AiStepSummary::ran),
    json::field("skippedReason", &AiStepSummary::skipped_reason),
    json::field("engine", &AiStepSummary::engine),
    json::field("filesSent", &AiStepSummary::files_sent),
    json::field("tokens", &AiStepSummary::tokens),
    json::field("ms", &AiStepSummary::ms),
    json::field("error", &AiStepSummary::error),
    json::phrase_field("errorPhrase", &AiStepSummary::error),
};

// rootPath records the folder the rows were made for. QueueWorker compares it with the Space's
// present folder before it applies a run unasked, because the paths in the rows mean nothing under
// another root.
const json::Record CombinedPreview::record{
    "CombinedPreview",
    json::field("runId", &CombinedPreview::run_id),
    json::field("spaceId", &CombinedPreview::space_id),
    json::field("trigger", &CombinedPreview::trigger),
    json::field("status", &CombinedPreview::status),
    json::field("createdAt", &CombinedPreview::created_at),
    json::field("rootPath", &CombinedPreview::root_path),
    json::field("ruleIds", &CombinedPreview::rule_ids),
    json::field("fallbackFolder", &CombinedPreview::fallback_folder),
    json::field("rulesStamp", &CombinedPreview::rules_stamp).defaulted(),
    json::field("rows", &CombinedPreview::rows),
    json::field("counts", &CombinedPreview::counts),
    json::field("aiStep", &CombinedPreview::ai_step),
    json::field("warnings", &CombinedPreview::warnings),
    json::phrase_field("warningPhrases", &CombinedPreview::warnings),
};

const json::Record RefusedFile::record{
    "RefusedFile",
    json::field("path", &RefusedFile::path),
    json::field("reason", &RefusedFile::reason),
    json::phrase_field("reasonPhrase", &RefusedFile::reason),
};

// `held` and `refused` are left out when they are empty, so a reader must take a missing key as
// none. A result with the status kFailed needs its `error` set: the unattended apply reads it
// without asking whether it is there.
const json::Record AiStepApplyResult::record{
    "AiStepApplyResult",
    json::field("runId", &AiStepApplyResult::run_id),
    json::field("status", &AiStepApplyResult::status),
    json::field("ruleSessionIds", &AiStepApplyResult::rule_session_ids),
    json::field("aiSessionId", &AiStepApplyResult::ai_session_id),
    json::field("ruleFilesProcessed", &AiStepApplyResult::rule_files_processed),
    json::field("ruleFilesFailed", &AiStepApplyResult::rule_files_failed),
    json::field("aiFilesMoved", &AiStepApplyResult::ai_files_moved),
    json::field("aiFilesSkipped", &AiStepApplyResult::ai_files_skipped),
    json::field("aiFilesFailed", &AiStepApplyResult::ai_files_failed),
    json::field("filesMissing", &AiStepApplyResult::files_missing),
    json::field("held", &AiStepApplyResult::held).defaulted().omit_empty(),
    json::phrase_field("heldPhrases", &AiStepApplyResult::held),
    json::field("refused", &AiStepApplyResult::refused).defaulted().omit_empty(),
    json::field("error", &AiStepApplyResult::error),
    json::phrase_field("errorPhrase", &AiStepApplyResult::error),
    json::field("backupCreated", &AiStepApplyResult::backup_created),
};

const json::Record RulesThenAiRunDetail::record{
    "RulesThenAiRunDetail",
    json::field("preview", &RulesThenAiRunDetail::preview),
    json::field("result", &RulesThenAiRunDetail::result),
};

// Has no rows, root path or warnings, which keeps a long list of runs small.
const json::Record AiStepRunSummary::record{
    "AiStepRunSummary",
    json::field("runId", &AiStepRunSummary::run_id),
    json::field("spaceId", &AiStepRunSummary::space_id),
    json::field("trigger", &AiStepRunSummary::trigger),
    json::field("status", &AiStepRunSummary::status),
    json::field("createdAt", &AiStepRunSummary::created_at),
    json::field("counts", &AiStepRunSummary::counts),
    json::field("aiStep", &AiStepRunSummary::ai_step),
};

// Filled by position, so the order must follow the members of AiStepRunSummary. The run id and the
// Space id are both strings, and the compiler would not object if they changed places.
AiStepRunSummary summary_of(const CombinedPreview& preview) {
  return {preview.run_id,     preview.space_id, preview.trigger, preview.status,
          preview.created_at, preview.counts,   preview.ai_step};
}

}  // namespace quorva::ai_step
