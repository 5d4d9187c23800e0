/*
 * Ties the structs of chat completions to the JSON names that they are written and read under.
 */
#include "llm/protocol/chat_completion.h"

namespace quorva {

const json::Record ChatMessage::record{
    "ChatMessage",
    json::field("role", &ChatMessage::role),
    json::field("content", &ChatMessage::content),
};

const json::Record OpenAIResponseFormat::record{
    "OpenAIResponseFormat",
    json::field("type", &OpenAIResponseFormat::type),
};

// An unset temperature or response_format is left out of the JSON. max_tokens has no such rule, so
// callers must set it, or 0 is sent.
const json::Record OpenAIChatRequest::record{
    "OpenAIChatRequest",
    json::field("model", &OpenAIChatRequest::model),
    json::field("messages", &OpenAIChatRequest::messages),
    json::field("max_tokens", &OpenAIChatRequest::max_tokens),
    json::field("temperature", &OpenAIChatRequest::temperature).omit_empty(),
    json::field("response_format", &OpenAIChatRequest::response_format).omit_empty(),
};

// Null and "" both arrive as an empty string, so a reader need not tell them apart.
const json::Record OpenAIChoiceMessage::record{
    "OpenAIChoiceMessage",
    json::field("content", &OpenAIChoiceMessage::content).null_as_empty(),
};

const json::Record OpenAIChoice::record{
    "OpenAIChoice",
    json::field("message", &OpenAIChoice::message),
};

const json::Record OpenAIUsage::record{
    "OpenAIUsage",
    json::field("prompt_tokens", &OpenAIUsage::prompt_tokens),
    json::field("completion_tokens", &OpenAIUsage::completion_tokens),
};

// An answer without usage can still be read; choices is given no such default.
const json::Record OpenAIChatResponse::record{
    "OpenAIChatResponse",
    json::field("choices", &OpenAIChatResponse::choices),
    json::field("usage", &OpenAIChatResponse::usage).defaulted(),
};

}  // namespace quorva
