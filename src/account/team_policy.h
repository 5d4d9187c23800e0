// The team in which the person works, and what it has settled for its members, such as settings that they
// cannot change.
#pragma once

#include <string>

#include "json/value.h"

namespace quorva {

// From the service; it is kept in ~/.quorva/team_policy.json. These throw Error with a text for the person.
// An empty id stands for no team: what was kept is forgotten, and the answer is null.
json::Value fetch_team_policy(const std::string& access_token, const std::string& team_id);

json::Value get_cached_policy();  // null when there is none, or only one that is older than thirty days.
bool is_setting_locked(const std::string& key);

// Pages tell of each change, and a restart keeps the last one: an access token may still name the team
// before.
void enter_team(const std::string& team_id);  // Empty stands for the personal account. Throws Error.
std::string present_team();  // Empty also when it can't be read: then nothing is meant for a team.

void forget_team_policy();  // And the team.

}  // namespace quorva
