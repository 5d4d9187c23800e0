// What Ollama is sent and what it answers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

struct OllamaOptions {
  uint32_t num_predict = 0;  // Tokens that the answer may have.
  uint32_t num_ctx = 0;      // Tokens that prompt and answer may have together.
  static const json::Record record;
};

struct OllamaGenerateRequest {
  std::string model;
  std::string prompt;
  bool stream = false;
  std::optional<std::string> format;  // "json", or none for free text.
  bool think = false;
  OllamaOptions options;
  static const json::Record record;
};

// The answer to a request without `stream`.
struct OllamaGenerateResponse {
  std::string response;
  std::optional<std::string> thinking;  // Some models put their answer here.
  std::optional<std::string> done_reason;
  std::optional<uint32_t> prompt_eval_count;
  std::optional<uint32_t> eval_count;
  std::optional<uint64_t> eval_duration;  // Nanoseconds.
  static const json::Record record;
};

struct TagEntry {
  std::string name;  // "llama3.2:latest"
  static const json::Record record;
};

// The models that are installed.
struct TagsResponse {
  std::vector<TagEntry> models;
  static const json::Record record;
};

}  // namespace quorva
