// Answers with the model of a server that speaks OpenAI's chat completions: LM Studio, on this computer or in
// the user's organization.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

#include "llm/protocol/provider.h"

namespace quorva {

struct OrgHostedConfig {
  std::string endpoint;  // The whole address that requests go to; empty for none.
  std::string model;
  std::string request_format = "openai";  // The only one there is.
  std::string api_key;                    // May be empty.
  uint32_t max_tokens = 16384;            // The longest answer that is asked for.
};

// These are the same whether people wrote "http://localhost:1234", with "/v1" or with a slash at the end.
std::string chat_completions_url(std::string_view host);
std::string lm_studio_models_url(std::string_view host);

class OrgHostedProvider : public LLMProvider {
 public:
  explicit OrgHostedProvider(OrgHostedConfig config);

  std::string_view name() const override { return "org_hosted"; }
  bool is_available(const Run& run) override;  // Whether it has an endpoint; nothing is sent.
  LLMResponse generate(const LLMRequest& request, const Run& run) override;

  void set_org_hosted_config(OrgHostedConfig config);
  OrgHostedConfig config() const;

 private:
  mutable std::mutex lock_;
  OrgHostedConfig config_;
};

}  // namespace quorva
