#include "service/models/small_plan.h"

#include <utility>

#include "sort/plan/file_refs.h"
#include "sort/plan/plan_reply.h"
#include "sort/planners/left_in_place.h"
#include "sort/planners/meant_places.h"
#include "sort/preview/folder_constraint.h"

namespace quorva::service {
namespace {

PreviewRunState read_plan(const std::string& answer, const SortToPlan& sort) {
  FileRefIndex files(sort.files);
  PlanReply reply = read_plan_reply(answer, files);
  PreviewRunState plan;
  MeantPlaces(sort).tidy(reply.rows, reply.left_in_place);
  plan.unclear = std::move(reply.unclear);
  plan.rows = std::move(reply.rows);
  plan.left_in_place = std::move(reply.left_in_place);
  return plan;
}

void look_after(PreviewRunState& plan, const SortToPlan& sort) {
  const FolderConstraint* const folders = sort.folders ? &*sort.folders : nullptr;
  if (folders && folders->explicit_list) {
    route_declined_to_fallback(plan.rows, plan.left_in_place, sort.files, folders->folders,
                               folders->fallback);
  }
  if (folders) enforce_allowed_folders(plan.rows, *folders);
  leave_unfilled(plan.rows, plan.left_in_place);
  leave_already_filed(plan.rows, plan.left_in_place, sort.files, folders);
  resolve_plan_rows(plan.rows, plan.left_in_place, sort.files);
  const auto is_unknown = [](const auto& row) { return !row.source_path; };
  std::erase_if(plan.rows, is_unknown);
  std::erase_if(plan.left_in_place, is_unknown);
  left_in_place_reason(plan.rows, plan.left_in_place, sort.files, sort.contexts, sort.prompt,
                       sort.existing_folders);
}

}  // namespace

PreviewRunState read_small_plan(const std::string& answer, const SortToPlan& sort) {
  PreviewRunState plan = read_plan(answer, sort);
  look_after(plan, sort);
  return plan;
}

}  // namespace quorva::service
