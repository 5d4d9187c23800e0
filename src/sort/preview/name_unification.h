// One folder for each name. Where folders have a placeholder such as "{Client}", a model that saw the files
// in batches may have spelled one name in two ways. It is asked which are the same, and the plan then has one
// spelling (sort/plan/folder_spellings.h).
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/task.h"
#include "llm/service.h"
#include "sort/plan/plan.h"

namespace quorva {

// Never fails: without an answer, and from a stop on, the names stay as they are written.
void unify_placeholder_spellings(std::vector<SortingPlan>& plan, std::span<const std::string> folders,
                                 LLMService& models, const Run& run);

}  // namespace quorva
