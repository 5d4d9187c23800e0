// Planned moves that may not stand: the file stays where it is, and the preview says why.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "sort/plan/customers.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/plan.h"
#include "sort/plan/requirements.h"
#include "sort/planners/planner.h"

namespace quorva {

// A row can't be carried out when its file's name is not valid text. For others the planner had no ground: it
// claims to have seen who is on a photo, had no content where contents decide, left the folders that the wish
// fixes, or chose a customer while the file names another: one with a folder in the plan, or on the disk.
class WhyItStays {
 public:
  WhyItStays(const SortToPlan& sort, std::span<const SortingPlan> plan);

  // Nothing when the row stands. Of a row without a folder only the new name is judged.
  std::optional<Sentence> operator()(const SortingPlan& row, const InputFile& file) const;

 private:
  std::optional<Sentence> why_unread(const InputFile& file) const;

  const SortToPlan& sort_;
  const SortRequirements required_;
  Customers customers_;
  const FoldersThere there_;
};

bool is_photo_or_video_name(std::string_view file);

}  // namespace quorva
