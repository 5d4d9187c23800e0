/*
 * Ties a model's answer and its token counts to their names in JSON.
 */
#include "llm/protocol/response.h"

namespace quorva {

const json::Record TokenUsage::record{
    "TokenUsage",
    json::field("input", &TokenUsage::input),
    json::field("output", &TokenUsage::output),
};

// The provider is also known by the key "model".
const json::Record LLMResponse::record{
    "LLMResponse",
    json::field("content", &LLMResponse::content),
    json::field("tokens_used", &LLMResponse::tokens_used),
    json::field("provider", &LLMResponse::provider).also("model"),
};

}  // namespace quorva
