/*
 * Answers the calls about teams, and the page behind an invitation link. `add_team_calls` makes
 * the tables and ties the paths to the functions above it, which read the request, leave the work
 * to the team, member and invitation functions, and turn the result into JSON. Calls on a given
 * team first ask for the caller's membership or for a manager's role; preview, page and acceptance
 * go by the token instead. A Refusal passes through these functions, except in `invitation_page`,
 * which makes a page of it.
 */
#include "base/clock.h"
#include "service/http/page.h"
#include "service/releases/calls.h"
#include "service/teams/calls.h"
#include "service/teams/console.h"
#include "service/teams/invitations.h"
#include "service/teams/members.h"
#include "service/teams/teams.h"

namespace quorva::service {
namespace {

using Object = json::Value::Object;
using Array = json::Value::Array;

// The body types here carry a static `record` that pairs JSON keys with fields. A new field needs
// its entry there, too.
struct NewTeam {
  std::string name;
  std::string billing_email;
  static const json::Record record;
};
const json::Record NewTeam::record{
    "NewTeam",
    json::field("name", &NewTeam::name),
    json::field("billing_email", &NewTeam::billing_email),
};

// Serves both ways: as the body of a change and as the policy inside replies, so the two have the
// same shape.
struct Policy {
  std::vector<std::string> locked_settings;
  static const json::Record record;
};
const json::Record Policy::record{"Policy", json::field("locked_settings", &Policy::locked_settings)};

struct TeamChoice {
  std::optional<std::string> team_id;  // None or empty for the personal account.
  static const json::Record record;
};
const json::Record TeamChoice::record{"TeamChoice", json::field("team_id", &TeamChoice::team_id)};

struct NewInvitation {
  std::string email;
  // Stands when the body names no role, since the record marks the field as defaulted. Whether a
  // given name is allowed is decided in `invite`.
  std::string role = "member";
  static const json::Record record;
};
const json::Record NewInvitation::record{
    "NewInvitation",
    json::field("email", &NewInvitation::email),
    json::field("role", &NewInvitation::role).defaulted(),
};

struct Acceptance {
  std::string token;
  std::string password;
  static const json::Record record;
};
const json::Record Acceptance::record{
    "Acceptance",
    json::field("token", &Acceptance::token),
    json::field("password", &Acceptance::password),
};

Reply reply_with(Object body, unsigned status = 200) {
  return {.status = status, .body = json::to_json_string(json::Value(std::move(body)))};
}

// The policy goes through the `Policy` record, so that it looks here as it does in the reply of
// `show_policy`.
Object summary_of(const Team& team) {
  return {{"id", team.id},
          {"name", team.name},
          {"billing_email", team.billing_email},
          {"policy", json::to_json_value(Policy{team.locked_settings})},
          {"created_at", team.created_at},
          {"updated_at", team.updated_at}};
}

// A membership as its own account sees it: it names the team and leaves out whose membership it
// is.
Object summary_of(const Membership& membership) {
  return {{"team_id", membership.team},
          {"team_name", membership.team_name},
          {"role", name_of(membership.role)},
          {"joined_at", membership.joined_at}};
}

// Turns the tokens into an object and adds "user" beside them, so the client gets tokens and
// identity in one flat body. Team and role come from the same claims that were passed on for the
// tokens; both are empty for the personal account.
Reply signed_in(const TokenReply& tokens, const Account& account, const TeamClaims& claims) {
  Object body = *json::to_json_value(tokens).get<Object>();
  body["user"] = Object{{"email", account.email}, {"team_id", claims.team_id}, {"role", claims.role}};
  return reply_with(std::move(body));
}

// Whoever is in a team gets that one back: their page has not heard of it yet, or they clicked twice.
Reply create(Office& office, const Request& request) {
  const std::string account = office.caller(request).id;
  // Read before the look at the teams, so a body that cannot be read is refused even for somebody
  // who is in a team.
  const auto wanted = request.read<NewTeam>();
  const Connection db(office.database);
  // `teams_of` puts the oldest membership first. An account can be in several teams through
  // invitations, and then `front` is the one it joined first.
  if (const auto teams = teams_of(db, account); !teams.empty()) {
    return reply_with({{"detail", "You are already in a team."},
                       {"code", "already_in_team"},
                       {"existing_team", summary_of(teams.front())}},
                      409);
  }
  return reply_with({{"team", summary_of(create_team(db, account, wanted.name, wanted.billing_email))}}, 201);
}

Reply list_own(Office& office, const Request& request) {
  const std::string account = office.caller(request).id;
  Array teams;
  for (const Membership& each : teams_of(office.database, account)) teams.emplace_back(summary_of(each));
  return reply_with({{"teams", teams}});
}

Reply show(Office& office, const Request& request) {
  // Comes before `find_team`, so an outsider gets the same 403 whether or not the team exists.
  require_member(office, request, request.parts[0]);
  const Team team = find_team(office.database, request.parts[0]);
  // Only rows of `team_members` are listed, hence the fixed status "active"; open invitations do
  // not appear. "id" is that of the membership, "user_id" that of the account.
  Array members;
  for (const Membership& member : members_of(office.database, team.id)) {
    members.emplace_back(Object{{"id", member.id},
                                {"user_id", member.account},
                                {"email", member.email},
                                {"role", name_of(member.role)},
                                {"status", "active"},
                                {"joined_at", member.joined_at}});
  }
  return reply_with({{"team", summary_of(team)},
                     {"members", members},
                     {"policy", json::to_json_value(Policy{team.locked_settings})}});
}

Reply switch_team(Office& office, const Request& request) {
  const Account account = office.caller(request);
  // A missing team and an empty one both end as "", which skips the check of membership and leaves
  // the role empty.
  TeamClaims claims{request.read<TeamChoice>().team_id.value_or(""), ""};
  // The role is taken from the table, not from the body or the old token: an admin of team "t1"
  // who sends that id gets the claims "t1" and "admin".
  if (!claims.team_id.empty()) claims.role = name_of(require_member(office, request, claims.team_id).role);
  return signed_in(office.sign_ins.switch_team(request.bearer(), claims, request.header("x-device-id")),
                   account, claims);
}

Reply show_policy(Office& office, const Request& request) {
  require_member(office, request, request.parts[0]);
  return json_reply(Policy{find_team(office.database, request.parts[0]).locked_settings});
}

Reply change_policy(Office& office, const Request& request) {
  require_manager(office, request, request.parts[0]);
  lock_settings(office.database, request.parts[0], request.read<Policy>().locked_settings);
  // Reads the policy back, so the reply shows the list as `lock_settings` stored it: in its own
  // order and without duplicates.
  return show_policy(office, request);
}

Reply remove(Office& office, const Request& request) {
  require_manager(office, request, request.parts[0]);
  // The second part of the path is the id of the account, which `show` gives as "user_id", not the
  // "id" of the membership.
  remove_member(office.database, request.parts[0], request.parts[1]);
  return reply_with({{"status", "removed"}});
}

Reply make_invitation(Office& office, const Request& request, const std::string& address) {
  // The whole member is kept, because the invitation is stored under the inviter's account and
  // needs that membership to exist.
  const Member inviter = require_manager(office, request, request.parts[0]);
  const auto wanted = request.read<NewInvitation>();
  const std::string token =
      invite(office.database, request.parts[0], inviter.account.id, wanted.email, wanted.role);
  // The only reply that carries the token. The table has just its hash, so a lost link cannot be
  // looked up, only replaced by a new invitation.
  return reply_with({{"token", token}, {"url", invitation_link(address, token)}}, 201);
}

// Asks for no sign-in, since whoever is invited may not have an account yet. An accepted
// invitation is still shown, with "accepted" set; an expired or unknown one is refused.
Reply preview(Office& office, const Request& request) {
  const Invitation invitation = find_invitation(office.database, request.parts[0]);
  return reply_with({{"team_name", invitation.team_name},
                     {"inviter_email", invitation.inviter_email},
                     {"email", invitation.email},
                     {"role", name_of(invitation.role)},
                     {"expires_at", time_text(WallTime(std::chrono::seconds(invitation.ends_at)))},
                     {"accepted", invitation.is_accepted}});
}

Reply accept(Office& office, const Request& request) {
  const auto given = request.read<Acceptance>();
  // Supplies the team and role for the claims below. It lets an accepted invitation through;
  // `accept_invitation` is what refuses that with 409.
  const Invitation invitation = find_invitation(office.database, given.token);
  const Account account = accept_invitation(office, request, given.token, given.password);
  const TeamClaims claims{invitation.team, name_of(invitation.role)};
  // Starts the sign-in with the team already chosen, so no call to switch teams has to follow.
  return signed_in(office.sign_ins.start(account, claims), account, claims);
}

// Where the link leads. The invitation is accepted in Quorva, which must first be told of this service.
Reply invitation_page(Office& office, const Request& request, const std::string& address) {
  // A person with a browser comes here, so a refusal becomes a readable page but keeps its status:
  // 404 for an unknown token, 400 for an expired one.
  try {
    const Invitation invitation = find_invitation(office.database, request.parts[0]);
    if (invitation.is_accepted) return message_page(request.language(), "inviteAccepted");
    // There may be no command to offer. The page then gets a false flag and an empty text.
    const auto install = install_command(office.folder);
    return page_reply(request.language(), "invitation",
                      {{"team", invitation.team_name},
                       {"has_release", flag(install.has_value())},
                       {"install", install.value_or("")},
                       {"inviter", invitation.inviter_email},
                       {"email", invitation.email},
                       {"address", address},
                       {"shared", flag(office.is_shared())},
                       {"token", request.parts[0]}});
  } catch (const Refusal& refusal) {
    return message_page(request.language(), "inviteUnavailable", refusal.status);
  }
}

}  // namespace

void add_team_calls(Server& server, Office& office) {
  create_team_tables(office.database);
  create_invitation_tables(office.database);
  // Turns a plain function into a handler. The pointer is copied into it, but `office` is held by
  // reference and must outlive the server's use of the handlers.
  const auto with_office = [&](Reply (*answer)(Office&, const Request&)) {
    return [&office, answer](const Request& request) { return answer(office, request); };
  };
  server.post("/api/v2/teams/", with_office(create));
  server.get("/api/v2/users/me/teams/", with_office(list_own));
  server.get("/api/v2/teams/<team>/", with_office(show));
  server.post("/api/v2/auth/switch-team/", with_office(switch_team));
  server.get("/api/v2/teams/<team>/policy/", with_office(show_policy));
  server.patch("/api/v2/teams/<team>/policy/", with_office(change_policy));
  server.remove("/api/v2/teams/<team>/members/<account>/", with_office(remove));

  // This call and the page below need the server's own address for the link. They ask for it at
  // each request, not once at registration.
  server.post("/api/v2/teams/<team>/invites/",
              [&](const Request& request) { return make_invitation(office, request, server.address()); });
  server.get("/invite/<token>",
             [&](const Request& request) { return invitation_page(office, request, server.address()); });
  server.get("/api/v2/invites/<token>/preview/", with_office(preview));
  // Registered as slow because it checks or sets a password, which takes a while.
  server.post_slow("/api/v2/auth/accept-invite/", with_office(accept));
  add_console(server, office);
}

}  // namespace quorva::service
