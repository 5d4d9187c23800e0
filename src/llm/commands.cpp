#include "llm/commands.h"

#include <optional>
#include <string>

#include "account/tokens.h"
#include "llm/service.h"

namespace quorva {

void add_model_commands(CommandTable& table) {
  table.quick("set_cloud_provider_token", {"tokens", "token", "refreshToken"},
              [](Tokens& tokens, std::string token, std::optional<std::string> refresh_token) {
                tokens.use(token, refresh_token);
              });
  table.quick("get_ollama_tokens_per_sec", {"llmService"},
              [](LLMService& service) { return service.ollama.ollama_tokens_per_sec(); });
}

}  // namespace quorva
