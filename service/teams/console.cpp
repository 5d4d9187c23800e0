/*
 * Serves the pages below /teams, where people sign in, see their teams and manage one of them by
 * plain forms. Each page first asks visitor_of who the cookie belongs to and falls back to the
 * sign-in page. team_page serves both showing and changing: without a form it shows the team, with
 * one it checks the sender's rights, makes the change and mostly redirects, so that a reload does
 * not repeat it. The password that sign-in asks for is set through a separate API call.
 */
#include "service/teams/console.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/clock.h"
#include "base/query.h"
#include "net/refusals.h"
#include "service/http/page.h"
#include "service/teams/console_visits.h"
#include "service/teams/invitations.h"
#include "service/teams/teams.h"

namespace quorva::service {
namespace {

struct NewPassword {
  std::string password;
  static const json::Record record;
};
const json::Record NewPassword::record{"NewPassword", json::field("password", &NewPassword::password)};

// Takes what stands before the first T. Without a T, find gives npos and the whole text stays.
std::string day_of(const std::string& time) {
  return time.substr(0, time.find('T'));
}

// Each role needs a page text under "role." and its name.
std::string role_text(const Language& language, Role role) {
  return page_text(language, fmt::format("role.{}", name_of(role)));
}

// Encoded because sign_in passes on whatever team the form names, before anything has looked it
// up.
std::string page_of(const std::string& team) {
  return team.empty() ? "/teams" : "/teams/" + encode_query_value(team);
}

Reply with_cookie(Reply reply, std::string cookie) {
  reply.headers.emplace_back("Set-Cookie", std::move(cookie));
  return reply;
}

// Each handler holds its own copy, but all copies refer to the same Office, which must outlive the
// server's handlers. Nothing is kept here between requests; visits and teams are read from the
// database every time.
class Console {
 public:
  Console(Office& office, std::string address) : office_(office), address_(std::move(address)) {}

  Reply start_page(const Request& request) const {
    const auto visitor = visitor_of(office_, request);
    if (!visitor) return sign_in_page(request, {});
    std::vector<Fields> teams;
    for (const Membership& each : teams_of(office_.database, visitor->id)) {
      teams.push_back(
          {{"id", each.team}, {"name", each.team_name}, {"role", role_text(request.language(), each.role)}});
    }
    // With a single team there is nothing to choose. Those with none or with several get the list.
    if (teams.size() == 1) return redirect_to(page_of(teams.front()["id"]));
    return page_reply(request.language(), "console_teams",
                      {{"visitor", visitor->email}, {"has_teams", flag(!teams.empty())}}, 200,
                      {{"teams", teams}});
  }

  Reply sign_in(const Request& request) const {
    Fields form = request.form();
    try {
      // Inside the try, like begin_visit, so that a refusal for a foreign form, too many attempts
      // or a wrong password comes back as the sign-in page with its own status. Team and email are
      // filled in again, the password is not.
      require_own_form(request);
      return with_cookie(redirect_to(page_of(form["team"])),
                         begin_visit(office_, request, form["email"], form["password"]));
    } catch (const Refusal& refusal) {
      return sign_in_page(request,
                          {{"team", form["team"]},
                           {"email", form["email"]},
                           {"error", request.language().say(refusal.sentence())}},
                          refusal.status);
    }
  }

  Reply sign_out(const Request& request) const {
    // Without this, another site's page could sign the visitor out.
    require_own_form(request);
    return with_cookie(redirect_to("/teams"), end_visit(office_, request));
  }

  // Shows the team, after doing what the form asks for, if there is one.
  Reply team_page(const Request& request, const Fields& form) const {
    const std::string& team = request.parts[0];
    const auto visitor = visitor_of(office_, request);
    // The team goes along, as sign_in reads it from the form to lead back here.
    if (!visitor) return sign_in_page(request, {{"team", team}}, 401);
    // Read anew for each request, so a member who was removed is shut out at the next click, even
    // while the visit lasts.
    const auto role = role_in(office_.database, team, visitor->id);
    if (!role)
      return page_reply(request.language(), "console_teams",
                        {{"visitor", visitor->email}, {"stranger", flag(true)}}, 403);
    const Member member{*visitor, *role};
    // `saved` comes from the address to which the change of locks redirects.
    if (form.empty()) return show(request, member, {{"saved", flag(request.query.contains("saved"))}});
    try {
      require_own_form(request);
      // The one check of the sender's role for all actions: `change` does not look at it again, so
      // it must not be called from elsewhere without this. Refusals thrown in `change` itself are
      // shown on the page too, and the typed email is kept.
      if (!member.manages()) throw Refusal(403, refusals::kOnlyAdmins);
      return change(request, member, form);
    } catch (const Refusal& refusal) {
      return show(
          request, member,
          {{"error", request.language().say(refusal.sentence())}, {"typed_email", value_of(form, "email")}},
          refusal.status);
    }
  }

 private:
  // Against cross-site request forgery: pages on this computer pass the gate, and browsers may send the
  // cookie along for them.
  void require_own_form(const Request& request) const {
    // The match is exact, so scheme, host and port must all be those of address_, and an origin of
    // "null" is refused. A request without the header passes.
    const std::string origin = request.header("origin");
    if (!origin.empty() && origin != address_) throw Refusal(403, refusals::kFormOfAnotherPage);
  }

  static Reply sign_in_page(const Request& request, const Fields& values, unsigned status = 200) {
    return page_reply(request.language(), "console_sign_in", values, status);
  }

  Reply change(const Request& request, const Member& member, const Fields& form) const {
    const std::string& team = request.parts[0];
    const std::string action = value_of(form, "action");
    const Connection db(office_.database);
    if (action == "invite") {
      // Only now is there a link to show, so this answer is the page itself.
      const std::string email = value_of(form, "email");
      const std::string token = invite(db, team, member.account.id, email, value_of(form, "role"));
      return show(request, member,
                  {{"link", invitation_link(address_, token)}, {"invited", checked_email(email)}});
    }
    if (action == "locks") {
      // Browsers send only the boxes that are ticked, so a missing key means unlocked, and with
      // none ticked the list is empty. Going through kLocks leaves out any field that is not a
      // known lock.
      std::vector<std::string> keys;
      for (const char* lock : kLocks) {
        if (form.contains(lock)) keys.emplace_back(lock);
      }
      lock_settings(db, team, keys);
      return redirect_to(page_of(team) + "?saved=1#locks");
    }
    if (action == "withdraw") withdraw_invitation(db, team, value_of(form, "invited"));
    if (action == "remove") remove_member(db, team, value_of(form, "account"));
    // An unknown action ends here too and changes nothing. Admins who remove themselves are led to
    // a page that then answers 403.
    return redirect_to(page_of(team));
  }

  Reply show(const Request& request, const Member& visitor, Fields values, unsigned status = 200) const {
    const Language& language = request.language();
    const std::string& id = request.parts[0];
    const Connection db(office_.database);
    const Team team = find_team(db, id);
    // All three are named from the start, so that the page gets an empty list where there are no
    // entries.
    Lists lists{{"members", {}}, {"invitations", {}}, {"locks", {}}};
    for (const Membership& member : members_of(db, id)) {
      // `removable` only decides what the page offers; team_page checks the right itself when the
      // form comes in.
      lists["members"].push_back({{"account", member.account},
                                  {"email", member.email},
                                  {"role", role_text(language, member.role)},
                                  {"joined", day_of(member.joined_at)},
                                  {"is_you", flag(member.account == visitor.account.id)},
                                  {"removable", flag(visitor.manages() && member.role != Role::kOwner)}});
    }
    for (const Invitation& invitation : open_invitations(db, id)) {
      const std::string end = time_text(WallTime(std::chrono::seconds(invitation.ends_at)));
      lists["invitations"].push_back({{"email", invitation.email},
                                      {"role", role_text(language, invitation.role)},
                                      {"until", day_of(end)}});
    }
    // A std::string, as "lock." + lock would not compile with two plain character pointers.
    for (const std::string lock : kLocks) {
      const bool is_locked = std::ranges::find(team.locked_settings, lock) != team.locked_settings.end();
      lists["locks"].push_back({{"key", lock},
                                {"label", page_text(language, "lock." + lock)},
                                {"hint", page_text(language, "lock." + lock + ".hint")},
                                {"locked", flag(is_locked)}});
    }
    // The callers' own values, such as `error`, `saved` or `link`, use other keys than these.
    values.insert({{"team", id},
                   {"name", team.name},
                   {"visitor", visitor.account.email},
                   {"manages", flag(visitor.manages())},
                   {"shared", flag(office_.is_shared())}});
    return page_reply(language, "console", values, status, lists);
  }

  Office& office_;
  std::string address_;
};

}  // namespace

void add_console(Server& server, Office& office) {
  create_console_tables(office.database);
  // The address is read once, here, and require_own_form and the invitation links go by it from
  // then on.
  const Console console(office, server.address());
  server.get("/teams", [console](const Request& request) { return console.start_page(request); });
  server.post_slow("/teams", [console](const Request& request) { return console.sign_in(request); });
  server.post("/teams/sign-out", [console](const Request& request) { return console.sign_out(request); });
  server.get("/teams/<team>", [console](const Request& request) { return console.team_page(request, {}); });
  server.post("/teams/<team>",
              [console](const Request& request) { return console.team_page(request, request.form()); });

  server.post_slow("/api/v2/auth/set-password/", [&](const Request& request) {
    // This goes by the caller of the API and not by a console visit, since without a console
    // password there is no way to begin one. The rate limit comes before the slow hashing.
    const std::string account = office.caller(request).id;
    office.limit_rate(request);
    set_console_password(office, account, request.read<NewPassword>().password);
    return Reply{.body = R"({"status":"set"})"};
  });
}

}  // namespace quorva::service
