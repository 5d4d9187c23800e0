// Before a sort, the person may choose among two or three trees of folders. Nothing is sorted yet.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/task.h"
#include "bridge/events.h"
#include "db/engine/database.h"
#include "json/record.h"
#include "llm/service.h"
#include "sort/plan/taxonomy.h"
#include "sort/planners/planner.h"

namespace quorva {

struct SortPlanProgress {
  std::string phase;  // "context" while the index is asked about the files, then "model".
  uint64_t processed = 0;
  uint64_t total = 0;
  uint64_t not_local = 0;  // Files of which nothing is known, because they lie with a cloud service.
  static const json::Record record;
};
inline constexpr Event<SortPlanProgress> kSortPlanProgress{"sort-plan-progress"};

// Needs of `sort` the files, the wish and the language. Answers no trees when there is nothing to choose
// from: the sort then goes on without. Throws LLMError when a smaller folder would fail as well.
std::vector<TaxonomyOption> plan_sort_taxonomies(Database& db, LLMService& models, SortToPlan sort,
                                                 uint32_t count, const Run& run);

}  // namespace quorva
