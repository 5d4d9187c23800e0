// What a model answers.
#pragma once

#include <cstdint>
#include <string>

#include "json/record.h"

namespace quorva {

struct TokenUsage {
  uint32_t input = 0;
  uint32_t output = 0;
  static const json::Record record;
};

struct LLMResponse {
  std::string content;
  TokenUsage tokens_used;
  std::string provider;  // Who answered: "ollama".
  static const json::Record record;
};

}  // namespace quorva
