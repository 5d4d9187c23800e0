/*
 * Decides which models to use with the user's own keys, from a catalog of defaults and retired
 * ids. refresh_model_catalog fetches it, checks it and stores it in the settings;
 * load_model_catalog reads that copy, or takes the compiled catalog when there is none that can be
 * read. The other functions work on a catalog that the caller passes in and keep nothing between
 * calls. They rest on resolve_retired_model, which picks a service's pair of models and replaces
 * retired ones.
 */
#include "llm/catalog.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <set>

#include "base/log.h"
#include "base/text.h"
#include "db/settings.h"
#include "net/endpoints.h"
#include "net/http.h"

namespace quorva {

// Missing fields take their defaults instead of failing the whole catalog; find_defaults later
// turns down a pair that is incomplete.
const json::Record ProviderModels::record{
    "ProviderModels",
    json::field("model", &ProviderModels::model).defaulted(),
    json::field("nano", &ProviderModels::nano).defaulted(),
};

const json::Record ModelCatalog::record{
    "ModelCatalog",
    json::field("version", &ModelCatalog::version).defaulted(),
    json::field("defaults", &ModelCatalog::defaults).defaulted(),
    json::field("retired", &ModelCatalog::retired).defaulted(),
};

namespace {

constexpr std::string_view kCache = "byok_model_catalog_cache";

// Told by the service when it knows others.
void add_builtin_retired_models(ModelCatalog& catalog) {
  // Inserting leaves entries that exist as they are, so a replacement told by the service wins
  // over the one here. For that, this has to run after the catalog was read.
  catalog.retired.insert({
      {"claude-3-5-haiku-20241022", "claude-opus-5"},
      {"claude-3-5-sonnet-20240620", "claude-opus-5"},
      {"claude-3-5-sonnet-20241022", "claude-opus-5"},
      {"claude-3-7-sonnet-20250219", "claude-opus-5"},
      {"claude-3-opus-20240229", "claude-opus-5"},
      {"claude-3-sonnet-20240229", "claude-opus-5"},
      {"claude-opus-4-1-20250805", "claude-opus-5"},
      {"claude-opus-4-20250514", "claude-opus-5"},
      {"claude-sonnet-4-20250514", "claude-opus-5"},
      {"gpt-realtime-mini-2025-10-06", "gpt-4o"},
  });
}

// Follows replacements until a model isn't retired: with a to b and b to c, a gives c. The set of
// those seen ends a cycle: with a to b and b to a, it starts at a, passes b and stops at a again.
// The result is then still a retired model.
std::string follow_retirement_chain(const ModelCatalog& catalog, std::string model) {
  std::set<std::string> seen;
  while (true) {
    const auto retired = catalog.retired.find(model);
    if (retired == catalog.retired.end()) return model;
    if (retired->second == model || !seen.insert(model).second) {
      log_warn("Retired-model map cycles at '{}'; stopping there", model);
      return model;
    }
    model = retired->second;
  }
}

// A pair with one empty slot counts as missing, so both models come from the same source. The
// pointer leads into the catalog and is good only as long as that lives unchanged.
const ProviderModels* find_defaults(const ModelCatalog& catalog, const std::string& service) {
  const auto found = catalog.defaults.find(service);
  const bool is_whole =
      found != catalog.defaults.end() && !found->second.model.empty() && !found->second.nano.empty();
  return is_whole ? &found->second : nullptr;
}

void write_if_writable(const Connection& db, std::string_view key, std::string_view value) {
  try {
    write_setting(db, key, value);
  } catch (const DatabaseError& error) {
    log_warn("The setting {} was not stored: {}", key, error.what());
  }
}

void clear_retired_model_settings(const Connection& db, const ModelCatalog& catalog) {
  for (const char* key : {"byok_anthropic_model", "byok_openai_model", "byok_openrouter_model"}) {
    const std::string choice = read_setting_if_readable(db, key).value_or("");
    const std::string model(trim(choice));
    if (!catalog.retired.contains(model)) continue;
    log_info("Clearing {}: '{}' is retired; the account defaults apply", key, model);
    // Empty text stands for no choice, which effective_byok_model answers with the defaults.
    write_if_writable(db, key, "");
  }
}

std::optional<std::string> fetch_catalog(const Run& run) {
  HttpRequest request{.url = address_of(Endpoint::kService) + "/api/v2/config/models"};
  request.limits.total = std::chrono::seconds(10);
  try {
    HttpResponse response = send(request, run);
    // Reading the text stays inside the try block, as the connection can still break off there.
    if (response.ok()) return response.text();
    log_warn("Model catalog fetch returned {}", response.status_text());
  } catch (const HttpError& error) {
    log_info("Model catalog fetch skipped: {}", error.what());
  }
  return std::nullopt;
}

}  // namespace

ModelCatalog compiled_model_catalog() {
  ModelCatalog catalog;
  // Each pair is the main model, then the one for light work. OpenAI has the same in both, which
  // resolve_retired_model must not take for a collapse.
  catalog.defaults = {
      {"openai", {"gpt-4o-mini", "gpt-4o-mini"}},
      {"anthropic", {"claude-opus-5", "claude-haiku-4-5-20251001"}},
      {"openrouter", {"openai/gpt-4o", "openai/gpt-4o-mini"}},
  };
  add_builtin_retired_models(catalog);
  return catalog;
}

ModelCatalog load_model_catalog(const Connection& db) {
  const std::string cached = read_setting_if_readable(db, kCache).value_or("");
  if (trim(cached).empty()) return compiled_model_catalog();
  try {
    auto catalog = json::from_json<ModelCatalog>(cached);
    // Repeated at each load, so that retirements known to the program also hold for a stored
    // catalog that lacks them.
    add_builtin_retired_models(catalog);
    return catalog;
  } catch (const json::ReadError& error) {
    log_warn("Cached model catalog is unparseable ({}); using compiled defaults", error.what());
    return compiled_model_catalog();
  }
}

ProviderModels resolve_retired_model(const ModelCatalog& catalog, const std::string& service) {
  // A copy, since the compiled catalog is gone after this line. A service that it doesn't know
  // gets an empty pair.
  const ProviderModels builtin = compiled_model_catalog().defaults[service];
  const ProviderModels* const told = find_defaults(catalog, service);
  const ProviderModels& models = told ? *told : builtin;
  ProviderModels resolved{follow_retirement_chain(catalog, models.model),
                          follow_retirement_chain(catalog, models.nano)};
  // Equal models are a problem only if they differed before. If Anthropic's defaults were
  // "claude-3-opus-20240229" and "claude-3-5-haiku-20241022", the compiled replacements would make
  // both "claude-opus-5", and light work would go to "claude-haiku-4-5-20251001" below.
  if (resolved.model != resolved.nano || models.model == models.nano) return resolved;

  // Both were replaced by the same one, which is too large for light work.
  const std::string nano = follow_retirement_chain(catalog, builtin.nano);
  // If the compiled light model ends at the same one, there is nothing better to offer, and the
  // pair stays equal.
  if (nano != resolved.model) {
    log_warn("Retirement collapsed the nano slot onto '{}'; using '{}' instead", resolved.model, nano);
    resolved.nano = nano;
  }
  return resolved;
}

ProviderModels effective_byok_model(const ModelCatalog& catalog, const std::string& service,
                                    std::string_view choice) {
  const std::string model(trim(choice));
  // A chosen model serves light work, too. It isn't compared with any list, so a name that the
  // catalog doesn't know is used as typed.
  if (!model.empty() && !catalog.retired.contains(model)) return {model, model};
  // A retired choice isn't followed to its own replacement but gives way to the defaults of the
  // service.
  const ProviderModels defaults = resolve_retired_model(catalog, service);
  if (!model.empty()) {
    log_warn("BYOK model '{}' is retired; using the current defaults instead ({} / {})", model,
             defaults.model, defaults.nano);
  }
  return defaults;
}

std::vector<std::string> provider_model_list(const ModelCatalog& catalog, const std::string& service) {
  static const std::map<std::string, std::vector<std::string>> known = {
      {"openai", {"gpt-4o", "gpt-4o-mini"}},
      {"anthropic", {"claude-opus-5", "claude-sonnet-5", "claude-haiku-4-5-20251001"}},
      {"openrouter", {"openai/gpt-4o", "openai/gpt-4o-mini"}},
  };
  const ProviderModels defaults = resolve_retired_model(catalog, service);
  std::vector<std::string> models;
  const auto add = [&](const std::string& model) {
    // The check for retired ones also concerns the defaults, as a cycle can leave a retired model
    // there. For OpenAI the compiled catalog gives "gpt-4o-mini", then "gpt-4o": the defaults
    // lead, and repeats are dropped.
    if (!catalog.retired.contains(model) && std::ranges::find(models, model) == models.end())
      models.push_back(model);
  };
  add(defaults.model);
  add(defaults.nano);
  // `at` throws for a name other than these three, so the service must have been checked before.
  std::ranges::for_each(known.at(service), add);
  return models;
}

void refresh_model_catalog(Database& database, const Run& run) {
  const std::optional<std::string> told = fetch_catalog(run);
  if (!told) return;
  ModelCatalog catalog;
  try {
    catalog = json::from_json<ModelCatalog>(*told);
  } catch (const json::ReadError& error) {
    return log_warn("Model catalog response unparseable: {}", error.what());
  }
  add_builtin_retired_models(catalog);
  // OpenRouter may be missing, because resolve_retired_model then takes the compiled pair. Checked
  // before anything is written, so that a poor answer doesn't replace a good stored catalog.
  if (!find_defaults(catalog, "anthropic") || !find_defaults(catalog, "openai")) {
    return log_warn("Model catalog missing required provider defaults; ignoring");
  }
  // Stores the catalog as read and completed, not the text received. The version isn't compared:
  // whatever was accepted replaces the older copy.
  write_if_writable(database, kCache, json::to_json_string(catalog));
  log_info("Model catalog refreshed (version {}, {} retired IDs)", catalog.version, catalog.retired.size());
  // Comes last, so that only an accepted catalog can clear a choice. It runs even if the catalog
  // couldn't be stored.
  clear_retired_model_settings(database, catalog);
}

}  // namespace quorva
