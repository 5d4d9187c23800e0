/*
 * Lists integrations and connections, makes new connections and removes them. To connect, connect
 * files an Authorization under a state ticket and returns the provider's address; callback takes
 * it out again when the browser comes back with a code; finish redeems the code, stores the grant
 * and leads the browser back to Quorva. On a shared service the Authorization is filed a second
 * time, under a question ticket, until confirm brings the person's answer. Both ticket stores
 * belong to one ConnectingCalls object, which therefore has to serve all of these steps.
 */
#include <algorithm>

#include "base/text.h"
#include "json/sentence.h"
#include "service/http/page.h"
#include "service/integrations/connecting/calls.h"
#include "service/integrations/grants/oauth.h"

namespace quorva::service::integrations {
namespace {

using Object = json::Value::Object;
using Array = json::Value::Array;

const Integration& oauth_integration(const std::string& slug) {
  const auto found = std::ranges::find(kCatalog, slug, &Integration::slug);
  // The end must be ruled out before the entry is read. An entry without an oauth_maker is in the
  // catalog but has no OAuth sign-in, so it gets the same 404 as an unknown slug.
  if (found == kCatalog.end() || (*found)->oauth_maker.empty()) {
    throw Refusal(404, "There is no such integration to sign in to.");
  }
  // One star for the iterator, one for the pointer in the catalog. It is the entry itself, not a
  // copy, since the Authorization keeps its address.
  return **found;
}

Object connection_of(const Grant& grant) {
  Array scopes;
  for (const std::string_view scope : split(grant.scope, ' ')) {
    // A doubled space must not turn into an empty scope: "a  b" gives just "a" and "b".
    if (!scope.empty()) scopes.emplace_back(scope);
  }
  return {{"id", grant.id},
          {"provider_slug", grant.integration->slug},
          {"display_name", grant.integration->name},
          {"account_label", grant.label},
          {"status", grant.has_ended ? "needs_reauth" : "active"},
          {"scopes", std::move(scopes)},
          {"created_at", grant.created_at},
          {"last_refreshed_at", json::to_json_value(grant.refreshed_at)}};
}

// It opens no link: whoever reloads the page after a success must not be told of a failure in Quorva.
Reply spent_page(const Request& request) {
  return message_page(request.language(), "spentLink", 404);
}

Reply refused_page(const Authorization& authorization, const std::string& why, unsigned status = 400) {
  const Integration& integration = *authorization.integration;
  // The reason goes out twice: on the page for the person, and in the link so that the program
  // learns of the failure too.
  const std::string link =
      link_to_quorva("connected", {{"provider", std::string(integration.slug)}, {"error", why}});
  return page_reply(*authorization.language, "back_to_quorva",
                    {{"title", page_text(*authorization.language, "back.notConnected",
                                         {{"name", std::string(integration.name)}})},
                     {"why", why},
                     {"link", link}},
                    status);
}

class ConnectingCalls {
 public:
  explicit ConnectingCalls(std::shared_ptr<Desk> desk) : desk_(std::move(desk)) {}

  Reply catalog(const Request& request) {
    // Called only to make sure that there is a caller; the catalog does not depend on the account.
    desk_->office.caller(request);
    Array entries;
    for (const Integration* integration : kCatalog) {
      // What this service lacks for the integration, if anything. Such an entry is still listed,
      // with the reason, while connect refuses it with 503.
      const std::optional<Sentence> missing = missing_for(*desk_, *integration);
      // The Object is built before it is added, so sort_order is the number of entries already
      // there: 0 for the first, 1 for the second.
      entries.emplace_back(Object{{"slug", integration->slug},
                                  {"display_name", integration->name},
                                  {"description", integration->description.fixed.text()},
                                  {"descriptionPhrase", json::phrase_value(integration->description)},
                                  {"categories", Array{integration->category}},
                                  {"visibility", "public"},
                                  {"min_app_version", nullptr},
                                  {"sort_order", entries.size()},
                                  {"missing", missing ? json::Value(missing->text) : json::Value()},
                                  {"missingPhrase", missing ? json::phrase_value(*missing) : json::Value()}});
    }
    return json_reply(Object{{"results", std::move(entries)}});
  }

  Reply connections(const Request& request) {
    Array connections;
    for (const Grant& grant : desk_->grants.of_account(desk_->office.caller(request).id)) {
      connections.emplace_back(connection_of(grant));
    }
    return json_reply(Object{{"results", std::move(connections)}});
  }

  // The program takes its Clio tokens back by itself, and a Zotero key is the person's own.
  Reply disconnect(const Request& request, const Run& run) {
    const std::vector<Grant> grants = desk_->grants.of_account(desk_->office.caller(request).id);
    // Searched among the caller's own grants only, so the id of another account's connection gets
    // the same 404 as an unknown one.
    const auto grant = std::ranges::find(grants, request.parts[0], &Grant::id);
    if (grant == grants.end()) throw Refusal(404, refusals::kNoConnection);
    // Has to come before the removal, because revoking needs the stored grant. If it throws, the
    // grant stays and the person can try again. An ended grant is just removed.
    if (grant->integration == &kDrive && !grant->has_ended) revoke_at_google(*grant, run);
    // Otherwise a waiting program would still be offered a ticket for a connection that is gone.
    if (grant->integration == &kClio) desk_->clio_pickups.end_all(grant->account);
    desk_->grants.remove(*grant);
    return {.status = 204};
  }

  Reply connect(const Request& request) {
    Account account = desk_->office.caller(request);
    const Integration& integration = oauth_integration(request.parts[0]);
    if (const auto missing = missing_for(*desk_, integration)) throw Refusal::as_error(503, *missing);
    // No region and "US" both go on; any other value, such as "EU", is refused.
    if (const std::string region = value_of(request.query, "region"); !region.empty() && region != "US") {
      throw Refusal::as_error(400, refusals::kOnlyUsRegion);
    }
    // The random value is new for each attempt and stays with the Authorization, so authorize_url
    // and redeem see the same one. The language is kept by address and must outlive this request,
    // as the callback comes in a later one.
    const Authorization authorization{&integration, std::move(account), base64url(random_bytes(32)),
                                      &request.language()};
    // Filed under the slug, which callback compares with the one in its own path: a state issued
    // for one provider is not accepted at the callback of another.
    const std::string state = states_.issue(authorization, std::string(integration.slug));
    return json_reply(Object{{"authorize_url", authorize_url(*desk_, authorization, state)}});
  }

  // The provider sends the person's browser here.
  Reply callback(const Request& request, const Run& run) {
    // The browser brings no account of ours. Whose connection this becomes is decided by the
    // Authorization behind the state alone.
    std::optional<Authorization> authorization =
        states_.take(value_of(request.query, "state"), request.parts[0]);
    if (!authorization) return spent_page(request);
    const Integration& integration = *authorization->integration;
    const Language& language = *authorization->language;
    authorization->code = value_of(request.query, "code");
    // Without a code the provider has granted nothing, for instance because the person declined.
    // Its error text comes from the address, so only the first 64 characters are shown.
    if (authorization->code.empty()) {
      const std::string error = value_of(request.query, "error");
      return refused_page(*authorization,
                          page_text(language, error.empty() ? "back.noAccess" : "back.noAccessWhy",
                                    {{"name", std::string(integration.oauth_maker)},
                                     {"error", std::string(first_characters(error, 64))}}));
    }
    if (!desk_->office.is_shared()) return finish(*authorization, run);
    // A link can be passed to a colleague, who would then give their files to the account that made it.
    return page_reply(language, "confirm_connection",
                      {{"name", std::string(integration.name)},
                       {"slug", std::string(integration.slug)},
                       {"email", authorization->account.email},
                       {"question", questions_.issue(*authorization)}});
  }

  Reply confirm(const Request& request, const Run& run) {
    const Fields form = request.form();
    // Only the ticket and the answer are read from the form; account, provider and code come from
    // what callback filed.
    const std::optional<Authorization> authorization = questions_.take(value_of(form, "question"));
    if (!authorization) return spent_page(request);
    // Anything but "connect" counts as a no, a missing answer included, and the code is then never
    // redeemed.
    if (value_of(form, "answer") != "connect")
      return refused_page(*authorization, page_text(*authorization->language, "back.declined"));
    return finish(*authorization, run);
  }

 private:
  Reply finish(const Authorization& authorization, const Run& run) {
    const Language& language = *authorization.language;
    try {
      // The link below needs the id of the grant as stored, so what put returns is used, not what
      // redeem returned.
      const Grant grant = desk_->grants.put(redeem(*desk_, authorization, run));
      std::vector<QueryPair> told{
          {"provider", std::string(grant.integration->slug)}, {"conn", grant.id}, {"label", grant.label}};
      if (grant.integration == &kClio) {
        // Older tickets end first, so that only the newest one waits for the account; the other
        // way round, the new one would end as well. Its value is empty because pickup reads the
        // tokens from the grant.
        desk_->clio_pickups.end_all(grant.account);
        told.emplace_back("ticket", desk_->clio_pickups.issue({}, grant.account));
      }
      return page_reply(
          language, "back_to_quorva",
          {{"title", page_text(language, "back.connected", {{"name", std::string(grant.integration->name)}})},
           {"done", flag(true)},
           {"link", link_to_quorva("connected", told)}});
    } catch (const Refusal& refusal) {
      // Redeeming failed: the page keeps the refusal's own status instead of the usual 400.
      return refused_page(authorization, language.say(refusal.sentence()), refusal.status);
    }
  }

  const std::shared_ptr<Desk> desk_;
  Tickets<Authorization> states_;     // OAuth's `state`: while the person is at the provider.
  Tickets<Authorization> questions_;  // While a shared service asks them.
};

}  // namespace

void add_connecting_calls(Server& server, const std::shared_ptr<Desk>& desk) {
  const auto calls = std::make_shared<ConnectingCalls>(desk);
  server.get("/api/integrations/catalog/", handler(calls, &ConnectingCalls::catalog));
  server.get("/api/integrations/connections/", handler(calls, &ConnectingCalls::connections));
  server.remove_waiting("/api/integrations/connections/<id>/", handler(calls, &ConnectingCalls::disconnect));
  server.post("/api/integrations/<slug>/connect/", handler(calls, &ConnectingCalls::connect));
  // Both calls share one path: GET is the provider sending the browser back, POST is the answer
  // from the confirmation page.
  server.get_waiting("/api/integrations/<slug>/callback", handler(calls, &ConnectingCalls::callback));
  server.post_waiting("/api/integrations/<slug>/callback", handler(calls, &ConnectingCalls::confirm));
}

}  // namespace quorva::service::integrations
