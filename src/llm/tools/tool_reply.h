// What a model has replied, put into the one form that pages take. Small models are sloppy: they think aloud,
// write a call as text, leave its id out and quote their numbers. That is mended here, so that pages can stay
// strict.
#pragma once

#include "llm/tools/tool_chat.h"

namespace quorva {

// `message` is the server's, with arguments as objects (Ollama) or as JSON texts (LM Studio).
ToolMessage read_tool_reply(const json::Value& message, const Tools& tools);

}  // namespace quorva
