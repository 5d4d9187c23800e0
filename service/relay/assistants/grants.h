// A grant is one person's consent to one assistant, with the OAuth code and the tokens that stand for it.
//
// They last and rotate like those of a sign-in (accounts/refresh_tokens.h), but an assistant's token opens no
// other call, and no other token is known here. A new password ends all grants of its account.
#pragma once

#include <optional>
#include <string>

#include "db/engine/database.h"
#include "service/accounts/sign_ins.h"

namespace quorva::service {

// For whom a code is good.
struct CodeTerms {
  std::string client;
  std::string redirect_uri;
  std::string challenge;  // PKCE: the verifier's SHA-256, as base64url.
  bool operator==(const CodeTerms&) const = default;
};

void create_grant_tables(const Connection& db);

std::string start_grant(const Connection& db, const std::string& account,
                        const CodeTerms& terms);  // The code.

// These answer nothing when they refuse. A code is gone at its first use, also when that fails. A spent
// refresh token means that somebody has copied it, and ends its grant.
std::optional<TokenReply> use_grant_code(const Connection& db, const std::string& code,
                                         const CodeTerms& terms);
std::optional<TokenReply> renew_grant(const Connection& db, const std::string& refresh_token,
                                      const std::string& client);

std::optional<std::string> account_of_assistant(const Connection& db, const std::string& access_token);
void end_grants(const Connection& db, const std::string& account);

}  // namespace quorva::service
