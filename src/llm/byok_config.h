// The user's own access to OpenAI, Anthropic or OpenRouter: which of them, with which key and which models.
#pragma once

#include <string>

#include "llm/request.h"

namespace quorva {

enum class ByokVendor { kOpenAi, kAnthropic, kOpenRouter };

// "openai", "anthropic" or "openrouter", as settings and the catalog name them. Any other text is OpenAI.
ByokVendor byok_vendor_of(std::string_view name);
std::string_view name_of(ByokVendor vendor);

struct ByokConfig {
  ByokVendor provider = ByokVendor::kOpenAi;
  std::string openai_api_key;  // Empty: none.
  std::string anthropic_api_key;
  std::string openrouter_api_key;
  std::string openai_model;
  std::string openai_nano_model;  // For light work.
  std::string anthropic_model;
  std::string anthropic_nano_model;
  std::string openrouter_model;
  std::string openrouter_nano_model;
};

const std::string& byok_api_key(const ByokConfig& config);  // Of the chosen service.
const std::string& byok_model_for_task(const ByokConfig& config, TaskType task);
float byok_temperature_for(const LLMRequest& request);

}  // namespace quorva
