// A plan that is applied after folders were merged or copies set aside in the same run: its rows still say
// where the files lay when it was made.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sort/plan/plan.h"

namespace quorva {

// Tells the rows where the run's earlier moves have left their files. Answers how many rows changed. Rows
// that name no path are looked up on the disk, as in every plan (sort/plan/folder_paths.h).
size_t remap_plan_for_continuation(std::vector<SortingPlan>& plan, Database& db,
                                   const std::string& session_id);

}  // namespace quorva
