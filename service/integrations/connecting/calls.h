// The catalog, connecting through the browser, and disconnecting.
#pragma once

#include <memory>

#include "service/integrations/grants/desk.h"

namespace quorva::service::integrations {

void add_connecting_calls(Server& server, const std::shared_ptr<Desk>& desk);

}  // namespace quorva::service::integrations
