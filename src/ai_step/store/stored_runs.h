// The runs that are kept for review, and their way from "pending" to an end. A run whose stored text can't be
// read counts as none. All of these throw Error.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ai_step/store/records.h"
#include "base/phrase.h"
#include "db/engine/database.h"

namespace quorva::ai_step {

inline constexpr Phrase kRunGone{"ai_step.run_gone", "That preview no longer exists. Run a new preview.",
                                 Fixed("AI_STEP_RUN_NOT_FOUND: that preview no longer exists.")};
inline constexpr Phrase kRunSettled{"ai_step.run_settled",
                                    "That preview was already applied or dismissed. Run a new preview.",
                                    Fixed("AI_STEP_RUN_NOT_PENDING: this preview is already {status}.")};

// Together with what the model used for it, so that neither is there without the other.
void store_ai_step_run(const Connection& db, const CombinedPreview& preview);

RulesThenAiRunDetail load_ai_step_run(Database& db, const std::string& run_id);  // Throws kRunGone.

inline constexpr size_t kMostListedRuns = 500;
// Newest first, without previews whose files have all left.
std::vector<AiStepRunSummary> list_ai_step_runs(Database& db, const std::string& space_id,
                                                const std::optional<std::string>& status, size_t limit);

// Takes a pending run for applying or dismissing. Of two who try that at once, one gets kRunSettled.
CombinedPreview claim_pending_run(Database& db, const std::string& run_id, AiStepRunStatus next);
void close_applied_run(const Connection& db, const AiStepApplyResult& result);

// At the start: runs that were being applied when the program died have failed. They get no result, since
// nobody knows it; what they moved is in History.
void fail_interrupted_runs(Database& db);

}  // namespace quorva::ai_step
