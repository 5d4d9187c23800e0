// De-duplication: live entities whose names differ only in letter case and the spaces around them become one.
#pragma once

#include <cstdint>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct EntityDedupResult {
  uint32_t entities_checked = 0;  // That had a duplicate, or were one.
  uint32_t duplicates_merged = 0;
  uint32_t groups_found = 0;
  static const json::Record record;
};

// The one that a person edited stays, or else the oldest, and takes over the mentions and relationships of
// the others. One transaction; throws DatabaseError.
EntityDedupResult merge_duplicate_entities(const Connection& db);

}  // namespace quorva
