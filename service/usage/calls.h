// The calls that take usage events and count sorts.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_event_calls(Server& server, Office& office);
void add_sort_calls(Server& server, Office& office);

}  // namespace quorva::service
