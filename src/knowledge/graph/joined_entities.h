// Each computer makes its own ids, so one person or firm has several: here, and in each team. Entities that
// turn out to be one are joined. One row goes on, and stands for the ids of all.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

std::string entity_here(const Connection& db, const std::string& id);  // The row that stands for this id.

// The id by which a team knows this row: it was corrected for the team, or by a colleague. Of several it is
// the smallest, so that all computers choose alike.
std::optional<std::string> id_in_team(const Connection& db, std::string_view team, const std::string& id);
void note_team_knows(const Connection& db, std::string_view team, std::string_view id);  // No team: nothing.

// What a team calls an entity. The row may have another name and other details, which were given for somebody
// else.
struct TeamWords {
  std::optional<std::string> name;  // None when the team would hear of it for the first time, and by what it
                                    // isn't meant to hear.
  std::string properties = "{}";    // JSON.
};
void note_team_words(const Connection& db, std::string_view team, std::string_view id, const std::string& hlc,
                     const TeamWords& words);
TeamWords words_for_team(const Connection& db, std::string_view team, const std::string& id);

// What files here call it. Empty for one that only colleagues have read.
std::string read_name(const Connection& db, std::string_view id);

// The heir takes over the loser's mentions, relationships and former names, and its exclusion from AI, and
// the loser stays as a tombstone. Call these in a transaction.
void pass_on_entity(const Connection& db, const std::string& heir, const std::string& loser);
// And the survivor stands for the loser's ids from then on.
void merge_entity_into(const Connection& db, const std::string& survivor, const std::string& loser);
// And of two that people have corrected, it is then as the newer correction says. That may bring a name that
// another entity has: it has no `normalized_name` until the caller has seen to that.
void join_corrections(const Connection& db, const std::string& survivor, const std::string& loser);
// Tells the team that the loser's id stands for this row as well, if it knows the row.
void tell_joined(const Connection& db, const std::string& node, const std::string& team,
                 const std::string& loser, const std::string& survivor);

}  // namespace quorva
