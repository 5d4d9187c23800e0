// All that the service answers. Each folder brings its own calls, with their tables, in its calls.h.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"
#include "service/models/models.h"

namespace quorva::service {

// What is handed in lives as long as the server answers.
void add_calls(Server& server, Office& office, Models& models);

}  // namespace quorva::service
