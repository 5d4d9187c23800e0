// Counts in a run what models did for it. By tokens where the provider tells them, else by letters: four to a
// token, and one for each that is not ASCII.
#pragma once

#include <string_view>

#include "base/task.h"
#include "llm/protocol/request.h"
#include "llm/protocol/response.h"

namespace quorva {

void meter_add_text(const Run& run, std::string_view text);
void meter_add_prompts(const Run& run, const LLMRequest& request);
void meter_add_reply(const Run& run, const LLMRequest& request, const LLMResponse& response);

}  // namespace quorva
