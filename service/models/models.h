// Who answers when Quorva asks its service for a language model: a model server on this computer, Ollama or
// else LM Studio. Without one the service refuses.
#pragma once

#include <cstddef>
#include <memory>
#include <mutex>
#include <optional>

#include "base/clock.h"
#include "base/task.h"
#include "llm/protocol/provider.h"
#include "llm/tools/tool_servers.h"

namespace quorva::service {

inline constexpr size_t kMostFilesForModel = 50;  // In one question. A longer sort takes several.

inline constexpr size_t kLargestQuestion = 4 << 20;  // In bytes: it may name all 8,000 files of a sort.

struct FoundModel {
  LocalModel model;
  std::shared_ptr<LLMProvider> provider;
};

class Models {
 public:
  // A server that is started counts after five seconds at the latest.
  bool is_one_there(const Run& run) { return find(run).has_value(); }
  std::optional<LocalModel> which(const Run& run);
  bool is_gone(const Run& run);  // Looks at once: a failure may mean that the server has ended.

  // These throw LLMError, Stopped, or Refusal when there is no model.
  LLMResponse generate(const LLMRequest& request, const Run& run);
  std::string stream(const LLMRequest& request, const OnToken& on_token, const Run& run);

 private:
  std::optional<FoundModel> find(const Run& run);

  std::mutex lock_;
  std::optional<FoundModel> model_;
  SteadyTime look_again_;
};

}  // namespace quorva::service
