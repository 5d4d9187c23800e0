/*
 * Describes the JSON form of tool conversations: a message holds calls, and each call holds its
 * function, whose arguments stay plain text and are not parsed here.
 */
#include "llm/tools/tool_chat.h"

namespace quorva {

const json::Record CalledFunction::record{
    "CalledFunction",
    json::field("name", &CalledFunction::name),
    json::field("arguments", &CalledFunction::arguments),
};

const json::Record ToolCall::record{
    "ToolCall",
    json::field("id", &ToolCall::id),
    json::field("type", &ToolCall::type),
    json::field("function", &ToolCall::function),
};

// Unlike the two fields after it, the content isn't marked to be left out when empty.
const json::Record ToolMessage::record{
    "ToolMessage",
    json::field("role", &ToolMessage::role),
    json::field("content", &ToolMessage::content).defaulted(),
    json::field("tool_calls", &ToolMessage::tool_calls).defaulted().omit_empty(),
    json::field("tool_call_id", &ToolMessage::tool_call_id).defaulted().omit_empty(),
};

}  // namespace quorva
