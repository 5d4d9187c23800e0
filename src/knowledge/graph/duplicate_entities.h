// De-duplication: live entities whose names differ only in letter case and the spaces around them become one.
#pragma once

#include <cstdint>
#include <string>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct EntityDedupResult {
  uint32_t entities_checked = 0;  // That had a duplicate, or were one.
  uint32_t duplicates_merged = 0;
  uint32_t groups_found = 0;
  static const json::Record record;
};

// Of each group the one that a person edited survives, or else the oldest. One transaction; throws
// DatabaseError.
EntityDedupResult merge_duplicate_entities(const Connection& db);

}  // namespace quorva
