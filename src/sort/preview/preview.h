// Plans a sort and touches nothing: from files and a wish to a folder for each file, perhaps a new name, and
// a reason. What was planned when it is stopped or fails is kept, and asked again for the same it goes on
// from there.
#pragma once

#include "base/task.h"
#include "db/engine/database.h"
#include "llm/service.h"
#include "sort/plan/plan.h"
#include "sort/preview/preview_request.h"

namespace quorva {

// Throws Error with what the person should read; "SORT_CANCELLED" when it was stopped.
SortingResult run_sort_preview(Database& db, LLMService& models, PreviewRequest request, const Run& run);

}  // namespace quorva
