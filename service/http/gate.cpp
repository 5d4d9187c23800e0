/*
 * Decides by the Host header, the user behind the connection and the Origin header whether a
 * request gets in, and tells which network it comes from. Nearly all of it turns on whether there
 * is a Sharing: without one, the address is a loopback port and the caller must be the same user;
 * with one, its address counts and users are not compared. The address is worked out once and then
 * compared with both headers.
 */
#include "service/http/gate.h"

#include <fmt/format.h>

#include "base/patterns.h"
#include "base/text.h"
#include "net/refusals.h"
#include "net/url.h"
#include "os/connection_owner.h"
#include "os/file_store.h"
#include "service/http/intake.h"

namespace quorva::service {
namespace {

// The anchors matter because the pattern is used with `find`: without them, an origin that merely
// contains this text would match.
constinit const FixedPattern kLoopbackOrigin(R"(^http://127\.0\.0\.1:\d{1,5}$)");

void let_read(SoupServerMessage* message, const std::string& origin) {
  SoupMessageHeaders* headers = soup_server_message_get_response_headers(message);
  soup_message_headers_append(headers, "Access-Control-Allow-Origin", origin.c_str());
  // The allowed origin differs from caller to caller, so a cache must not give one origin's answer
  // to another.
  soup_message_headers_append(headers, "Vary", "Origin");
  soup_message_headers_append(headers, "Access-Control-Allow-Methods", "GET, POST, PATCH, DELETE");
  soup_message_headers_append(headers, "Access-Control-Allow-Headers",
                              "Authorization, Content-Type, X-Device-Id");
  soup_message_headers_append(headers, "Access-Control-Max-Age", "600");
}

}  // namespace

Gate::Gate(uint16_t port, std::filesystem::path folder, std::optional<Sharing> sharing)
    : folder_(std::move(folder)),
      sharing_(std::move(sharing)),
      address_(sharing_ ? sharing_->address : fmt::format("http://127.0.0.1:{}", port)) {}

void Gate::admit(SoupServerMessage* message, const Request& request) const {
  if (!is_own_host(request.header("host"))) {
    throw Refusal(403, sharing_ ? refusals::kOnlyAtItsAddress : refusals::kOnlyOnThisComputer);
  }
  // socket_of gives the socket that the intake stored with the message, so the message must have
  // come through it.
  if (!sharing_ && !is_from_same_user(g_socket_get_fd(socket_of(message)))) {
    throw Refusal(403, refusals::kOnlyItsPerson);
  }
  const std::string origin = request.header("origin");
  // Programs other than browsers usually send no Origin, and the service's own pages need no CORS
  // headers.
  if (origin.empty() || origin == address_) return;
  if (!is_page_of_program(origin)) throw Refusal(403, refusals::kOnlyQuorva);
  let_read(message, origin);
}

std::string Gate::caller_of(SoupServerMessage* message, const Request& request) const {
  if (!sharing_) return "";
  // The proxy appends whom it talks to. What stands before that is the caller's own word.
  const std::string forwarded = request.header("x-forwarded-for");
  // With a certificate of its own the service ends the TLS itself and the peer is the caller, so
  // the header is not looked at.
  if (sharing_->certificate || forwarded.empty())
    return network_of(soup_server_message_get_remote_host(message));
  return network_of(std::string(trim(split(forwarded, ',').back())));
}

bool Gate::is_own_host(const std::string& host) const {
  const std::string asked_for = address_.substr(0, address_.find("//") + 2) + host;
  return asked_for == address_ || safe_origin(asked_for) == address_;
}

// In its windows, or in a browser while somebody uses them there.
bool Gate::is_page_of_program(const std::string& origin) const {
  if (origin == "quorva://localhost") return true;
  if (sharing_) return kLoopbackOrigin->find(origin).has_value();
  try {
    // Read anew for each such request, so a change counts at once. The file must hold exactly the
    // origin; a line break at its end would make it differ.
    return read_file(folder_ / "pages_address") == origin;
  } catch (const Error&) {
    return false;  // Then nobody has allowed it.
  }
}

}  // namespace quorva::service
