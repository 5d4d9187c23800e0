// A question to the model that a search can do without. Somebody is waiting, so the model gets one try and
// 2.5 seconds; then the connection is closed.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/task.h"
#include "json/record.h"
#include "llm/protocol/reply.h"

namespace quorva {
class LLMService;
}

namespace quorva::search {

// The reply, or nothing when the model fails or is too slow.
using AskModel = std::function<std::optional<std::string>(std::string instructions, std::string text)>;

// Asks the model that is chosen now, also when the person chooses another meanwhile.
AskModel brief_questions(LLMService& models, const Run& run);

}  // namespace quorva::search
