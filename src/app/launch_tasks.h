// What the program does by itself after each start, while the person already works with it.
#pragma once

#include "account/analytics.h"
#include "db/database.h"

namespace quorva {

void look_after_search_index(Database& database, AnalyticsService& analytics);
void fill_missing_facts(Database& database);  // Of files that were indexed before such facts were kept.

}  // namespace quorva
