// Each computer makes its own ids, so one person or firm has several: here, and in each team. Those that turn
// out to be one are joined: one row goes on, and stands for the ids of all. A team hears of that only when it
// was found out there.
//
// Such a row shows together what is said in all accounts (said_words.h). What somebody has written in their
// personal account stays until they write something else; of the rest, the newest correction counts.
//
// Call the functions that write in a transaction.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

std::string entity_here(const Connection& db, const std::string& id);  // The row that stands for this id.
std::vector<std::string> ids_of(const Connection& db, const std::string& id);  // Of a row, its own first.

// What files here call it. Empty for one that only colleagues have read.
std::string read_name(const Connection& db, std::string_view id);

// Whether files here call it so, or any that has been joined to it. The name is normalized.
bool was_read_as(const Connection& db, const std::string& id, const std::string& name);

// A team hears no name but those that were given there, and those that files here have. So what a row is
// called may mean nothing to the team, and says nothing of which entity is meant there.
//
// What the team calls it, or would call it.
std::string name_for_team(const Connection& db, std::string_view team, const std::string& id);
// What the team knows by what this row shows. Two that are one here may be two there: then it is the one that
// has the shown name there, or else that most files here name. Nothing when the team has never heard of it,
// and files here don't name it.
std::optional<std::string> id_for_team(const Connection& db, std::string_view team, const std::string& id);
// The team gets to know it as files here have it.
void introduce_to_team(const Connection& db, std::string_view team, const std::string& id);

// Before the first correction of it.
void keep_what_was_read(const Connection& db, const std::string& id);
// Brings the row up to date with all that is said. Afterwards, `settle_names`.
void show_entity(const Connection& db, const std::string& id);
// A name belongs to one live row. Those that have come to the same one are joined.
void settle_names(const Connection& db);

// The heir takes over the loser's mentions, relationships and former names, and its exclusion from AI, and
// the loser stays as a tombstone.
void pass_on_entity(const Connection& db, const std::string& heir, const std::string& loser);
// And the survivor stands for the loser's ids from then on. Afterwards, `settle_names`.
void merge_entity_into(const Connection& db, const std::string& survivor, const std::string& loser);
// The same, whichever survives.
void join_entities(const Connection& db, const std::string& id, const std::string& other);

}  // namespace quorva
