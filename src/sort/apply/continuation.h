// A plan that is applied after folders were merged or copies set aside in the same run: its rows still say
// where the files lay when it was made.
#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "db/engine/database.h"
#include "sort/plan/plan.h"

namespace quorva {

// Tells the rows where the run's earlier moves have left their files, and answers these places. Rows that
// name no path are looked up on the disk, as in every plan (sort/plan/folder_paths.h).
std::unordered_set<std::string> remap_plan_for_continuation(std::vector<SortingPlan>& plan, Database& db,
                                                            const std::string& session_id);

}  // namespace quorva
