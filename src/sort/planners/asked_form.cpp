/*
 * Reads a model's answer as a plan and, when it is faulty but names some of the files, has the
 * model write it again. The second answer replaces the first only if it yields more. Unless it
 * does so without a fault, the object never asks again.
 */
#include "sort/planners/asked_form.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "files/paths/file_names.h"
#include "llm/protocol/errors.h"
#include "sort/planners/plan_prompts.h"

namespace quorva {
namespace {

// Else it may be a refusal, which is worth more than an empty plan.
bool names_some(const std::string& answer, std::span<const InputFile> files) {
  return std::ranges::any_of(files, [&](const InputFile& file) {
    // A stem of one or two characters turns up in any text, so "ab.txt" is looked for with its
    // ending.
    const std::string_view stem = name_stem(file.name());
    return answer.find(stem.size() > 2 ? stem : file.name()) != answer.npos;
  });
}

}  // namespace

AskedForm::AskedForm(const SortToPlan& sort, AskForPlan ask)
    : sort_(sort), ask_(std::move(ask)), wish_(sort.prompt + "\n" + sort.own_words) {}

PlanReply AskedForm::read(const std::string& answer, std::span<const InputFile> files) {
  PlanReply plan = read_plan_reply(answer, files, wish_);
  if (plan.fault.empty() || is_in_vain_ || !names_some(answer, files)) return plan;
  log_info("Sort: the answer about {} files isn't in the asked form; asking the model to write it once more",
           files.size());
  // Set before the question, so it also holds when that throws.
  is_in_vain_ = true;
  try {
    PlanReply again =
        read_plan_reply(ask_(asked_form_request(sort_, files, answer, plan.fault)), files, wish_);
    if (again.size() > plan.size()) {
      is_in_vain_ = !again.fault.empty();
      return again;
    }
  } catch (const LLMError& error) {
    log_warn("Sort: the answer is read as it is: {}", loggable_text(error));
  } catch (const UnusableReply&) {  // It is empty.
  }
  return plan;
}

}  // namespace quorva
