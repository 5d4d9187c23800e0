// The calls of the catalogue in which people share packs of rules.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_pack_calls(Server& server, Office& office);

}  // namespace quorva::service
