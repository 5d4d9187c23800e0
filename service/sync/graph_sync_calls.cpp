// A team's corrections of the knowledge graph. Every call asks first whether its caller is a member.
#include <algorithm>

#include "base/number_text.h"
#include "knowledge/graph/hlc.h"
#include "net/refusals.h"
#include "service/http/steps.h"
#include "service/sync/calls.h"
#include "service/sync/team_log.h"
#include "service/teams/members.h"

namespace quorva::service {
namespace {

// A caller may ask for more, but gets no more than this many from one search.
constexpr uint64_t kMostFound = 1000;
// In bytes: the payloads of a push and the event with which it became full.
constexpr size_t kLargestPush = 2 * sync::kMostPayloadBytes;

// A clock that cannot be read is the caller's mistake, so the ReadError becomes a refusal with
// status 400.
VectorClock vector_clock_in(const Request& request) {
  try {
    return json::from_json<VectorClock>(value_of(request.query, "vector_clock"));
  } catch (const json::ReadError&) {
    throw Refusal(400, "The vector clock cannot be read.");
  }
}

}  // namespace

// The tables are created before any call is added, so the handlers can count on them. They hold
// `office` by reference, and it must outlive them.
void add_graph_sync_calls(Server& server, Office& office) {
  create_team_tables(office.database);
  create_team_log_tables(office.database);

  server.post_in_steps(
      "/api/v2/sync/push/",
      [&](const Request& request) -> Steps<> {
        const std::string team = request.header("x-team-id");
        // Membership is settled before the body is read as JSON, so a stranger's push costs no
        // parsing.
        const Member member = require_member(office, request, team);
        const auto push =
            co_await read_in_steps(request, [&] { return request.read<sync::SyncPushRequest>(); });
        // This stands before the first event is taken, so a push under a device that belongs to
        // another account leaves no events behind.
        if (!claim_device(office.database, team, push.device_id, member.account.id)) {
          throw Refusal(409, refusals::kSyncsAsAnother);
        }
        uint32_t accepted = 0;  // So many from the beginning.
        // Each round is one short transaction. A refused event ends the outer loop as well, or it
        // would be tried again for ever.
        for (bool is_good = true; is_good && accepted < push.events.size();) {
          // Other requests get their turn here, between two transactions, so none is left open
          // while they run.
          co_await others_go_first;
          const Step step;
          const Connection db(office.database);
          db.transaction([&] {
            while (accepted < push.events.size() && !step.is_over()) {
              is_good = take_event(db, team, push.device_id, push.events[accepted]);
              // Leaving the loop is no exception, so the events before the refused one are still
              // committed.
              if (!is_good) break;
              ++accepted;
            }
          });
        }
        // With five events of which the third is refused, this says 2 accepted and 3 left, so the
        // device knows where to go on.
        co_return json_reply(sync::SyncPushResponse{accepted, uint32_t(push.events.size() - accepted),
                                                    hlc_now("service").text()});
      },
      kLargestPush);

  server.get_in_steps("/api/v2/sync/pull/", [&](const Request& request) -> Steps<> {
    const std::string team = request.header("x-team-id");
    // This is called for its refusal alone; the member it returns is not needed.
    require_member(office, request, team);
    co_return json_reply(co_await pull_events(*office.database, team, value_of(request.query, "device_id"),
                                              vector_clock_in(request)));
  });

  server.get_in_steps("/api/v2/teams/<id>/search/", [&](const Request& request) -> Steps<> {
    const std::string& team = request.parts[0];
    require_member(office, request, team);
    // A limit that is missing or no number becomes 50, and 5000 is cut to 1000 below.
    const uint64_t wished = parse_number<uint64_t>(value_of(request.query, "limit")).value_or(50);
    auto found = co_await search_team_entities(*office.database, team, value_of(request.query, "q"),
                                               std::min(wished, kMostFound));
    co_return json_reply(sync::RemoteSearchResponse{std::move(found)});
  });
}

}  // namespace quorva::service
