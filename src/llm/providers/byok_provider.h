// Answers with OpenAI, Anthropic or OpenRouter, on the user's own key.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

#include "llm/protocol/provider.h"
#include "llm/providers/byok_config.h"

namespace quorva {

class ByokProvider : public StreamingProvider {
 public:
  explicit ByokProvider(ByokConfig config);

  std::string_view name() const override { return "byok"; }
  bool is_available(const Run& run) override;  // Whether the chosen service has a key; nothing is sent.
  LLMResponse generate(const LLMRequest& request, const Run& run) override;
  std::string stream(const LLMRequest& request, const OnToken& on_token, const Run& run) override;

  void set_byok_config(ByokConfig config);
  ByokConfig config() const;

 private:
  mutable std::mutex lock_;
  ByokConfig config_;
};

}  // namespace quorva
