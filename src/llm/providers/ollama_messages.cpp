#include "llm/providers/ollama_messages.h"

namespace quorva {

const json::Record OllamaOptions::record{
    "OllamaOptions",
    json::field("num_predict", &OllamaOptions::num_predict),
    json::field("num_ctx", &OllamaOptions::num_ctx),
};

const json::Record OllamaGenerateRequest::record{
    "OllamaGenerateRequest",
    json::field("model", &OllamaGenerateRequest::model),
    json::field("prompt", &OllamaGenerateRequest::prompt),
    json::field("stream", &OllamaGenerateRequest::stream),
    json::field("format", &OllamaGenerateRequest::format).omit_empty(),
    json::field("think", &OllamaGenerateRequest::think),
    json::field("options", &OllamaGenerateRequest::options),
};

const json::Record OllamaGenerateResponse::record{
    "OllamaGenerateResponse",
    json::field("response", &OllamaGenerateResponse::response),
    json::field("thinking", &OllamaGenerateResponse::thinking).defaulted(),
    json::field("done_reason", &OllamaGenerateResponse::done_reason).defaulted(),
    json::field("prompt_eval_count", &OllamaGenerateResponse::prompt_eval_count).defaulted(),
    json::field("eval_count", &OllamaGenerateResponse::eval_count).defaulted(),
    json::field("eval_duration", &OllamaGenerateResponse::eval_duration).defaulted(),
};

const json::Record TagEntry::record{
    "TagEntry",
    json::field("name", &TagEntry::name),
};

const json::Record TagsResponse::record{
    "TagsResponse",
    json::field("models", &TagsResponse::models).defaulted(),
};

}  // namespace quorva
