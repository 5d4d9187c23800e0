#include "relay/link/messages.h"

#include <utility>

#include "analytics/track.h"
#include "base/panic.h"
#include "relay/link/protocol.h"
#include "relay/tools/catalogue.h"

namespace quorva::relay {
namespace {

using Object = json::Value::Object;

json::Value member_of(const json::Value& message, std::string_view key) {  // Null when it is absent.
  const json::Value* member = message.find(key);
  return member ? *member : nullptr;
}

std::string tool_result(const json::Value& call, bool is_ok, json::Value outcome) {
  Object result{{"type", "tool_result"}, {"id", member_of(call, "id")}, {"ok", is_ok}};
  result[is_ok ? "result" : "error"] = std::move(outcome);
  return json::to_json_string(json::Value(std::move(result)));
}

// Throws Error.
std::string run_tool(const json::Value& call, const std::string& name, const ToolSources& sources) {
  if (name.empty()) throw ProgramError("missing tool name");
  std::string answer = tool_result(call, true, mcp_call_tool(sources, name, member_of(call, "arguments")));
  // The service would hang up on it.
  if (answer.size() > kLongestResult)
    throw ProgramError("The result is too large. Use a tool that takes a limit.");
  return answer;
}

std::string answer_tool_call(const json::Value& call, const ToolSources& sources, const Run& run) {
  const std::string* given_name = call.text_at("/name");
  const std::string name = given_name ? *given_name : "";
  std::string answer;
  bool is_ok = false;
  try {
    answer = run_tool(call, name, sources);
    is_ok = true;
  } catch (const Error& error) {
    answer = tool_result(call, false, error.what());
  } catch (const std::exception&) {
    write_panic_log();
    answer = tool_result(call, false, "Quorva could not do this.");
  }
  analytics_track(run, "mcp_tool_called", Object{{"tool", name}, {"ok", is_ok}, {"transport", "relay"}});
  return answer;
}

}  // namespace

bool has_type(const json::Value& message, std::string_view type) {
  const std::string* given = message.text_at("/type");
  return given && *given == type;
}

std::optional<std::string> handle_relay_message(const json::Value& message, const ToolSources& sources,
                                                const Run& run) {
  if (has_type(message, "tool_call")) return answer_tool_call(message, sources, run);
  if (has_type(message, "ping")) return R"({"type":"pong"})";
  if (has_type(message, "tools_list")) {
    return json::to_json_string(
        json::Value(Object{{"type", "tools_list_result"}, {"tools", mcp_tool_definitions()}}));
  }
  return std::nullopt;
}

}  // namespace quorva::relay
