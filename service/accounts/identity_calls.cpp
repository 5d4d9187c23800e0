// Signing in through a browser: the pages for the person, and the calls of the program that waits for them.
#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "base/query.h"
#include "net/refusals.h"
#include "service/accounts/calls.h"
#include "service/accounts/consents.h"
#include "service/http/page.h"

namespace quorva::service {
namespace {

// Recognized by ends_with and cut off by its length, so it must stay the very last part of the
// query.
constexpr std::string_view kNewAccount = "&new=1";
constexpr std::string_view kWaitingPage = "quorva_sign_in";

// The two durations come from Identity's constants, so the program is told the limits that
// use_device_code applies: 900 seconds in all, 5 between polls.
struct DeviceCodeReply {
  std::string device_code;
  std::string user_code;
  std::string verification_uri;
  std::string verification_uri_complete;
  int64_t expires_in = Identity::kCodeSeconds;
  int64_t interval = Identity::kPollSeconds;
  static const json::Record record;
};

struct FinishedSignIn {
  std::string device_code;
  static const json::Record record;
};

const json::Record DeviceCodeReply::record{
    "DeviceCodeReply",
    json::field("device_code", &DeviceCodeReply::device_code),
    json::field("user_code", &DeviceCodeReply::user_code),
    json::field("verification_uri", &DeviceCodeReply::verification_uri),
    json::field("verification_uri_complete", &DeviceCodeReply::verification_uri_complete),
    json::field("expires_in", &DeviceCodeReply::expires_in),
    json::field("interval", &DeviceCodeReply::interval),
};
const json::Record FinishedSignIn::record{
    "FinishedSignIn",
    json::field("device_code", &FinishedSignIn::device_code),
};

// The program waits for the browser on port 3000 of this computer, and codes go nowhere else.
bool leads_to_program(std::string_view address) {
  // The slash after the port belongs to each prefix. Without it, port 30001 would pass as well,
  // and the code would go to another listener.
  constexpr std::array kStarts{"http://localhost:3000/", "http://127.0.0.1:3000/", "http://[::1]:3000/"};
  return std::ranges::any_of(kStarts, [&](const char* start) { return address.starts_with(start); });
}

// Asked both when the page is shown and when its form comes in, because the second request brings
// its own query. Only S256 is accepted, as use_code compares SHA-256 hashes.
bool is_sign_in_request(const Fields& query) {
  return value_of(query, "response_type") == "code" && value_of(query, "code_challenge_method") == "S256" &&
         !value_of(query, "code_challenge").empty() && !value_of(query, "state").empty() &&
         leads_to_program(value_of(query, "redirect_uri"));
}

Reply stale_link(const Request& request) {
  return message_page(request.language(), "staleLink", 400);
}

// Serves both /authorize and /activate. Callers pass what is special to their page or to a failed
// attempt, and the rest is filled in here.
Reply sign_in_page(const Office& office, const Request& request, Fields values = {}, unsigned status = 200) {
  const bool is_new = request.query_text.ends_with(kNewAccount);
  if (is_new && !office.is_sign_up_open())
    return refusal_page(request.language(), "byInvitation", Refusal(403, refusals::kSignUpClosed));
  // The form posts back to this same address, so the challenge, state and redirect address come
  // along in the query. The question mark is there even when the query is empty.
  const std::string own = request.path + "?" + request.query_text;
  values["new"] = flag(is_new);
  values["shared"] = flag(office.is_shared());
  values["sign_up_open"] = flag(office.is_sign_up_open());
  values["action"] = own;
  // The link that switches between signing in and signing up. From "/activate?" it leads to
  // "/activate?&new=1", and from there the last six characters are cut off again.
  values["other"] = is_new ? own.substr(0, own.size() - kNewAccount.size()) : own + std::string(kNewAccount);
  values["google"] = flag(value_of(request.query, "connection") == "google-oauth2");
  return page_reply(request.language(), "sign_in", values, status);
}

// What the person has filled in on that page. Throws Refusal.
Account read_sign_in(Office& office, const Request& request, const Fields& form) {
  const std::string email = value_of(form, "email");
  const std::string password = value_of(form, "password");
  // The query decides between old and new accounts, not the form. It is the same test as in
  // sign_in_page, so the form is read as the page was shown.
  if (!request.query_text.ends_with(kNewAccount)) return office.check_password(request, email, password);
  const Account account = office.sign_up(request, email, password, "", "");
  // Comes after sign_up, because the consent row refers to the account. When sign_up throws, no
  // consent is recorded.
  record_consent_on_page(office.database, account.id);
  return account;
}

// The status is 400 for every refusal, also for "authorization_pending", so a polling program has
// to read `error` to know whether to go on.
Reply refuse_grant(const GrantRefusal& refusal) {
  return {.status = 400,
          .body = json::to_json_string(json::Value(json::Value::Object{
              {"error", refusal.what()}, {"error_description", "There is no sign-in for this code."}}))};
}

// Both kinds of code come in at the same address and end in an account id. Success uses the code
// up, so it must not be called twice for one request.
std::string use_grant(Identity& identity, const Fields& form) {
  const std::string kind = value_of(form, "grant_type");
  if (kind == "authorization_code") {
    return identity.use_code(value_of(form, "code"), value_of(form, "code_verifier"),
                             value_of(form, "redirect_uri"));
  }
  if (kind == "urn:ietf:params:oauth:grant-type:device_code") {
    return identity.use_device_code(value_of(form, "device_code"));
  }
  throw GrantRefusal("unsupported_grant_type");
}

void add_browser_sign_in(Server& server, Office& office) {
  server.get("/authorize", [&](const Request& request) {
    return is_sign_in_request(request.query) ? sign_in_page(office, request) : stale_link(request);
  });
  server.post_slow("/authorize", [&](const Request& request) {
    if (!is_sign_in_request(request.query)) return stale_link(request);
    const Fields form = request.form();
    try {
      const std::string redirect_uri = value_of(request.query, "redirect_uri");
      // read_sign_in is an argument here and so runs first: a wrong password or a refused sign-up
      // throws before any code is stored. The program must later send this same redirect address
      // with the code.
      const std::string code = office.identity.make_code(
          read_sign_in(office, request, form).id, value_of(request.query, "code_challenge"), redirect_uri);
      return redirect_to(redirect_uri + "?" +
                         write_query({{"code", code}, {"state", value_of(request.query, "state")}}));
    } catch (const Refusal& refusal) {
      // Shows the form again with the reason and the email filled in. The password is not put
      // back, and the status is the refusal's own.
      return sign_in_page(
          office, request,
          {{"error", request.language().say(refusal.sentence())}, {"email", value_of(form, "email")}},
          refusal.status);
    }
  });
}

// The program fetches a pair of codes, shows the person the user code and polls /oauth/token with
// the device code. Meanwhile the person enters the user code at /activate and signs in, which
// approves it.
void add_device_sign_in(Server& server, Office& office) {
  server.post("/oauth/device/code", [&](const Request& request) {
    // Comes before the code is made, since every code adds a row to the database.
    office.limit_rate(request);
    const DeviceCode code = office.identity.make_device_code();
    const std::string page = server.address() + "/activate";
    // The user code has only capital letters and a hyphen, so it can stand in the address without
    // escaping.
    return json_reply(
        DeviceCodeReply{code.device_code, code.user_code, page, page + "?user_code=" + code.user_code});
  });
  // Only fills in the form. Opening a link with a user code approves nothing until the person also
  // signs in.
  server.get("/activate", [&](const Request& request) {
    return sign_in_page(office, request,
                        {{"asks_code", "yes"}, {"user_code", value_of(request.query, "user_code")}});
  });
  server.post_slow("/activate", [&](const Request& request) {
    const Fields form = request.form();
    try {
      const std::string user_code = value_of(form, "user_code");
      // Tested before read_sign_in, so that a mistyped code does not leave a new account behind.
      if (!office.identity.is_waiting(user_code)) {
        office.limit_rate(request);  // Or codes could be guessed.
        // Not reached when the limit is used up; then limit_rate throws its own 429, which the
        // same catch shows on the page.
        throw Refusal(400, refusals::kUnknownCode);
      }
      office.identity.approve(user_code, read_sign_in(office, request, form).id);
      return redirect_to("/api/success");
    } catch (const Refusal& refusal) {
      return sign_in_page(office, request,
                          {{"asks_code", "yes"},
                           {"user_code", value_of(form, "user_code")},
                           {"email", value_of(form, "email")},
                           {"error", request.language().say(refusal.sentence())}},
                          refusal.status);
    }
  });
}

// The page that a browser stays on. It knows by a cookie which sign-in it has taken part in.
void add_waiting_page(Server& server, Office& office) {
  server.get("/auth/auth0-start", [&](const Request& request) {
    const std::string page = value_of(request.query, "verification_uri");
    const std::string own = server.address();
    // Only this server's own two pages are allowed; otherwise this address would send browsers to
    // wherever its query says.
    if (!page.starts_with(own + "/authorize?") && !page.starts_with(own + "/activate"))
      return stale_link(request);
    Reply reply = redirect_to(page);
    // The cookie holds the hash, because the device code itself could be exchanged for tokens.
    // Max-Age repeats Identity::kCodeSeconds as text, so the two should change together.
    reply.headers.emplace_back("Set-Cookie", std::string(kWaitingPage) + "=" +
                                                 hex(sha256(value_of(request.query, "device_code"))) +
                                                 "; Path=/api/success; Max-Age=900; HttpOnly; SameSite=Lax");
    return reply;
  });
  server.post("/api/v2/auth/auth0-finalize/", [&](const Request& request) {
    const std::string account = office.caller(request).id;
    // Called by the program with its new token. The device code in the body leads to the same row
    // that the browser's cookie asks for.
    office.identity.finish(request.read<FinishedSignIn>().device_code, account);
    return Reply{.body = R"({"status":"finished"})"};
  });
  server.get("/api/success", [&](const Request& request) {
    const std::string hash = request.cookie(kWaitingPage);
    // Without the cookie there is no sign-in to follow, so the page does not wait. An open page
    // also ends here once the cookie's 900 seconds are over.
    if (hash.empty()) return message_page(request.language(), "allDone");
    if (office.identity.is_finished(hash)) return message_page(request.language(), "signedIn");
    Reply reply = page_reply(request.language(), "message",
                             {{"title", page_text(request.language(), "message.almostDone.title")},
                              {"text", page_text(request.language(), "message.almostDone.text")}});
    // Loads the page again every two seconds. The replies above carry no such header, so the
    // reloading stops with them.
    reply.headers.emplace_back("Refresh", "2");
    return reply;
  });
}

}  // namespace

// The handlers keep references to `server` and `office`, so both must live as long as requests are
// answered.
void add_identity_calls(Server& server, Office& office) {
  add_browser_sign_in(server, office);
  add_device_sign_in(server, office);
  add_waiting_page(server, office);
  server.post("/oauth/token", [&](const Request& request) {
    try {
      // use_grant spends the code before the tokens are made, so a failure after it means signing
      // in anew.
      const auto account = office.accounts.find(use_grant(office.identity, request.form()));
      return json_reply(office.sign_ins.start(account.value()));
    } catch (const GrantRefusal& refusal) {
      return refuse_grant(refusal);
    }
  });
  // These pages remember nobody, so there is nothing to sign out of.
  server.get("/v2/logout", [&](const Request& request) {
    const std::string own = server.address() + "/api/success";
    // The address is compared as a whole, so this call can lead only to the server's own page.
    return value_of(request.query, "returnTo") == own ? redirect_to(own) : stale_link(request);
  });
}

}  // namespace quorva::service
