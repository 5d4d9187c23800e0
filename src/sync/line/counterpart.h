// Whom this device syncs with. What it remembers of earlier syncs holds only for one service, one account and
// one team. Each run begins here, so that what was noted for another is dropped before anything is sent.
#pragma once

#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva::sync {

// The setting with the time from which the next rule sync asks for changes.
inline constexpr std::string_view kWatermarkKey = "rules_last_sync_at";

// The setting with the last stamp of this device that went to an earlier team; empty when there was none.
inline constexpr std::string_view kTeamSinceKey = "sync_team_since";

// Another account has none of the rules, and none of its own is known here. Another service has no events
// either.
void follow_account(const Connection& db, const std::string& account);
// Another team's events are pulled from their beginning. What one team has got does not go to the next.
void follow_team(const Connection& db, const std::string& team_id, const std::string& device_id);

}  // namespace quorva::sync
