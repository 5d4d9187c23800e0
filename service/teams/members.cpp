/*
 * Stores teams and memberships, and decides who may act for a team. `role_in` reads the role from
 * the table, and `require_member`, `require_manager` and `remove_member` build on its answer. Both
 * listings share one query, by team or by account. Succession is left to a trigger, so it also
 * works when a membership goes through the cascade from `accounts`.
 */
#include "service/teams/members.h"

#include "base/bytes.h"
#include "base/clock.h"
#include "net/refusals.h"

namespace quorva::service {
namespace {

// The trigger runs when an owner's row is gone. If the owner leaves behind B, who joined on day 2,
// and C, who joined on day 3, B becomes owner. If nobody is left, the UPDATE matches no row and
// the DELETE removes the team.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS teams (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    billing_email TEXT NOT NULL,
    locked_settings TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS team_members (
    id TEXT PRIMARY KEY,
    team TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    role TEXT NOT NULL CHECK (role IN ('owner', 'admin', 'member')),
    joined_at TEXT NOT NULL,
    UNIQUE (team, account)
  );
  CREATE INDEX IF NOT EXISTS team_members_of_account ON team_members (account);
  CREATE TRIGGER IF NOT EXISTS team_is_inherited AFTER DELETE ON team_members WHEN OLD.role = 'owner' BEGIN
    UPDATE team_members SET role = 'owner'
      WHERE id = (SELECT id FROM team_members WHERE team = OLD.team ORDER BY joined_at LIMIT 1);
    DELETE FROM teams WHERE id = OLD.team AND NOT EXISTS (SELECT 1 FROM team_members WHERE team = OLD.team);
  END;
)";

// `column` is pasted into the SQL, so it must be a literal from this code and never input; `id` is
// bound.
std::vector<Membership> memberships_by(const Connection& db, const std::string& column,
                                       const std::string& id) {
  return db.all(
      "SELECT m.id, m.team, t.name, m.account, a.email, m.role, m.joined_at FROM team_members m "
      "JOIN teams t ON t.id = m.team JOIN accounts a ON a.id = m.account WHERE m." +
          column + " = ? ORDER BY m.joined_at",
      [](const Row& row) {
        return Membership{row.text(0), row.text(1), row.text(2),
                          row.text(3), row.text(4), role_named(row.text(5)).value(),
                          row.text(6)};
      },
      id);
}

}  // namespace

const char* name_of(Role role) {
  return role == Role::kOwner ? "owner" : role == Role::kAdmin ? "admin" : "member";
}

// Compares with `name_of`, so the names are spelled in one place, apart from the CHECK in the
// table. Case matters: "Owner" gives none.
std::optional<Role> role_named(std::string_view name) {
  for (const Role role : {Role::kOwner, Role::kAdmin, Role::kMember}) {
    if (name == name_of(role)) return role;
  }
  return std::nullopt;
}

void create_team_tables(const Connection& db) {
  db.batch(kTables);
}

// None for a stranger and for an unknown team alike.
std::optional<Role> role_in(const Connection& db, const std::string& team, const std::string& account) {
  return db.first(
      "SELECT role FROM team_members WHERE team = ? AND account = ?",
      [](const Row& row) { return role_named(row.text(0)).value(); }, team, account);
}

Member require_member(const Office& office, const Request& request, const std::string& team) {
  Account account = office.caller(request);
  const auto role = role_in(office.database, team, account.id);
  if (!role) throw Refusal(403, refusals::kNoMember);
  return {std::move(account), *role};
}

Member require_manager(const Office& office, const Request& request, const std::string& team) {
  Member member = require_member(office, request, team);
  if (!member.manages()) throw Refusal(403, refusals::kOnlyAdmins);
  return member;
}

std::vector<Membership> members_of(const Connection& db, const std::string& team) {
  return memberships_by(db, "team", team);
}

std::vector<Membership> teams_of(const Connection& db, const std::string& account) {
  return memberships_by(db, "account", account);
}

// UNIQUE (team, account) makes a second membership of the same account fail instead of changing
// its role.
void add_member(const Connection& db, const std::string& team, const std::string& account, Role role) {
  db.run("INSERT INTO team_members (id, team, account, role, joined_at) VALUES (?, ?, ?, ?, ?)",
         random_uuid(), team, account, name_of(role), stored_now());
}

// The owner is refused here, so the trigger has no part in this deletion. Invitations that the
// removed member made go along through their foreign key.
void remove_member(const Connection& db, const std::string& team, const std::string& account) {
  const auto role = role_in(db, team, account);
  if (!role) throw Refusal(404, refusals::kNotInTeam);
  if (role == Role::kOwner) throw Refusal(403, refusals::kOwnerStays);
  db.run("DELETE FROM team_members WHERE team = ? AND account = ?", team, account);
}

}  // namespace quorva::service
