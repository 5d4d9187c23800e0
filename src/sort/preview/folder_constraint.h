// The folders that a sort may use: where the list comes from, and how a finished plan is brought in line with
// it (sort/plan/allowed_folders.h has the rules).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/allowed_folders.h"
#include "sort/planners/planner.h"
#include "sort/preview/preview_request.h"

namespace quorva {

// Nothing when the request lists no folder.
std::optional<FolderConstraint> constraint_of_request(const PreviewRequest& request);

// A tree that a model has designed holds for the rest of its sort.
FolderConstraint constraint_of_taxonomy(const std::vector<std::string>& taxonomy, std::string_view prompt);

// Files that fit no folder go to the fallback, also those that a model left where they are. May ask a model
// which names mean the same.
void keep_plan_to_folders(PreviewRunState& plan, const SortToPlan& sort, const FolderConstraint& constraint,
                          LLMService& models, const Run& run);

}  // namespace quorva
