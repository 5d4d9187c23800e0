// The schema migration, which runs each time a database is opened: missing tables, indexes and columns are
// added, and what earlier versions left is put right. Every step is idempotent.
#pragma once

#include "db/engine/database.h"

namespace quorva {

void upgrade(const Connection& db, const OpenRepairs& repairs);

// Those of the search that are missing. In `metadata` stands afterwards what the full-text indexes lack.
void create_search_tables(const Connection& db);
inline constexpr std::string_view kLacksExcerpts =
    "search_index_lacks_excerpts";  // Else no row is looked at.
inline constexpr std::string_view kHasSummaries = "search_index_has_summaries";
void note_missing_excerpts(const Connection& db);

// Gives each file of the index that the search by name doesn't know its row there. With many files this takes
// a while, so it runs after the start and lets others at the database in between.
void backfill_file_search_rows(Database& database);

}  // namespace quorva
