#include "llm/settings.h"

#include <string>
#include <string_view>
#include <utility>

#include "db/settings.h"
#include "llm/catalog.h"
#include "net/endpoints.h"
#include "os/secrets.h"

namespace quorva {
namespace {

std::string read_or(const Connection& db, std::string_view key, std::string_view otherwise) {
  try {
    if (auto value = read_setting(db, key)) return *value;
  } catch (const DatabaseError&) {
    // As if it were not there.
  }
  return std::string(otherwise);
}

std::string read_secret(const Connection& db, std::string_view key) {
  return unprotect(read_or(db, key, "")).value_or("");
}

ByokConfig read_byok_config(const Connection& db) {
  const ModelCatalog catalog = load_model_catalog(db);
  const auto models = [&](const std::string& service) {
    return effective_byok_model(catalog, service, read_or(db, "byok_" + service + "_model", ""));
  };
  const ProviderModels openai = models("openai");
  const ProviderModels anthropic = models("anthropic");
  const ProviderModels openrouter = models("openrouter");
  return {.provider = byok_vendor_of(read_or(db, "byok_provider", "")),
          .openai_api_key = read_secret(db, "openai_api_key"),
          .anthropic_api_key = read_secret(db, "anthropic_api_key"),
          .openrouter_api_key = read_secret(db, "openrouter_api_key"),
          .openai_model = openai.model,
          .openai_nano_model = openai.nano,
          .anthropic_model = anthropic.model,
          .anthropic_nano_model = anthropic.nano,
          .openrouter_model = openrouter.model,
          .openrouter_nano_model = openrouter.nano};
}

}  // namespace

void use_stored_settings(LLMService& service, const Connection& db) {
  service.ollama.set_ollama_model(read_or(db, "ollama_model", "llama3.2"));
  OrgHostedConfig lm_studio;
  lm_studio.endpoint = chat_completions_url(read_or(db, "lmstudio_host", address_of(Endpoint::kLmStudio)));
  lm_studio.model = read_or(db, "lmstudio_model", "");
  service.lm_studio.set_org_hosted_config(std::move(lm_studio));
  service.byok.set_byok_config(read_byok_config(db));
  service.set_llm_strategy(parse_llm_strategy(read_or(db, "llm_strategy", "")));
}

}  // namespace quorva
