/*
 * Moves the choice of a model between the settings table, the settings page and the running
 * LLMService. Saving checks the team's locks, stores what was given, loads the service from the
 * table again and answers with a fresh view. The service is thus set from what is stored, not from
 * the request. The small readers at the top hold the defaults that the view and the service share,
 * so the page shows the host and the Ollama model that are really used. Keys are protected when
 * stored and leave for the page only as masked previews.
 */
#include "llm/settings.h"

#include <fmt/format.h>

#include <string_view>
#include <utility>

#include "account/team_policy.h"
#include "base/log.h"
#include "base/meaning.h"
#include "base/text.h"
#include "db/settings.h"
#include "json/words.h"
#include "llm/catalog.h"
#include "net/endpoints.h"
#include "os/secrets.h"

namespace quorva {

const json::Record LlmSettingsView::record{
    "LlmSettingsView",
    json::field("strategy", &LlmSettingsView::strategy),
    json::field("byokProvider", &LlmSettingsView::byok_provider),
    json::field("openaiKeyPreview", &LlmSettingsView::openai_key_preview),
    json::field("anthropicKeyPreview", &LlmSettingsView::anthropic_key_preview),
    json::field("openrouterKeyPreview", &LlmSettingsView::openrouter_key_preview),
    json::field("ollamaModel", &LlmSettingsView::ollama_model),
    json::field("openaiModel", &LlmSettingsView::openai_model),
    json::field("anthropicModel", &LlmSettingsView::anthropic_model),
    json::field("openrouterModel", &LlmSettingsView::openrouter_model),
    json::field("lmstudioHost", &LlmSettingsView::lmstudio_host),
    json::field("lmstudioModel", &LlmSettingsView::lmstudio_model),
};

// A key may be removed before a model is chosen again.
constexpr auto kStrategies = json::words("cloud", "ollama", "lmstudio", "byok", "unreadable");
// The keys have other names here than in the view, so a preview that a page sends back can't land
// in the place of a key. The words for the strategy leave out "local" and "org_hosted", which
// parse_llm_strategy() also takes.
const json::Record SaveLlmSettingsRequest::record{
    "SaveLlmSettingsRequest",
    json::word_field<kStrategies>("strategy", &SaveLlmSettingsRequest::strategy),
    json::field("byokProvider", &SaveLlmSettingsRequest::byok_provider),
    json::field("openaiApiKey", &SaveLlmSettingsRequest::openai_api_key),
    json::field("anthropicApiKey", &SaveLlmSettingsRequest::anthropic_api_key),
    json::field("openrouterApiKey", &SaveLlmSettingsRequest::openrouter_api_key),
    json::field("ollamaModel", &SaveLlmSettingsRequest::ollama_model),
    json::field("openaiModel", &SaveLlmSettingsRequest::openai_model),
    json::field("anthropicModel", &SaveLlmSettingsRequest::anthropic_model),
    json::field("openrouterModel", &SaveLlmSettingsRequest::openrouter_model),
    json::field("lmstudioHost", &SaveLlmSettingsRequest::lmstudio_host),
    json::field("lmstudioModel", &SaveLlmSettingsRequest::lmstudio_model),
};

namespace {

// Ties a row of the settings table to the member of the request that fills it, so store() can
// treat them all in one loop. A new setting needs a line in kChoices, or it is accepted and never
// stored.
struct Choice {
  const char* key;
  const char* name;  // In the message when it can't be stored.
  std::optional<std::string> SaveLlmSettingsRequest::*given;
  bool is_secret = false;
};
// In the order in which they are stored, after the strategy.
constexpr Choice kChoices[] = {
    {"byok_provider", "byok_provider", &SaveLlmSettingsRequest::byok_provider},
    {"openai_api_key", "openai key", &SaveLlmSettingsRequest::openai_api_key, true},
    {"anthropic_api_key", "anthropic key", &SaveLlmSettingsRequest::anthropic_api_key, true},
    {"openrouter_api_key", "openrouter key", &SaveLlmSettingsRequest::openrouter_api_key, true},
    {"ollama_model", "ollama model", &SaveLlmSettingsRequest::ollama_model},
    {"lmstudio_host", "lmstudio host", &SaveLlmSettingsRequest::lmstudio_host},
    {"lmstudio_model", "lmstudio model", &SaveLlmSettingsRequest::lmstudio_model},
    {"byok_openai_model", "openai model", &SaveLlmSettingsRequest::openai_model},
    {"byok_anthropic_model", "anthropic model", &SaveLlmSettingsRequest::anthropic_model},
    {"byok_openrouter_model", "openrouter model", &SaveLlmSettingsRequest::openrouter_model},
};

// The default stands in only where there is no readable value. A strategy must not be read this
// way, see read_strategy().
std::string read_or(const Connection& db, std::string_view key, std::string_view otherwise) {
  return read_setting_if_readable(db, key).value_or(std::string(otherwise));
}

std::string read_lm_studio_host(const Connection& db) {
  return read_or(db, "lmstudio_host", address_of(Endpoint::kLmStudio));
}

std::string read_ollama_model(const Connection& db) {
  return read_or(db, "ollama_model", kUsualOllamaModel);
}

std::string read_byok_service(const Connection& db) {
  return read_or(db, "byok_provider", "openai");
}

// Gathers all three vendors, whichever is chosen. The model's setting is put together from the
// service's name, "openai" giving "byok_openai_model", and has to match the keys in kChoices.
// effective_byok_model() settles both the main and the nano model from the catalog and that
// choice.
ByokConfig read_byok_config(const Connection& db) {
  const ModelCatalog catalog = load_model_catalog(db);
  const auto models = [&](const std::string& service) {
    return effective_byok_model(catalog, service, read_or(db, "byok_" + service + "_model", ""));
  };
  const ProviderModels openai = models("openai");
  const ProviderModels anthropic = models("anthropic");
  const ProviderModels openrouter = models("openrouter");
  return {.provider = byok_vendor_of(read_byok_service(db)),
          .openai_api_key = read_api_key(db, "openai").value_or(""),
          .anthropic_api_key = read_api_key(db, "anthropic").value_or(""),
          .openrouter_api_key = read_api_key(db, "openrouter").value_or(""),
          .openai_model = openai.model,
          .openai_nano_model = openai.nano,
          .anthropic_model = anthropic.model,
          .anthropic_nano_model = anthropic.nano,
          .openrouter_model = openrouter.model,
          .openrouter_nano_model = openrouter.nano};
}

// Never made is one thing. A choice that can't be read may have kept everything on this computer.
LLMStrategy read_strategy(const Connection& db) {
  try {
    // Read only to see whether they can be read; the values are dropped. The other readers would
    // put "openai" or the usual LM Studio address in place of a damaged value, and questions would
    // go somewhere the person never chose.
    for (const char* place : {"byok_provider", "lmstudio_host"}) read_setting(db, place);
    return parse_llm_strategy(read_setting(db, "llm_strategy").value_or(""));
  } catch (const DatabaseError& error) {
    log_warn("No model is asked until one is chosen again: {}", error.what());
    return LLMStrategy::kUnreadable;
  }
}

// Earlier versions stored keys as they are.
void protect_setting(const Connection& db, const std::string& setting, const std::string& key) {
  if (key.empty()) return;
  // A failure is only logged, because read_api_key() already holds the key and can still return
  // it. The next read tries again.
  try {
    write_setting(db, setting, protect(key));
  } catch (const Error& error) {
    log_warn("The setting {} is still not protected: {}", setting, error.what());
  }
}

// Keys of up to eight characters are hidden whole, since three from the start and four from the
// end would show nearly all of them. A longer one such as "sk-abcdef9xYz" becomes "sk-...9xYz".
std::string mask_api_key(const std::string& key) {
  if (first_characters(key, 8).size() == key.size()) return key.empty() ? "" : "***";
  return fmt::format("{}...{}", first_characters(key, 3), last_characters(key, 4));
}

// A choice that can't be read any more is no provider to keep to: the person chooses anew.
void check_locks(const Connection& db, LLMStrategy present, const SaveLlmSettingsRequest& request) {
  if (present == LLMStrategy::kUnreadable) return;
  // Strategies and vendors are compared after parsing, so saving the same choice again passes even
  // when it is locked. A request without a vendor changes none.
  const bool moves = parse_llm_strategy(request.strategy) != present;
  const bool changes_vendor = request.byok_provider &&
                              byok_vendor_of(*request.byok_provider) != byok_vendor_of(read_byok_service(db));
  if ((moves && is_setting_locked("ai_strategy")) || (changes_vendor && is_setting_locked("ai_provider")))
    throw Error(kModelChoiceLocked);
}

// Writes the strategy first and then the choices in the order of kChoices. A member that is absent
// is skipped, while one that is given but empty is still written, which is how a key is removed.
void store(const Connection& db, const SaveLlmSettingsRequest& request) {
  const char* name = "strategy";  // Of what is being written.
  try {
    db.transaction_up_to_failure([&] {
      write_setting(db, "llm_strategy", request.strategy);
      for (const Choice& choice : kChoices) {
        const std::optional<std::string>& given = request.*choice.given;
        if (!given) continue;
        // Set before protect() and the write, so that the message names the setting at which
        // either of them failed.
        name = choice.name;
        write_setting(db, choice.key, choice.is_secret ? protect(*given) : *given);
      }
    });
  } catch (const Error& error) {
    throw Error(meaning({kModelChoiceNotSaved, {{"cause", error.sentence()}}},
                        fmt::format("Failed to save {}: {}", name, error.what())));
  }
}

}  // namespace

// Reading may also write: where unprotect() gives back exactly the stored text, the key lay there
// unprotected, and it is stored again in protected form.
std::optional<std::string> read_api_key(const Connection& db, const std::string& service) {
  const std::string setting = service + "_api_key";
  const auto stored = read_setting_if_readable(db, setting);
  if (!stored) return std::nullopt;
  const auto key = unprotect(*stored);
  // Where unprotect() gives nothing, this comparison is false, so the key is not dereferenced.
  if (key == stored) protect_setting(db, setting, *key);
  return key;
}

// The strategy comes from the service and the rest from the table, so the page shows kUnreadable
// while the service refuses questions. The vendors' models are shown as the person chose them, not
// as effective_byok_model() settles them.
LlmSettingsView get_llm_settings(const Connection& db, const LLMService& service) {
  const auto preview = [&](const char* service) {
    return mask_api_key(read_api_key(db, service).value_or(""));
  };
  return {.strategy = service.current_llm_strategy(),
          .byok_provider = read_byok_service(db),
          .openai_key_preview = preview("openai"),
          .anthropic_key_preview = preview("anthropic"),
          .openrouter_key_preview = preview("openrouter"),
          .ollama_model = read_ollama_model(db),
          .openai_model = read_or(db, "byok_openai_model", ""),
          .anthropic_model = read_or(db, "byok_anthropic_model", ""),
          .openrouter_model = read_or(db, "byok_openrouter_model", ""),
          .lmstudio_host = read_lm_studio_host(db),
          .lmstudio_model = read_or(db, "lmstudio_model", "")};
}

// The locks are checked before anything is written, and against the service's present strategy.
// When storing fails, the error goes on to the caller after the Ollama model is read again; the
// service's strategy and its other providers stay as they were.
LlmSettingsView save_llm_settings(const Connection& db, LLMService& service, AnalyticsService& analytics,
                                  const SaveLlmSettingsRequest& request) {
  check_locks(db, service.current_llm_strategy(), request);
  log_info("Saving LLM settings: strategy={}", request.strategy);
  try {
    store(db, request);
  } catch (const Error&) {
    service.ollama.set_ollama_model(read_ollama_model(db));  // It may have been stored before.
    throw;
  }
  use_stored_settings(service, db);
  // The vendor is read from the table because the request may not have named one.
  analytics_set_processing_mode(analytics, processing_mode_label(request.strategy, read_byok_service(db)));
  return get_llm_settings(db, service);
}

// Also ends a remembered pause, since set_llm_strategy() drops it whatever was changed. The LM
// Studio configuration is built anew with the defaults of OrgHostedConfig: no key of its own, and
// answers of at most 16384 tokens.
void use_stored_settings(LLMService& service, const Connection& db) {
  service.ollama.set_ollama_model(read_ollama_model(db));
  OrgHostedConfig lm_studio;
  lm_studio.endpoint = chat_completions_url(read_lm_studio_host(db));
  lm_studio.model = read_or(db, "lmstudio_model", "");
  service.lm_studio.set_org_hosted_config(std::move(lm_studio));
  service.byok.set_byok_config(read_byok_config(db));
  // Last, so that a newly chosen provider already has its model, address and keys when the first
  // question reaches it.
  service.set_llm_strategy(read_strategy(db));
}

}  // namespace quorva
