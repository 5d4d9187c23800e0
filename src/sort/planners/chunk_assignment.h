// Puts some files of a sort into the folders of its tree. Files that the model forgets are asked about again,
// and files for which no usable reply comes in smaller parts, until it is clear that none will come.
#pragma once

#include <atomic>
#include <cstddef>

#include "base/task.h"
#include "llm/service.h"
#include "sort/plan/plan.h"
#include "sort/planners/plan_prompts.h"
#include "sort/planners/planner.h"

namespace quorva {

// Throws Stopped, or Error with what the person should read. `in_vain` counts the last answers that held no
// plan, over all chunks of the sort.
PreviewRunState assign_chunk(const SortToPlan& sort, const PromptBatch& chunk, std::atomic<size_t>& in_vain,
                             LLMService& models, const Run& run);

}  // namespace quorva
