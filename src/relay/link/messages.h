// What this device answers to one message of the relay; link/protocol.h shows them in order.
#pragma once

#include <optional>
#include <string>

#include "base/task.h"
#include "json/value.h"
#include "relay/tools/tool_calls.h"

namespace quorva::relay {

bool has_type(const json::Value& message, std::string_view type);

// The answer as JSON text; nothing for a message that wants none. Never fails: a tool's failure is its
// answer. Neither arguments nor results are logged or tracked.
std::optional<std::string> handle_relay_message(const json::Value& message, const ToolSources& sources,
                                                const Run& run);

}  // namespace quorva::relay
