// How a sort gets its plan. There are two planners, and both are given the same: the one batch by batch
// (sort/batch_planner.h), and the one that designs the whole folder tree first (sort/tree_planner.h). The
// preview (sort/preview.h) chooses between them and looks after what they answer.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "account/analytics.h"
#include "base/task.h"
#include "json/value.h"
#include "llm/service.h"
#include "sort/allowed_folders.h"
#include "sort/file_contexts.h"
#include "sort/plan.h"

namespace quorva {

struct SortToPlan {
  std::vector<json::Value> files;  // See sort/input_files.h. They hold only what models may read.
  FileContexts contexts;
  std::string prompt;          // What the person wishes.
  std::string language;        // Of the folders that are made: "English".
  bool rename = false;         // The files shall get better names, too.
  bool scoped = false;         // The wish is about some of the files only.
  bool in_background = false;  // Nobody looks at the plan before it is applied.
  // The folders that may be used, with the fallback that models are told; nothing when any may.
  std::optional<FolderConstraint> folders;
};

// Whether the model is one of those that Quorva's service has. They answer several long questions at once,
// and never run away. The service that the program itself started on this computer has none: behind it there
// is a model server of this computer, if anything.
bool is_cloud_model(LLMStrategy strategy);

// What the planner of the whole tree answers.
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
  std::string error;  // For the person.
  PreviewRunState part;
};
using PlannedSortOutcome = std::variant<PlannedSort, PlannerUnavailable, PlannerCancelled, PlannerFailed>;

// Tells the pages how far it is. `chunk_size` files go into one question to a model.
PlannedSortOutcome plan_taxonomy_then_assign(const SortToPlan& sort, size_t chunk_size, LLMService& models,
                                             AnalyticsService& analytics, const Run& run);

}  // namespace quorva
