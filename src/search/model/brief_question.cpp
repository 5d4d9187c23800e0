/*
 * Wraps one model request in a function that turns its failures into an empty or missing answer.
 */
#include "search/model/brief_question.h"

#include <utility>

#include "llm/protocol/errors.h"
#include "llm/protocol/no_model.h"
#include "llm/service.h"

namespace quorva::search {
namespace {

constexpr uint32_t kMostTokens = 512;

}  // namespace

AskModel brief_questions(LLMService& models, const Run& run, std::chrono::milliseconds wait) {
  const LLMStrategy strategy = models.current_llm_strategy();
  // The run is copied but the service is only referred to, so the service must outlive the
  // returned function.
  return [&models, run, strategy, wait](std::string instructions,
                                        std::string text) -> std::optional<std::string> {
    LLMRequest request;
    request.task_type = TaskType::kHandoffFacets;
    request.system_prompt = std::move(instructions);
    request.user_prompt = std::move(text);
    request.max_tokens = kMostTokens;
    request.temperature = 0;
    request.response_format = ResponseFormat::kJson;
    try {
      return models.generate_with_strategy(request, strategy, run.child(wait)).content;
    } catch (const LLMError& error) {
      return error.is(kNoModelAnswers) ? std::optional("") : std::nullopt;
    } catch (const Stopped&) {
      // The child run stops at its own time limit or with the whole search. Only a stop of the
      // search is passed on, so that the caller ends too.
      if (run.stopped()) throw;
      return std::nullopt;  // Only the time limit.
    }
  };
}

}  // namespace quorva::search
