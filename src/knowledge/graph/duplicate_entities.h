// De-duplication: live entities that have one normalized_name() become one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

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

// Brings a table's column `normalized_name` up to what that function makes of names today.
void renew_normalized_names(const Connection& db, std::string_view table);

}  // namespace quorva
