// What the person sees in the browser: the page on which they consent to an assistant (OAuth's authorization
// endpoint), and the guide.
#include <algorithm>

#include "base/query.h"
#include "net/http.h"
#include "service/http/page.h"
#include "service/relay/assistants/clients.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/calls.h"

namespace quorva::service {
namespace {

// One assistant's question, whose client and redirect are registered.
class Consent {
 public:
  // `go_on` answers for a question that is in order.
  static Reply check(const Server& server, Office& office, const Request& request,
                     Reply (Consent::*go_on)() const) {
    // Both values come from the URL's query, for GET and POST alike. The redirect must equal one
    // of the client's registered addresses character for character.
    std::optional<Client> client = find_client(office.database, value_of(request.query, "client_id"));
    if (!client || !std::ranges::count(client->redirect_uris, value_of(request.query, "redirect_uri"))) {
      // Never a redirect: nothing says that this address is the assistant's.
      return message_page(request.language(), "staleAssistantLink", 400);
    }
    const Consent consent(server, office, request, std::move(*client));
    if (const char* fault = consent.fault()) return redirect_to(consent.way_back("error", fault));
    return (consent.*go_on)();
  }

  Reply ask() const { return page({}, 200); }

  // Reads only the email and the password from the form. The OAuth parameters come from the query
  // again, which page() put into the form's action, and check() has tested them anew before this
  // runs.
  Reply give() const {
    const Fields form = request_.form();
    try {
      const Account account =
          office_.check_password(request_, value_of(form, "email"), value_of(form, "password"));
      // Comes after the password check, so that a refused sign-in leaves the client on its way to
      // expiry. Without it, add_client would sweep the client out after 30 days although somebody
      // had consented.
      keep_client(office_.database, client_.id);
      // use_grant_code compares all three with what the assistant presents later, so the code is
      // good for this client, redirect and challenge alone.
      const CodeTerms terms{client_.id, asked("redirect_uri"), asked("code_challenge")};
      return redirect_to(way_back("code", start_grant(office_.database, account.id, terms)));
    } catch (const Refusal& refusal) {
      return page(
          {{"error", request_.language().say(refusal.sentence())}, {"email", value_of(form, "email")}},
          refusal.status);
    }
  }

 private:
  Consent(const Server& server, Office& office, const Request& request, Client client)
      : server_(server), office_(office), request_(request), client_(std::move(client)) {}

  std::string asked(std::string_view name) const { return value_of(request_.query, name); }

  // As OAuth names it, or nullptr.
  const char* fault() const {
    if (asked("response_type") != "code") return "unsupported_response_type";
    // PKCE is required, and only with S256: leaving out the method or the challenge is refused
    // like naming another method.
    if (asked("code_challenge_method") != "S256" || asked("code_challenge").empty()) return "invalid_request";
    return is_for_mcp(server_, request_.query) ? nullptr : "invalid_target";
  }

  // `iss` tells the assistant whose answer this is (RFC 9207).
  std::string way_back(const std::string& name, const std::string& value) const {
    std::vector<QueryPair> answer{{name, value}, {"iss", server_.address()}};
    // Presence counts, not the value, so an empty state is sent back too.
    if (request_.query.contains("state")) answer.emplace_back("state", asked("state"));
    const std::string uri = asked("redirect_uri");
    // A redirect may have a query of its own: one ending in /cb goes on with "?code=", one ending
    // in /cb?x=1 with "&code=".
    return uri + (uri.find('?') == uri.npos ? '?' : '&') + write_query(answer);
  }

  Reply page(Fields values, unsigned status) const {
    // value() throws unless redirect_target accepts the address, so a registered redirect has to
    // pass it.
    const RedirectTarget target = redirect_target(asked("redirect_uri")).value();
    values["client"] = client_.name;
    values["host"] = target.host;
    values["is_local"] = flag(is_on_this_computer(target.origin));
    // The whole query goes along, so that the POST repeats the question. The parentheses make a
    // std::string first, since two bare C strings cannot be added.
    values["action"] = kConsentPath + ("?" + request_.query_text);
    values["cancel"] = way_back("error", "access_denied");
    Reply reply = page_reply(request_.language(), "assistant_consent", values, status);
    // A Content-Security-Policy cannot name an IPv6 address.
    allow_form_redirect(reply, target.host.starts_with('[') ? "http:" : target.origin);
    return reply;
  }

  const Server& server_;
  Office& office_;
  const Request& request_;
  const Client client_;
};

}  // namespace

// The handlers hold references to server and office, so both must outlive the routes.
void add_assistant_pages(Server& server, Office& office) {
  server.get(kConsentPath,
             [&](const Request& request) { return Consent::check(server, office, request, &Consent::ask); });
  server.post_slow(kConsentPath, [&](const Request& request) {
    return Consent::check(server, office, request, &Consent::give);
  });
  server.get("/assistants/guide", [&](const Request& request) {
    return page_reply(request.language(), "assistant_guide",
                      {{"connector", server.address() + kMcpPath},
                       {"is_here", flag(is_on_this_computer(server.address()))}});
  });
}

}  // namespace quorva::service
