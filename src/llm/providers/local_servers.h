// The model servers that people run themselves, and Quorva's own: whether they answer, and which models they
// have. Settings asks it before a model is chosen. `host` is the address that the person typed there; without
// one the usual address counts.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "json/record.h"

namespace quorva {

inline constexpr Phrase kLmStudioNotRunning{
    "llm.lm_studio_not_running", "LM Studio is not running. Start its local server from the Developer tab."};
inline constexpr Phrase kOllamaNotRunning{
    "llm.ollama_not_running", "Ollama is not running. Install it from https://ollama.com/download"};

struct LmStudioModel {
  std::string name;
  static const json::Record record;
};

struct OllamaModel {
  std::string family;
  std::string name;            // "llama3.2:latest"
  std::string parameter_size;  // "3.2B"
  uint64_t size = 0;           // Bytes.
  static const json::Record record;
};

struct ServerStatus {
  std::optional<std::string> error;
  std::optional<std::string> host;
  bool running = false;
  static const json::Record record;
};

// These throw Error with the text for the page.
std::vector<LmStudioModel> fetch_lmstudio_models(const std::optional<std::string>& host, const Run& run);
std::vector<OllamaModel> fetch_ollama_models(const std::optional<std::string>& host, const Run& run);

// These don't.
ServerStatus check_lmstudio_status(const std::optional<std::string>& host, const Run& run);
ServerStatus check_ollama_status(const std::optional<std::string>& host, const Run& run);
ServerStatus check_cloud_status(const Run& run);

}  // namespace quorva
