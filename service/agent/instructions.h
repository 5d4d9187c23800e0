// What the agent's model is told: its task, and the tools that ui/chat/agent/ runs for it. Both together stay
// below 10,000 bytes, because LM Studio often runs with a context of 4,096 tokens.
#pragma once

#include <string>
#include <string_view>

#include "llm/tools/tool_chat.h"

namespace quorva::service {

// `model` says which one it is itself, `pages` what they are called in the person's language.
std::string agent_prompt(std::string_view today, std::string_view platform, std::string_view locale,
                         std::string_view model, std::string_view pages);
const Tools& agent_tools();

}  // namespace quorva::service
