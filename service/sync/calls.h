// The calls by which devices stay alike: the rules of an account, and the corrections of a team's graph.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_rule_sync_calls(Server& server, Office& office);
void add_graph_sync_calls(Server& server, Office& office);

}  // namespace quorva::service
