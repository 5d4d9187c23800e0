// One rule sync: a single call sends what changed here and brings what changed in the account. Its reply is
// stored in one transaction, so a lost reply or a kill only means that the same is sent again.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"
#include "sync/line/service_line.h"

namespace quorva::sync {

inline constexpr std::string_view kLastCleanRuleSyncKey = "rules_last_sync_ok_at";  // A setting.

struct RuleSyncResult {
  uint32_t pushed = 0;
  uint32_t pulled = 0;     // Rules that are new here.
  uint32_t conflicts = 0;  // Rules that the account's newer copy replaced.
  uint32_t deleted = 0;    // Deletions that were sent.
  uint32_t removed = 0;    // Rules that the account had deleted.
  std::vector<Sentence> errors;
  static const json::Record record;
};

// What fails stands in `errors`. Throws DatabaseError, or Stopped.
RuleSyncResult sync_rules(Database& database, const ServiceLine& line);

}  // namespace quorva::sync
