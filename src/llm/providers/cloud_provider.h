// Answers with the model of Quorva's service, for whoever is signed in.
#pragma once

#include <string>
#include <string_view>

#include "account/tokens.h"
#include "llm/protocol/provider.h"

namespace quorva {

class CloudProvider : public StreamingProvider {
 public:
  explicit CloudProvider(Tokens& tokens) : tokens_(tokens) {}

  std::string_view name() const override { return "quorva_cloud"; }
  bool is_available(const Run& run) override;
  LLMResponse generate(const LLMRequest& request, const Run& run) override;
  std::string stream(const LLMRequest& request, const OnToken& on_token, const Run& run) override;

 private:
  HttpResponse ask(std::string_view path, const LLMRequest& request, HttpLimits limits, const Run& run);

  Tokens& tokens_;
};

// What the service refuses with, also when the person's sign-in is over.
LLMError cloud_refusal(int status, const std::string& body);

}  // namespace quorva
