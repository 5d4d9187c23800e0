/*
 * Enters the commands about language models into the table it is handed: first those about
 * settings, then the probes of keys and servers. add_model_commands is the way in from outside,
 * and it gives the table the phrases as well. Each entry pairs a command's name with the names of
 * its arguments and a function that takes them by position, so both must be changed together.
 */
#include "llm/commands.h"

#include <optional>
#include <string>

#include "account/tokens.h"
#include "llm/byok_keys.h"
#include "llm/protocol/failures.h"
#include "llm/protocol/no_model.h"
#include "llm/providers/local_servers.h"
#include "llm/providers/ollama_benchmark.h"
#include "llm/service.h"
#include "llm/settings.h"
#include "llm/tools/tool_chat.h"

namespace quorva {

namespace {

void add_settings_commands(CommandTable& table) {
  table.quick("get_llm_settings", {"db", "llmService"},
              [](Database& db, LLMService& service) { return get_llm_settings(db, service); });
  table.quick(
      "save_llm_settings", {"db", "llmService", "analytics", "request"},
      [](Database& db, LLMService& service, AnalyticsService& analytics, SaveLlmSettingsRequest request) {
        return save_llm_settings(db, service, analytics, request);
      });
  // The refresh token is optional: without one, tokens.use gets an empty optional beside the
  // token.
  table.quick("set_cloud_provider_token", {"tokens", "token", "refreshToken"},
              [](Tokens& tokens, std::string token, std::optional<std::string> refresh_token) {
                tokens.use(token, refresh_token);
              });
  table.quick("get_ollama_tokens_per_sec", {"llmService"},
              [](LLMService& service) { return service.ollama.ollama_tokens_per_sec(); });
}

// What a person asks before choosing. Nothing is stored.
void add_probe_commands(CommandTable& table) {
  // The functions that list models of LM Studio and Ollama wait up to 10 seconds for an answer and
  // take a Run, so they are entered as tasks, not as quick commands.
  table.task("test_byok_key", {"db", "provider", "apiKey", ""}, test_byok_key);
  table.task("fetch_byok_models", {"db", "provider", "apiKey", ""}, fetch_byok_models);
  table.task("fetch_lmstudio_models", {"host", ""}, fetch_lmstudio_models);
  table.task("fetch_ollama_models", {"host", ""}, fetch_ollama_models);
  table.task("check_lmstudio_status", {"host", ""}, check_lmstudio_status);
  table.task("check_ollama_status", {"host", ""}, check_ollama_status);
  table.task("check_cloud_status", {""}, check_cloud_status);
  table.task("benchmark_ollama_model", {"modelName", "host", ""}, benchmark_ollama_model);
}

}  // namespace

void add_model_commands(CommandTable& table) {
  // Phrases from no_model.h and failures.h; kModelChoiceUnreadable, also of failures.h, stands in
  // the second list. Nothing is gathered by itself: a new phrase reaches the table from here once
  // it is named.
  table.phrases({kNoModelAnswers, kNoModelServer, kNoModelKey, kWrongModelKey, kSignInForModel,
                 kNoModelCredit, kNoSuchModel, kTooMuchForModel, kModelRefuses, kModelFails, kModelUnreadable,
                 kModelCutShort, kModelIsBusy, kModelUnavailable, kModelOutOfReach, kModelTimedOut});
  table.phrases({kLmStudioNotRunning, kOllamaNotRunning, kModelLacksTools, kConversationTooLong,
                 kModelChoiceNotSaved, kModelChoiceLocked, kModelChoiceUnreadable, kRunsGreat, kRunsWell,
                 kRunsFairly, kRunsSlowly, kRunsTooSlowly, kRunsNot});
  add_settings_commands(table);
  add_probe_commands(table);
}

}  // namespace quorva
