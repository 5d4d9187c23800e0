// What the program cannot do with Clio by itself: get and renew tokens, and be opened from a matter.
#pragma once

#include <memory>

#include "service/integrations/grants/desk.h"

namespace quorva::service::integrations {

void add_clio_calls(Server& server, const std::shared_ptr<Desk>& desk);

}  // namespace quorva::service::integrations
