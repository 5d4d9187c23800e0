// Integrations: an account's connections to Clio, Google Drive and Zotero, and the work that the service does
// there. The calls lie below /api/integrations/.
//
//   grants/       what is stored of a connection, OAuth, tickets: all others stand on this
//   connecting/   the catalog, connecting through the browser, disconnecting
//   requests/     the board of wishes
//   clio/  drive/  zotero/
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"
#include "service/models/models.h"

namespace quorva::service {

void add_integration_calls(Server& server, Office& office, Models& models);

}  // namespace quorva::service
