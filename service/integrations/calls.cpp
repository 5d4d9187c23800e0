/*
 * Registers the calls of all integrations with the server; all but the board of wishes work on one
 * common desk.
 */
#include "service/integrations/calls.h"

#include "service/integrations/clio/calls.h"
#include "service/integrations/connecting/calls.h"
#include "service/integrations/drive/calls.h"
#include "service/integrations/requests/calls.h"
#include "service/integrations/zotero/calls.h"

namespace quorva::service {

void add_integration_calls(Server& server, Office& office, Models& models) {
  using namespace integrations;
  // Shared ownership, because the handlers keep using the desk after this function has returned.
  const auto desk = std::make_shared<Desk>(office, server.address());
  add_connecting_calls(server, desk);
  add_request_calls(server, office);
  add_clio_calls(server, desk);
  add_drive_calls(server, desk, models);
  add_zotero_calls(server, desk, models);
}

}  // namespace quorva::service
