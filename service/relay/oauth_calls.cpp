// The OAuth 2.1 endpoints that an assistant calls by itself: discovery, registration and tokens.
//
// Metadata documents as client ids are not offered: we would have to fetch strangers' addresses, and clients
// fall back to registering.
#include <algorithm>

#include "base/bytes.h"
#include "service/relay/assistants/clients.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/calls.h"

namespace quorva::service {
namespace {

using Array = json::Value::Array;
using Object = json::Value::Object;

// Clients learn these two paths from server_metadata, and add_oauth_calls serves them from the
// same constants, so the two cannot drift apart.
constexpr const char* kRegistrationPath = "/assistants/register";
constexpr const char* kTokenPath = "/assistants/token";
constexpr const char* kScope = "kg:read";
// The refusal in register_client says "one to ten" in words and has to change together with this
// number.
constexpr size_t kMostRedirects = 10;

struct Registration {
  std::optional<std::string> client_name;
  std::vector<std::string> redirect_uris;
  static const json::Record record;
};
// A missing list of redirect_uris reads as an empty one, so register_client refuses it with the
// error code for redirects, not as unreadable metadata.
const json::Record Registration::record{
    "Registration",
    json::field("client_name", &Registration::client_name),
    json::field("redirect_uris", &Registration::redirect_uris).defaulted(),
};

Reply reply_with(unsigned status, Object body) {
  return {.status = status, .body = json::to_json_string(json::Value(std::move(body)))};
}

// The code is for the client's program and must be one that OAuth defines; the description is for
// people.
Reply oauth_error(const char* code, const std::string& description) {
  return reply_with(400, {{"error", code}, {"error_description", description}});
}

// RFC 9728
Object resource_metadata(const std::string& address) {
  // Paths are appended to the address as it is, so it must come without a slash at its end.
  return {{"resource", address + kMcpPath},
          {"resource_name", "Quorva"},
          {"authorization_servers", Array{address}},
          {"scopes_supported", Array{kScope}},
          {"bearer_methods_supported", Array{"header"}}};
}

// RFC 8414
Object server_metadata(const std::string& address) {
  // The issuer must equal the entry in `authorization_servers` of resource_metadata, since clients
  // compare them. "none" means that clients hold no secret; what ties a code to its client instead
  // is the S256 challenge. The last entry promises that the redirect after consent carries `iss`.
  return {{"issuer", address},
          {"authorization_endpoint", address + kConsentPath},
          {"token_endpoint", address + kTokenPath},
          {"registration_endpoint", address + kRegistrationPath},
          {"scopes_supported", Array{kScope}},
          {"response_types_supported", Array{"code"}},
          {"grant_types_supported", Array{"authorization_code", "refresh_token"}},
          {"token_endpoint_auth_methods_supported", Array{"none"}},
          {"code_challenge_methods_supported", Array{"S256"}},
          {"authorization_response_iss_parameter_supported", true}};
}

// RFC 7591
Reply register_client(Database& database, std::string_view body) {
  // Everything is checked before add_client runs, so a refused registration leaves nothing behind.
  Registration wish;
  try {
    wish = json::from_json<Registration>(body);
  } catch (const json::ReadError& error) {
    return oauth_error("invalid_client_metadata", error.what());
  }
  const auto is_allowed = [](const std::string& uri) { return redirect_target(uri).has_value(); };
  // The check for an empty list is needed, because all_of is true for one. The count comes before
  // the walk, so a very long list is not examined entry by entry.
  if (wish.redirect_uris.empty() || wish.redirect_uris.size() > kMostRedirects ||
      !std::ranges::all_of(wish.redirect_uris, is_allowed)) {
    return oauth_error("invalid_redirect_uri", "Give one to ten redirect_uris, each https or loopback.");
  }
  const Client client = add_client(database, wish.client_name.value_or(""), wish.redirect_uris);
  // The answer is built from what add_client returned, not from the wish, so the client sees what
  // it is registered as. It gets no secret, in keeping with "none".
  return reply_with(201, {{"client_id", client.id},
                          {"client_name", client.name},
                          {"redirect_uris", json::to_json_value(client.redirect_uris)},
                          {"scope", kScope},
                          {"response_types", Array{"code"}},
                          {"grant_types", Array{"authorization_code", "refresh_token"}},
                          {"token_endpoint_auth_method", "none"}});
}

// Both kinds of grant end in the same optional: tokens, or nothing when the code or token did not
// serve. The caller then hears one sentence that does not tell which check failed.
Reply give_tokens(const Server& server, Database& database, const Fields& form) {
  const auto field = [&](std::string_view name) { return value_of(form, name); };
  if (!is_for_mcp(server, form))
    return oauth_error("invalid_grant", "There are no tokens for this resource.");

  std::optional<TokenReply> tokens;
  if (field("grant_type") == "authorization_code") {
    // The verifier is hashed as S256 prescribes, base64url of its SHA-256, so it arrives in the
    // form of the challenge with which the client began.
    tokens = use_grant_code(
        database, field("code"),
        {field("client_id"), field("redirect_uri"), base64url(sha256(field("code_verifier")))});
  } else if (field("grant_type") == "refresh_token") {
    tokens = renew_grant(database, field("refresh_token"), field("client_id"));
  } else {
    return oauth_error("unsupported_grant_type", "Use authorization_code or refresh_token.");
  }
  return tokens ? json_reply(*tokens)
                : oauth_error("invalid_grant", "This code or token is not good any more.");
}

}  // namespace

void add_oauth_calls(Server& server, Office& office) {
  // The documents are made anew for each request, from the address that the server has at that
  // moment.
  server.get(kResourceMetadataPath,
             [&](const Request&) { return reply_with(200, resource_metadata(server.address())); });
  server.get("/.well-known/oauth-authorization-server",
             [&](const Request&) { return reply_with(200, server_metadata(server.address())); });
  server.post(kRegistrationPath, [&](const Request& request) {
    // This stands before the body is read, because registering needs no account and each success
    // stores a client.
    office.limit_rate(request);
    return register_client(*office.database, request.body);
  });
  // OAuth sends token requests as form fields, unlike registration, which is JSON.
  server.post(kTokenPath,
              [&](const Request& request) { return give_tokens(server, *office.database, request.form()); });
}

}  // namespace quorva::service
