// What becomes of a plan's rows, whoever has written them. In the end each file has one place: a row that
// moves or renames it, or one among the files that stay, with the reason.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

#include "sort/plan/allowed_folders.h"
#include "sort/plan/plan.h"
#include "sort/planners/asked_form.h"
#include "sort/planners/planner.h"

namespace quorva {

// Each row and item has the path of its file.
struct SettledPlan {
  std::vector<SortingPlan> rows;  // One that only renames its file has that file's own folder.
  std::vector<LeftInPlaceItem> left_in_place;
  std::vector<LeftInPlaceItem> unanswered;  // The plan says nothing of these: whoever can asks again.
  size_t already_filed = 0;
};

// Sees the rows, and may change their folders, as soon as these are among the allowed ones. Files that lie
// well are still among them.
using SeePlaces = std::function<void(std::vector<SortingPlan>&, const EnforcedFolders&)>;

// Rows and items without the path of a file of this sort are dropped.
SettledPlan settle_plan(PreviewRunState plan, const SortToPlan& sort, const SeePlaces& see_places = {});

// The same for a model's answer, which it writes once more if it hasn't the asked form. Throws UnusableReply,
// and what AskedForm does.
SettledPlan settle_answer(const std::string& answer, const SortToPlan& sort, AskForPlan ask);

}  // namespace quorva
