// Whether the person lets the program look into files. When that can't be asked, they don't.
#pragma once

#include <optional>
#include <string>

#include "db/engine/database.h"

namespace quorva {

bool is_content_analysis_enabled(const Connection& db);

std::optional<std::string> missing_consent(
    const Connection& db);  // The refusal, unless the terms are accepted.

}  // namespace quorva
