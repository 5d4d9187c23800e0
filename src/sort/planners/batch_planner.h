// Plans a sort some files at a time, with one question to a model after another. Small models bend the reply,
// break it off, repeat themselves and forget files: what is usable is kept, and the rest is asked for again,
// until it is clear that no answer will come.
#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "base/task.h"
#include "llm/service.h"
#include "sort/planners/checkpoint.h"
#include "sort/planners/planner.h"

namespace quorva {

// So many files that a question about them is not too long for a model.
size_t fitting_batch_size(const SortToPlan& sort);

// Goes on behind the files that are done. Throws Stopped, or Error with what the person should read; `state`
// then has all batches before that. `watched_answer` is a model's reply about all files that a page has
// already shown: only what it leaves out is asked.
void plan_in_batches(const SortToPlan& sort, size_t batch_size, PreviewRunState& state,
                     SortCheckpointWriter& checkpoint, LLMService& models, const Run& run,
                     const std::optional<std::string>& watched_answer = {});

}  // namespace quorva
