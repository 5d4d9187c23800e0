// What a person's computer calls: to enrol, to disconnect, and for its websocket.
#include "base/text.h"
#include "net/refusals.h"
#include "net/websocket.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/calls.h"
#include "service/relay/devices/devices.h"
#include "service/relay/devices/switchboard.h"

namespace quorva::service {
namespace {

constexpr const char* kSocketPath = "/api/v2/relay/socket";
constexpr size_t kLongestName = 100;

relay::EnrollResp enroll(const Server& server, Office& office, const Request& request) {
  const Account account = office.caller(request);
  const std::string name(first_characters(request.read<relay::EnrollRequest>().device_name, kLongestName));
  const relay::DeviceProof proof = add_device(office.database, account.id, name);
  return {.relay_device_id = proof.relay_device_id,
          .device_secret = proof.device_secret,
          .secret_version = 1,  // A secret is never changed: enrolling again makes another device.
          .device_name = name,
          .relay_url = websocket_url(server.address() + kSocketPath)};
}

// Takes no sign-in: it is also called after the sign-out. Answers the device's account.
std::string disconnect(const Connection& db, const relay::DeviceProof& proof) {
  const std::optional<std::string> account = account_of_device(db, proof);
  if (!account) throw Refusal(401, refusals::kUnknownDevice);
  db.transaction([&] {
    remove_device(db, proof.relay_device_id);
    if (!has_device(db, *account)) end_grants(db, *account);
  });
  return *account;
}

}  // namespace

void add_device_calls(Server& server, Office& office, std::shared_ptr<Switchboard> switchboard) {
  server.post("/api/v2/relay/enroll",
              [&](const Request& request) { return json_reply(enroll(server, office, request)); });
  server.post("/api/v2/relay/disconnect", [&office, switchboard](const Request& request) {
    switchboard->hang_up_revoked(disconnect(office.database, request.read<relay::DeviceProof>()));
    return Reply{.body = R"({"status":"disconnected"})"};
  });
  server.websocket(kSocketPath, [switchboard](const Request& request, SoupWebsocketConnection* connection) {
    switchboard->take(request.caller, connection);
  });
}

}  // namespace quorva::service
