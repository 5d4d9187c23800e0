// What a preview and a batch of the queue have in common while their run is put together.
#pragma once

#include <optional>
#include <string_view>

#include "ai_step/plan/leftover_sort.h"
#include "ai_step/store/records.h"
#include "spaces/list/space.h"

namespace quorva::ai_step {

CombinedPreview new_pending_run(const spaces::Space& space, const AiStepConfig& config,
                                AiStepTrigger trigger);

// Asks the model and notes in `preview.ai_step` how that went. A failure answers no rows. Throws Stopped.
std::vector<AiSortRow> ask_model(Database& db, LLMService& models, const Leftovers& leftovers,
                                 const AiStepConfig& config, CombinedPreview& preview, const Run& run);

PreviewRow& add_row(CombinedPreview& preview, const std::string& path, PreviewRowKind kind);
// An AI row or a fallback row, counted as one.
PreviewRow& add_leftover_row(CombinedPreview& preview, const AiSortRow& sorted);
// Sends the row's file where the model wants it.
void set_target(PreviewRow& row, const std::string& root, const AiSortRow& sorted);

// The usage event of a run.
inline constexpr std::string_view kRunUsageEvent = "automation_ai_step_run";
void report_ai_step_run(const Run& run, const CombinedPreview& preview,
                        const std::optional<std::string>& trip_reason = std::nullopt);

}  // namespace quorva::ai_step
