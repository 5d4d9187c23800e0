// Who is signed in, and the two tokens that prove it: a JWT, and a refresh token with rotation.
//
// The access token goes with every call and lasts 15 minutes. The refresh token buys the next pair: a spent
// one means that somebody has copied it, so it ends that whole sign-in with all of its tokens.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"
#include "json/record.h"
#include "json/web_token.h"
#include "service/accounts/accounts.h"

namespace quorva::service {

inline constexpr int64_t kAccessSeconds = 15 * 60;
inline constexpr int64_t kRefreshSeconds = 90 * 24 * 60 * 60;

struct TokenReply {
  std::string access_token;
  std::string refresh_token;
  std::string token_type = "Bearer";
  uint64_t expires_in = 0;
  static const json::Record record;
};

// The team that somebody works in with this sign-in; both are empty when they chose to work in none. Tokens
// carry them so that pages know it after a start. They prove nothing: the person may have been removed since.
struct TeamClaims {
  std::string team_id;
  std::string role;
};

class SignIns {
 public:
  SignIns(std::shared_ptr<Database> database, const Accounts& accounts);

  TokenReply start(const Account& account, const std::optional<TeamClaims>& claims = std::nullopt);
  // `device` is who asks, if it says so: only the same one may come again with a token that was replaced, as
  // when an answer was lost on its way. Throws Refusal.
  TokenReply renew(const std::string& refresh_token, const std::string& device);
  // A renewal with other claims, for the one who shows the access token. Throws Refusal.
  TokenReply switch_team(const std::string& access_token, const TeamClaims& claims,
                         const std::string& device);
  void end(const std::string& refresh_token);
  void end_all(const std::string& account);

  // The account that an access token stands for. Throws Refusal.
  Account account_of(const std::string& access_token) const;
  // The id of the account that it was given to, also when it has ended. Empty when we have not signed it.
  std::string holder_of(const std::string& access_token) const;

 private:
  std::string access_token_for(const Account& account, const std::string& sign_in) const;
  std::optional<json::WebToken> read_own(const std::string& access_token) const;

  std::shared_ptr<Database> database_;
  const Accounts& accounts_;
  std::string key_;  // Signs access tokens.
};

}  // namespace quorva::service
