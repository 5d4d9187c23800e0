/*
 * Counts a model as cloud only if its service runs elsewhere.
 */
#include "sort/planner.h"

#include "net/endpoints.h"

namespace quorva {

bool is_cloud_model(LLMStrategy strategy) {
  return strategy == LLMStrategy::kCloud && is_service_elsewhere();
}

}  // namespace quorva
