/*
 * Puts a run together in steps that its callers share: an empty draft, the question to the model,
 * the rows made of its answers, and the usage event at the end. The CombinedPreview is passed
 * through all of them and collects rows, counts and the model's summary. ask_model() itself adds
 * no rows; its caller turns the answers into rows, which keeps counts and rows in step.
 */
#include "ai_step/plan/run_draft.h"

#include <fmt/format.h>

#include <unordered_map>

#include "ai_step/folders/folder_keys.h"
#include "analytics/track.h"
#include "base/bytes.h"
#include "llm/protocol/errors.h"
#include "rules/language/folders.h"

namespace quorva::ai_step {
namespace {

// It isn't there, is busy, or wants a sign-in, a key or money. One that is asked and takes too long will do
// so again.
bool is_unanswered(const Error& error) {
  const auto* failure = dynamic_cast<const LLMError*>(&error);
  // Checked before the classes below, so that a timeout counts as a real failure whatever class it
  // would get. Errors that don't come from the model layer count as real failures too.
  if (!failure || failure->kind == LLMError::kTimedOut) return false;
  const LlmFailureClass trouble = classify_llm_error(*failure);
  // An unavailable provider counts as unanswered even if its class is kOther. Otherwise the class
  // decides: an answer that can't be parsed was still an answer.
  return failure->kind == LLMError::kProviderUnavailable ||
         (trouble != LlmFailureClass::kParse && trouble != LlmFailureClass::kOther);
}

}  // namespace

CombinedPreview new_pending_run(const spaces::Space& space, const AiStepConfig& config,
                                AiStepTrigger trigger) {
  return {.run_id = random_uuid(),
          .space_id = space.id,
          .trigger = trigger,
          .created_at = stored_now(),
          .root_path = space.folder_path,
          .rule_ids = space.rule_ids,
          .fallback_folder = config.fallback_folder};
}

std::vector<AiSortRow> ask_model(Database& db, LLMService& models, const Leftovers& leftovers,
                                 const AiStepConfig& config, CombinedPreview& preview, const Run& run) {
  AiStepSummary& summary = preview.ai_step;
  // Noted before the question, so that a failed run names its engine too.
  summary.engine = models.current_llm_strategy();
  std::unordered_map<std::string, std::optional<std::string>> stamps;  // Now: a model can think for minutes.
  // Taken before the question, so a file that changes while the model thinks keeps the stamp of
  // the state it was asked about.
  for (const LeftoverEntry& file : leftovers.files) stamps[file.path] = file_stamp(file.path);
  try {
    AiSort sort = sort_leftovers_with_ai(db, models, leftovers, config, run);
    for (AiSortRow& row : sort.rows) row.file_stamp = stamps[row.file.path];
    summary.ran = true;
    summary.files_sent = leftovers.files.size();
    summary.tokens = sort.tokens;
    summary.ms = sort.ms;
    return std::move(sort.rows);
  } catch (const Error& error) {
    summary.skipped_reason = AiStepSkipReason::kFailed;
    summary.error = error.sentence();
    summary.is_unanswered = is_unanswered(error);
    return {};
  }
}

// The reference points into the vector of rows and holds until the next row is added, so finish
// with it first. Ids come from the number of rows, r0 for the first and r1 for the next; taking
// rows out between calls could give an id twice.
PreviewRow& add_row(CombinedPreview& preview, const std::string& path, PreviewRowKind kind) {
  return preview.rows.emplace_back(PreviewRow{.row_id = fmt::format("r{}", preview.rows.size()),
                                              .source_path = path,
                                              .file_name = std::string(rules::name_of(path)),
                                              .kind = kind});
}

PreviewRow& add_leftover_row(CombinedPreview& preview, const AiSortRow& sorted) {
  // One answer raises exactly one of the two counts, matching the kind of row below.
  ++(sorted.uncertain ? preview.counts.fallback_rows : preview.counts.ai_rows);
  PreviewRow& row =
      add_row(preview, sorted.file.path, sorted.uncertain ? PreviewRowKind::kFallback : PreviewRowKind::kAi);
  row.label = sorted.uncertain ? preview.fallback_folder : "AI";
  set_target(row, preview.root_path, sorted);
  // Has to follow set_target(), which fills the target folder that is read here.
  row.moves = !same_path(rules::folder_of(row.source_path), *row.target_folder);
  return row;
}

// Leaves `moves` and the counts to the caller, as new rows and refined rule rows treat them
// differently.
void set_target(PreviewRow& row, const std::string& root, const AiSortRow& sorted) {
  // An empty target means the root itself.
  row.target_folder = sorted.target.empty() ? root : rules::path_in(root, sorted.target);
  row.target_relative = sorted.target;
  row.reason = sorted.reason;
  row.file_stamp = sorted.file_stamp;
}

// Sends counts, words and the engine, but no paths or file names. Related counts are added up: 3
// AI rows and 2 refined ones are 5 planned files. The outcome is "ok" when there is no reason for
// a skip, and a failed model has one.
void report_ai_step_run(const Run& run, const CombinedPreview& preview,
                        const std::optional<std::string>& trip_reason) {
  const PreviewCounts& counts = preview.counts;
  const AiStepSummary& model = preview.ai_step;
  analytics_track(
      run, kRunUsageEvent,
      json::Value::Object{{"trigger", word_for(preview.trigger)},
                          {"files", model.files_sent},
                          {"planned", counts.ai_rows + counts.refined_rows},
                          {"fallback", counts.fallback_rows},
                          {"rule_files", counts.rule_rows},
                          {"capped", counts.carried_over + counts.capped_by_daily},
                          {"skipped_filed", counts.skipped_already_filed + counts.skipped_ai_output},
                          {"tripped", json::to_json_value(trip_reason)},
                          {"outcome", model.skipped_reason ? word_for(*model.skipped_reason) : "ok"},
                          {"engine", json::to_json_value(model.engine)},
                          {"tokens", model.tokens},
                          {"ms", model.ms}});
}

}  // namespace quorva::ai_step
