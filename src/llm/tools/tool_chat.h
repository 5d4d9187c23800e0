// A conversation in which a model may call tools (function calling). The messages have the form of OpenAI's
// chat completions, whichever server answers.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/error.h"
#include "json/record.h"
#include "json/value.h"

namespace quorva {

struct CalledFunction {
  std::string name;
  std::string arguments;  // A JSON text, or whatever a model wrote in its place.
  static const json::Record record;
};

struct ToolCall {
  std::string id;
  std::string type = "function";
  CalledFunction function;
  static const json::Record record;
};

enum class ToolRole { kUser, kAssistant, kTool };
template <>
inline constexpr auto json::names_of<ToolRole> = json::names<ToolRole>({{ToolRole::kUser, "user"},
                                                                        {ToolRole::kAssistant, "assistant"},
                                                                        {ToolRole::kTool, "tool"}});

struct ToolMessage {
  ToolRole role = ToolRole::kAssistant;
  std::optional<std::string> content;
  std::optional<std::vector<ToolCall>> tool_calls;  // Of the assistant; never an empty list.
  std::optional<std::string> tool_call_id;          // The call that a tool's message answers.
  static const json::Record record;
};

// Each one is {"name", "description", "parameters"}, the last a JSON Schema.
using Tools = json::Value::Array;

struct ToolChat {
  std::string system_prompt;
  std::vector<ToolMessage> messages;
  const Tools& tools;
};

inline constexpr Phrase kModelLacksTools{
    "llm.no_tools", "This model cannot use tools. The full assistant needs one that can."};
inline constexpr Phrase kConversationTooLong{
    "llm.conversation_too_long", "This conversation is too long. The model can take less at once."};

class ToolChatError : public Error {
 public:
  enum class Kind { kNoTools, kTooLong, kSilent, kOther };
  ToolChatError(Kind kind, Sentence sentence) : Error(std::move(sentence)), kind(kind) {}
  const Kind kind;
};

}  // namespace quorva
