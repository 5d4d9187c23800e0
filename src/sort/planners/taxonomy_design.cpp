/*
 * Puts together one question for a folder tree when it is constructed, with the numbers that its
 * reply is read by, and sends it in ask(). The members must keep their order in the class, since
 * `files_to_hold` reads `corpus` and the prompt is made from `existing_folders`. ask() doesn't
 * check the length, so callers turn to is_too_long() first.
 */
#include "sort/planners/taxonomy_design.h"

#include "sort/plan/input_files.h"

namespace quorva {
namespace {

constexpr size_t kMostTokens = 240'000;
constexpr uint32_t kLongestTree = 3000;  // Tokens.

}  // namespace

TaxonomyDesign::TaxonomyDesign(const SortToPlan& sort, uint32_t options)
    : corpus(measure_corpus(sort.files)),
      existing_folders(existing_subfolders(sort.files, sort.existing_folders)),
      files_to_hold(corpus.is_mostly_photos() ? 0 : corpus.weighted_count),
      years(file_date_span(sort.files)),
      options_(options),
      prompt_(taxonomy_design_prompt(sort, existing_folders, options)) {}

bool TaxonomyDesign::is_too_long() const {
  return estimated_tokens() > kMostTokens;
}

LLMResponse TaxonomyDesign::ask(LLMService& models, const Run& run) const {
  LLMRequest request;
  request.task_type = TaskType::kSortTaxonomy;
  request.system_prompt =
      "You are a file organization assistant. You design folder taxonomies; you never assign files.";
  request.user_prompt = prompt_;
  // Room for each tree: three options get 9000 tokens.
  request.max_tokens = kLongestTree * options_;
  request.response_format = ResponseFormat::kJson;
  if (options_ > 1) request.task_metadata.emplace().variants = options_;
  return models.llm_generate(request, run);
}

}  // namespace quorva
