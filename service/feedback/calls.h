// What people say about Quorva and about the assistant's answers. It is kept with their account and goes to
// nobody.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_feedback_calls(Server& server, Office& office);

}  // namespace quorva::service
