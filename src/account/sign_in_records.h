// What the service and the identity pages answer about a sign-in, and what pages get of it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "json/record.h"

namespace quorva {

// A sign-in, as every way to it ends.
struct TokenResponse {
  std::string access_token;
  std::optional<std::string> id_token;
  std::optional<std::string> refresh_token;
  std::optional<std::string> token_type;
  std::optional<uint64_t> expires_in;  // Seconds.
  static const json::Record record;
};

// Whoever accepts an invitation to a team is signed in, and learns as whom.
struct AcceptedInvite {
  TokenResponse tokens;
  json::Value user;
  static const json::Record record;
};

// How an e-mail address signs in.
struct AuthMethod {
  std::string auth_method;
  std::optional<std::string> auth_url;
  std::optional<std::string> team_id;
  std::optional<std::string> team_name;
  static const json::Record record;
};

// The sign-in by a code that the person types into a browser, on this or another device.
struct DeviceFlowResponse {
  std::string device_code;
  std::string user_code;
  std::string verification_uri;
  uint64_t expires_in = 0;  // Seconds, as is the interval between two questions.
  uint64_t interval = 0;
  std::optional<std::string> verification_uri_complete;  // Has the code in it already.
  static const json::Record record;
};

struct BrowserSignInStart {
  std::string authorize_url;
  std::string state;
  static const json::Record record;
};

struct DeletionConfirmationEmailed {
  std::string message;
  uint32_t expires_in_minutes = 0;
  static const json::Record record;
};
struct AccountDeleted {
  static const json::Record record;
};
using AccountDeletionResponse = std::variant<DeletionConfirmationEmailed, AccountDeleted>;
template <>
inline constexpr auto json::choices_of<AccountDeletionResponse> = json::choices<AccountDeletionResponse>(
    "AccountDeletionResponse", "status", {"confirmation_emailed", "deleted"});

}  // namespace quorva
