#include "llm/tools/tool_reply.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/bytes.h"
#include "base/text.h"
#include "llm/protocol/thoughts.h"

namespace quorva {
namespace {

using json::Value;

constexpr std::pair<std::string_view, std::string_view> kCallMarks[] = {
    {"<tool_call>", "</tool_call>"}, {"[TOOL_REQUEST]", "[END_TOOL_REQUEST]"}};

const Value* schema_of(std::string_view name, const Tools& tools) {
  const auto tool =
      std::ranges::find_if(tools, [&](const Value& tool) { return *tool.text_at("/name") == name; });
  return tool == tools.end() ? nullptr : tool->find("parameters");
}

bool has_type(const Value& value, std::string_view type) {
  if (type == "boolean") return value.get<bool>();
  if (type == "array") return value.get<Value::Array>();
  if (type == "object") return value.get<Value::Object>();
  return (type == "integer" || type == "number") && value.number();
}

// Turns "2", "true" and "[…]" into what the schema asks for. What does not fit stays, for the tool to refuse.
void fit_to_schema(Value& value, const Value& schema) {
  const std::string& type = *schema.text_at("/type");
  if (const auto* text = value.get<std::string>(); text && type != "string") {
    auto meant = json::parse_if_json(type == "boolean" ? to_lower(*text) : *text);
    if (meant && has_type(*meant, type)) value = std::move(*meant);
  }
  if (auto* items = value.get<Value::Array>(); items && type == "array") {
    for (Value& item : *items) fit_to_schema(item, *schema.find("items"));
  }
  if (auto* members = value.get<Value::Object>(); members && type == "object") {
    for (auto& [key, member] : *members) {
      if (const Value* wanted = schema.find("properties")->find(key)) fit_to_schema(member, *wanted);
    }
  }
}

ToolCall make_call(const std::string* id, const std::string& name, const Value* given, const Tools& tools) {
  Value arguments = given && !given->is_null() ? *given : Value::Object{};
  if (const Value* schema = schema_of(name, tools)) fit_to_schema(arguments, *schema);
  const auto* text = arguments.get<std::string>();
  return {.id = id && !id->empty() ? *id : "call_" + hex(random_bytes(6)),
          .function = {name, text ? *text : json::to_json_string(arguments)}};
}

std::vector<ToolCall> calls_in(const Value& message, const Tools& tools) {
  std::vector<ToolCall> calls;
  const Value* listed = message.find("tool_calls");
  if (!listed || !listed->get<Value::Array>()) return calls;
  for (const Value& call : *listed->get<Value::Array>()) {
    if (const auto* name = call.text_at("/function/name")) {
      calls.push_back(make_call(call.text_at("/id"), *name, call.at("/function/arguments"), tools));
    }
  }
  return calls;
}

// What stands between "```json" and "```", when the text is a fenced block.
std::string_view strip_code_fence(std::string_view text) {
  constexpr std::string_view kFence = "```", kJson = "json";
  text = trim(text);
  if (text.starts_with(kFence)) {
    text.remove_prefix(kFence.size());
    if (text.starts_with(kJson)) text.remove_prefix(kJson.size());
  }
  if (text.ends_with(kFence)) text.remove_suffix(kFence.size());
  return trim(text);
}

// Only a text that is nothing but a call counts: a sentence may quote one from the name of a file.
std::optional<ToolCall> call_written_as_text(std::string_view text, const Tools& tools) {
  for (const auto& [begin, end] : kCallMarks) {
    if (!text.starts_with(begin)) continue;
    text.remove_prefix(begin.size());
    if (text.ends_with(end)) text.remove_suffix(end.size());
  }
  const auto call = json::parse_if_json(strip_code_fence(text));
  const std::string* name = call ? call->text_at("/name") : nullptr;
  if (!name || !schema_of(*name, tools)) return std::nullopt;
  const Value* arguments = call->find("arguments") ? call->find("arguments") : call->find("parameters");
  if (!arguments) return std::nullopt;
  return make_call(nullptr, *name, arguments, tools);
}

}  // namespace

ToolMessage read_tool_reply(const Value& message, const Tools& tools) {
  const std::string* content = message.text_at("/content");
  std::string said = content ? std::string(trim(without_thoughts(*content))) : "";
  std::vector<ToolCall> calls = calls_in(message, tools);
  if (auto call = calls.empty() ? call_written_as_text(said, tools) : std::nullopt) {
    calls.push_back(std::move(*call));
    said.clear();
  }

  ToolMessage reply;
  if (calls.empty() || !said.empty()) reply.content = std::move(said);
  if (!calls.empty()) reply.tool_calls = std::move(calls);
  return reply;
}

}  // namespace quorva
