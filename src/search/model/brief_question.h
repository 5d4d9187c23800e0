// A question to the model that a search can do without. Somebody is waiting, so the model gets one try and
// little time; then the connection is closed.
#pragma once

#include <chrono>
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

// The reply, or nothing when the model fails or is too slow. Empty when there is no model to ask.
using AskModel = std::function<std::optional<std::string>(std::string instructions, std::string text)>;

inline constexpr std::chrono::milliseconds kUsualWait{2500};
// For whoever sees meanwhile what was found without it.
inline constexpr std::chrono::milliseconds kPatientWait{30'000};

// Asks the model that is chosen now, also when the person chooses another meanwhile.
AskModel brief_questions(LLMService& models, const Run& run, std::chrono::milliseconds wait = kUsualWait);

}  // namespace quorva::search
