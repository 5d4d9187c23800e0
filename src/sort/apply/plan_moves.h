// What the rows of a plan come down to: which file goes where. It is found out for all of them before the
// first one moves, because the plan was made for the folder as it is then.
//
//   PlanMoves moves(folder);
//   for (const SortingPlan& row : plan) {
//     const PlannedMove move = moves.plan_row_move_pair(row);
//     if (move.state == PlannedMove::State::kMoves) ...
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <unordered_set>
#include <utility>

#include "sort/plan/folder_paths.h"
#include "sort/plan/plan.h"

namespace quorva {

struct PlannedMove {
  enum class State {
    kMoves,
    kGone,          // There is no such file any more.
    kUnknown,       // The row could mean several files, or one that another row has, or gives it no name.
    kSetAside,      // In a reserved folder, where it stays.
    kIntoReserved,  // No plan puts anything there.
    kOutside,       // Links would lead it out of the sorted folder.
  };
  State state = State::kMoves;
  std::filesystem::path from = {};
  std::filesystem::path folder = {};  // The target, below the sorted folder.
  std::filesystem::path to = {};      // Another file may have this name.
};

// Whether the file stays in the folder in which it lies. It may get a new name there.
bool stays_in_folder(const SortingPlan& row, const std::filesystem::path& sorted_folder);

class PlanMoves {
 public:
  explicit PlanMoves(const std::filesystem::path& folder);

  // Each file moves once.
  PlannedMove plan_row_move_pair(const SortingPlan& row);

 private:
  struct Target {
    std::filesystem::path folder;  // As it is spelled on the disk.
    PlannedMove::State state = PlannedMove::State::kMoves;
  };
  const Target& look_at_target(const std::string& written, bool is_own_folder);

  FileNameIndex files_;
  const std::filesystem::path real_folder_;
  std::unordered_set<std::string> planned_files_;
  std::map<std::pair<std::string, bool>, Target> targets_;  // By what the plan says.
};

}  // namespace quorva
