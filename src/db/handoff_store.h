// What a file handoff keeps for a moment: the file that the user picked for another program's dialog, and
// what the model made of the situation.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// One file at a time. It is given out once, and only when it was staged within `max_age`.
void stage_handoff_file(const Connection& db, std::string_view path);
std::optional<std::string> take_staged_handoff_file(const Connection& db, std::chrono::seconds max_age);

// Facets as JSON text, kept for at most an hour under the hash of their context.
std::optional<std::string> get_facet_cache(const Connection& db, std::string_view context_hash,
                                           std::chrono::seconds max_age);
void put_facet_cache(const Connection& db, std::string_view context_hash, std::string_view facets_json);

}  // namespace quorva
