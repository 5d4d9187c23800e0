// Filing papers into the person's own Zotero library.
#pragma once

#include <memory>

#include "service/integrations/grants/desk.h"
#include "service/models/models.h"

namespace quorva::service::integrations {

void add_zotero_calls(Server& server, const std::shared_ptr<Desk>& desk, Models& models);

}  // namespace quorva::service::integrations
