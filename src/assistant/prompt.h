// What the assistant is told before it answers: who it is, what the pages are for, and where the person is.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "llm/protocol/chat_completion.h"

namespace quorva {

std::string assistant_text();  // The part that never changes.

// What is written about that page ("/sort"), for the model to read.
std::string page_help_for_route(std::string_view page);

struct AssistantPrompt {
  std::string system;
  std::string user;  // The last message.
};
AssistantPrompt assistant_system_prompt(const std::vector<ChatMessage>& messages,
                                        std::string_view current_page,
                                        const std::optional<std::string>& page_context);

}  // namespace quorva
