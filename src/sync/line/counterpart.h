// Whom this device syncs its rules with. What it remembers of earlier syncs holds only for one service and
// one account. Each run begins here, so that what was noted for another is dropped before anything is sent.
#pragma once

#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva::sync {

// The setting with the time from which the next rule sync asks for changes.
inline constexpr std::string_view kWatermarkKey = "rules_last_sync_at";

// Another account, or another service, has none of the rules, and none of its own is known here.
void follow_account(const Connection& db, const std::string& account);

}  // namespace quorva::sync
