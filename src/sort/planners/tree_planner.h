// Plans a long sort with a model that can read about all of its files at once: it designs the whole tree of
// folders first, unless the person has listed them. Then several questions at a time put the files into it.
#pragma once

#include <cstddef>
#include <string>
#include <variant>
#include <vector>

#include "base/task.h"
#include "llm/service.h"
#include "sort/plan/plan.h"
#include "sort/planners/planner.h"

namespace quorva {

struct PlannedSort {
  PreviewRunState plan;
  std::vector<std::string> taxonomy;  // The folders that the files were given to choose from.
  bool taxonomy_designed = false;     // A model made them; else they are those of `SortToPlan::folders`.
};
struct PlannerUnavailable {
  std::string reason;
};
// It was stopped, or failed. The sort can go on behind the part that is planned.
struct PlannerCancelled {
  PreviewRunState part;
};
struct PlannerFailed {
  Sentence error;  // For the person.
  PreviewRunState part;
};
using PlannedSortOutcome = std::variant<PlannedSort, PlannerUnavailable, PlannerCancelled, PlannerFailed>;

// Tells the pages how far it is. `chunk_size` files go into one question to a model.
PlannedSortOutcome plan_taxonomy_then_assign(const SortToPlan& sort, size_t chunk_size, LLMService& models,
                                             const Run& run);

}  // namespace quorva
