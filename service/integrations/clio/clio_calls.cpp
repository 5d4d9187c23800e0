/*
 * Gives the program the tokens of its account's Clio connection, renews them, and lets a matter in
 * Clio open Quorva. Two kinds of ticket carry this: a pickup ticket, issued when the connection
 * was made, is traded for the stored tokens, and a matter ticket, issued by open_page, is traded
 * in exchange for the matter's number. Grants and pickup tickets live in the shared desk, but
 * matter tickets live in the ClioCalls object, so open_page and exchange must run on the same one.
 */
#include <algorithm>

#include "base/patterns.h"
#include "base/signatures.h"
#include "net/endpoints.h"
#include "service/http/page.h"
#include "service/integrations/clio/calls.h"
#include "service/integrations/grants/oauth.h"

namespace quorva::service::integrations {
namespace {

using Object = json::Value::Object;

constexpr std::string_view kMatters = "/api/v4/matters/";
// Matches the whole text, because it is appended to Clio's host as it stands:
// "/api/v4/matters/123" passes, while "/api/v4/matters/123?x=1" or a longer path does not. It must
// begin with kMatters, which exchange cuts off.
constinit const FixedPattern kMatterAddress(R"(\A/api/v4/matters/[0-9]{1,19}\z)");

struct Renewal {
  std::string refresh_token;
  static const json::Record record;
};
const json::Record Renewal::record{"Renewal", json::field("refresh_token", &Renewal::refresh_token)};

struct Exchange {
  std::string ticket;
  static const json::Record record;
};
const json::Record Exchange::record{"Exchange", json::field("ticket", &Exchange::ticket)};

Refusal no_such_ticket() {
  return Refusal(404, refusals::kSpentLink);
}

class ClioCalls {
 public:
  explicit ClioCalls(std::shared_ptr<Desk> desk) : desk_(std::move(desk)) {}

  Reply pickup(const Request& request) {
    const std::string account = desk_->office.caller(request).id;
    // The ticket counts only for the account it was issued to. It carries no tokens itself; they
    // come from the grant as stored now, so a renewal in the meantime is included.
    if (!desk_->clio_pickups.take(value_of(request.query, "ticket"), account)) throw no_such_ticket();
    const Grant grant = desk_->grants.active(account, kClio);
    return json_reply(
        Object{{"connection_id", grant.id},
               {"region", "US"},
               {"account_label", grant.label},
               {"provider_account_id", grant.user},
               {"access_token", grant.tokens.access},
               {"refresh_token", grant.tokens.refresh},
               {"expires_at", time_text(WallTime(std::chrono::seconds(grant.tokens.expires_at)))}});
  }

  // For a program that the link has not reached.
  Reply pending_pickup(const Request& request) {
    const auto ticket = desk_->clio_pickups.one_of(desk_->office.caller(request).id);
    // 204 tells the program that nothing waits for its account.
    return ticket ? json_reply(Object{{"ticket", *ticket}}) : Reply{.status = 204};
  }

  // The client's secret renews the caller's own token only. Here the program expects 401 for an ended grant.
  Reply refresh(const Request& request, const Run& run) {
    std::optional<Grant> grant = desk_->grants.find(desk_->office.caller(request).id, kClio);
    const std::string given = request.read<Renewal>().refresh_token;
    try {
      // The order matters: the later tests read the grant, so its absence must be ruled out first.
      // All three cases end in the same 401, which doesn't tell the program which one it was.
      if (!grant || grant->has_ended || !equal_secrets(grant->tokens.refresh, given))
        throw NeedsReauth(kClio);
      // Works on the local grant, from which the reply below reads the renewed tokens.
      renew(*desk_, *grant, run);
    } catch (const NeedsReauth& ended) {
      throw Refusal(401, ended.sentence());
    }
    // Here the expiry is a number of seconds from now, unlike the point in time that pickup gives:
    // an expiry of 5000 at clock time 1400 gives 3600.
    return json_reply(Object{{"access_token", grant->tokens.access},
                             {"refresh_token", grant->tokens.refresh},
                             {"expires_in", grant->tokens.expires_at - unix_seconds()}});
  }

  // "Open in Quorva", the custom action on a matter in Clio, sends the browser here.
  Reply open_page(const Request& request, const Run& run) {
    try {
      // The browser comes without an account, so the rate is limited before any work or request to
      // Clio.
      desk_->office.limit_rate(request);
      const std::string user = value_of(request.query, "user_id");
      const std::string matter = value_of(request.query, "subject_url");
      check_with_clio(user, matter, value_of(request.query, "custom_action_nonce"), run);
      // Reached only after Clio has confirmed the nonce. The ticket is filed under the Clio user,
      // so only an account whose grant names that user can exchange it.
      return page_reply(request.language(), "back_to_quorva",
                        {{"title", page_text(request.language(), "back.openingMatter")},
                         {"done", flag(true)},
                         {"link", link_to_quorva("clio/open", {{"ticket", matters_.issue(matter, user)}})}});
    } catch (const Refusal& refusal) {
      // A person reads this in a browser, so the refusal becomes a page.
      return refusal_page(request.language(), "noMatter", refusal);
    }
  }

  Reply exchange(const Request& request) {
    const std::optional<Grant> grant = desk_->grants.find(desk_->office.caller(request).id, kClio);
    // Without a Clio grant there is no user to match the ticket against, and the caller gets the
    // same 404 as for a bad ticket.
    const auto matter = grant ? matters_.take(request.read<Exchange>().ticket, grant->user) : std::nullopt;
    if (!matter) throw no_such_ticket();
    // "/api/v4/matters/123" becomes "123"; the pattern was checked before the ticket was issued.
    return json_reply(Object{{"matter_id", matter->substr(kMatters.size())},
                             {"matter_subject_url", *matter},
                             {"connection_id", grant->id}});
  }

 private:
  // Anybody can write such an address. Only Clio knows whether it gave this nonce to this user just now.
  void check_with_clio(const std::string& user, const std::string& matter, const std::string& nonce,
                       const Run& run) {
    const Refusal not_from_clio(403, refusals::kNotFromClio);
    std::vector<Grant> grants = desk_->grants.of_user(kClio, user);
    std::erase_if(grants, [](const Grant& grant) { return grant.has_ended; });
    // Everything that can be settled here is settled before a request goes out. Without a live
    // grant of this user there would be no token to ask with.
    if (grants.empty() || nonce.empty() || !kMatterAddress->matches(matter)) throw not_from_clio;
    const std::string url = fmt::format("{}{}.json?{}", address_of(Endpoint::kClio), matter,
                                        write_query({{"custom_action_nonce", nonce}}));
    const Answer answer = ask_with_grant(*desk_, grants.back(), {.url = url}, run);
    // An overloaded or failing Clio has said nothing about the nonce, so this must not be reported
    // as a forged address.
    if (answer.status() == 429 || answer.status() >= 500)
      throw NoAnswer(kClio, Sentence(answer.head.status_text()));
    if (!answer.head.ok()) throw not_from_clio;
  }

  const std::shared_ptr<Desk> desk_;
  Tickets<std::string> matters_;  // Owned by the Clio user.
};

}  // namespace

void add_clio_calls(Server& server, const std::shared_ptr<Desk>& desk) {
  const auto calls = std::make_shared<ClioCalls>(desk);
  server.get("/api/integrations/clio/pickup", handler(calls, &ClioCalls::pickup));
  server.get("/api/integrations/clio/pickup/pending", handler(calls, &ClioCalls::pending_pickup));
  // The waiting forms pass a Run, which the handlers that may ask Clio need.
  server.post_waiting("/api/integrations/clio/refresh", handler(calls, &ClioCalls::refresh));
  server.post("/api/integrations/clio/exchange", handler(calls, &ClioCalls::exchange));
  server.get_waiting("/integrations/clio/open", handler(calls, &ClioCalls::open_page));
}

}  // namespace quorva::service::integrations
