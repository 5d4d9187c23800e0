#include "sort/preview/plan_iteration.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <utility>

#include "base/meaning.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/plan_reply.h"
#include "sort/plan/reasons.h"
#include "sort/plan/requirements.h"
#include "sort/planners/left_in_place.h"
#include "sort/planners/meant_places.h"
#include "sort/planners/plan_prompts.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {
namespace {

// In tokens. The answer has every row anew, in which also a new name may come.
uint32_t longest_changed_plan(size_t files) {
  constexpr uint32_t kSmallPlan = 4096;
  return std::max(kSmallPlan, longest_plan(files, true));
}

SortingResult ask(LLMService& models, const LLMRequest& request, const SortToPlan& sort, const Run& run) {
  try {
    FileRefIndex index(sort.files);
    PlanReply reply = read_plan_reply(models.llm_generate(request, run).content, index);
    MeantPlaces(sort).tidy(reply.rows, reply.left_in_place);
    SortingResult plan;
    plan.sorting_plan = std::move(reply.rows);
    plan.left_in_place = std::move(reply.left_in_place);
    return plan;
  } catch (const LLMError& error) {
    throw Error(meaning(error.sentence(), fmt::format("LLM request failed: {}", error.what())));
  } catch (const UnusableReply& error) {
    throw Error(meaning(Sentence(kModelUnreadable, {{"words", error.what()}}),
                        fmt::format("Failed to parse iteration response: {}", error.what())));
  }
}

// Inside the sorted folder, whatever the wish.
bool is_well_formed(const std::string& folder) {
  return meets_required_roots(SortRequirements(), folder);
}

void leave_rows_without_folder(SortingResult& plan) {
  for (SortingPlan& row : plan.sorting_plan)
    row.target_folder = std::string(without_outer_slashes(row.target_folder));
  std::erase_if(plan.sorting_plan, [&](const SortingPlan& row) {
    if (is_well_formed(row.target_folder)) return false;
    plan.left_in_place.push_back({row.file, Sentence(kNoFolderNamed), row.source_path});
    return true;
  });
  std::set<std::string> folders;
  for (const SortingPlan& row : plan.sorting_plan) folders.insert(row.target_folder);
  plan.new_folders.assign(folders.begin(), folders.end());
}

}  // namespace

SortingResult iterate_sort(Database& db, LLMService& models, std::vector<InputFile> files,
                           const ExistingPlan& plan, std::string_view wish, std::string_view language,
                           const Run& run) {
  const FileContexts contexts = prepare_files_for_models(db, files, run);
  LLMRequest request;
  request.task_type = TaskType::kSortIterate;
  request.system_prompt = sort_system_prompt(language);
  request.user_prompt = plan_iteration_prompt(plan, files, wish, contexts);
  request.max_tokens = longest_changed_plan(files.size());
  request.response_format = ResponseFormat::kJson;

  SortToPlan sort;
  sort.files = files;
  sort.existing_folders = plan.new_folders;
  SortingResult changed = ask(models, request, sort, run);
  resolve_plan_rows(changed.sorting_plan, changed.left_in_place, files);
  // Models name files that nobody gave them.
  const auto is_unknown = [](const auto& row) { return !row.source_path; };
  std::erase_if(changed.sorting_plan, is_unknown);
  std::erase_if(changed.left_in_place, is_unknown);
  leave_what_never_moves(changed.sorting_plan, changed.left_in_place);
  leave_rows_without_folder(changed);
  return changed;
}

}  // namespace quorva
