// The tools that assistants may call, described for them in the form of the Model Context Protocol (MCP).
// All of them only read. The list depends on nothing, so the service can tell it while no device is there.
#pragma once

#include "json/value.h"

namespace quorva::relay {

json::Value mcp_tool_definitions();  // An array.

}  // namespace quorva::relay
