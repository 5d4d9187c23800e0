// Sorting a folder in Google Drive, where it is: pick, preview, apply, undo. "My Drive" only.
#pragma once

#include <memory>

#include "service/integrations/grants/desk.h"
#include "service/models/models.h"

namespace quorva::service::integrations {

void add_drive_calls(Server& server, const std::shared_ptr<Desk>& desk, Models& models);

}  // namespace quorva::service::integrations
