#include "sort/preview/plan_iteration.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "base/meaning.h"
#include "sort/plan/plan_reply.h"
#include "sort/planners/plan_prompts.h"
#include "sort/prepare/file_contexts.h"
#include "sort/preview/settled_plan.h"

namespace quorva {
namespace {

// In tokens. The answer has every row anew, in which also a new name may come.
uint32_t longest_changed_plan(size_t files) {
  constexpr uint32_t kSmallPlan = 4096;
  return std::max(kSmallPlan, longest_plan(files, true));
}

SettledPlan ask(LLMService& models, const LLMRequest& request, const SortToPlan& sort, const Run& run) {
  try {
    return settle_answer(models.llm_generate(request, run).content, sort);
  } catch (const LLMError& error) {
    throw Error(meaning(error.sentence(), fmt::format("LLM request failed: {}", error.what())));
  } catch (const UnusableReply& error) {
    throw Error(meaning(Sentence(kModelUnreadable, {{"words", error.what()}}),
                        fmt::format("Failed to parse iteration response: {}", error.what())));
  }
}

}  // namespace

SortingResult iterate_sort(Database& db, LLMService& models, std::vector<InputFile> files,
                           const ExistingPlan& plan, std::string_view wish, std::string_view language,
                           const Run& run) {
  SortToPlan sort;
  sort.contexts = prepare_files_for_models(db, files, run);
  sort.files = std::move(files);
  sort.prompt = wish;
  sort.rename = true;
  sort.existing_folders = plan.new_folders;

  LLMRequest request;
  request.task_type = TaskType::kSortIterate;
  request.system_prompt = sort_system_prompt(language);
  request.user_prompt = plan_iteration_prompt(plan, sort.files, wish, sort.contexts);
  request.max_tokens = longest_changed_plan(sort.files.size());
  request.response_format = ResponseFormat::kJson;
  SettledPlan changed = ask(models, request, sort, run);

  std::set<std::string> folders;
  for (const SortingPlan& row : changed.rows) folders.insert(row.target_folder);
  std::ranges::move(changed.unanswered, std::back_inserter(changed.left_in_place));
  return {.new_folders = {folders.begin(), folders.end()},
          .sorting_plan = std::move(changed.rows),
          .left_in_place = std::move(changed.left_in_place),
          .error = {},
          .message = {}};
}

}  // namespace quorva
