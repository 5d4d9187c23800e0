/*
 * Keeps invitations as rows keyed by the hash of a token, and turns one into a membership.
 * `invite` stores the row and hands out the token; `find_invitation` hashes a given token to reach
 * that row again, and decides between unknown, expired and usable. `accept_invitation` first
 * settles whose account it is, and then looks again, marks the row and adds the member in one
 * transaction.
 */
#include "service/teams/invitations.h"

#include <algorithm>

#include "base/clock.h"
#include "net/refusals.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

// UNIQUE (team, email) lets the INSERT OR REPLACE in `invite` drop the earlier invitation to an
// address, whose token then finds nothing. The foreign key names the inviter's membership, not the
// account, so the cascade also takes accepted rows.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS invitations (
    hash TEXT PRIMARY KEY,
    team TEXT NOT NULL,
    inviter TEXT NOT NULL,
    email TEXT NOT NULL,
    role TEXT NOT NULL,
    ends_at INTEGER NOT NULL,
    is_accepted INTEGER NOT NULL DEFAULT 0,
    UNIQUE (team, email),
    FOREIGN KEY (team, inviter) REFERENCES team_members (team, account) ON DELETE CASCADE
  );
)";

// An invitation made on day 0 ends on day 7, and its row may be cleared away after day 37.
constexpr int64_t kGoodSeconds = 7 * 24 * 60 * 60;
constexpr int64_t kKnownAfterEndSeconds = 30 * 24 * 60 * 60;  // So long it is called "expired", not unknown.

// `read_invitation` reads these columns by position, so both must change together. The blank at
// the end lets a WHERE be appended.
const std::string kSelect =
    "SELECT i.team, t.name, a.email, i.email, i.role, i.ends_at, i.is_accepted FROM invitations i "
    "JOIN teams t ON t.id = i.team JOIN accounts a ON a.id = i.inviter ";

Invitation read_invitation(const Row& row) {
  return {row.text(0),    row.text(1), row.text(2), row.text(3), role_named(row.text(4)).value(),
          row.integer(5), row.flag(6)};
}

Invitation find_open_invitation(const Connection& db, const std::string& token) {
  Invitation invitation = find_invitation(db, token);
  if (invitation.is_accepted) throw Refusal(409, refusals::kInviteAccepted);
  return invitation;
}

}  // namespace

void create_invitation_tables(const Connection& db) {
  db.batch(kTables);
}

std::string invite(const Connection& db, const std::string& team, const std::string& inviter,
                   const std::string& given_email, const std::string& role) {
  const std::string email = checked_email(given_email);
  // A name that is no role counts as owner here, so one test refuses both.
  if (role_named(role).value_or(Role::kOwner) == Role::kOwner) {
    throw Refusal(400, "Somebody is invited as a member or as an admin.");
  }
  if (const auto members = members_of(db, team); std::ranges::count(members, email, &Membership::email) > 0) {
    throw Refusal(409, refusals::kAlreadyMember, {{"email", email}});
  }
  const std::string token = new_secret_code();
  const int64_t now = unix_seconds();
  // Clears at most 1000 rows for each new invitation, so that no single call has to pay for a long
  // backlog.
  db.run(
      "DELETE FROM invitations WHERE rowid IN (SELECT rowid FROM invitations WHERE ends_at < ? LIMIT 1000)",
      now - kKnownAfterEndSeconds);
  // `is_accepted` is not given and falls back to 0. Somebody who accepted once and has since left
  // can therefore be invited again.
  db.run(
      "INSERT OR REPLACE INTO invitations (hash, team, inviter, email, role, ends_at) VALUES (?, ?, ?, ?, ?, "
      "?)",
      hash_of_code(token), team, inviter, email, role, now + kGoodSeconds);
  return token;
}

std::string invitation_link(const std::string& service_address, const std::string& token) {
  return service_address + "/invite/" + token;
}

void withdraw_invitation(const Connection& db, const std::string& team, const std::string& email) {
  db.run("DELETE FROM invitations WHERE team = ? AND email = ?", team, email);
}

Invitation find_invitation(const Connection& db, const std::string& token) {
  const auto invitation = db.first(kSelect + "WHERE i.hash = ?", read_invitation, hash_of_code(token));
  if (!invitation) throw Refusal(404, refusals::kInviteUnknown);
  // Only an open invitation expires; an accepted one is still found after its end.
  if (!invitation->is_accepted && invitation->ends_at <= unix_seconds()) {
    throw Refusal(400, refusals::kInviteExpired);
  }
  return *invitation;
}

std::vector<Invitation> open_invitations(const Connection& db, const std::string& team) {
  return db.all(
      kSelect + "WHERE i.team = ? AND NOT i.is_accepted AND i.ends_at > ? ORDER BY i.rowid LIMIT 1000",
      read_invitation, team, unix_seconds());
}

Account accept_invitation(Office& office, const Request& request, const std::string& token,
                          const std::string& password) {
  office.limit_rate(request);
  const std::string email = find_open_invitation(office.database, token).email;
  const Account account = office.accounts.find_email(email)
                              ? office.accounts.check_password(email, password, request.caller)
                              : office.accounts.create(email, password, "", "");

  const Connection db(office.database);
  // Mark and membership go together: if `add_member` fails, say because the account is already in
  // the team, the invitation must not stay used up.
  db.transaction([&] {
    const Invitation invitation = find_open_invitation(db, token);  // Anew: the password took a while.
    db.run("UPDATE invitations SET is_accepted = 1 WHERE hash = ?", hash_of_code(token));
    add_member(db, invitation.team, account.id, invitation.role);
  });
  return account;
}

}  // namespace quorva::service
