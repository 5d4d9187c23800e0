// The user's own access to OpenAI, Anthropic or OpenRouter: which of them, with which key and which models.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "llm/protocol/request.h"

namespace quorva {

enum class ByokVendor { kOpenAi, kAnthropic, kOpenRouter };

// By "openai", "anthropic" or "openrouter", as pages, settings and the catalog name them.
std::optional<ByokVendor> find_byok_vendor(std::string_view name);
ByokVendor byok_vendor_of(std::string_view setting);  // What is none of them is OpenAI.
std::string_view name_of(ByokVendor vendor);
std::string_view title_of(ByokVendor vendor);  // For people: "OpenAI".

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
