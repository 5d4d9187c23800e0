// The calls about teams, and the admin console, in which people do the same in their browser.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_team_calls(Server& server, Office& office);

}  // namespace quorva::service
