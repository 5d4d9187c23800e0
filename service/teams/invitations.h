// Invitations to a team. No email is sent: whoever invites passes the link on by hand. One is for one
// address, lasts seven days, works once, and ends when whoever made it leaves the team. All of these throw
// Refusal.
#pragma once

#include <string>
#include <vector>

#include "service/teams/members.h"

namespace quorva::service {

struct Invitation {
  std::string team;
  std::string team_name;
  std::string inviter_email;
  std::string email;
  Role role;
  int64_t ends_at;
  bool is_accepted;
};

void create_invitation_tables(const Connection& db);

// Answers its token, which is stored only as a hash. It replaces an earlier one for the same address.
std::string invite(const Connection& db, const std::string& team, const std::string& inviter,
                   const std::string& email, const std::string& role);
std::string invitation_link(const std::string& service_address, const std::string& token);
void withdraw_invitation(const Connection& db, const std::string& team, const std::string& email);

Invitation find_invitation(const Connection& db, const std::string& token);  // Also one that was accepted.
std::vector<Invitation> open_invitations(const Connection& db, const std::string& team);

// For a new address this makes the account. For a known one the password must be that account's, or inviting
// would be a way to steal accounts.
Account accept_invitation(Office& office, const Request& request, const std::string& token,
                          const std::string& password);

}  // namespace quorva::service
