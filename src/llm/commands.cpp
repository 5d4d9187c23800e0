#include "llm/commands.h"

#include <optional>
#include <string>

#include "account/tokens.h"
#include "llm/service.h"
#include "llm/settings.h"

namespace quorva {

void add_model_commands(CommandTable& table) {
  table.quick("get_llm_settings", {"db", "llmService"},
              [](Database& db, LLMService& service) { return get_llm_settings(db, service); });
  table.quick(
      "save_llm_settings", {"db", "llmService", "analytics", "request"},
      [](Database& db, LLMService& service, AnalyticsService& analytics, SaveLlmSettingsRequest request) {
        return save_llm_settings(db, service, analytics, request);
      });
  table.quick("set_cloud_provider_token", {"tokens", "token", "refreshToken"},
              [](Tokens& tokens, std::string token, std::optional<std::string> refresh_token) {
                tokens.use(token, refresh_token);
              });
  table.quick("get_ollama_tokens_per_sec", {"llmService"},
              [](LLMService& service) { return service.ollama.ollama_tokens_per_sec(); });
}

}  // namespace quorva
