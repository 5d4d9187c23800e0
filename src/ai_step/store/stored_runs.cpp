/*
 * Keeps each run as a database row with its preview as JSON text, and moves that row from one
 * status to the next. Loading and listing rebuild runs through the same reader, which takes the
 * status from the row and not from the JSON. Applying or dismissing starts with a claim on a
 * pending run; a run that was applied is then closed together with its result.
 */
#include "ai_step/store/stored_runs.h"

#include <algorithm>

#include "base/log.h"
#include "db/ai_step.h"
#include "os/file_facts.h"

namespace quorva::ai_step {
namespace {

using enum AiStepRunStatus;

std::optional<RulesThenAiRunDetail> read_run(const AiStepRunRow& row) {
  std::optional<RulesThenAiRunDetail> run;
  try {
    auto preview = json::from_json<CombinedPreview>(row.preview_json);
    // The JSON still holds the status from when the preview was stored, so the row's own column
    // replaces it.
    preview.status = json::from_json<AiStepRunStatus>(json::Value(row.status));
    // Set before the result is read: if the result throws, the preview survives, and if the
    // preview throws, there is no run.
    run = {std::move(preview), std::nullopt};
    if (row.result_json) run->result = json::from_json<AiStepApplyResult>(*row.result_json);
  } catch (const json::ReadError&) {
    // Another version wrote it. A preview can do without its result.
  }
  return run;
}

// Its files have moved meanwhile, such as by a run of the same rules.
bool has_nothing_left(const CombinedPreview& preview) {
  // A row whose rules have yet to run may still change its file, even while `moves` is false.
  const auto changes = [](const PreviewRow& row) { return row.moves || row.rules_pending; };
  // At least one row must promise a change, so a preview that changes nothing stays listed. With
  // two such rows and one of their files still there, it stays too.
  return preview.status == kPending && std::ranges::any_of(preview.rows, changes) &&
         std::ranges::none_of(preview.rows, [&](const PreviewRow& row) {
           return changes(row) && file_facts(row.source_path).has_value();
         });
}

}  // namespace

void store_ai_step_run(const Connection& db, const CombinedPreview& preview) {
  db.transaction([&] {
    insert_ai_step_run_row(db, {preview.run_id, preview.space_id, word_for(preview.trigger),
                                word_for(preview.status), preview.created_at, json::to_json_string(preview)});
    const AiStepSummary& used = preview.ai_step;
    // A skipped step adds nothing to the usage.
    if (used.ran) add_ai_step_usage(db, preview.space_id, used.files_sent, used.tokens);
  });
}

RulesThenAiRunDetail load_ai_step_run(Database& db, const std::string& run_id) {
  const std::optional<AiStepRunRow> row = ai_step_run_row(db, run_id);
  std::optional<RulesThenAiRunDetail> run = row ? read_run(*row) : std::nullopt;
  if (!run) throw Error(kRunGone);
  return std::move(*run);
}

std::vector<AiStepRunSummary> list_ai_step_runs(Database& db, const std::string& space_id,
                                                const std::optional<std::string>& status, size_t limit) {
  // The limit counts rows before unreadable and emptied runs are left out, so the list may be
  // shorter than `limit`.
  const auto rows = ai_step_run_rows(db, space_id, status, std::min(limit, kMostListedRuns));
  std::vector<AiStepRunSummary> runs;
  for (const AiStepRunRow& row : rows) {
    const auto run = read_run(row);
    if (run && !has_nothing_left(run->preview)) runs.push_back(summary_of(run->preview));
  }
  return runs;
}

CombinedPreview claim_pending_run(Database& db, const std::string& run_id, AiStepRunStatus next) {
  CombinedPreview preview = load_ai_step_run(db, run_id).preview;
  // The answer to this change decides who has the run, not the status read above. The returned
  // preview was read before it and doesn't show `next`.
  if (set_ai_step_run_row_status(db, run_id, word_for(kPending), word_for(next), std::nullopt))
    return preview;
  // Read again, because the status may have changed since the first load and the message names it.
  throw Error(kRunSettled, {{"status", word_for(load_ai_step_run(db, run_id).preview.status)}});
}

void close_applied_run(const Connection& db, const AiStepApplyResult& result) {
  if (!set_ai_step_run_row_status(db, result.run_id, word_for(kApplying), word_for(result.status),
                                  json::to_json_string(result))) {
    log_warn("AI step: run {} was closed by somebody else", result.run_id);
  }
}

void fail_interrupted_runs(Database& db) {
  const int64_t runs = set_status_of_all_ai_step_runs(db, word_for(kApplying), word_for(kFailed));
  if (runs > 0) log_warn("AI step: {} run(s) were cut off while they were applied", runs);
}

}  // namespace quorva::ai_step
