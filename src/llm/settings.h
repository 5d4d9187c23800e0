// Which model the person chose, and how it is reached. It lies in the settings table.
#pragma once

#include <optional>
#include <string>

#include "analytics/analytics.h"
#include "db/engine/database.h"
#include "json/record.h"
#include "llm/service.h"

namespace quorva {

inline constexpr const char* kUsualOllamaModel = "llama3.2";  // Until the person chooses another.

inline constexpr Phrase kModelChoiceNotSaved{"llm.choice_not_saved",
                                             "Your choice could not be saved: {cause}"};
inline constexpr Phrase kModelChoiceLocked{
    "llm.choice_locked",
    "Your team manages which AI provider is used. Contact your team owner to change this."};

// What the settings page shows.
struct LlmSettingsView {
  LLMStrategy strategy = LLMStrategy::kCloud;
  std::string byok_provider;
  std::string openai_key_preview;  // "sk-...9xYz". Keys themselves never go to a page.
  std::string anthropic_key_preview;
  std::string openrouter_key_preview;
  std::string ollama_model;
  std::string openai_model;
  std::string anthropic_model;
  std::string openrouter_model;
  std::string lmstudio_host;
  std::string lmstudio_model;
  static const json::Record record;
};

// What it saves. All that isn't there stays as it is stored.
struct SaveLlmSettingsRequest {
  std::string strategy;
  std::optional<std::string> byok_provider;
  std::optional<std::string> openai_api_key;
  std::optional<std::string> anthropic_api_key;
  std::optional<std::string> openrouter_api_key;
  std::optional<std::string> ollama_model;
  std::optional<std::string> openai_model;
  std::optional<std::string> anthropic_model;
  std::optional<std::string> openrouter_model;
  std::optional<std::string> lmstudio_host;
  std::optional<std::string> lmstudio_model;
  static const json::Record record;
};

// Never fails: what can't be read counts as never chosen.
LlmSettingsView get_llm_settings(const Connection& db, const LLMService& service);

// Stores the choice, and answers what the page shows from now on. Refuses to change a provider that the
// person's team has locked.
LlmSettingsView save_llm_settings(const Connection& db, LLMService& service, AnalyticsService& analytics,
                                  const SaveLlmSettingsRequest& request);

// From its next call on the service does as is stored.
void use_stored_settings(LLMService& service, const Connection& db);

// The user's key for "openai", "anthropic" or "openrouter". Nothing when none was ever stored, or when it
// can't be read any more.
std::optional<std::string> read_api_key(const Connection& db, const std::string& service);

}  // namespace quorva
