// The schema migration, which runs each time a database is opened: missing tables, indexes and columns are
// added, and what earlier versions left is put right. Every step is idempotent.
#pragma once

#include "db/engine/database.h"

namespace quorva {

void upgrade(const Connection& db, const OpenRepairs& repairs);

// Those of the search that are missing. In `metadata` stands whether the index of texts has all their words.
void create_search_tables(const Connection& db);
inline constexpr std::string_view kHasWords = "search_index_has_summaries";  // Then no row is looked at.
void note_missing_words(const Connection& db);

// Gives each file of the index that the search by name doesn't know its row there. With many files this takes
// a while, so it runs after the start and lets others at the database in between.
void backfill_file_search_rows(Database& database);

}  // namespace quorva
