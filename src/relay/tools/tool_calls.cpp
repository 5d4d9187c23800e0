/*
 * Answers one tool call. mcp_call_tool looks the name up in kTools, builds a GraphToolCall with
 * the present Spaces, graph and exclusions, and runs the one method on it. Most methods read their
 * arguments, query the graph and return through visible, which takes out excluded entities and
 * then sanitizes; those that return through to_tool_value get the sanitizing alone.
 */
#include "relay/tools/tool_calls.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/file_views.h"
#include "knowledge/graph/seen_graph.h"
#include "relay/tools/exclusions.h"
#include "search/index/entity_search.h"
#include "search/index/local_search.h"

namespace quorva::relay {
namespace {

using Array = json::Value::Array;

constexpr uint64_t kUsualLimit = 20;
constexpr uint64_t kHighestLimit = 200;

// One call under way, with a function for each tool.
class GraphToolCall {
 public:
  // The members are initialized in the order of their declaration, and that order matters:
  // watched_folders needs spaces_, db_ refers to what seen_ holds, and exclusions_ is read from
  // db_.
  GraphToolCall(const ToolSources& sources, const json::Value& arguments)
      : index_(sources.index),
        arguments_(arguments),
        spaces_(sources.spaces()),
        seen_(seen_graph(sources.database, {[this] { return watched_folders(); }})),
        db_(*seen_),
        exclusions_(db_) {}

  json::Value search_entities() const {
    // The limit goes into the search, before excluded entities are taken out: with 20 found and 2
    // of them excluded, 18 are returned.
    return visible(search::search_entities(db_, mcp_required_arg("query"), mcp_limit_arg(kUsualLimit)));
  }

  json::Value search_files() const {
    const std::string query = mcp_required_arg("query");
    // This search runs on the database that index_ hands to the lambda, while the named entities
    // below come from db_.
    std::vector<GraphFileHit> hits = index_.run(
        [&](Database& db) { return search::search_graph_and_files(db, query, mcp_limit_arg(kUsualLimit)); });
    // A file that an excluded name has found would stay because of its date, and so tell of that name.
    if (exclusions_.are_none()) search::add_named_entities(db_, query, hits);
    return visible(std::move(hits));
  }

  json::Value list_entities() const { return visible(all_entities(db_, mcp_limit_arg(100))); }

  json::Value list_spaces() const {
    // Put together from id and name alone, which leaves folder_path out without the help of
    // to_tool_value.
    Array list;
    for (const SpaceLite& space : spaces_)
      list.emplace_back(json::Value::Object{{"id", space.id}, {"name", space.name}});
    return list;
  }

  json::Value list_space_entities() const {
    return visible(space_entities(db_, space_root_for_id(mcp_required_arg("space_id"))));
  }

  // These three answer for an excluded entity what they answer for one that does not exist.
  json::Value get_entity() const {
    const std::string id = mcp_required_arg("id");
    if (exclusions_.is_excluded_entity(id)) throw Error(kEntityNotFound);
    // The qualifier is needed, since the plain name would find this method instead of the free
    // function.
    return to_tool_value(quorva::get_entity(db_, id));
  }

  json::Value get_entity_files() const {
    const std::string id = mcp_required_arg("id");
    return exclusions_.is_excluded_entity(id) ? Array() : to_tool_value(entity_files(db_, id));
  }

  json::Value get_entity_relations() const {
    const std::string id = mcp_required_arg("id");
    // Besides the entity asked for, each related one may be excluded too, so these go through
    // visible.
    return exclusions_.is_excluded_entity(id) ? Array() : visible(entity_relations(db_, id));
  }

  json::Value get_graph() const { return visible(graph_data(db_, mcp_limit_arg(kHighestLimit))); }

  json::Value kg_stats() const { return to_tool_value(quorva::kg_stats(db_)); }  // Excluded ones count.

  json::Value top_entities() const {
    // Optional: when it is missing, empty or no text, the whole graph is meant. An id that no
    // Space has still throws.
    const std::string space = text_arg("space_id");
    const uint64_t limit = mcp_limit_arg(kUsualLimit);
    return visible(space.empty() ? quorva::top_entities(db_, limit)
                                 : space_top_entities(db_, space_root_for_id(space), limit));
  }

 private:
  std::vector<WatchedFolder> watched_folders() const {
    std::vector<WatchedFolder> folders;
    for (const SpaceLite& space : spaces_) folders.push_back({space.folder_path, space.name});
    return folders;
  }

  std::string text_arg(std::string_view key) const {  // Empty when it is no text.
    const json::Value* value = arguments_.find(key);
    return value && value->get<std::string>() ? *value->get<std::string>() : "";
  }

  std::string mcp_required_arg(std::string_view key) const {
    const std::string text = text_arg(key);
    // An empty text, or a number where a text belongs, counts as missing too.
    if (text.empty()) throw ProgramError(fmt::format("Missing required argument: {}", key));
    return text;
  }

  uint64_t mcp_limit_arg(uint64_t usual) const {
    // A limit of 0 becomes 1 and one of 1000 becomes 200. The usual number stands in when no count
    // can be read.
    return std::clamp<uint64_t>(arguments_.count_at("/limit").value_or(usual), 1, kHighestLimit);
  }

  // The result points into spaces_, so it must not be kept longer than this object.
  std::string_view space_root_for_id(const std::string& id) const {
    const auto space = std::ranges::find(spaces_, id, &SpaceLite::id);
    if (space == spaces_.end()) throw ProgramError(fmt::format("Unknown space_id: {}", id));
    return space->folder_path;
  }

  // The type of the result picks the overload of filter, so a new type of result needs one in
  // Exclusions. Filtering comes first, while the ids are still fields of typed records.
  template <class Found>
  json::Value visible(Found found) const {
    return to_tool_value(exclusions_.filter(std::move(found)));
  }

  // Does not look at exclusions. A method that calls this directly has to do so itself, as
  // get_entity and get_entity_files do at their start.
  template <class Found>
  json::Value to_tool_value(const Found& found) const {
    json::Value value = json::to_json_value(found);
    sanitize_tool_value(value, spaces_);
    return value;
  }

  search::IndexKeeper& index_;
  const json::Value& arguments_;
  const std::vector<SpaceLite> spaces_;
  // Keeps the database alive that db_ refers to.
  const std::shared_ptr<Database> seen_;
  Database& db_;
  const Exclusions exclusions_;
};

struct Tool {
  std::string_view name;
  json::Value (GraphToolCall::*run)() const;
};

// A tool can be called only if it stands here. The entries are const methods without parameters,
// so each one takes what it needs from arguments_.
constexpr auto kTools = std::to_array<Tool>({
    {"search_entities", &GraphToolCall::search_entities},
    {"search_files", &GraphToolCall::search_files},
    {"list_entities", &GraphToolCall::list_entities},
    {"list_spaces", &GraphToolCall::list_spaces},
    {"list_space_entities", &GraphToolCall::list_space_entities},
    {"get_entity", &GraphToolCall::get_entity},
    {"get_entity_files", &GraphToolCall::get_entity_files},
    {"get_entity_relations", &GraphToolCall::get_entity_relations},
    {"get_graph", &GraphToolCall::get_graph},
    {"kg_stats", &GraphToolCall::kg_stats},
    {"top_entities", &GraphToolCall::top_entities},
});

}  // namespace

json::Value mcp_call_tool(const ToolSources& sources, std::string_view name, const json::Value& arguments) {
  const auto tool = std::ranges::find(kTools, name, &Tool::name);
  // Comes before the GraphToolCall is built, so an unknown name costs no reading of Spaces or
  // graph.
  if (tool == kTools.end()) throw ProgramError(fmt::format("Unknown or non-read-only tool: {}", name));
  return (GraphToolCall(sources, arguments).*tool->run)();
}

}  // namespace quorva::relay
