/*
 * Gives a model request and its metadata their names in JSON.
 */
#include "llm/protocol/request.h"

namespace quorva {

const json::Record TaskMetadata::record{
    "TaskMetadata",
    json::field("candidate_matter_ids", &TaskMetadata::candidate_matter_ids).omit_empty(),
    json::field("category_ids", &TaskMetadata::category_ids).omit_empty(),
    json::field("custom_kinds", &TaskMetadata::custom_kinds).omit_empty(),
    json::field("variants", &TaskMetadata::variants).omit_empty(),
};

// `is_for_people` is absent, so this record does not carry it. Of the optional members only
// `task_metadata` is marked to be left out when empty; `temperature` and `response_format` are
// not.
const json::Record LLMRequest::record{
    "LLMRequest",
    json::field("task_type", &LLMRequest::task_type),
    json::field("system_prompt", &LLMRequest::system_prompt),
    json::field("user_prompt", &LLMRequest::user_prompt),
    json::field("max_tokens", &LLMRequest::max_tokens),
    json::field("temperature", &LLMRequest::temperature),
    json::field("response_format", &LLMRequest::response_format),
    json::field("task_metadata", &LLMRequest::task_metadata).omit_empty(),
};

}  // namespace quorva
