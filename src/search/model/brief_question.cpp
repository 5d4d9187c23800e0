#include "search/model/brief_question.h"

#include <chrono>
#include <utility>

#include "llm/protocol/errors.h"
#include "llm/service.h"

namespace quorva::search {
namespace {

constexpr std::chrono::milliseconds kTimeLimit{2500};
constexpr uint32_t kMostTokens = 512;

}  // namespace

AskModel brief_questions(LLMService& models, const Run& run) {
  return [&models, run, strategy = models.current_llm_strategy()](
             std::string instructions, std::string text) -> std::optional<std::string> {
    LLMRequest request;
    request.task_type = TaskType::kHandoffFacets;
    request.system_prompt = std::move(instructions);
    request.user_prompt = std::move(text);
    request.max_tokens = kMostTokens;
    request.temperature = 0;
    request.response_format = ResponseFormat::kJson;
    try {
      return models.generate_with_strategy(request, strategy, run.child(kTimeLimit)).content;
    } catch (const LLMError&) {
      return std::nullopt;
    } catch (const Stopped&) {
      if (run.stopped()) throw;
      return std::nullopt;  // Only the time limit.
    }
  };
}

}  // namespace quorva::search
