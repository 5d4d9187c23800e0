// What everybody gives who can answer for a model: a server on this computer, the user's own key, the
// service.
//
// Every call throws LLMError, or Stopped as soon as its run is stopped. It uses the settings that were there
// when it began. No lock is held while it waits.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/task.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/request.h"
#include "llm/protocol/response.h"

namespace quorva {

class LLMProvider {
 public:
  virtual ~LLMProvider() = default;
  virtual std::string_view name() const = 0;
  virtual bool is_available(const Run& run) = 0;
  virtual LLMResponse generate(const LLMRequest& request, const Run& run) = 0;
};

// Takes the pieces of an answer as they arrive, on the thread that asked. After the last one it gets
// kStreamEnd, unless the answer broke off.
using OnToken = std::function<void(std::string_view piece)>;
inline constexpr std::string_view kStreamEnd = "[DONE]";

class StreamingProvider : public LLMProvider {
 public:
  // Answers the whole text. What was handed on stays so when the call fails in the middle.
  virtual std::string stream(const LLMRequest& request, const OnToken& on_token, const Run& run) = 0;
};

}  // namespace quorva
