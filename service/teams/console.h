// The admin console: the pages below /teams, on which owner and admins invite people, remove them and lock
// settings. They are plain forms.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_console(Server& server, Office& office);

}  // namespace quorva::service
