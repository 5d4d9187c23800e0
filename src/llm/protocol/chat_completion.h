// What a server is sent and answers that speaks the chat completions of OpenAI, such as LM Studio.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

struct ChatMessage {
  std::string role;  // "system", "user" or "assistant".
  std::string content;
  static const json::Record record;
};

struct OpenAIResponseFormat {
  std::string type = "json_object";
  static const json::Record record;
};

struct OpenAIChatRequest {
  std::string model;
  std::vector<ChatMessage> messages;
  uint32_t max_tokens = 0;
  std::optional<float> temperature;
  std::optional<OpenAIResponseFormat> response_format = {};
  static const json::Record record;
};

struct OpenAIChoiceMessage {
  std::string content;  // Servers send null when the model said nothing.
  static const json::Record record;
};

struct OpenAIChoice {
  OpenAIChoiceMessage message;
  static const json::Record record;
};

struct OpenAIUsage {
  uint32_t prompt_tokens = 0;
  uint32_t completion_tokens = 0;
  static const json::Record record;
};

struct OpenAIChatResponse {
  std::vector<OpenAIChoice> choices;
  std::optional<OpenAIUsage> usage;
  static const json::Record record;
};

}  // namespace quorva
