// What the person's team has settled for its members, such as settings that they cannot change.
#pragma once

#include <string>

#include "json/value.h"

namespace quorva {

// From the service; it is kept in ~/.quorva/team_policy.json. These throw Error with a text for the person.
// An empty id stands for no team: what was kept is forgotten, and the answer is null.
json::Value fetch_team_policy(const std::string& access_token, const std::string& team_id);

json::Value get_cached_policy();  // null when there is none, or only one that is older than thirty days.
bool is_setting_locked(const std::string& key);
void forget_team_policy();

}  // namespace quorva
