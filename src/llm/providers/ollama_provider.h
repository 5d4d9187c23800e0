// Answers with a model of the Ollama server on this computer.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "llm/protocol/provider.h"

namespace quorva {

class OllamaProvider : public StreamingProvider {
 public:
  OllamaProvider(std::string host, std::string model);  // "http://localhost:11434", "llama3.2"

  std::string_view name() const override { return "ollama"; }
  bool is_available(const Run& run) override;
  LLMResponse generate(const LLMRequest& request, const Run& run) override;
  std::string stream(const LLMRequest& request, const OnToken& on_token, const Run& run) override;

  std::string model() const;
  void set_ollama_model(std::string model);

  // The names of the models that the server has: "llama3.2:latest". Nothing when it doesn't tell.
  std::optional<std::vector<std::string>> installed_models(const Run& run) const;

  // How fast the last answer came; nothing before the first one.
  std::optional<double> ollama_tokens_per_sec() const;

 private:
  HttpResponse ask(const LLMRequest& request, bool stream, const Run& run) const;
  void record_ollama_speed(std::optional<uint64_t> tokens, std::optional<uint64_t> nanoseconds);

  const std::string host_;
  mutable std::mutex lock_;
  std::string model_;
  std::optional<double> last_tokens_per_sec_;
};

// How large a context the model needs, in steps, so that it is seldom loaded anew.
uint32_t ollama_context_size(uint32_t max_tokens, size_t prompt_bytes);

// Some models put the JSON that they were asked for into their thoughts.
std::string pick_ollama_answer(std::string response, std::string_view thinking, bool json_mode);

}  // namespace quorva
