// Who is in which team. Every call about a team asks here: what a token says about teams proves nothing, so
// whoever is removed is out at once.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "service/accounts/office.h"

namespace quorva::service {

enum class Role { kOwner, kAdmin, kMember };
const char* name_of(Role role);  // "owner"
std::optional<Role> role_named(std::string_view name);

// What belongs to a team refers to `teams (id)` with ON DELETE CASCADE. When the owner's account goes, the
// oldest member inherits the team; with the last member the team goes, too.
void create_team_tables(const Connection& db);

std::optional<Role> role_in(const Connection& db, const std::string& team, const std::string& account);

struct Member {
  Account account;
  Role role;
  bool manages() const { return role != Role::kMember; }
};

// The caller. These throw Refusal: 401, or 403, also when there is no such team.
Member require_member(const Office& office, const Request& request, const std::string& team);
Member require_manager(const Office& office, const Request& request, const std::string& team);

struct Membership {
  std::string id;
  std::string team;
  std::string team_name;
  std::string account;
  std::string email;
  Role role;
  std::string joined_at;
};

// The oldest first.
std::vector<Membership> members_of(const Connection& db, const std::string& team);
std::vector<Membership> teams_of(const Connection& db, const std::string& account);

void add_member(const Connection& db, const std::string& team, const std::string& account, Role role);
void remove_member(const Connection& db, const std::string& team,
                   const std::string& account);  // Throws Refusal.

}  // namespace quorva::service
