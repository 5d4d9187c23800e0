// One question to a model: trees of folders that have room for all files of a sort.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "base/task.h"
#include "llm/service.h"
#include "sort/planners/planner.h"
#include "sort/planners/taxonomy_prompt.h"

namespace quorva {

class TaxonomyDesign {
 public:
  // For one tree, or for several `options` among which the person chooses.
  explicit TaxonomyDesign(const SortToPlan& sort, uint32_t options = 1);

  bool is_too_long() const;  // For any model, because each file is named. Then it is not asked.
  size_t estimated_tokens() const { return prompt_.size() / 4; }
  // The reply is read by the functions of sort/plan/taxonomy.h, with the numbers below.
  LLMResponse ask(LLMService& models, const Run& run) const;

  const CorpusMeasure corpus;
  const std::vector<std::string> existing_folders;
  const uint64_t files_to_hold;  // 0 for photos: any number of them fits into one folder.
  const uint64_t years;

 private:
  const uint32_t options_;
  const std::string prompt_;
};

}  // namespace quorva
