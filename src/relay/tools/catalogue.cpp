/*
 * Builds the fixed list of tool descriptions for assistants, as JSON in the shape that MCP gives
 * to tools. Each entry is made by tool(), with argument schemas from text() and one shared schema
 * for limits. The names and arguments meet those in tool_calls.cpp only as equal strings, so a
 * tool or argument that is renamed here must be renamed there too.
 */
#include "relay/tools/catalogue.h"

#include <utility>

namespace quorva::relay {
namespace {

using Array = json::Value::Array;
using Object = json::Value::Object;

// tool() puts these hints on each entry, so a tool that changed anything could not be described
// with it as it stands. openWorldHint is false because the answers come from the local graph and
// not from an open set of outside systems.
Object mcp_tool_annotations(const char* title) {
  return {{"title", title}, {"readOnlyHint", true}, {"destructiveHint", false}, {"openWorldHint", false}};
}

Object text(const char* description = nullptr) {
  Object schema{{"type", "string"}};
  // Without a description the key is left out, rather than set to null.
  if (description) schema["description"] = description;
  return schema;
}

Object tool(const char* name, const char* title, const char* description, Object arguments = {},
            Array required = {}) {
  // With the defaults, as for list_spaces and kg_stats, the schema still has the type object,
  // which MCP demands, with empty properties and an empty required list. Nothing here compares the
  // two parameters: a name in required has to be a key of arguments as well.
  Object schema{{"type", "object"}, {"properties", std::move(arguments)}, {"required", std::move(required)}};
  return {{"name", name},
          {"description", description},
          {"inputSchema", std::move(schema)},
          {"annotations", mcp_tool_annotations(title)}};
}

}  // namespace

json::Value mcp_tool_definitions() {
  // Shared by the tools that take a limit. It gives neither the maximum nor the usual number:
  // mcp_limit_arg cuts 500 down to 200, and a missing limit becomes 20, 100 or 200, depending on
  // the tool.
  const Object limit{{"type", "integer"},
                     {"description", "Maximum number of results (capped server-side)."},
                     {"minimum", 1}};
  // The required lists name just those arguments that the tool reads with mcp_required_arg, which
  // throws when one is missing. The space_id of top_entities is not among them, since without it
  // the whole graph is meant.
  return Array{
      tool("search_entities", "Search entities",
           "Full-text search the knowledge graph for entities (people, organizations, addresses, amounts, "
           "dates, document types) extracted from the user's files. Returns sanitized entity metadata only. "
           "Never reads file contents or moves files.",
           {{"query", text("Search terms; keep multi-word names/addresses together.")}, {"limit", limit}},
           {"query"}),
      tool("search_files", "Find files by entity",
           "Find files whose extracted entities match the query, ranked by relevance. Returns Space-relative "
           "file names and the matched entities. Read-only: never opens, moves, or modifies files.",
           {{"query", text()}, {"limit", limit}}, {"query"}),
      tool("list_entities", "List entities",
           "List entities across the whole knowledge graph, most-mentioned first.", {{"limit", limit}}),
      tool("list_spaces", "List spaces",
           "List the user's Spaces (watched folders). Returns each Space's id and name. Use a Space id with "
           "list_space_entities or top_entities to scope to one Space. Absolute folder paths are "
           "intentionally not exposed."),
      tool("list_space_entities", "List entities in a space",
           "List the entities found within a single Space, identified by its space_id (from list_spaces).",
           {{"space_id", text("Space id from list_spaces.")}}, {"space_id"}),
      tool("get_entity", "Get entity",
           "Get a single entity by id, including its kind and sanitized properties.", {{"id", text()}},
           {"id"}),
      tool("get_entity_files", "Files mentioning entity",
           "List the files that mention a given entity (by entity id). Returns Space-relative file names "
           "only.",
           {{"id", text()}}, {"id"}),
      tool("get_entity_relations", "Entity relations",
           "List other entities related to a given entity (relationships in the graph).", {{"id", text()}},
           {"id"}),
      tool("get_graph", "Get graph slice", "Return a slice of the knowledge graph as nodes and edges.",
           {{"limit", limit}}),
      tool("kg_stats", "Graph stats",
           "Summary statistics for the knowledge graph (entity, file, relationship counts)."),
      tool("top_entities", "Top entities",
           "The most-mentioned entities, optionally scoped to one Space via space_id.",
           {{"limit", limit}, {"space_id", text("Optional Space id to scope to.")}}),
  };
}

}  // namespace quorva::relay
