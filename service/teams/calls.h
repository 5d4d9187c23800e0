// The calls about teams.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_team_calls(Server& server, Office& office);

}  // namespace quorva::service
