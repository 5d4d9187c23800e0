// Which models the services of the user's own keys have: the ones to take when nobody chose, and the ones
// that are gone. Quorva's service tells it anew at each start; what it told last is kept in the settings.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct ProviderModels {
  std::string model;
  std::string nano;  // For light work.
  static const json::Record record;
};

struct ModelCatalog {
  int64_t version = 0;
  std::map<std::string, ProviderModels> defaults;  // By the name of the service: "openai".
  std::map<std::string, std::string> retired;      // And what replaces it.
  static const json::Record record;
};

ModelCatalog compiled_model_catalog();  // What the program knows by itself.
ModelCatalog load_model_catalog(const Connection& db);

// The service's models when nobody chose, none of them retired.
ProviderModels resolve_retired_model(const ModelCatalog& catalog, const std::string& service);

// The models to use after the person chose this one; an empty choice is none.
ProviderModels effective_byok_model(const ModelCatalog& catalog, const std::string& service,
                                    std::string_view choice);

// The models to offer when the service itself doesn't tell which ones it has.
std::vector<std::string> provider_model_list(const ModelCatalog& catalog, const std::string& service);

// Asks the service for the newest catalog and forgets choices that have retired meanwhile. Never fails:
// without an answer all stays as it is.
void refresh_model_catalog(Database& database, const Run& run);

}  // namespace quorva
