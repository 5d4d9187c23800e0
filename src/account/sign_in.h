// The ways into an account and out of it, as the service and the identity pages offer them. All of these
// throw Error with a text for the person.
#pragma once

#include <optional>
#include <string>

#include "account/sign_in_records.h"
#include "base/task.h"

namespace quorva {

TokenResponse login(const std::string& email, const std::string& password);
// At another address than the service's own: a base, or the whole address of the call.
TokenResponse team_login(const std::string& email, const std::string& password, const std::string& auth_url);
TokenResponse register_account(const std::string& email, const std::string& password,
                               const std::string& first_name, const std::string& last_name);
AcceptedInvite accept_team_invite(const std::string& invite, const std::string& password);
AuthMethod resolve_auth_method(const std::optional<std::string>& email);

DeviceFlowResponse start_device_flow();
TokenResponse poll_device_flow(const std::string& device_code);  // Asks once.

// Buys new tokens with a refresh token, which is spent then. Only the keeper of tokens does that: see
// account/tokens.h. An empty `auth_url` is the service.
TokenResponse spend_refresh_token(const std::string& refresh_token, const std::string& auth_url,
                                  const std::string& device_id, const Run& run);

// Whether the service still knows this token. When it does not, the text begins with "AUTH_EXPIRED_401".
void check_session(const std::string& access_token);

void logout();  // From the identity pages. Never fails.
json::Value logout_account(const std::string& refresh_token);

}  // namespace quorva
