// Searches to try, made of names from the person's own files.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva::search {

// At most one for each kind of entity, drawn by lot. Never fails.
std::vector<std::string> random_entity_examples(const Connection& db, uint64_t limit);

}  // namespace quorva::search
