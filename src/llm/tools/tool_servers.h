// The two model servers that run on people's computers, asked with tools. Each wants them in its own way.
#pragma once

#include <optional>
#include <string>

#include "base/task.h"
#include "llm/tools/tool_chat.h"

namespace quorva {

struct LocalModel {
  enum class Server { kOllama, kLmStudio };
  Server server;
  std::string name;                                   // May be empty: then LM Studio takes the loaded one.
  std::optional<std::string> address = std::nullopt;  // Without one the usual address counts.
};

template <>
inline constexpr auto json::names_of<LocalModel::Server> = json::names<LocalModel::Server>(
    {{LocalModel::Server::kOllama, "ollama"}, {LocalModel::Server::kLmStudio, "lmstudio"}});

// "llama3.1:8b in Ollama, on this computer", for a model that is asked about itself.
std::string describe(const LocalModel& model);

// The model's next message. Throws ToolChatError, or Stopped; then the connection to the model is closed.
ToolMessage ask_with_tools(const LocalModel& model, const ToolChat& chat, const Run& run);

}  // namespace quorva
