// The relay between assistants from outside and a person's computer. The service keeps nothing of what they
// ask or get.
//
//   assistant ── MCP over HTTP, with an OAuth token ──▶ /mcp ── websocket ──▶ the account's device
//   (src/relay)
//
//   assistants/   who may ask: registered clients, and people's consent to them
//   devices/      who answers: enrolled devices, and their open sockets
#pragma once

#include <memory>

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

class Switchboard;

inline constexpr const char* kMcpPath = "/mcp";
inline constexpr const char* kResourceMetadataPath = "/.well-known/oauth-protected-resource/mcp";
inline constexpr const char* kConsentPath = "/assistants/authorize";

void add_relay_calls(Server& server, Office& office);  // All that follow, with their tables.

void add_device_calls(Server& server, Office& office, std::shared_ptr<Switchboard> switchboard);
void add_mcp_calls(Server& server, Office& office, std::shared_ptr<Switchboard> switchboard);
void add_oauth_calls(Server& server, Office& office);
void add_assistant_pages(Server& server, Office& office);

// Whether a client that names a `resource` (RFC 8707) names ours.
bool is_for_mcp(const Server& server, const Fields& fields);

}  // namespace quorva::service
