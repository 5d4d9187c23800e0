// The plan in a model's answer. If that isn't in the form that was asked for, the model is told what is wrong
// with it, and writes it once more: nobody knows as well what it means. What is still unclear stays where it
// is.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "llm/protocol/request.h"
#include "sort/plan/plan_reply.h"
#include "sort/planners/planner.h"

namespace quorva {

using AskForPlan = std::function<std::string(const LLMRequest&)>;  // Throws LLMError.

class AskedForm {
 public:
  // The sort must outlive it.
  AskedForm(const SortToPlan& sort, AskForPlan ask);

  // Of the answer about these files. Throws UnusableReply when that is empty, and what `ask` throws but
  // LLMError.
  PlanReply read(const std::string& answer, std::span<const InputFile> files);

 private:
  const SortToPlan& sort_;
  const AskForPlan ask_;
  const std::string wish_;
  bool is_in_vain_ = false;  // The model can't write it so.
};

}  // namespace quorva
