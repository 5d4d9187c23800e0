// All that this room needs of a model: the text of its answer. Throws LLMError, or Stopped.
#pragma once

#include <functional>
#include <string>

#include "base/task.h"
#include "llm/protocol/request.h"

namespace quorva {

using AskModel = std::function<std::string(const LLMRequest&, const Run&)>;

}  // namespace quorva
