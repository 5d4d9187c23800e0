/*
 * Judges what became of a question to a model: whether fewer files may help, how many to try next,
 * and what to tell the person when no plan came.
 */
#include "sort/planners/planner.h"

#include <algorithm>

#include "base/text.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/thoughts.h"
#include "net/endpoints.h"

namespace quorva {

bool is_too_much_at_once(const LLMError& error, size_t files) {
  if (error.is(kTooMuchForModel) || error.kind == LLMError::kResponseTruncated) return true;
  // Asking about fewer files would not cure these, so they don't count as too much.
  const bool is_about_account =
      error.is(kNoModelCredit) || error.is(kNoSuchModel) || error.status == 401 || error.status == 403;
  return files > kSmallestBatch &&
         (error.kind == LLMError::kTimedOut || (error.kind == LLMError::kRequestFailed && !is_about_account));
}

bool is_cloud_model(LLMStrategy strategy) {
  return strategy == LLMStrategy::kCloud && is_service_elsewhere() && !is_service_shared();
}

Error no_plan_error(std::string_view reply, std::string_view reason) {
  constexpr size_t kShown = 200;  // Characters.
  const std::string said = without_thoughts(reply);
  if (trim(said).empty()) return Error(kModelUnreadable, {{"words", reason}});
  // Words need no quotes: a bare "[]" is shown as what the model said, too.
  const bool is_for_people = said.find('"') == said.npos || trim(said).find_first_of("{[`") != 0;
  if (!is_for_people) return Error(kPlanUnreadable);
  return Error(kNoPlan, {{"words", first_characters(trim(said), kShown)}});
}

size_t smaller_batch(size_t files) {
  // 40 files become 20, then 10, then 6, where it stays.
  return std::max(files / 2, kSmallestBatch);
}

}  // namespace quorva
