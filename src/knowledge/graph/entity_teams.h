// Which teams know which entities: they were corrected for the team, or by a colleague. What a team doesn't
// know, no change that goes to it may count on.
#pragma once

#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// An empty team is nobody, and learns nothing.
void note_team_knows(const Connection& db, std::string_view team, std::string_view entity_id);
bool team_knows(const Connection& db, std::string_view team, std::string_view entity_id);

}  // namespace quorva
