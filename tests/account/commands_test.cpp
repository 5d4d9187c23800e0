/*
 * Runs the account commands through a CommandTable against a small HTTP server in the same
 * process, and checks the request that arrives as well as the answer that the page gets. A test
 * sets the answer with reply_with, runs a command with call, and may then look at request or
 * bearer_token. The handler of server_ notes the request in request_ and answers from status_ and
 * body_, which the tests share with it under mutex_. An answer stays in force until reply_with
 * changes it, so it has to be set before the call that it is meant for.
 */
#include "account/commands.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <mutex>

#include "account/sign_in.h"
#include "account/tokens.h"
#include "analytics/analytics.h"
#include "base/clock.h"
#include "json/web_token.h"
#include "net/endpoints.h"
#include "tests/bridge/run_command.h"
#include "tests/net/raw_server.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// What a page gets when it asks for something and the service answers in this or that way.
class AccountCommandsTest : public testing::Test {
 protected:
  // The members are complete when this body runs, so server_ already has an address to hand out.
  // It is set before a command can need it, and the table is opened last, when both services and
  // the commands are in it.
  AccountCommandsTest() {
    setenv("HOME", home_.path().c_str(), 1);
    setenv("XDG_DATA_HOME", (home_ / "data").c_str(), 1);
    set_service_address(server_.url());
    table_.manage(tokens_);
    table_.manage(analytics_);
    add_account_commands(table_, pending_);
    table_.open();
  }

  // With a status of 0 the line goes dead.
  void reply_with(int status, std::string body) {
    // Both values change under one lock, so the handler cannot send a new status with the body of
    // the answer before.
    std::lock_guard lock(mutex_);
    status_ = status;
    body_ = std::move(body);
  }
  std::string call(std::string name, std::string arguments) {
    return run_command(table_, std::move(name), std::move(arguments));
  }
  // "POST /path body" of the last request, and the token that it carried.
  std::string request() {
    std::lock_guard lock(mutex_);
    // Cuts the first line ahead of the protocol version: "GET /api/v2/users/me HTTP/1.1" gives
    // "GET /api/v2/users/me".
    const std::string line = request_.substr(0, request_.find(" HTTP/"));
    // The body starts 4 characters after the place found, behind both line ends. A request must
    // have arrived: in an empty request_ find gives npos, npos + 4 wraps around to 3, and substr
    // throws std::out_of_range.
    const std::string body = request_.substr(request_.find("\r\n\r\n") + 4);
    return body.empty() ? line : line + " " + body;
  }
  std::string bearer_token() {
    std::lock_guard lock(mutex_);
    const std::string name = "Authorization: Bearer ";
    const size_t begin = request_.find(name);
    if (begin == std::string::npos) return "";
    // The length goes from the end of the prefix, which has 22 characters, to the end of the
    // header's line. With the header at 40 and the line end at 63 it is 63 - 40 - 22 = 1, enough
    // for the token "t".
    return request_.substr(begin + name.size(), request_.find("\r\n", begin) - begin - name.size());
  }

  // The order of the members matters, because they are destroyed from the last to the first. What
  // the handler uses stands above server_, and what table_ refers to stands above table_, so both
  // can shut down while those things still exist.
  Sandbox home_;
  std::mutex mutex_;
  int status_ = 200;
  std::string body_;
  std::string request_;
  RawServer server_{[this](RawServer::Caller& caller) {
    // Read before the lock is taken, so that a caller who is slow to send does not hold up a test
    // in reply_with or request.
    const std::string request = caller.read_request();
    std::lock_guard lock(mutex_);
    request_ = request;
    // The request is noted by now, so a test can still look at it although no answer goes out.
    if (status_ == 0) return;
    // The reason phrase is the same for every status. The "502 Bad Gateway" that a test below
    // expects is therefore made from the number and not read from this line.
    caller.send("HTTP/1.1 " + std::to_string(status_) +
                " Any\r\nContent-Length: " + std::to_string(body_.size()) + "\r\n\r\n" + body_);
  }};
  Tokens tokens_{home_ / ".quorva/auth.json", "device",
                 [](const std::string& refresh_token, const std::string& auth_url, const auto& run) {
                   // Renewals take the real way over HTTP, so team_refresh_token ends at server_
                   // or is refused because of its address.
                   return spend_refresh_token(refresh_token, auth_url, "id-1", run);
                 }};
  AnalyticsService analytics_;
  PendingSignIns pending_;
  NoEvents events_;
  CommandTable table_{events_};
};

// What a page gets from several commands that sign someone in. Fields that the service left out
// come back as null, and the "user" in the answer to login is dropped.
constexpr const char* kTokens =
    R"({"access_token":"a","id_token":null,"refresh_token":"r","token_type":null,"expires_in":null})";

// One command with its arguments, the request it must send, and what it must say to four answers:
// a good one, none, a refusal and one that is not JSON.
struct Call {
  const char* command;
  const char* arguments;
  const char* request;
  const char* reply;
  const char* result;
  // Only the beginning of the refusal, since the rest depends on how the connection failed.
  const char* no_answer;
  const char* refused;  // With status 400 and the sentence "No."
  // Also a beginning only, for a status of 200 with a body that cannot be parsed. The parser's own
  // words follow it.
  const char* unreadable;
};

// clang-format off
const Call kCalls[] = {
    {"login", R"({"email":"a@b.c","password":"p"})",
     R"(POST /api/v2/auth/login/ {"email":"a@b.c","password":"p"})",
     R"({"access_token":"a","refresh_token":"r","user":{"id":1}})", kTokens,
     "Login failed: ", "Login failed: No.", "Failed to parse login response: "},
    {"register", R"({"email":"a@b.c","password":"p","firstName":"Ann","lastName":"Lee"})",
     R"(POST /api/v2/auth/register/ {"email":"a@b.c","first_name":"Ann","last_name":"Lee","password":"p"})",
     R"({"access_token":"a","refresh_token":"r"})", kTokens,
     "Registration failed: ", "Registration failed: No.", "Failed to parse registration response: "},
    {"resolve_auth_method", R"({"email":"a@b.c"})", R"(POST /api/v2/auth/resolve/ {"email":"a@b.c"})",
     R"({"auth_method":"password"})",
     R"({"auth_method":"password","auth_url":null,"team_id":null,"team_name":null})",
     "Failed to resolve auth method: ", "Auth method resolution failed: No.", "Failed to parse auth method response: "},
    {"accept_team_invite", R"({"token":"i","password":"p"})",
     R"(POST /api/v2/auth/accept-invite/ {"password":"p","token":"i"})",
     R"({"access_token":"a","refresh_token":"r","user":{"email":"a@b.c"}})",
     R"({"access_token":"a","id_token":null,"refresh_token":"r","token_type":null,"expires_in":null,"user":{"email":"a@b.c"}})",
     "Failed to accept invite: ", "Accept team invite failed: No.", "Failed to parse invite response: "},
    {"start_device_flow", "{}",
     "POST /oauth/device/code client_id=quorva-desktop&audience=quorva-service&scope=openid%20profile%20email",
     R"({"device_code":"d","user_code":"u","verification_uri":"v","expires_in":900,"interval":5})",
     R"({"device_code":"d","user_code":"u","verification_uri":"v","expires_in":900,"interval":5})",
     "Failed to start device flow: ", "Device flow start failed: No.", "Failed to parse device flow response: "},
    {"poll_device_flow", R"({"deviceCode":"d"})",
     "POST /oauth/token grant_type=urn%3Aietf%3Aparams%3Aoauth%3Agrant-type%3Adevice_code&device_code=d&client_id=quorva-desktop",
     R"({"access_token":"a","refresh_token":"r"})", kTokens,
     "Failed to poll device flow: ", "Unknown error during token polling", "Failed to parse token response: "},
    {"logout_account", R"({"refreshToken":"r"})", R"(POST /api/v2/auth/logout/ {"refresh_token":"r"})",
     R"({"status":"signed_out"})", R"({"status":"signed_out"})",
     "Logout failed: ", "Logout failed: No.", "Logout failed: "},
    {"get_profile", R"({"token":"t"})", "GET /api/v2/users/me", R"({"id":7,"first_name":"Ann"})",
     R"({"first_name":"Ann","last_name":""})",
     "get_profile request failed: ", "get_profile failed (400): No.", "Failed to parse get_profile response: "},
    {"update_profile", R"({"token":"t","request":{"first_name":"","other":1}})",
     R"(PATCH /api/v2/users/me {"first_name":""})", R"({"id":7})", R"({"id":7})",
     "update_profile request failed: ", "update_profile failed (400): No.", "Failed to parse update_profile response: "},
    {"update_user_preferences", R"({"token":"t","request":{"marketing_email":false}})",
     R"(POST /api/v2/users/me/preferences {"marketing_email":false})", "{}", "{}",
     "update_user_preferences failed: ", "update_user_preferences failed (400): No.", "Failed to parse preferences response: "},
    {"delete_account", R"({"token":"t"})", R"(DELETE /api/v2/auth/account/ {"confirm":"DELETE"})",
     R"({"status":"deleted"})", R"({"status":"deleted"})",
     "Delete account request failed: ", "Delete account failed (400): No.", "Delete account failed (200): "},
    {"record_consent",
     R"({"token":"t","consentType":"c","consentVersion":"1","consentTextHash":"h","appVersion":"9","platform":"linux"})",
     R"(POST /api/consent/ {"consent_type":"c","consent_version":"1","consent_text_hash":"h","app_version":"9","platform":"linux"})",
     R"({"id":1})", R"({"id":1})",
     "record_consent request failed: ", "record_consent failed (400): No.", "Failed to parse consent response: "},
    {"get_consent_status", R"({"token":"t","consentType":"a&b"})", "GET /api/consent/?consent_type=a%26b",
     "{}", "{}",
     "get_consent_status request failed: ", "get_consent_status failed (400): No.", "Failed to parse consent response: "},
    {"chat_submit_feedback", R"({"token":"t","messageId":"m","rating":-1})",
     R"(POST /api/v2/chat/feedback {"message_id":"m","rating":-1,"reason":null})", "{}", "{}",
     "Feedback request failed: ", "Feedback failed (400)", "Feedback request failed: "},
    {"fetch_team_policy", R"({"token":"t","teamId":"a/b"})", "GET /api/v2/teams/a%2Fb/policy/",
     R"({"locked_settings":["ai_strategy"]})", R"({"locked_settings":["ai_strategy"]})",
     "Failed to fetch team policy: ", "Team policy fetch failed: No.", "Failed to parse team policy: "},
};
// clang-format on

TEST_F(AccountCommandsTest, EachCallAsksTheServiceAndTellsWhatWentWrong) {
  // Each row gets its four answers in turn from the same fixture. The request is compared after
  // the good answer only.
  for (const Call& row : kCalls) {
    SCOPED_TRACE(row.command);
    // The text has an opening quote but no closing one, so that more words may follow.
    const auto refused_with = [&](const char* text) { return StartsWith("refused: \"" + std::string(text)); };

    reply_with(200, row.reply);
    EXPECT_EQ(call(row.command, row.arguments), row.result);
    EXPECT_EQ(request(), row.request);
    // The header is expected exactly where the arguments hold "token":"t". The invite of
    // accept_team_invite is also called "token" but has the value "i"; it belongs in the body and
    // must not turn up as a bearer token.
    const bool has_token = std::string(row.arguments).find(R"("token":"t")") != std::string::npos;
    EXPECT_EQ(bearer_token(), has_token ? "t" : "");

    // Both fields are filled, so the rows show which one counts: where the service is quoted, it
    // is "No." from detail and not "Other." from message.
    reply_with(400, R"({"detail":"No.","message":"Other."})");
    EXPECT_EQ(call(row.command, row.arguments), "refused: \"" + std::string(row.refused) + "\"");
    reply_with(200, "<html>");
    EXPECT_THAT(call(row.command, row.arguments), refused_with(row.unreadable));
    reply_with(0, "");
    EXPECT_THAT(call(row.command, row.arguments), refused_with(row.no_answer));
  }
}

// A renewal can fail in three ways, and the sentence tells them apart: by the status, by the
// missing field, or by neither when no answer came. The same "r1" serves for all three, so a
// failure must not be remembered and given again as the answer to the next call.
TEST_F(AccountCommandsTest, ARenewalTellsWithWhichStatusItWasRefused) {
  reply_with(401, R"({"detail":"You were signed out."})");
  EXPECT_EQ(call("team_refresh_token", R"({"refreshToken":"r1","authUrl":""})"),
            R"(refused: "Team token refresh failed: 401: You were signed out.")");
  // This is valid JSON with a field of the wrong name, so it gets past the parser and fails at the
  // lookup of access_token.
  reply_with(200, R"({"token":"a"})");
  EXPECT_THAT(call("team_refresh_token", R"({"refreshToken":"r1","authUrl":""})"),
              StartsWith(R"(refused: "Failed to parse refresh response: missing field `access_token`)"));
  reply_with(0, "");
  EXPECT_THAT(call("team_refresh_token", R"({"refreshToken":"r1","authUrl":""})"),
              StartsWith(R"(refused: "Failed to refresh token: )"));
}

// An address that comes from the page decides where a refresh token or password is sent, so a
// refused one has to stop the command before it sends anything.
TEST_F(AccountCommandsTest, TokensAndPasswordsGoOnlyWhereNobodyCanReadThem) {
  reply_with(200, R"({"access_token":"a"})");
  const std::string here = server_.url();
  const auto renew_at = [&](const std::string& auth_url) {
    // Each address brings a refresh token of its own. Tokens can answer a spent one from memory,
    // and with a repeated token the later addresses might not be tried at all.
    return call("team_refresh_token",
                R"({"refreshToken":"r)" + auth_url + R"(","authUrl":")" + auth_url + "\"}");
  };
  // The bare address, one with a slash at its end and one with the whole path must all lead to the
  // same path, with nothing doubled.
  for (const std::string& auth_url : {here, here + "/", here + "/api/v2/auth/refresh/"}) {
    EXPECT_THAT(renew_at(auth_url), StartsWith("{"));
    EXPECT_THAT(request(), StartsWith("POST /api/v2/auth/refresh/ "));
  }
  for (const char* auth_url : {"http://example.com", "http://127.0.0.1@example.com/"}) {
    EXPECT_EQ(renew_at(auth_url), R"(refused: "Failed to refresh token: the address is not a safe one")");
    EXPECT_EQ(
        call("team_login", R"({"email":"e","password":"p","authUrl":")" + std::string(auth_url) + "\"}"),
        R"(refused: "Failed to login: the address is not a safe one")");
  }
}

// Pages can tell by AUTH_EXPIRED_401 that they must ask for a new sign-in. If another failure
// began with it, a short outage would look like the end of a sign-in.
TEST_F(AccountCommandsTest, OnlyA401SaysThatASignInIsOver) {
  const auto check = [&] { return call("check_session", R"({"token":"t"})"); };
  reply_with(200, "{}");
  EXPECT_EQ(check(), "null");
  EXPECT_EQ(request(), "GET /api/v2/users/me");
  reply_with(401, R"({"code":"account_deleted","error":"Gone."})");
  // The body follows the mark unchanged, which lets a page read the code in it. Without a body the
  // mark stands alone, with no colon.
  EXPECT_EQ(check(), R"(refused: "AUTH_EXPIRED_401: {\"code\":\"account_deleted\",\"error\":\"Gone.\"}")");
  reply_with(401, "");
  EXPECT_EQ(check(), R"(refused: "AUTH_EXPIRED_401")");
  // A dead line, a 403 and a 500 are treated alike: they say nothing about whether the sign-in
  // still holds.
  for (const int status : {0, 403, 500}) {
    reply_with(status, "");
    EXPECT_THAT(check(), StartsWith(R"(refused: "Could not check the sign-in: )"));
  }
}

// Besides its text a refusal carries a phrase, which is JSON with a code and facts. The cases show
// where the service's own phrase is passed on and where the command puts its own in its place.
TEST_F(AccountCommandsTest, PagesHearWhatARefusalMeans) {
  const char* const login = R"({"email":"a@b.c","password":"p"})";
  const char* const renew = R"({"refreshToken":"r","authUrl":""})";
  const char* const check = R"({"token":"t"})";
  // The same body is used for two commands: login passes this phrase on, while team_refresh_token
  // answers with account.not_renewed.
  const char* const wrong_password =
      R"({"detail":"No.","phrase":{"code":"service.wrong_password","facts":{}}})";
  const struct {
    int status;
    const char* reply;
    const char* command;
    const char* arguments;
    // How the phrase must begin. Some rows stop within the JSON, as the one that ends in "net."
    // does, because the exact network error may vary.
    const char* meaning;
  } cases[] = {
      {401, wrong_password, "login", login, R"({"code":"service.wrong_password","facts":{}})"},
      {401, R"({"detail":"No."})", "login", login, R"({"code":"service.says","facts":{"words":"No."}})"},
      {502, "<html>Bad</html>", "login", login,
       R"({"code":"service.says","facts":{"words":"502 Bad Gateway"}})"},
      {200, "{}", "login", login, R"({"code":"service.unreadable")"},
      {0, "", "login", login, R"({"code":"service.silent","facts":{"cause":{"code":"net.)"},
      {401, wrong_password, "team_refresh_token", renew, R"({"code":"account.not_renewed")"},
      {500, "", "team_refresh_token", renew, R"({"code":"service.says")"},
      {401, "", "check_session", check, R"({"code":"account.token_run_out")"},
      {401, R"({"code":"signed_out","detail":"Gone."})", "check_session", check,
       R"({"code":"account.sign_in_over","facts":{"cause":{"code":"service.says","facts":{"words":"Gone."}}}})"},
  };
  for (const auto& row : cases) {
    reply_with(row.status, row.reply);
    // start_command gives the whole CommandAnswer, and get waits for it. The helper call would not
    // do, as it returns a plain string without the phrase.
    const CommandAnswer answer = start_command(table_, row.command, row.arguments).get();
    EXPECT_THAT(answer.phrase, StartsWith(row.meaning)) << row.command << " " << row.reply;
  }
}

// The refusal is the bare value of "error", without the description "Wait.", so a page can compare
// it and go on polling. An answer without that field gets the general sentence in kCalls.
TEST_F(AccountCommandsTest, TheIdentityPagesSayByACodeWhyThereAreNoTokens) {
  reply_with(403, R"({"error":"authorization_pending","error_description":"Wait."})");
  EXPECT_EQ(call("poll_device_flow", R"({"deviceCode":"d"})"), R"(refused: "authorization_pending")");
}

// Both commands check the token before they send anything, and each has its own sentence for it.
TEST_F(AccountCommandsTest, WhoIsNotSignedInCannotChangeAnAccount) {
  for (const char* token : {"", "NOAK"}) {
    const std::string arguments = R"({"request":{},"token":")" + std::string(token) + "\"}";
    EXPECT_EQ(call("update_profile", arguments), R"(refused: "You must be signed in to edit your profile.")");
    EXPECT_EQ(call("update_user_preferences", arguments),
              R"(refused: "You must be signed in to update preferences.")");
  }
  // Reads the member itself, because request() throws as long as no request has arrived.
  EXPECT_EQ(request_, "");
  // With the token "t" the command gets as far as the service, and its 404 has a sentence of its
  // own instead of the usual one with the status.
  reply_with(404, "{}");
  EXPECT_EQ(call("update_user_preferences", R"({"request":[],"token":"t"})"),
            R"(refused: "Preferences endpoint not available yet.")");
}

TEST_F(AccountCommandsTest, ATeamsPolicyHoldsForThirtyDaysOrUntilTheSignOut) {
  // Stands before the first fetch, so that the age of the policy is counted from a time that the
  // test controls.
  FixedClock clock(WallTime(std::chrono::sys_days(std::chrono::year(2026) / 3 / 1)));
  const auto is_locked = [&] { return call("is_setting_locked", R"({"settingKey":"ai_strategy"})"); };
  EXPECT_EQ(call("get_cached_policy", "{}"), "null");
  EXPECT_EQ(is_locked(), "false");

  reply_with(200, R"({"locked_settings":["ai_strategy"]})");
  call("fetch_team_policy", R"({"token":"t","teamId":"1"})");
  EXPECT_EQ(call("get_cached_policy", "{}"), body_);
  EXPECT_EQ(is_locked(), "true");
  // From 1 March this leads to 1 April, one day past the thirty.
  clock.advance(std::chrono::days(31));
  EXPECT_EQ(is_locked(), "false");

  // Fetched again at the new time, so the null below comes from the sign-out and not from the
  // policy's age.
  call("fetch_team_policy", R"({"token":"t","teamId":"1"})");
  EXPECT_EQ(call("clear_auth_tokens", "{}"), "null");
  EXPECT_EQ(call("get_cached_policy", "{}"), "null");

  // A damaged file is reported as an error. An answer of "false" would look as if the team had
  // locked nothing.
  home_.write(".quorva/team_policy.json", "{");
  EXPECT_THAT(is_locked(), StartsWith(R"(refused: "Failed to parse cached policy: )"));
}

// The team is noted even when the fetch fails, so it follows what pages ask for and not what the
// service answers.
TEST_F(AccountCommandsTest, ThePresentTeamIsTheOneThatPagesToldLast) {
  const auto present = [&] { return call("get_present_team", "{}"); };
  EXPECT_EQ(present(), R"("")");
  reply_with(503, "{}");  // The service has no say in it.
  for (const char* team : {"1", "2"}) {
    // Doubled braces are how fmt writes a single one, so only the inner pair is filled with the
    // team.
    call("fetch_team_policy", fmt::format(R"({{"token":"t","teamId":"{}"}})", team));
    EXPECT_EQ(present(), fmt::format(R"("{}")", team));
  }
  call("fetch_team_policy", R"({"token":"t","teamId":""})");
  EXPECT_EQ(present(), R"("")");
  // Sets a team once more, so that clear_auth_tokens has something to clear.
  call("fetch_team_policy", R"({"token":"t","teamId":"1"})");
  call("clear_auth_tokens", "{}");
  EXPECT_EQ(present(), R"("")");
}

TEST_F(AccountCommandsTest, TheDeviceKeepsItsIdAndItsKey) {
  const std::string id = call("get_or_create_device_id", "{}");
  EXPECT_EQ(call("get_or_create_device_id", "{}"), id);
  // The file holds the bare id, while the command answers with a JSON string, hence the added
  // quotes.
  EXPECT_EQ("\"" + home_.read(".quorva/device_id.txt") + "\"", id);

  // Makes a new token at each call and returns who signed it, so equal results mean that the key
  // was kept between calls.
  const auto signer = [&] {
    const auto token = json::from_json<std::string>(call("create_device_jwt", R"({"deviceId":"d"})"));
    const auto read = json::read_web_token(token);
    EXPECT_EQ(*read->claims.find("sub"), json::Value("quorva|device|d"));
    return json::signer_of(*read);
  };
  const auto first = signer();
  EXPECT_TRUE(first);
  EXPECT_EQ(signer(), first);
  // A key that cannot be read must not stop the device from signing. The check asks only for some
  // signer, not for the same one as before.
  home_.write(".quorva/device_key.txt", "damaged");
  EXPECT_TRUE(signer());
}

}  // namespace
}  // namespace quorva
