// Whom this device syncs its rules with: one service, and one account after another, by its address. What it
// remembers of earlier syncs holds only for them.
#pragma once

#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva::sync {

// The setting with the time from which the next rule sync asks for changes.
inline constexpr std::string_view kWatermarkKey = "rules_last_sync_at";

// At each sign-in: the rules and deletions that have no owner become this account's. Another service than
// before has none of the rules, and people may have other addresses there. So all rules lose their owner, but
// not where several people have some: then nothing would tell whose they are.
void claim_rules(const Connection& db, const std::string& account);

// At the beginning of each sync.
void follow_account(const Connection& db, const std::string& account);

}  // namespace quorva::sync
