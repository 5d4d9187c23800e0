// A team's corrections of the knowledge graph. Every call asks first whether its caller is a member.
#include <algorithm>

#include "base/number_text.h"
#include "net/refusals.h"
#include "service/sync/calls.h"
#include "service/sync/team_log.h"
#include "service/teams/members.h"

namespace quorva::service {
namespace {

constexpr uint32_t kMostFound = 1000;

VectorClock vector_clock_in(const Request& request) {
  try {
    return json::from_json<VectorClock>(value_of(request.query, "vector_clock"));
  } catch (const json::ReadError&) {
    throw Refusal(400, "The vector clock cannot be read.");
  }
}

}  // namespace

void add_graph_sync_calls(Server& server, Office& office) {
  create_team_tables(office.database);
  create_team_log_tables(office.database);

  server.post("/api/v2/sync/push/", [&](const Request& request) {
    const std::string team = request.header("x-team-id");
    const Member member = require_member(office, request, team);
    const auto push = request.read<sync::SyncPushRequest>();
    if (!claim_device(office.database, team, push.device_id, member.account.id)) {
      throw Refusal(409, refusals::kSyncsAsAnother);
    }
    return json_reply(push_events(office.database, team, push));
  });

  server.get("/api/v2/sync/pull/", [&](const Request& request) {
    const std::string team = request.header("x-team-id");
    require_member(office, request, team);
    const VectorClock seen = vector_clock_in(request);
    return json_reply(pull_events(office.database, team, value_of(request.query, "device_id"), seen));
  });

  server.get("/api/v2/teams/<id>/search/", [&](const Request& request) {
    const std::string& team = request.parts[0];
    require_member(office, request, team);
    const uint64_t wished = parse_number<uint64_t>(value_of(request.query, "limit")).value_or(50);
    const uint32_t limit = std::min<uint64_t>(wished, kMostFound);
    return json_reply(sync::RemoteSearchResponse{
        search_team_entities(office.database, team, value_of(request.query, "q"), limit)});
  });
}

}  // namespace quorva::service
