// Who answers when Quorva asks its service for a language model: a model server on this computer, Ollama or
// else LM Studio. Without one the service still plans sorts, by kind and date, and refuses the rest.
#pragma once

#include <memory>
#include <mutex>

#include "base/clock.h"
#include "base/task.h"
#include "llm/protocol/provider.h"

namespace quorva::service {

class Models {
 public:
  // A server that is started counts after five seconds at the latest.
  bool is_one_there(const Run& run) { return find(run) != nullptr; }

  // These throw LLMError, Stopped, or Refusal when there is no model.
  LLMResponse generate(const LLMRequest& request, const Run& run);
  std::string stream(const LLMRequest& request, const OnToken& on_token, const Run& run);

 private:
  std::shared_ptr<LLMProvider> find(const Run& run);
  bool is_gone(const Run& run);

  std::mutex lock_;
  std::shared_ptr<LLMProvider> model_;
  SteadyTime look_again_;
};

}  // namespace quorva::service
