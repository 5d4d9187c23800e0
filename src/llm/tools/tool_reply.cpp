/*
 * Turns a server's reply message into a ToolMessage with text, calls or both. Thoughts are cut
 * from the content first; then calls are gathered from the structured list and from JSON objects
 * written in the text. Both ways end in make_call, which fits the arguments to the tool's schema,
 * fills in an id and keeps the arguments as JSON text.
 */
#include "llm/tools/tool_reply.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/bytes.h"
#include "base/patterns.h"
#include "base/text.h"
#include "llm/protocol/loose_json.h"
#include "llm/protocol/reply.h"
#include "llm/protocol/thoughts.h"

namespace quorva {
namespace {

using json::Value;

// Null means two things: no such tool, or a tool without parameters. Every tool must have a text
// under "/name", since the result is dereferenced unchecked.
const Value* schema_of(std::string_view name, const Tools& tools) {
  const auto tool =
      std::ranges::find_if(tools, [&](const Value& tool) { return *tool.text_at("/name") == name; });
  return tool == tools.end() ? nullptr : tool->find("parameters");
}

ToolCall make_call(const std::string* id, const std::string& name, const Value* given, const Tools& tools) {
  Value arguments = given && !given->is_null() ? *given : Value::Object{};
  if (const Value* schema = schema_of(name, tools)) arguments = fitted(std::move(arguments), *schema);
  // Arguments that are still a string after the fitting count as JSON text already. Serialising
  // them again would wrap them in a second pair of quotes.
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

// What models put around a call that they write as text: "```json", "<tool_call>", "[TOOL_REQUEST]", "[",
// "plan_sort(".
const FixedPattern kMarksBefore(R"((?>```\w*|<[^<>\n]{1,60}>|\[[A-Z_]*\]?|\w+_\w+|[\s(*:=-])*+\z)");
const FixedPattern kMarksBehind(R"(\A(?>```|<[^<>\n]{1,60}>|\[[A-Z_]+\]|[\s)\],;])*+)");
const FixedPattern kToolName(R"([a-z]+(?:_[a-z]+)+)");
const FixedPattern kAmidSentence(R"([\p{L}\p{M}\p{N},"'“”‘’„«»]\z)");

constexpr size_t kLongestMarks = 200;
constexpr size_t kMostReadings = 16;  // Of the whole text, where brackets stand everywhere.

size_t length_of(const FixedPattern& marks, std::string_view text) {
  const auto found = marks->find(text);
  return found ? found->end - found->begin : 0;
}

// The order of the keys decides: if both "name" and "function" are there, "name" is returned,
// whatever type its value has.
const Value* first_of(const Value::Object& members, std::initializer_list<const char*> keys) {
  for (const char* key : keys) {
    if (const auto found = members.find(key); found != members.end()) return &found->second;
  }
  return nullptr;
}

// Calls lie in the value, or the value is itself one: {"name": …, "arguments": {…}}.
void collect_calls(const Value& value, const Tools& tools, std::vector<ToolCall>& calls) {
  if (const auto* list = value.get<Value::Array>()) {
    for (const Value& element : *list) collect_calls(element, tools, calls);
  }
  const auto* members = value.get<Value::Object>();
  if (!members) return;
  const Value* called = first_of(*members, {"name", "function", "tool", "tool_name"});
  // In {"function": {"name": "sort_files", "arguments": {}}} the outer "function" is no string, so
  // the name stays null and the loop at the end descends to the inner object.
  const auto* name = called ? called->get<std::string>() : nullptr;
  const Value* arguments = first_of(*members, {"arguments", "parameters", "args", "input"});
  // Of a tool that doesn't exist, the model will hear so.
  if (name && (schema_of(*name, tools) || (arguments && kToolName->find(*name)))) {
    // Without an arguments member the object itself is fitted to the schema, so {"name":
    // "sort_files", "by": "date"} still brings its "by" along.
    calls.push_back(make_call(nullptr, *name, arguments ? arguments : &value, tools));
    return;
  }
  for (const auto& [key, member] : *members) collect_calls(member, tools, calls);
}

// Small models write their calls into the text, also behind a sentence, and several of them. They are taken
// out of it. Amid a sentence it is no call: that may quote one from the name of a file.
std::vector<ToolCall> take_written_calls(std::string& text, const Tools& tools) {
  std::vector<ToolCall> calls;
  // Each bracket may cause a reading up to the end of the text, which would grow with the square
  // of its length. A text of 1000 bytes gets 16000 bytes of reading for all brackets together;
  // calls found before that is used up are kept.
  size_t work = kMostReadings * text.size();
  for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at)) {
    const ReadLoosely read = read_loose_json(std::string_view(text).substr(at));
    if (read.length > work) break;
    work -= read.length;

    const std::string_view before = last_characters(std::string_view(text).substr(0, at), kLongestMarks);
    const std::string_view marks = before.substr(before.size() - length_of(kMarksBefore, before));
    const std::string_view words = before.substr(0, before.size() - marks.size());
    // In 'see {"name": …}' only a space stands between the word and the bracket, so it is a
    // quotation. A line break, colon or fence there sets the object apart.
    const bool is_apart =
        marks.find_first_not_of(' ') != std::string_view::npos || !kAmidSentence->find(words);
    const size_t known = calls.size();
    if (read.value && is_apart) {
      const Value value = strictly(*read.value);
      collect_calls(value, tools, calls);
      if (calls.size() == known) {
        // For plan_sort({"folder": "x"}) the name stands in the marks and the object holds just
        // the arguments.
        for (const PatternMatch& name : kToolName->find_all(marks)) {
          const std::string called(name.groups[0]);
          if (schema_of(called, tools)) calls.push_back(make_call(nullptr, called, &value, tools));
        }
      }
    }
    if (calls.size() == known) {
      // An object set apart may still hold a call further in, so the search moves by one
      // character. A quoted one is skipped whole, or its inner objects would look set apart by
      // their colons.
      at += is_apart ? 1 : std::max<size_t>(1, read.length);
      continue;
    }
    const size_t begin = at - marks.size();
    const std::string_view behind = std::string_view(text).substr(at + read.length);
    const size_t end = at + read.length + length_of(kMarksBehind, behind);
    // The line break keeps the words on both sides separate and sets a call that follows directly
    // apart from the sentence before.
    text.replace(begin, end - begin, "\n");
    at = begin;
  }
  text = std::string(trim(text));
  return calls;
}

}  // namespace

ToolMessage read_tool_reply(const Value& message, const Tools& tools) {
  const std::string* content = message.text_at("/content");
  std::string said = content ? std::string(trim(without_thoughts(*content))) : "";
  std::vector<ToolCall> calls = calls_in(message, tools);
  // This runs even when structured calls exist, so that a call repeated as text is not shown to
  // the person; the written ones count only if the list gave none.
  std::vector<ToolCall> written = take_written_calls(said, tools);
  if (calls.empty()) calls = std::move(written);

  ToolMessage reply;
  if (calls.empty() || !said.empty()) reply.content = std::move(said);
  if (!calls.empty()) reply.tool_calls = std::move(calls);
  return reply;
}

}  // namespace quorva
