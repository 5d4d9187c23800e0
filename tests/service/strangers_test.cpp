// Walks every call that a shared service has, as somebody who has no business there. A new call is found by
// itself: it must ask for a sign-in, or be named here as public.
#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <set>

#include "base/patterns.h"
#include "base/query.h"
#include "json/web_token.h"
#include "net/endpoints.h"
#include "net/http.h"
#include "service/calls.h"
#include "service/packs/account_rules.h"
#include "service/teams/invitations.h"
#include "service/teams/teams.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

// They tell nothing of anybody, or ask for another secret than an access token.
const std::set<std::string> kPublic{
    "GET /health",
    "GET /look/<file>",
    "GET /terms-and-conditions",
    "GET /privacy-policy",
    "GET /ai-disclosures",
    "GET /api/v2/config/models",
    "GET /api/v2/updater/<target>/<arch>/<version>",
    "GET /download",
    "GET /download/<file>",

    "POST /api/v2/auth/resolve/",
    "POST /api/v2/auth/register/",
    "POST /api/v2/auth/login/",
    "POST /api/v2/auth/refresh/",
    "POST /api/v2/auth/logout/",
    "GET /auth/register",
    "POST /auth/register",
    "GET /auth/reset",
    "POST /auth/reset",
    "GET /authorize",
    "POST /authorize",
    "GET /activate",
    "POST /activate",
    "POST /oauth/device/code",
    "POST /oauth/token",
    "GET /auth/auth0-start",
    "GET /api/success",
    "GET /v2/logout",

    "GET /.well-known/oauth-protected-resource/mcp",
    "GET /.well-known/oauth-authorization-server",
    "GET /assistants/guide",
    "POST /assistants/register",
    "GET /assistants/authorize",
    "POST /assistants/authorize",
    "POST /assistants/token",
    "POST /api/v2/relay/disconnect",

    // A browser shows a ticket, or Clio's nonce.
    "GET /api/integrations/<slug>/callback",
    "POST /api/integrations/<slug>/callback",
    "GET /api/integrations/google-drive/picker",
    "GET /integrations/clio/open",

    "GET /invite/<token>",
    "GET /api/v2/invites/<token>/preview/",
    "POST /api/v2/auth/accept-invite/",
    "GET /teams",
    "POST /teams",
    "POST /teams/sign-out",
};

constexpr const char* kPassword = "correct horse battery";
constexpr const char* kSecret = "Nightingale";  // Stands in everything that Ann keeps here.
constexpr const char* kAnn = "ann@example.org";

std::string address_at(int socket) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
}

class StrangersTest : public testing::Test {
 protected:
  struct Answer {
    int status;
    std::string text;
  };

  StrangersTest() {
    replace_endpoints("ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1");
    add_calls(server, office, models);
    team = create_team(office.database, ann.id, kSecret, kAnn).id;
    lock_settings(office.database, team, {"auto_update"});
    add_member(office.database, team, colleague.id, Role::kMember);
    invite(office.database, team, ann.id, "nightingale@example.org", "admin");
    put_account_rule(office.database, ann.id,
                     json::from_json<SyncRulePayload>(R"({"id": "rule", "name": "Nightingale",
        "enabled": true, "trigger_type": "on_change", "conditions": {"conditions": []}, "actions": []})"));
    ask("POST", "/api/v2/relay/enroll", ann_token, R"({"device_name": "Nightingale"})");
    const Answer started = ask("POST", "/api/v2/feedback/", ann_token, R"({"context": "Nightingale"})");
    feedback = *json::parse(started.text).text_at("/id");
  }

  Answer ask(const std::string& method, const std::string& path, const std::string& token, std::string body) {
    HttpRequest request{.url = server.address() + path, .method = method, .body = std::move(body)};
    request.headers = {"X-Team-ID: " + team, "X-Forwarded-For: caller" + std::to_string(++calls_made)};
    if (!token.empty()) request.headers.push_back(bearer(token));
    auto answer = std::async(std::launch::async, [&] {
      HttpResponse response = send(request, quorva::Run());
      return Answer{response.status(), response.text_if_readable()};
    });
    while (answer.wait_for(1ms) != std::future_status::ready) g_main_context_iteration(nullptr, false);
    return answer.get();
  }

  // The stranger knows every id, and tries each in every place: in the path, the query, JSON and a form.
  std::vector<Answer> try_all_ways(const Server::Call& call, const std::function<std::string()>& token) {
    std::vector<Answer> answers;
    for (const std::string& id : {team, ann.id, feedback}) {
      int places = 0;
      const std::string path = Pattern("<.+?>").replace_all(
          call.route, [&](const PatternMatch&) { return ++places == 1 ? id : colleague.id; });
      const std::vector<QueryPair> fields{{"id", id},
                                          {"team_id", team},
                                          {"teamId", team},
                                          {"team", team},
                                          {"account", colleague.id},
                                          {"email", kAnn},
                                          {"password", "not Ann's"},
                                          {"action", "remove"},
                                          {"role", "admin"},
                                          {"name", "Mine"},
                                          {"content", "Mine"},
                                          {"confirm", "DELETE"},
                                          {"token", id},
                                          {"code", id},
                                          {"refresh_token", id},
                                          {"deviceId", "d"},
                                          {"q", "night"},
                                          {"query", "night"},
                                          {"agreed", "on"}};
      json::Value::Object body{{"locked_settings", json::Value::Array{}},
                               {"events", json::Value::Array{}},
                               {"rules", json::Value::Array{}},
                               {"deleted_ids", json::Value::Array{"rule"}},
                               {"rule_ids", json::Value::Array{"rule"}}};
      for (const auto& [name, value] : fields) body[name] = value;
      const std::string query = write_query(fields);
      for (const std::string& text : {json::to_json_string(json::Value(body)), query}) {
        answers.push_back(ask(call.method, path + "?" + query, token(), call.method == "GET" ? "" : text));
      }
      if (places == 0) break;
    }
    return answers;
  }

  // Every row of every table that names Ann, her colleague or her team.
  std::string what_is_kept_of_ann() const {
    const Connection db(office.database);
    const auto text = [](const Row& row) { return row.text(0); };
    std::string kept;
    for (const std::string& table : db.all("SELECT name FROM sqlite_schema WHERE type = 'table'", text)) {
      std::string row = "'" + table + "'";
      for (const std::string& column : db.all("SELECT name FROM pragma_table_info(?)", text, table)) {
        row += " || ' ' || quote(\"" + column + "\")";
      }
      for (const std::string& line : db.all("SELECT " + row + " FROM \"" + table + "\"", text)) {
        const auto names = [&](const std::string& id) { return line.find("'" + id + "'") != line.npos; };
        if (names(ann.id) || names(colleague.id) || names(team)) kept += line + "\n";
      }
    }
    return kept;
  }

  void expect_ann_untouched(const std::string& before) {
    EXPECT_EQ(what_is_kept_of_ann(), before);
    EXPECT_EQ(ask("GET", "/api/v2/users/me", ann_token, "").status, 200);
    EXPECT_EQ(office.accounts.check_password(kAnn, kPassword, "Ann's computer").id, ann.id);
  }

  Sandbox folder;
  const int socket = listen_anywhere();
  const Sharing sharing{.address = address_at(socket), .is_sign_up_open = true};
  Office office{folder.path(), sharing};
  Models models;
  Server server{socket, folder.path(), sharing};
  int calls_made = 0;

  const Account ann = office.accounts.create(kAnn, kPassword, "Ann", kSecret);
  const Account colleague = office.accounts.create("bob@example.org", kPassword, "Bob", kSecret);
  const std::string ann_token = office.sign_ins.start(ann).access_token;
  std::string team;
  std::string feedback;
};

TEST_F(StrangersTest, WithoutAnAccountOfThisServiceOnlyPublicCallsAnswer) {
  const std::string before = what_is_kept_of_ann();
  const json::Value::Object claims = *json::read_web_token(ann_token)->claims.get<json::Value::Object>();
  const std::string forged = json::write_web_token(
      {{"alg", "HS256"}}, claims, [](std::string_view text) { return hmac_sha256("", text); });
  const std::string device = json::write_self_signed_token(SigningKey::make(), {{"sub", "quorva|device|7"}});

  std::set<std::string> public_calls;
  for (const Server::Call& call : server.calls()) {
    const std::string name = call.method + " " + call.route;
    if (kPublic.contains(name)) public_calls.insert(name);
    for (const std::string& token : {std::string(), forged, device}) {
      for (const auto& [status, text] : try_all_ways(call, [&] { return token; })) {
        EXPECT_TRUE(kPublic.contains(name) ? status < 500 : status == 401) << name << " answers " << status;
        EXPECT_THAT(text, Not(HasSubstr(kSecret))) << name;
        EXPECT_THAT(text, Not(HasSubstr(folder.path().string()))) << name;
      }
      if (kPublic.contains(name)) break;  // It doesn't look at the token.
    }
  }
  EXPECT_EQ(public_calls, kPublic);
  expect_ann_untouched(before);
}

TEST_F(StrangersTest, WithAnAccountOfTheirOwnTheyReadAndChangeNothingOfOthers) {
  const std::string before = what_is_kept_of_ann();
  // One of the calls deletes the account. The token says that it is of Ann's team, as a removed member's
  // does.
  const auto token = [&] {
    const auto known = office.accounts.find_email("eve@example.org");
    const Account eve = known ? *known : office.accounts.create("eve@example.org", kPassword, "", "");
    return office.sign_ins.start(eve, TeamClaims{team, "owner"}).access_token;
  };
  for (const Server::Call& call : server.calls()) {
    const std::string name = call.method + " " + call.route;
    for (const auto& [status, text] : try_all_ways(call, token)) {
      EXPECT_NE(status, 500) << name;
      EXPECT_THAT(text, Not(HasSubstr(kSecret))) << name;
      if (call.route.starts_with("/api/v2/teams/<")) {
        EXPECT_EQ(status, 403) << name;
      }
    }
  }
  Connection(office.database).run("DELETE FROM team_claims");  // Those were made here.
  expect_ann_untouched(before);
}

TEST_F(StrangersTest, NobodyMakesThisComputerAskAnAddressThatTheyName) {
  const std::string question =
      R"({"toolset": "v3", "messages": [], "model": {"server": "lmstudio", "name": "", "address": ")" +
      sharing.address + R"("}})";
  const Answer answer = ask("POST", "/api/v2/chat-home/agent", ann_token, question);
  EXPECT_EQ(answer.status, 400);
  EXPECT_THAT(answer.text, HasSubstr("chooses its model"));
}

}  // namespace
}  // namespace quorva::service
