// What the program does by itself after each start, while the person already works with it.
#pragma once

#include "analytics/analytics.h"
#include "db/engine/database.h"
#include "db/ledger/sort_sessions.h"
#include "search/index/index_keeper.h"

namespace quorva {

void check_search_index(search::IndexKeeper& index, const Run& run);

// For the main window, which tells about them until the person has closed that notice.
void note_cut_off_sorts(Database& database, const std::vector<CutOffSort>& sorts);

// What the rescue of a damaged database has lost, for the main window, too. Settings that guard something and
// may be among it get the value that keeps most to itself.
void note_lost_rows(const Connection& db);

void report_last_panic(const Run& run);  // Of the run before.

// At the end: events that could not be sent yet are for the next run, as are those of the last that nobody
// has taken up.
void keep_waiting_events(AnalyticsService& analytics);

}  // namespace quorva
