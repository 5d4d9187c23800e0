// The calls that a language model answers.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"
#include "service/models/models.h"

namespace quorva::service {

void add_model_calls(Server& server, Office& office, Models& models);
void add_plan_calls(Server& server, Office& office, Models& models);

}  // namespace quorva::service
