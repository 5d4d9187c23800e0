// How models are asked for a plan.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "llm/protocol/request.h"
#include "sort/plan/allowed_folders.h"
#include "sort/plan/input_file.h"
#include "sort/plan/plan.h"
#include "sort/planners/folders_to_tell.h"
#include "sort/planners/planner.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {

// The language of new folders: English when none is wished.
std::string folder_language(const std::optional<std::string>& wish);

// What goes before every question. `language` is that of new folders.
std::string sort_system_prompt(std::string_view language);

// Some files of a sort.
struct PromptBatch {
  std::span<const InputFile> files;
  const FolderConstraint* folders =
      nullptr;  // The only ones that may be used. Without it the model makes them.
  const std::set<std::string, std::less<>>* existing_folders = nullptr;  // Made by the batches before.
  uint64_t number = 1;
  uint64_t total = 1;  // Batches.
  size_t most_folders = kMostFoldersToTell;
};
std::string sort_batch_prompt(const SortToPlan& sort, const PromptBatch& batch);
// The whole question. No model needs more than kLongestPlan tokens for its answer.
LLMRequest sort_batch_request(const SortToPlan& sort, const PromptBatch& batch, uint32_t longest_answer);
// The answer once more, in that form. `fault` tells what is wrong with it.
LLMRequest asked_form_request(const SortToPlan& sort, std::span<const InputFile> files,
                              std::string_view answer, std::string_view fault);
inline constexpr uint32_t kLongestPlan = 16'384;
uint32_t longest_plan(size_t files, bool rename);  // That a model needs for so many files.

}  // namespace quorva
