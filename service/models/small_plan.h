// The plan that a model gives in answer to one question.
#pragma once

#include <cstddef>
#include <string>

#include "sort/plan/plan.h"
#include "sort/planners/planner.h"

namespace quorva::service {

inline constexpr size_t kMostFilesForModel = 50;  // In one question. A longer sort takes several.

// Each row has the `source_path` of one file of the sort, and keeps to the folders that may be used. Files
// may be left out. Throws UnusableReply.
PreviewRunState read_small_plan(const std::string& answer, const SortToPlan& sort);

}  // namespace quorva::service
