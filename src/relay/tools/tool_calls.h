// Runs one tool of the catalogue for an assistant. Nothing is written and none of the person's files is
// opened. Exclusions and Spaces are read anew for each call, and every result is sanitized on its way out.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/value.h"
#include "relay/tools/sanitize.h"
#include "search/index/index_keeper.h"

namespace quorva::relay {

// What the tools read.
struct ToolSources {
  Database& database;
  search::IndexKeeper& index;
  std::function<std::vector<SpaceLite>()> spaces;
};

// Arguments that are no object count as none. Throws Error with a text for the assistant.
json::Value mcp_call_tool(const ToolSources& sources, std::string_view name, const json::Value& arguments);

}  // namespace quorva::relay
