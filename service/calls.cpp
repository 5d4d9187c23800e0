#include "service/calls.h"

#include "service/accounts/calls.h"
#include "service/agent/calls.h"
#include "service/feedback/calls.h"
#include "service/http/page.h"
#include "service/integrations/calls.h"
#include "service/models/calls.h"
#include "service/packs/calls.h"
#include "service/relay/calls.h"
#include "service/releases/calls.h"
#include "service/sync/calls.h"
#include "service/teams/calls.h"
#include "service/usage/calls.h"

namespace quorva::service {

void add_calls(Server& server, Office& office, Models& models) {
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
}

}  // namespace quorva::service
