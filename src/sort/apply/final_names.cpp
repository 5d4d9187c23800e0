/*
 * Sends a plan through the steps of a sort without touching the disk: PlanMoves settles where each
 * row leads, and plan_jointly then shares out the names among all moves at once. Rows that would
 * not move drop out first. Of the others, those whose file name would change are answered.
 */
#include "sort/apply/final_names.h"

#include "files/move/file_groups.h"
#include "sort/apply/plan_moves.h"

namespace quorva {
namespace fs = std::filesystem;

const json::Record FinalName::record{
    "FinalName",
    json::field("file", &FinalName::file),
    json::field("name", &FinalName::name),
    json::field("isNumbered", &FinalName::is_numbered),
};

std::vector<FinalName> final_names(const std::vector<SortingPlan>& plan, const fs::path& folder,
                                   const std::vector<std::string>& leaving) {
  std::vector<WantedMove> wanted;
  std::vector<const SortingPlan*> rows;
  PlanMoves moves(folder);
  for (const SortingPlan& row : plan) {
    const PlannedMove move = moves.plan_row_move_pair(row);
    if (move.state != PlannedMove::State::kMoves) continue;
    wanted.push_back({move.from, move.to});
    // Grows in step with `wanted`, so that an index into one finds the row in the other.
    rows.push_back(&row);
  }
  std::vector<FinalName> names;
  for (const JointMove& move : plan_jointly(wanted, {{leaving.begin(), leaving.end()}, false})) {
    // A move without `wanted` belongs to no row and could not be looked up.
    if (!move.wanted || !move.is_free || move.to.filename() == move.from.filename()) continue;
    const SortingPlan& row = *rows[*move.wanted];
    names.push_back({row.source_path.value_or(row.file), move.to.filename(), move.is_numbered});
  }
  return names;
}

}  // namespace quorva
