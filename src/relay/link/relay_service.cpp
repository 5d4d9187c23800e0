/*
 * Makes the two HTTP calls by which a device joins and leaves the relay, and works out which
 * websocket address holds now. Both calls build their URL with api_base_url, where an address from
 * the environment must first pass require_safe. The websocket address goes through the same check
 * twice: when the service answers an enrolment, and again when the stored one is about to be used.
 */
#include "relay/link/relay_service.h"

#include <fmt/format.h>

#include <cstdlib>

#include "account/renewal.h"
#include "account/service_calls.h"
#include "base/log.h"
#include "base/text.h"
#include "net/endpoints.h"
#include "net/url.h"
#include "net/websocket.h"
#include "os/machine_identity.h"

namespace quorva::relay {
namespace {

constexpr const char* kApiBase = "QUORVA_API_BASE";
constexpr int kUnknownDevice = 401;

void require_safe(const std::string& url, std::string_view what, std::string_view safe_start) {
  if (is_safe_address(http_url(url))) return;
  throw Error(
      meaning(kNoSafeAddress,
              fmt::format("The address in {} is not a safe one. It must begin with {}.", what, safe_start)));
}

std::string api_base_url() {
  const char* given = getenv(kApiBase);
  // A value that would change by being made valid UTF-8 is passed over as if it were unset.
  if (!given || to_valid_utf8(given) != given) return address_of(Endpoint::kService);
  require_safe(given, kApiBase, "https://");
  return given;
}

std::string device_name() {
  const std::string name = host_name();
  return name.empty() ? "Quorva device" : name;
}

EnrollResp enroll_as(const std::string& token, const Run& run) {
  HttpRequest request =
      json_post(api_base_url() + "/api/v2/relay/enroll", json::to_json_string(EnrollRequest{device_name()}));
  request.headers.push_back(bearer(token));
  const auto enrolment =
      call_service<EnrollResp>(std::move(request),
                               {"Enrollment request failed: {why}", "Enrollment failed ({status}). {why}",
                                "Could not parse the enrollment response: {why}"},
                               run);
  // Throws before the caller has stored the enrolment or started an agent for it.
  require_safe(enrolment.relay_url, "the enrollment response", "wss://");
  return enrolment;
}

}  // namespace

EnrollResp enroll_device(Tokens& tokens, const Run& run) {
  return with_renewal(tokens, tokens.access_token(), run,
                      [&](const std::string& token) { return enroll_as(token, run); });
}

bool revoke_device(const DeviceProof& proof, const Run& run) {
  try {
    call_service(json_post(api_base_url() + "/api/v2/relay/disconnect", json::to_json_string(proof)),
                 {"{why}", "{why}", "{why}"}, run);
    return true;
  } catch (const ServiceRefusal& refusal) {
    log_warn("[relay] disconnect revoke returned {} (clearing locally anyway)", refusal.status);
    // A 401 means that there is nothing left to revoke, so the caller may drop its farewell. After
    // any other status, such as 500, false keeps the farewell stored for another try.
    return refusal.status == kUnknownDevice;
  } catch (const Error& error) {
    log_warn("[relay] disconnect revoke failed (clearing locally anyway): {}", error.what());
    return false;
  }
}

std::string present_relay_url(const EnrollResp& enrolment) {
  const std::string& stored = enrolment.relay_url;
  require_safe(stored, "the setting relay_url", "wss://");
  // The port is replaced only when no address comes from the environment and the stored one points
  // to this computer. With port 5000 and the path /relay/ws stored, and the service now at port
  // 6000, the result has port 6000 and the same path.
  const bool is_own_service =
      !is_service_elsewhere() && !getenv(kApiBase) && is_on_this_computer(http_url(stored));
  const std::optional<Url> parts = parse_url(stored);
  return is_own_service && parts ? websocket_url(address_of(Endpoint::kService) + parts->path) : stored;
}

}  // namespace quorva::relay
