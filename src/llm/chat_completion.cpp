/*
 * Describes how the JSON reply of a chat completion is read into structs.
 */
#include "llm/chat_completion.h"

namespace quorva {

// The API sends null for the content when a message has no text, for instance with tool calls.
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

// The token counts may be missing, the choices may not.
const json::Record OpenAIChatResponse::record{
    "OpenAIChatResponse",
    json::field("choices", &OpenAIChatResponse::choices),
    json::field("usage", &OpenAIChatResponse::usage).defaulted(),
};

}  // namespace quorva
