#include "sort/planners/planner.h"

#include <algorithm>

#include "net/endpoints.h"

namespace quorva {
bool is_cloud_model(LLMStrategy strategy) {
  return strategy == LLMStrategy::kCloud && is_service_elsewhere() && !is_service_shared();
}

size_t smaller_batch(size_t files) {
  return std::max(files / 2, kSmallestBatch);
}

}  // namespace quorva
