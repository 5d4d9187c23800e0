/*
 * Puts the relay together: its tables first, then the calls that use them. One Switchboard is
 * shared by the device calls and the MCP calls, so that a tool call finds the socket a device
 * opened.
 */
#include "service/relay/calls.h"

#include "service/relay/assistants/clients.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/devices/devices.h"
#include "service/relay/devices/switchboard.h"

namespace quorva::service {

void add_relay_calls(Server& server, Office& office) {
  create_device_tables(office.database);
  create_client_tables(office.database);
  create_grant_tables(office.database);

  const auto switchboard = std::make_shared<Switchboard>(office.database);
  add_device_calls(server, office, switchboard);
  add_mcp_calls(server, office, switchboard);
  add_oauth_calls(server, office);
  add_assistant_pages(server, office);
}

bool is_for_mcp(const Server& server, const Fields& fields) {
  const std::string resource = value_of(fields, "resource");
  // A missing resource counts as ours; a named one must match exactly, so "/mcp/" is refused.
  return resource.empty() || resource == server.address() + kMcpPath;
}

}  // namespace quorva::service
