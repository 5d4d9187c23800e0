#include "sort/planners/planner.h"

#include <algorithm>

#include "llm/protocol/no_model.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

constexpr const char* kNoModelUsed =
    "No language model was used. Files are grouped by type and date. To sort by your own instructions, "
    "choose a provider in Settings.";
constexpr const char* kModelStopped =
    "The language model stopped responding. The remaining files are grouped by type and date.";

}  // namespace

bool is_cloud_model(LLMStrategy strategy) {
  return strategy == LLMStrategy::kCloud && is_service_elsewhere() && !is_service_shared();
}

size_t smaller_batch(size_t files) {
  return std::max(files / 2, kSmallestBatch);
}

void tell_built_in_plan(const SortToPlan& sort, PreviewRunState& plan) {
  if (sort.in_background) throw Error(kNoModelAnswers);
  if (!plan.message) plan.message = plan.rows.empty() ? kNoModelUsed : kModelStopped;
}

}  // namespace quorva
