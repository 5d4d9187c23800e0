// The board on which people ask for integrations: one request for each name, one vote for each account.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service::integrations {

void add_request_calls(Server& server, Office& office);

}  // namespace quorva::service::integrations
