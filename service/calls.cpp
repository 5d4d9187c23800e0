/*
 * Puts the calls of every service folder on one server and tells that server which account a
 * request belongs to. The calls share the one office, with its sign-ins and database, and some
 * also the models. The handlers hold references to these, not copies.
 */
#include "service/calls.h"

#include "db/engine/rescue.h"
#include "service/accounts/calls.h"
#include "service/accounts/room.h"
#include "service/agent/calls.h"
#include "service/feedback/calls.h"
#include "service/http/page.h"
#include "service/integrations/calls.h"
#include "service/models/calls.h"
#include "service/packs/calls.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/calls.h"
#include "service/releases/calls.h"
#include "service/sync/calls.h"
#include "service/teams/calls.h"
#include "service/teams/console_visits.h"
#include "service/usage/calls.h"

namespace quorva::service {
namespace {

// Quorva shows an access token, an assistant that of its grant, and a browser the cookie of the team console.
std::string account_behind(const Office& office, const Request& request) {
  // The first match wins, and an empty text means that nobody is signed in. The bearer is tried as
  // an access token and then as an assistant's grant; the visitor is looked up from the whole
  // request, as a cookie is not part of the bearer.
  if (std::string holder = office.sign_ins.holder_of(request.bearer()); !holder.empty()) return holder;
  if (auto account = account_of_assistant(office.database, request.bearer())) return *account;
  const auto visitor = visitor_of(office, request);
  return visitor ? visitor->id : "";
}

}  // namespace

void add_calls(Server& server, Office& office, Models& models) {
  server.tell_accounts_by([&](const Request& request) { return account_behind(office, request); });
  // Touches neither the office nor the database, so it tells only that the server answers.
  server.get("/health", [](const Request&) { return Reply{.body = R"({"status":"ok"})"}; });
  add_page_assets(server);
  add_account_calls(server, office);
  add_agent_calls(server, office, models);
  add_browser_calls(server, office);
  add_consent_calls(server, office);
  add_event_calls(server, office);
  add_feedback_calls(server, office);
  add_graph_sync_calls(server, office);
  add_identity_calls(server, office);
  add_integration_calls(server, office, models);
  add_model_calls(server, office, models);
  add_pack_calls(server, office);
  add_plan_calls(server, office, models);
  add_referral_calls(server, office);
  add_release_calls(server, office.folder);
  add_rule_sync_calls(server, office);
  add_relay_calls(server, office);
  add_sort_calls(server, office);
  add_team_calls(server, office);
  // Stands last, when the calls above have brought their tables. A shared service gets a limit on
  // room, any other is kept for rescue.
  office.is_shared() ? limit_room(office.database) : keep_for_rescue(*office.database);
}

}  // namespace quorva::service
