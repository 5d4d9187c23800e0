// The agent of the home chat: the page sends the conversation, a model answers with words or with calls of
// tools, and the page runs those. No message is stored or logged here.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"
#include "service/models/models.h"

namespace quorva::service {

void add_agent_calls(Server& server, Office& office, Models& models);

}  // namespace quorva::service
