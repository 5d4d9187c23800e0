// Which model the person chose, and how it is reached. It lies in the settings table.
#pragma once

#include "db/database.h"
#include "llm/service.h"

namespace quorva {

// From its next call on the service does as is stored.
void use_stored_settings(LLMService& service, const Connection& db);

}  // namespace quorva
