// Where the rows of a plan send their files. Everybody who works on a plan asks here: who measures its
// backup, who makes that, and who moves the files.
#pragma once

#include <filesystem>
#include <vector>

#include "sort/folder_paths.h"
#include "sort/plan.h"

namespace quorva {

struct PlannedMove {
  enum class State {
    kMoves,
    kNotFound,
    kAmbiguous,        // The row's name fits several files.
    kIsSetAside,       // It lies in a "_Duplicates" folder, and stays there.
    kWouldBeSetAside,  // It would come to lie in one, which only the duplicate finder does.
    kHasNoName,
  };
  State state = State::kMoves;
  std::filesystem::path source;                  // As soon as the file is found.
  std::vector<std::filesystem::path> ambiguous;  // The files that could be meant.
  std::filesystem::path folder;                  // Below the sorted one; empty for that itself.
  std::filesystem::path destination;             // The whole path. It may be taken.
};
PlannedMove planned_move(const SortingPlan& row, FileNameIndex& files);

// The files that a plan will move, in its order.
std::vector<std::filesystem::path> files_to_move(const std::vector<SortingPlan>& plan, FileNameIndex& files);

}  // namespace quorva
