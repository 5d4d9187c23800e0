// What a Space's rules, and after them its AI step, would do with some files. No file is touched; the answer
// is stored as a pending run.
#pragma once

#include <string>
#include <vector>

#include "ai_step/store/records.h"
#include "db/engine/database.h"
#include "spaces/list/space.h"

namespace quorva::ai_step {

// The warning of a run whose model has failed.
inline constexpr Phrase kModelDidNotRun{"ai_step.did_not_run", "The AI step did not run: {cause}"};

// Throws Error for a protected folder and when the run can't be stored, and Stopped. What goes wrong with a
// rule or with the model becomes a warning.
CombinedPreview preview_rules_then_ai_run(Database& db, LLMService& models, const spaces::Space& space,
                                          const std::vector<std::string>& paths, const Run& run);

}  // namespace quorva::ai_step
