// The user's own key for OpenAI, Anthropic or OpenRouter, before it is saved: whether the service takes it,
// and which models it opens.
//
// `service` is "openai", "anthropic" or "openrouter", `api_key` what the person has typed. Without it the
// stored key is used. Both throw Error with the text for the page, and change nothing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

// Asks the smallest possible question. Answers the good news: "OpenAI key is valid".
std::string test_byok_key(Database& database, const std::string& service,
                          const std::optional<std::string>& api_key, const Run& run);

std::vector<std::string> fetch_byok_models(Database& database, const std::string& service,
                                           const std::optional<std::string>& api_key, const Run& run);

}  // namespace quorva
